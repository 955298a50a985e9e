import { comTelefone, quemDizSer } from '#main/agents/entradas/whatsapp/lote'
import { quemEscreveu } from '#main/agents/prompt/fichas'
import { chaveDaConversa } from '#main/base/conversa'
import { quandoCurto } from '#main/base/tempo'
import { enumerar } from '#main/base/texto'
import { deixarRecado } from '#main/colonia/colonia'
import { getRuntime } from '#main/equipe/runtimes'
import { aplicativoFechando } from '#main/plataforma/ciclo/ciclo'
import type { EmAberto } from '#main/store/conversas/em-aberto'
import { store } from '#main/store/store'
import { avisarTela } from '#main/tela/janela-principal'
import { explicarNoFeed } from '#main/tela/mensagens'
import { notify } from '#main/tela/notificacoes'
import type { Atendentes } from '#shared/canais'
import { podeTerChegado } from '#shared/mensagens'
import { TELAS } from '#shared/telas'
import { rotuloDoNumero } from './atendente'
import { papeisDaEquipe } from './papeis'
import type { Recebida } from './recebida'

/** O gestor sabe do primeiro na hora; dos seguintes, juntos, de dez em dez minutos. */
const JANELA_DO_AVISO = 10 * 60_000
const FECHOU =
  'O aplicativo fechou, ou o computador desligou, antes de alguém responder. Responda pelo celular da empresa.'

const LIMPOU = 'Você limpou o feed antes de alguém responder. Responda pelo celular da empresa.'

/** Enquanto corre, quem se perde espera por ela. */
let janela: NodeJS.Timeout | undefined

export const canaisDoEmAberto = { 'whatsapp:esperandoResposta': quantosEsperam } satisfies Atendentes

/** Do começo: se o aplicativo cair, é por aqui que ele sabe quem esperava. Em um grupo ninguém espera resposta. */
export function deixarEmAberto(recebida: Recebida): void {
  if (!recebida.emGrupo && !recebida.doGestor) store.deixarEmAberto(anotacaoDe(recebida))
}

export const fecharMensagem = ({ idNoFeed }: Recebida): void => fechar(({ id }) => id === idNoFeed)

/** O que ele ouviu responde também o que tinha escrito antes. */
export function fecharConversa(recebida: Recebida): void {
  const chave = chaveDaConversa(recebida)
  fechar((uma) => chaveDaConversa(uma) === chave && uma.chegouEm <= recebida.chegouEm)
}

/** `semPressa`, de quem ouviu o que fazer: se ele escrever de novo e for atendido, não há o que contar. */
export function contarPerdida(
  recebida: Recebida,
  porque: string,
  semPressa: boolean,
  obrelaId?: string,
): void {
  if (recebida.emGrupo || recebida.doGestor) return
  store.deixarEmAberto({ ...anotacaoDe(recebida), porque, ...(obrelaId && { obrelaId }) })
  avisarTela('talvim:antsChanged')
  if (semPressa) setTimeout(() => janela ?? contarPerdidas(), JANELA_DO_AVISO).unref()
  // As mensagens seguidas de um cliente terminam juntas.
  else janela ??= setTimeout(contarPerdidas)
}

/** Antes de limpar o feed, que era onde o gestor os via; responde quem os conta depois. */
export function guardarQuemALimpezaDeixa(): () => void {
  const porContar = store.emAberto().filter(({ contado }) => !contado)
  return () => {
    for (const uma of porContar) store.deixarEmAberto({ ...uma, porque: uma.porque ?? LIMPOU })
    contarPerdidas()
  }
}

/** Na abertura: quem era atendido, ou esperava a vez, quando o aplicativo fechou ou caiu. */
export function contarQuemFicouNoMeio(): void {
  const comOMenu = new Set(store.esperasDoMenu().map(chaveDaConversa))
  for (const uma of store.emAberto()) {
    // O menu ainda vai responder a este.
    if (!uma.porque && comOMenu.has(chaveDaConversa(uma))) fechar(({ id }) => id === uma.id)
    else if (!uma.porque) {
      store.deixarEmAberto({ ...uma, porque: FECHOU })
      explicarNoFeed(uma.id, FECHOU)
    }
  }
  contarPerdidas()
}

