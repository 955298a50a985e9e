import {
  CHAVES_FIXAS_DA_OPCAO,
  type ParametroDaOpcao,
  TETO_CARACTERES_CHAVE,
  TETO_CHAVES_POR_CONTATO,
  TETO_NOME_PARAMETRO,
  TETO_PARAMETROS_OPCAO,
  TURNOS_POR_OPCAO,
} from '#shared/atendimento'
import { TELAS } from '#shared/telas'
import { cortar } from '../formatos/cortar'
import type { Alvo, Cadastrado } from './alvo'
import type { Ferramenta } from './ferramentas'
import { aviso, type Nota, nota } from './nota'

type Campos = { aceitos: string[]; exigidos: string[] }

const DO_CONTATO =
  'O app põe o número verificado deste contato, só os dígitos (ex.: 5541999990000). É o único dado da mensagem que o WhatsApp garante — o nome de exibição é escolhido por quem escreve e não entra aqui.'
const SEM_PERGUNTA =
  'Escreva a pergunta que o app manda ao cliente. Sem ela não há o que perguntar: a opção é recusada e a conversa vai para uma pessoa.'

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
    !falta && de === 'contato' && nota(DO_CONTATO),
    !falta && de === 'texto-livre' && aviso(doTextoLivre(nome)),
    repetido && aviso(nomeRepetido(nome)),
  ].filter((talvez) => talvez !== false)
}

