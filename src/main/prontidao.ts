import { iniciarConsolidacao } from '#main/agents/consolidacao/consolidacao'
import { TRILHA_DO_WHATSAPP, TRILHA_GERAL } from '#main/agents/consolidacao/trilhas'
import { podarOrigens } from '#main/agents/origens/registro-de-origens'
import { registrarAtualizacoes } from '#main/aplicativo/atualizacoes/atualizacoes'
import { darBoasVindas, reiniciarLimpo } from '#main/aplicativo/contas'
import { avisarDaMudancaPelaMetade } from '#main/aplicativo/mudanca/tela'
import { conferirNumeroVinculado, FALHA_DA_CONFERENCIA } from '#main/aplicativo/whatsapp/numero-vinculado'
import { semEsperar } from '#main/base/sem-esperar'
import { aquecerAcessos } from '#main/caminhos/caminho-real'
import { reiniciarBuscaGrupo } from '#main/chegada/busca-do-grupo'
import { onWahaMessage } from '#main/chegada/chegada'
import { contarQuemFicouNoMeio } from '#main/chegada/em-aberto'
import { anotarQueEstaAberto, contarQueFicouFechado } from '#main/chegada/ficou-fechado'
import { tiqueDasFilas } from '#main/chegada/filas'
import { avisoAmbiente, getWsUrl } from '#main/conta/configuracao'
import { chaveAtiva, clienteDaContaAtiva } from '#main/conta/conta'
import { lembrarContaJaAberta } from '#main/conta/contas-lembradas'
import { contarPedidosInterrompidos } from '#main/conversa/pedidos-interrompidos'
import { contarOQueFicouSaindo } from '#main/decisoes/decidir'
import { contarQueEsteveFechado, dizerOQueFalta, levarOQueFicouNaTela } from '#main/decisoes/no-celular'
import { conferirDecisoes } from '#main/decisoes/validade'
import { garantirPastasDeEntrega, pastaDeEntregas } from '#main/entregas/pastas-de-entrega'
import { podarRecebidos } from '#main/entregas/recebidos'
import { levarComAPasta } from '#main/equipe/com-a-pasta'
import { iniciarExpediente } from '#main/equipe/expediente'
import { lembrarPastasLiberadas } from '#main/equipe/liberacao-de-pastas'
import { podarDoGestor } from '#main/gestor/mandou/apagar'
import { selarChave } from '#main/gestor/token/autenticador'
import { onEstadoRelay } from '#main/integrations/avisos-do-relay'
import { buscarCatalogo } from '#main/integrations/catalogo'
import { connectRelay } from '#main/integrations/relay'
import { startWebhookServer } from '#main/integrations/webhook'
import { apagarLoginsDasAutomacoes } from '#main/navegador/janelas'
import { configurarNavegacao } from '#main/navegador/navegacao'
import { procurarPastasDoGestor } from '#main/plataforma/aplicativo'
import { aplicativoFechando, marcarPronto } from '#main/plataforma/ciclo/ciclo'
import { caixaDeErro } from '#main/plataforma/perguntas/perguntas'
import { contarAsQueCairam } from '#main/receitas/execucoes'
import { RETENCAO_FEED_MS } from '#main/store/retencao/retencao'
import { store } from '#main/store/store'
import { iniciarTarefas } from '#main/tarefas/tique'
import { avisarDaRecuperacao, vigiarGravacao } from '#main/tela/gravacao'
import { avisarTela, createWindow, esperarJanela, win } from '#main/tela/janela-principal'
import { notify } from '#main/tela/notificacoes'
import { completarEnderecosDoPiloto } from '#main/whatsapp/enderecos-do-piloto'
import {
  conferirNumerosDaEmpresa,
  iniciarNumerosDaEmpresa,
  relerNumerosDaEmpresa,
} from '#main/whatsapp/numeros-da-empresa'
import { conferirPassesVencidos } from '#main/whatsapp/passes-vencidos'
import { conferirAvisoDeQuemEspera } from '#main/whatsapp/quem-espera'

const INTERVALO_DAS_FILAS = 60_000
const INTERVALO_PODA_FEED = 60_000
const INTERVALO_VENCIMENTO_PASSE = 60_000
const INTERVALO_DE_ABERTO = 60_000
const INTERVALO_DAS_DECISOES = 60_000
const INTERVALO_CONFERENCIA_VINCULO = 60_000
const INTERVALO_DO_CATALOGO = 5 * 60_000
const INTERVALO_DOS_REGISTROS = 15 * 60_000

const FALHA_DOS_NUMEROS = '[whatsapp] não li os números da empresa:'
const FALHA_DOS_REGISTROS = '[registros] os antigos continuam no estado:'
const FALHA_COM_A_PASTA = '[acessos] o que foi com Documentos, ou com a Área de Trabalho, ficou para trás:'
const FALHA_DO_QUE_ELE_MANDOU = '[do-gestor] não tirei o que tinha de sair:'

