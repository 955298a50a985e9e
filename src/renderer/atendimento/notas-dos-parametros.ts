import { type ParametroDaOpcao, TETO_NOME_PARAMETRO } from '#shared/atendimento'
import { cortar } from '../formatos/cortar'
import { type Colunas, colunaDeNome } from '../pecas/useColunas'
import type { Alvo, Cadastrado } from './alvo'
import type { Ferramenta } from './ferramentas'
import { aviso, type Nota, nota } from './nota'

type Campos = { aceitos: string[]; exigidos: string[] }

const O_QUE_VEM_DEPOIS =
  'O que ele escrever é a resposta, até um número sozinho; o app diz a ele que "menu" volta às opções.'
const DE_QUEM_DIGITAR =
  'Quem digitar o CPF ou o número do pedido de outra pessoa recebe o que é dela: o WhatsApp só garante o número de quem escreve.'
const SEM_PERGUNTA =
  'Escreva a pergunta que o cliente recebe. Sem ela, quem escolher esta opção vai para uma pessoa.'

/** O primeiro problema do parâmetro ou, sem nenhum, o que a origem dele quer dizer. */
export function notasDoParametro(
  parametro: ParametroDaOpcao,
  todos: ParametroDaOpcao[],
  ferramenta: Ferramenta,
): Nota[] {
  const { de } = parametro.origem
  const nome = parametro.nome.trim()
  const falta = faltaNoParametro(parametro, ferramenta)
  const repetido = nome !== '' && todos.filter((outro) => outro.nome.trim() === nome).length > 1
  return [
    !!falta && aviso(falta),
    !falta && de === 'contato' && nota(`${ferramenta.parametro.comONumero} ${ferramenta.parametro.soODele}`),
    !falta && de === 'texto-livre' && aviso(doTextoLivre(nome)),
    !falta && (de === 'resposta' || de === 'texto-livre') && aviso(DE_QUEM_DIGITAR),
    repetido && aviso(nomeRepetido(nome)),
  ].filter((talvez) => talvez !== false)
}

/** Os nomes declarados diante dos que o alvo espera. */
export function conferirCampos(
  parametros: ParametroDaOpcao[],
  alvo: Alvo,
  { colunas, semDDD }: Colunas,
): Nota[] {
  if (alvo.ferramenta.tipo === 'planilha') {
    if (parametros.length > 1) return [aviso(colunasDemais(parametros.length))]
    const [{ nome: digitado = '', origem } = {}] = parametros
    const nome = digitado.trim()
    if (nome && colunas.length > 0 && !colunaDeNome(nome, colunas)) return [aviso(colunaQueFalta(nome, alvo))]
    return origem?.de === 'contato' && colunaDeNome(nome, semDDD) ? [aviso(telefonesSemDDD(nome))] : []
  }
  const campos = alvo.escolhido && camposDe(alvo.escolhido)
  if (!campos) return []

  const { aceitos, exigidos } = campos
  const declarados = [...new Set(parametros.map(({ nome }) => nome.trim()).filter(Boolean))]
  const recusados = declarados.filter((nome) => !aceitos.includes(nome))
  const emOutraCaixa = recusados.filter((nome) => aceitos.includes(nome.toLowerCase()))
  const alheios = recusados.filter((nome) => !emOutraCaixa.includes(nome))
  const faltam = exigidos.filter((nome) => !declarados.includes(nome))
  return [
    emOutraCaixa.length > 0 && aviso(camposEmOutraCaixa(emOutraCaixa)),
    alheios.length > 0 && aviso(camposAlheios(alheios, aceitos, alvo)),
    faltam.length > 0 && aviso(camposQueFaltam(faltam, alvo)),
  ].filter((talvez) => talvez !== false)
}

export function notaDasPerguntas(parametros: ParametroDaOpcao[]): Nota[] {
  const quantas = parametros.filter(({ origem }) => origem.de === 'resposta').length
  if (quantas === 0) return []
  const pergunta =
    quantas === 1
      ? 'Esta opção pergunta uma coisa antes de consultar: é uma mensagem a mais na conversa.'
      : `Esta opção pergunta ${quantas} coisas antes de consultar: são ${quantas} mensagens a mais na conversa.`
  return [nota(`${pergunta} ${O_QUE_VEM_DEPOIS}`)]
}

