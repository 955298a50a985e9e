import { resolverAcesso } from '#main/agents/guarda/acesso'
import { mensagemDoErro } from '#main/base/erros'
import { apara } from '#main/base/texto'
import { verificarCaminho } from '#main/caminhos/caminho-real'
import { chaveTexto, dentroDe } from '#main/caminhos/caminhos'
import { colunasDaConsulta } from '#main/conexoes/bancos/consultas'
import { editarArquivo, lerArquivoDeConexoes } from '#main/conexoes/editor/linhas'
import { conexoesParaTela } from '#main/conexoes/editor/na-tela'
import { removerConexaoDoGestor } from '#main/conexoes/editor/remover'
import { revisarCadastroDoGestor } from '#main/conexoes/editor/revisao'
import { salvarConexaoDoGestor } from '#main/conexoes/editor/salvar'
import { testarConexaoDoGestor } from '#main/conexoes/editor/teste'
import { type Linha, obrelasLiberadas } from '#main/conexoes/registro/campos'
import { catalogo, recarregarIntegracoes } from '#main/conexoes/registro/catalogo'
import { consultasDaObrela, planilhasDaObrela } from '#main/conexoes/registro/liberadas'
import { ehPlanilha, SO_ABRO_PLANILHA } from '#main/conexoes/registro/planilha'
import { levarComAPasta } from '#main/equipe/com-a-pasta'
import { procurarPastasDoGestor } from '#main/plataforma/aplicativo'
import { store } from '#main/store/store'
import { win } from '#main/tela/janela-principal'
import { escolherArquivo } from '#main/tela/seletor/seletores'
import { podeResponderWhatsApp } from '#shared/acessos'
import type { Atendentes, CaminhoEscolhido } from '#shared/canais'
import {
  EXTENSOES_DE_PLANILHA,
  type ListaDeConexoes,
  type RespostaDeConexoes,
  type TesteDeConexao,
} from '#shared/conexoes'
import { nomeDaObrela } from '#shared/obrelas'
import { caminhoDoPainel } from '#shared/telas'

export const canaisDasConexoes = {
  'conexoes:listar': async () => {
    // Antes: a planilha que foi com a Área de Trabalho pareceria perdida.
    await procurarPastasDoGestor()
    await levarComAPasta().catch((erro) => console.error('[conexoes] não segui as pastas:', erro))
    return listar()
  },
  'conexoes:salvar': mudanca(
    salvarConexaoDoGestor,
    (erro) => `Não consegui salvar agora (${erro}). Nada foi alterado.`,
  ),
  'conexoes:remover': mudanca(removerConexaoDoGestor, (erro) => `Não consegui remover agora (${erro}).`),
  'conexoes:revisar': mudanca(
    revisarCadastroDoGestor,
    (erro) => `Não consegui gravar essa mudança agora (${erro}). Nada foi alterado.`,
  ),
  'conexoes:criadoras': mudanca(
    salvarCriadorasDoGestor,
    (erro) => `Não consegui gravar isso agora (${erro}). Nada foi alterado.`,
  ),
  'conexoes:testar': testar,
  'conexoes:colunas': colunasDaConsulta,
  'conexoes:semDono': semDono,
  'conexoes:escolherPlanilha': escolherPlanilha,
} satisfies Atendentes

function listar(): ListaDeConexoes {
  try {
    // Quem consertou o arquivo ou destravou o chaveiro volta a esta tela, e não precisa reabrir o aplicativo.
    if (catalogo().problemas.length > 0 && lerArquivoDeConexoes().ok) recarregarIntegracoes()
    return conexoesParaTela(planilhaForaDasPastas)
  } catch (erro) {
    console.error('[conexoes] não montei a lista:', erro)
    const problema = `Não consegui ler suas conexões agora (${mensagemDoErro(erro)}).`
    return { conexoes: [], problemas: [problema], criadoras: null }
  }
}

/** A tela nunca é a fonte da verdade: toda resposta leva a lista relida do arquivo. */
function mudanca<Pedido>(mudar: (pedido: Pedido) => string | null, seFalhar: (erro: string) => string) {
  return (pedido: Pedido): RespostaDeConexoes => {
    try {
      const erro = mudar(pedido)
      return erro ? { ok: false, erro, ...listar() } : { ok: true, ...listar() }
    } catch (erro) {
      console.error('[conexoes] a mudança falhou:', erro)
      return { ok: false, erro: seFalhar(mensagemDoErro(erro)), conexoes: [], problemas: [], criadoras: null }
    }
  }
}

function salvarCriadorasDoGestor(ids: string[]): string | null {
  const criadoras = obrelasLiberadas(ids).filter((id) => store.getAnt(id)?.hired)
  const erro = editarArquivo((arquivo) => {
    arquivo.criadoras = criadoras
    return null
  })
  if (!erro) console.log(`[conexoes] podem criar conexão: ${criadoras.join(', ') || '(ninguém)'}`)
  return erro
}

async function testar(id: string): Promise<TesteDeConexao> {
  try {
    return await testarConexaoDoGestor(id, planilhaForaDasPastas)
  } catch (erro) {
    console.error('[conexoes] o teste falhou:', erro)
    return { ok: false, mensagem: `Não consegui testar agora (${mensagemDoErro(erro)}).` }
  }
}

function semDono(): string[] {
  const atendem = store.listAnts().filter((ant) => ant.hired && podeResponderWhatsApp(ant))
  const alcancadas = atendem.flatMap(({ id }) => [
    ...planilhasDaObrela(id).map((planilha) => ({ ...planilha, assunto: `planilha ${planilha.nome}` })),
    ...consultasDaObrela(id)
      .filter(({ escrita }) => !escrita)
      .map((consulta) => ({ ...consulta, assunto: `consulta ${consulta.nome}` })),
  ])
  const faltam = alcancadas.filter(
    ({ somenteGestor, linhasDe }) => !somenteGestor && linhasDe.de === 'a-dizer',
  )
  return [...new Set(faltam.map(({ assunto }) => assunto))]
}

async function escolherPlanilha(): Promise<CaminhoEscolhido> {
  const caminho = await escolherArquivo({
    titulo: 'Escolha a planilha que a Obrela pode consultar',
    botao: 'Usar esta planilha',
    filtros: [
      { nome: 'Planilhas', extensoes: [...EXTENSOES_DE_PLANILHA] },
      { nome: 'Todos os arquivos', extensoes: ['*'] },
    ],
    dona: win,
  })
  if (!caminho) return null
  const erro = ehPlanilha(caminho)
    ? await verificarCaminho(caminho, 'liberar')
    : `${SO_ABRO_PLANILHA} no Excel.`
  return erro ? { erro } : { caminho }
}

function planilhaForaDasPastas(planilha: Linha): string | null {
  const arquivo = apara(planilha.arquivo)
  const obrelas = obrelasLiberadas(planilha.obrelas).flatMap((id) => store.getAnt(id) ?? [])
  const [primeira] = obrelas
  if (!arquivo || !primeira) return null
  const pastas = obrelas.flatMap((ant) => resolverAcesso(ant).pastasLeitura)
  if (pastas.some((pasta) => dentroDe(chaveTexto(arquivo), chaveTexto(pasta)))) return null
  const nomes = obrelas.map(nomeDaObrela).join(', ')
  return `o arquivo não está em nenhuma pasta liberada para ${nomes} — libere a pasta em ${caminhoDoPainel(nomeDaObrela(primeira), 'acessos')}, senão a Obrela não consegue abrir a planilha.`
}