/** A ordem importa. Cada passo se defende sozinho: um que falha não impede os seguintes. */
export async function quandoPronto(): Promise<void> {
  await Promise.all([createWindow(), procurarPastasDoGestor()])
  win?.aoRecarregarQuebrada(reiniciarLimpo)
  marcarPronto()

  passo('[store] não comecei a vigiar a gravação:', vigiarGravacao)
  passo('[store] não avisei da recuperação:', avisarDaRecuperacao)
  passo('[mudanca] não avisei que ela ficou pela metade:', avisarDaMudancaPelaMetade)
  // Antes de ele poder autorizar outra: as que estão saindo agora são do processo anterior.
  passo('[decisoes] não contei do que ficou saindo:', contarOQueFicouSaindo)
  // Antes de sair o que venceu com o aplicativo fechado: também disso ele pode ter escrito que sim.
  passo('[decisoes] não anotei o que ele pode ter respondido:', contarQueEsteveFechado)
  passo('[decisoes] não conferi as que esperam por ele:', conferirDecisoes)
  passo('[chat] não contei dos pedidos que ficaram no meio:', contarPedidosInterrompidos)
  passo('[receitas] não contei das automações que ficaram no meio:', contarAsQueCairam)
  passo('[acessos] não lembrei as pastas liberadas:', lembrarPastasLiberadas)
  const acessos = aquecerAcessos()
  passo('[acessos] aquecimento falhou', () => acessos)
  passo('[contas] não lembrei a conta aberta:', () =>
    lembrarContaJaAberta(chaveAtiva(), clienteDaContaAtiva()),
  )
  passo('[token] não selei a chave do autenticador:', selarChave)
  // Depois dos acessos: só então se sabe se Documentos fica em um disco de rede.
  passo('[entregas] não preparei as pastas:', () =>
    acessos.then(prepararPastasDeEntrega, prepararPastasDeEntrega),
  )
  passo(FALHA_COM_A_PASTA, () => acessos.then(levarComAPasta))
  passo('[piloto] não consegui resolver endereços na abertura', resolverEnderecosDoPiloto)
  aCada(INTERVALO_DAS_FILAS, '[fila] o tique das filas falhou:', tiqueDasFilas)
  passo('[navegador] não apliquei a escolha do gestor:', () =>
    configurarNavegacao(store.navegacaoWebLigada()),
  )
  passo('[navegador] não apaguei os logins antigos das automações:', apagarLoginsDasAutomacoes)
  passo('[webhook] não subiu:', () => startWebhookServer(onWahaMessage))
  // O aviso de quem espera, que vem depois, fica por cima deste.
  if (chaveAtiva()) passo('[whatsapp] não contei que o aplicativo ficou fechado:', contarQueFicouFechado)
  // Antes do relay: o que chegar agora ainda vai ser respondido.
  passo('[whatsapp] não contei quem ficou no meio:', contarQuemFicouNoMeio)
  iniciarCanaisWhatsApp()
  passo('[decisoes] não disse ao celular dele o que faltava:', dizerOQueFalta)
  passo(FALHA_DO_QUE_ELE_MANDOU, podarDoGestor)
  aCada(INTERVALO_PODA_FEED, '[retenção] falhou:', podarPorTempo)
  passo(FALHA_DOS_REGISTROS, () => store.arquivarRegistros())
  aCada(INTERVALO_DOS_REGISTROS, FALHA_DOS_REGISTROS, () => store.arquivarRegistros())
  aCada(INTERVALO_DAS_DECISOES, '[decisoes] não conferi as que esperam por ele:', conferirDecisoes)
  aCada(INTERVALO_DAS_DECISOES, '[decisoes] não levei ao celular as da tela:', levarOQueFicouNaTela)
  aCada(INTERVALO_VENCIMENTO_PASSE, '[passe] não conferi os vencidos:', conferirPassesVencidos)
  aCada(INTERVALO_CONFERENCIA_VINCULO, FALHA_DA_CONFERENCIA, conferirNumeroVinculado)
  aCada(INTERVALO_CONFERENCIA_VINCULO, FALHA_DOS_NUMEROS, conferirNumerosDaEmpresa)
  aCada(INTERVALO_DO_CATALOGO, '[catalogo] atualização falhou:', sincronizarCatalogo)
  passo('[expediente] não comecei a conferir os horários:', iniciarExpediente)
  // Depois do expediente: elas dizem se a equipe já trabalha.
  passo('[contas] não dei as boas-vindas:', darBoasVindas)
  // Depois do expediente: antes dele ninguém está de serviço, e a tarefa atrasada gastaria o dia em uma recusa.
  passo('[tarefas] não comecei a conferir os horários:', iniciarTarefas)
  passo('[consolidar] não marquei os resumos:', () => iniciarConsolidacao(TRILHA_GERAL))
  passo('[consolidar] não marquei os resumos do WhatsApp:', () => iniciarConsolidacao(TRILHA_DO_WHATSAPP))
  passo('[atualizacoes] não marquei as buscas:', registrarAtualizacoes)
  passo('[config] não mostrei o aviso:', avisarConfiguracaoIgnorada)
}