/** Os nomes declarados diante dos que o alvo espera. De uma planilha a tela não conhece as colunas. */
export function conferirCampos(parametros: ParametroDaOpcao[], alvo: Alvo): Nota[] {
  if (alvo.ferramenta.tipo === 'planilha')
    return parametros.length > 1 ? [aviso(colunasDemais(parametros.length))] : []
  const campos = alvo.escolhido && camposDe(alvo.escolhido)
  if (!campos) return []

  const { aceitos, exigidos } = campos
  const declarados = [...new Set(parametros.map(({ nome }) => nome.trim()).filter(Boolean))]
  const recusados = declarados.filter((nome) => !aceitos.includes(nome))
  const emOutraCaixa = recusados.filter((nome) => aceitos.includes(nome.toLowerCase()))
  const alheios = recusados.filter((nome) => !emOutraCaixa.includes(nome))
  const faltam = exigidos.filter((nome) => !declarados.includes(nome))
  return [
    emOutraCaixa.length > 0 && aviso(camposEmOutraCaixa(emOutraCaixa, alvo)),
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
  return [
    nota(
      `${pergunta} Quem pergunta é o app, com a sua frase — não custa consulta de IA — e o limite de mensagens da opção cresce junto (${TURNOS_POR_OPCAO} consultas, mais uma mensagem por dado pedido). Cada resposta ocupa uma das ${TETO_CHAVES_POR_CONTATO} chaves do estado daquele contato, e ${CHAVES_FIXAS_DA_OPCAO} já são do controle do atendimento: é daí que sai o teto de ${TETO_PARAMETROS_OPCAO}.`,
    ),
  ]
}

/** Vazio quando o parâmetro está completo. */
function faltaNoParametro({ nome: digitado, origem }: ParametroDaOpcao, { parametro }: Ferramenta): string {
  const nome = digitado.trim()
  if (!nome) {
    return `Sem o nome ${parametro.doNome}, o app não sabe o que preencher: quem escolher esta opção vai para uma pessoa, e fica registrado em ${TELAS.relatorios}.`
  }
  if (!/[a-z0-9]/.test(nome.toLowerCase().normalize('NFD'))) {
    return `"${cortar(nome, 40)}" não serve como nome de ${parametro.nome}: precisa ter pelo menos uma letra de a a z ou um número (é com esses caracteres que o app guarda a resposta do cliente).`
  }
  if (nome.length > TETO_NOME_PARAMETRO) {
    return `Este nome tem ${nome.length} caracteres e o app guarda no máximo ${TETO_NOME_PARAMETRO} (a resposta do cliente é gravada numa chave de ${TETO_CARACTERES_CHAVE} com o prefixo \`resp_\`). Como está, o app grava o nome vazio e a opção é recusada no atendimento. Encurte o nome.`
  }
  if (origem.de === 'fixo' && !origem.valor.trim()) {
    return `Valor fixo em branco não é valor fixo: a consulta receberia "${cortar(nome, 40)}" vazio, então o app recusa a opção e chama uma pessoa. Escreva o valor, ou troque a origem.`
  }
  return origem.de === 'resposta' && !origem.pergunta.trim() ? SEM_PERGUNTA : ''
}

const doTextoLivre = (nome: string): string =>
  `Marcando texto livre você aceita que o valor de ${cortar(nome, 40)} saia da frase que o cliente escrever: quem escolhe é a Obrela lendo a mensagem, não o app. É a única origem em que o texto de um desconhecido vira valor de consulta. O resto continua fechado (a consulta é só a escolhida e os outros campos continuam sendo seus). Se o valor tem de ser exato — CPF, número de pedido — "o app pergunta ao cliente" não depende de interpretação.`

const nomeRepetido = (nome: string): string =>
  `Há outro parâmetro com o nome ${cortar(nome, 40)} nesta opção. O app monta um valor por nome, então um dos dois é ignorado — e você não saberia qual. Use nomes diferentes.`

const colunasDemais = (quantas: number): string =>
  `O app só sabe filtrar planilha por uma coluna. Com ${quantas} colunas declaradas ele recusa a leitura no atendimento (fica uma linha em ${TELAS.relatorios}) e a conversa vai para uma pessoa — ele não filtra pela metade de propósito, porque metade de filtro traz a linha de outra pessoa. Deixe uma coluna, ou use uma consulta de banco, que cruza quantos campos você escrever no SQL.`

function camposDe({ conexao, consulta }: Cadastrado): Campos | undefined {
  const parametros = consulta?.parametros ?? conexao.api?.parametros
  if (!parametros) return undefined
  const exigidos = consulta ? parametros : parametros.filter(({ obrigatorio }) => obrigatorio)
  return { aceitos: parametros.map(({ nome }) => nome), exigidos: exigidos.map(({ nome }) => nome) }
}

function camposEmOutraCaixa(nomes: string[], { ferramenta }: Alvo): string {
  const lista = nomes.join(', ')
  const existem = nomes.length === 1 ? 'este nome existe' : 'estes nomes existem'
  return `${lista}: ${existem} no cadastro, mas em minúsculas — e a comparação é exata. Como está, o app manda um campo que a ${ferramenta.alvo} não conhece e ela recusa a chamada inteira: a conversa vai para uma pessoa. Escreva ${lista.toLowerCase()}.`
}

function camposAlheios(nomes: string[], aceitos: string[], { ferramenta, nome }: Alvo): string {
  const osCampos = nomes.length === 1 ? 'o campo' : 'os campos'
  return `A ${ferramenta.alvo} ${cortar(nome, 44)} não tem ${osCampos} ${cortar(nomes.join(', '), 120)}. Campo que ela não conhece não é ignorado: ela recusa a chamada inteira, de propósito — se a Obrela achasse que mandou o CPF num campo que não existe, ela diria a você que consultou pelo CPF. Campos aceitos: ${cortar(aceitos.join(', '), 160) || 'nenhum'}.`
}

function camposQueFaltam(nomes: string[], { ferramenta }: Alvo): string {
  const semValor =
    nomes.length === 1
      ? `este campo é exigido pela ${ferramenta.alvo} e nenhuma linha acima preenche ele.`
      : `estes campos são exigidos pela ${ferramenta.alvo} e nenhuma linha acima preenche eles.`
  const saida =
    ferramenta.tipo === 'banco'
      ? 'Em consulta de banco todo campo é obrigatório: o SQL não sabe sumir com o :marcador sozinho.'
      : 'Some uma linha para cada e diga de onde vem o valor.'
  return `${cortar(nomes.join(', '), 120)}: ${semValor} Sem valor, ela recusa a chamada e a conversa vai para uma pessoa. ${saida}`
}