/** Por Obrela, enquanto o feed mostra a mensagem ou o gestor não leu o recado. */
export function perdidasPorVer(): Record<string, string> {
  const naoLidas = store.naoLidas()
  const linhas: Record<string, string> = {}
  for (const uma of store.emAberto()) {
    const dona = uma.porque && quemConta(uma)
    if (!dona || store.donoDaConversa(uma) === 'humano') continue
    if (store.mensagemDoFeed(uma.id) || naoLidas[dona]) linhas[dona] = uma.porque ?? ''
  }
  return linhas
}

function quantosEsperam(): number {
  return new Set(store.emAberto().flatMap((uma) => (uma.porque ? [] : [chaveDaConversa(uma)]))).size
}

function fechar(sai: (uma: EmAberto) => boolean): void {
  if (store.fecharEmAberto(sai).some(({ porque }) => porque)) avisarTela('talvim:antsChanged')
}

const anotacaoDe = ({ idNoFeed: id, slot, chatId, quem: nome, chegouEm }: Recebida): EmAberto => ({
  id,
  slot,
  chatId,
  nome,
  chegouEm,
})

/** De quem não chegou a uma Obrela, ou era de uma que saiu, conta a primeira que responderia. */
function quemConta({ obrelaId, slot }: EmAberto): string | undefined {
  const contratadas = store.listAnts().filter(({ hired }) => hired)
  const dela = contratadas.find(({ id }) => id === obrelaId)
  return (dela ?? papeisDaEquipe(contratadas, slot).respondem[0] ?? contratadas[0])?.id
}

function contarPerdidas(): void {
  // O que falta contar fica para a próxima abertura.
  if (aplicativoFechando()) return
  const novas = store.emAberto().filter(({ porque, contado }) => porque && !contado)
  clearTimeout(janela)
  janela = novas.length > 0 ? setTimeout(contarPerdidas, JANELA_DO_AVISO).unref() : undefined
  if (!janela) return

  const donas = [...new Set(novas.flatMap((uma) => quemConta(uma) ?? []))]
  for (const id of donas) deixarORecado(id, umaPorPessoa(novas.filter((uma) => quemConta(uma) === id)))
  for (const uma of novas) store.deixarEmAberto({ ...uma, contado: true })
  avisar(umaPorPessoa(novas), enumerar(donas.map((id) => store.nomeDe(id))))
}

function avisar(perdidas: EmAberto[], donas: string): void {
  const [{ porque = '' } = {}] = perdidas
  const talvez = perdidas.some((uma) => podeTerChegado(uma.porque ?? ''))
  const ficaram = talvez ? 'podem ter ficado' : 'ficaram'
  if (perdidas.length === 1) notify(`Um cliente ${talvez ? 'pode ter ficado' : 'ficou'} sem resposta`, porque)
  else
    notify(
      `${perdidas.length} clientes ${ficaram} sem resposta`,
      `Quem são, a que horas escreveram e por quê está na conversa com ${donas}, no ${TELAS.obreleiro}.`,
    )
}

/** A mais nova de cada uma. */
const umaPorPessoa = (lista: EmAberto[]): EmAberto[] => [
  ...new Map(lista.map((uma) => [uma.chatId ? chaveDaConversa(uma) : uma.nome, uma])).values(),
]

function deixarORecado(obrelaId: string, perdidas: EmAberto[]): void {
  const temVariosNumeros = store.numerosDeWhatsApp().length > 1
  const linhas = perdidas.map(({ nome, chatId, slot, chegouEm, porque }) => {
    const quem = comTelefone(quemDizSer(quemEscreveu(getRuntime(obrelaId), nome, chatId)), chatId)
    // Cada número pode estar em um celular.
    const onde = temVariosNumeros ? `, no número "${rotuloDoNumero(slot)}"` : ''
    return `- ${quem}${onde}, ${quandoCurto(chegouEm, Date.now())}: ${porque}`
  })
  // O nome, quem escreve escolhe.
  deixarRecado(obrelaId, 'Confira estes clientes no WhatsApp', linhas.join('\n'), {
    deFora: true,
    deContato: true,
  })
}