/** Entrar em uma conta reabre o aplicativo, e é o processo novo que liga tudo isto. */
function iniciarCanaisWhatsApp(): void {
  if (!chaveAtiva()) return
  aCada(INTERVALO_DE_ABERTO, '[whatsapp] não anotei que estou aberto:', anotarQueEstaAberto)
  // Antes do relay: a primeira mensagem pode ser de um número para o outro.
  passo(FALHA_DOS_NUMEROS, iniciarNumerosDaEmpresa)
  passo('[relay] não liguei:', () =>
    connectRelay(getWsUrl(), onWahaMessage, onEstadoRelay, relerNumerosDaEmpresa),
  )
  passo('[whatsapp] não comecei a procurar o grupo:', reiniciarBuscaGrupo)
  passo('[whatsapp] conferência do número vinculado na abertura falhou:', conferirNumeroVinculado)
  passo('[catalogo] não busquei o Book:', buscarCatalogoNaAbertura)
}

function passo(etiqueta: string, fazer: () => unknown): void {
  semEsperar(Promise.resolve().then(fazer), etiqueta)
}

function aCada(intervalo: number, etiqueta: string, fazer: () => unknown): void {
  setInterval(() => passo(etiqueta, fazer), intervalo).unref()
}

async function prepararPastasDeEntrega(): Promise<void> {
  const contratadas = store.listAnts().filter(({ hired }) => hired)
  const prontas = await Promise.all(contratadas.map(({ id }) => garantirPastasDeEntrega(id)))
  if (prontas.includes(false))
    notify(
      'As Obrelas não têm onde entregar',
      `O Talvim não consegue gravar em "${pastaDeEntregas()}". Libere essa pasta e abra-o de novo.`,
    )
}

async function acompanharPastas(): Promise<void> {
  const antes = pastaDeEntregas()
  await procurarPastasDoGestor()
  if (pastaDeEntregas() !== antes) await prepararPastasDeEntrega()
  passo(FALHA_COM_A_PASTA, levarComAPasta)
}

async function resolverEnderecosDoPiloto(): Promise<void> {
  const quantos = await completarEnderecosDoPiloto()
  if (quantos > 0)
    console.log(`[piloto] endereço resolvido para ${quantos} contato(s) que tinham só telefone`)
}

async function buscarCatalogoNaAbertura(): Promise<void> {
  const quantas = await sincronizarCatalogo()
  if (quantas > 0) console.log(`🐜 Book atualizado do servidor: ${quantas} Obrelas`)
}

async function sincronizarCatalogo(): Promise<number> {
  const catalogo = await buscarCatalogo()
  // Na troca de conta, o que ele mudasse fora do estado já cairia na pasta da outra.
  if (!catalogo?.length || aplicativoFechando()) return 0
  store.sincronizarCatalogo(catalogo)
  avisarTela('talvim:antsChanged')
  return catalogo.length
}

function podarPorTempo(): void {
  passo('[origens] limpeza falhou:', podarMarcas)
  passo(FALHA_DO_QUE_ELE_MANDOU, podarDoGestor)
  const mensagens = store.podarFeedWhatsApp()
  conferirAvisoDeQuemEspera()
  if (mensagens > 0) avisarTela('talvim:feedEncolheu')
  const arquivos = podarRecebidos()
  if (mensagens === 0 && arquivos === 0) return
  const apagados = arquivos > 0 ? `, ${arquivos} arquivo(s) recebido(s) apagado(s)` : ''
  console.log(
    `[whatsapp] retenção de ${RETENCAO_FEED_MS / 60_000} min: ${mensagens} mensagem(ns) saíram do feed${apagados}`,
  )
}

async function podarMarcas(): Promise<void> {
  // Antes: o que foi com Documentos para outro lugar pareceria apagado.
  await acompanharPastas()
  const marcas = await podarOrigens()
  if (marcas > 0) console.log(`[origens] ${marcas} marca(s) de arquivo que não existe mais saíram`)
}

async function avisarConfiguracaoIgnorada(): Promise<void> {
  const aviso = avisoAmbiente()
  if (!aviso) return
  await esperarJanela()
  await caixaDeErro(aviso.titulo, aviso.detalhe)
}