/** Vazio quando o parâmetro está completo. */
function faltaNoParametro({ nome: digitado, origem }: ParametroDaOpcao, { parametro }: Ferramenta): string {
  const nome = digitado.trim()
  if (!nome) {
    return `Sem o nome ${parametro.doNome}, o app não sabe o que preencher: quem escolher esta opção vai para uma pessoa.`
  }
  if (!/[a-z0-9]/.test(nome.toLowerCase().normalize('NFD'))) {
    return `"${cortar(nome, 40)}" não serve como nome de ${parametro.nome}: precisa ter pelo menos uma letra de a a z ou um número.`
  }
  if (nome.length > TETO_NOME_PARAMETRO) {
    return `Este nome tem ${nome.length} caracteres, e cabem ${TETO_NOME_PARAMETRO}. Encurte-o: como está, quem escolher esta opção vai para uma pessoa.`
  }
  if (origem.de === 'fixo' && !origem.valor.trim()) {
    return `Valor fixo em branco: escreva o valor de "${cortar(nome, 40)}", ou troque a origem. Como está, quem escolher esta opção vai para uma pessoa.`
  }
  return origem.de === 'resposta' && !origem.pergunta.trim() ? SEM_PERGUNTA : ''
}

const doTextoLivre = (nome: string): string =>
  `Marcando texto livre, a Obrela tira o valor de ${cortar(nome, 40)} da frase do cliente, e pode entender errado. Para um valor exato, como um CPF ou o número de um pedido, escolha "o app pergunta ao cliente".`

const nomeRepetido = (nome: string): string =>
  `Há outro parâmetro com o nome ${cortar(nome, 40)} nesta opção. Um dos dois é ignorado: use nomes diferentes.`

const colunasDemais = (quantas: number): string =>
  `Com ${quantas} colunas, quem escolher esta opção vai para uma pessoa: o app só procura em uma planilha por uma coluna. Deixe só uma.`

const colunaQueFalta = (coluna: string, { nome }: Alvo): string =>
  `A planilha ${cortar(nome, 44)} não tem a coluna ${cortar(coluna, 40)}. Como está, quem escolher esta opção vai para uma pessoa. Escolha outra.`

const telefonesSemDDD = (coluna: string): string =>
  `Na coluna ${cortar(coluna, 40)} há telefones sem o DDD, e o app não acha esses clientes: o mesmo número existe em outras cidades. Escreva o DDD neles, como em (41) 99999-0000.`

function camposDe({ conexao, consulta }: Cadastrado): Campos | undefined {
  const parametros = consulta?.parametros ?? conexao.api?.parametros
  if (!parametros) return undefined
  const exigidos = consulta ? parametros : parametros.filter(({ obrigatorio }) => obrigatorio)
  return { aceitos: parametros.map(({ nome }) => nome), exigidos: exigidos.map(({ nome }) => nome) }
}

function camposEmOutraCaixa(nomes: string[]): string {
  const lista = nomes.join(', ')
  const vao = nomes.length === 1 ? 'aqui este nome vai' : 'aqui estes nomes vão'
  return `${lista}: ${vao} em minúsculas. Como está, quem escolher esta opção vai para uma pessoa. Escreva ${lista.toLowerCase()}.`
}

function camposAlheios(nomes: string[], aceitos: string[], { ferramenta, nome }: Alvo): string {
  const osCampos = nomes.length === 1 ? 'o campo' : 'os campos'
  return `A ${ferramenta.alvo} ${cortar(nome, 44)} não tem ${osCampos} ${cortar(nomes.join(', '), 120)}. Como está, quem escolher esta opção vai para uma pessoa. Campos aceitos: ${cortar(aceitos.join(', '), 160) || 'nenhum'}.`
}

function camposQueFaltam(nomes: string[], { ferramenta }: Alvo): string {
  const semValor =
    nomes.length === 1
      ? `este campo é exigido pela ${ferramenta.alvo} e nenhuma linha acima preenche ele.`
      : `estes campos são exigidos pela ${ferramenta.alvo} e nenhuma linha acima preenche eles.`
  const saida =
    ferramenta.tipo === 'banco'
      ? 'Em uma consulta de banco, todo campo é obrigatório.'
      : 'Some uma linha para cada e diga de onde vem o valor.'
  return `${cortar(nomes.join(', '), 120)}: ${semValor} Sem ele, a conversa vai para uma pessoa. ${saida}`
}
