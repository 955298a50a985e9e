import { PARADAS, porQueEstaParada } from '#main/agents/execucao/parada'
import { quemEscreveu } from '#main/colonia/envios'
import { aplicativoFechando } from '#main/plataforma/ciclo/ciclo'
import { lerCortesia } from '#main/store/menu/cortesia'
import { store } from '#main/store/store'
import { avisarTela } from '#main/tela/janela-principal'
import { explicarNoFeed } from '#main/tela/mensagens'
import { notify } from '#main/tela/notificacoes'
import { dizerPorQueParou, type PorQueParou } from '#main/whatsapp/por-que-parou'
import { explicarSaida } from '#main/whatsapp/saidas'
import { podeResponderWhatsApp } from '#shared/acessos'
import type { Atendentes } from '#shared/canais'
import { descreverExpediente } from '#shared/expediente'
import { type Ant, nomeDaObrela } from '#shared/obrelas'
import { menuSemQuemAssine, rotuloDoNumero } from './atendente'
import { contarPerdida, deixarEmAberto, fecharConversa, fecharMensagem, perdidasPorVer } from './em-aberto'
import { EXPLICACOES, type Situacao } from './explicacoes'
import { marcarComHumano } from './feed'
import { avisarQuemFicouNoMeio } from './fim-do-horario'
import { type Desfecho, porQueNaoRecebe } from './papeis'
import { faltaDeQuemSaiu, passarQuemElaAtendia } from './quem-saiu'
import type { Recebida } from './recebida'

/** Quem também responde no número e não estava, quando as que trabalhavam deixaram a mensagem passar. */
type Ausente = { ant: Ant; estava: string }

/** O desfecho que uma mensagem teria agora com ela. */
type DeUma = Desfecho & { ant: Ant }

/** Um número em que há gente sem resposta. */
type Silencio = { ultimo: Desfecho; faltavam: Ausente[]; chegouEm: string }

/** Do mais perto ao mais longe de atender. Qualquer outro motivo é de quem chegou a tentar. */
const ANTES_DE_TENTAR: PorQueParou[] = [
  'parada',
  'fora-do-expediente',
  'pausada',
  'sem-responder',
  'sem-ler',
  'sem-ordens',
  'nao-contratada',
]

const COMO_ESTAVA: Partial<Record<PorQueParou, string>> = {
  'fora-do-expediente': 'fora do expediente',
  pausada: 'pausada',
}
/** Dizem menos do que a falha de uma colega. */
const LEU_E_DEIXOU: PorQueParou[] = ['terminou-sem-enviar', 'ignorada']
const DO_MAIS_PERTO = [...LEU_E_DEIXOU, ...ANTES_DE_TENTAR]
const COM_HUMANO: PorQueParou[] = ['com-humano', 'passou-para-humano', 'passou-para-humano-no-menu']

/** Só na memória: depois de reabrir, a próxima mensagem diz de novo. */
const silencios = new Map<number, Silencio>()
/** O dia em que o gestor foi avisado de cada motivo, em cada número. Não sai com o silêncio, que pode voltar logo. */
const avisados = new Map<string, string>()

export const canaisDaSemResposta = { 'whatsapp:semResposta': linhasDaEquipe } satisfies Atendentes

/** De uma mensagem que parou antes das Obrelas ou, com `ant`, que era só dela: sem motivo, ela a atendeu. */
export function contarDesfecho(recebida: Recebida, parou: PorQueParou | undefined, ant?: Ant): void {
  dizerPorQueParou(parou, ant?.id)
  if (parou || ant) contarSeNinguemRespondeu(recebida, [{ ant, parou }])
}

/** Ela ainda pode ser atendida, se alguém voltar logo; o gestor não espera para saber. */
export function contarQueParouComElaNaFila(recebida: Recebida, ant: Ant): void {
  contarSeNinguemRespondeu(recebida, [{ ant, parou: 'parada' }])
  deixarEmAberto(recebida)
}

/** O único lugar que decide por que ninguém respondeu: o feed, a linha dela e o aviso partem do mesmo motivo. */
export function contarSeNinguemRespondeu(recebida: Recebida, desfechos: Desfecho[]): void {
  // Ninguém mais vai responder: quem ficou no meio, a próxima abertura conta.
  if (aplicativoFechando()) return
  const { slot, idNoFeed } = recebida
  const atendeu = desfechos.find(({ parou }) => !parou)
  if (atendeu) {
    // O que ela leu enquanto respondia à anterior não tem uma resposta só sua; o menu também responde por ela.
    if (atendeu.ant && !store.mensagemDoFeed(idNoFeed)?.respondida)
      store.marcarRespondidaNoFeed(idNoFeed, atendeu.ant.id, new Date())
    fecharConversa(recebida)
    encerrarSilencio(recebida)
    contarAParteQueFaltou(recebida, desfechos)
    return
  }
  avisarQuemFicouNoMeio(
    recebida,
    desfechos.flatMap(({ ant, parou }) => (ant && parou === 'fora-do-expediente' ? [ant] : [])),
  )
  const comOQueFaltava = desfechos.map((desfecho) => comOQueFaltaAParada(desfecho, slot))
  const { ant, parou = 'nao-contratada' } = comOMenuParado(quemChegouMaisPerto(comOQueFaltava), slot)
  // Com `ant`, ela a recebeu: a conversa pode ter passado para uma pessoa justamente por esta mensagem.
  if (!ant && COM_HUMANO.includes(parou)) marcarComHumano(idNoFeed)
  // O recado diz também o que ele queria antes.
  if (parou === 'recado') fecharConversa(recebida)
  // O menu ainda vai responder, e diz como terminou.
  else if (parou !== 'menu-guiado') fecharMensagem(recebida)
  const explicacao = EXPLICACOES[parou]
  if (!explicacao) return
  const esperava = !soSeDespede(recebida)
  if (esperava && (DO_MAIS_PERTO.includes(parou) || desfechos.some((uma) => uma.parou === 'demitida')))
    passarQuemElaAtendia(recebida, desfechos)
  const faltavam = quemMaisFaltava(parou, comOQueFaltava)
  const frases = [
    ...quemMaisLeu({ ant, parou }, comOQueFaltava).map(
      (outra) => `${nomeDaObrela(outra)} também leu e não respondeu.`,
    ),
    ...faltavam.map(
      (outra) => `${nomeDaObrela(outra.ant)}, que também responde aqui, estava ${outra.estava}.`,
    ),
  ]
  const semDona =
    esperava && faltavam.length === 0 && LEU_E_DEIXOU.includes(parou) ? faltaDeQuemSaiu(recebida) : ''
  if (semDona) frases.push(semDona)
  // Enquanto esta era lida, outra pode ter escrito a ele a pedido do gestor.
  const { respondida } = store.mensagemDoFeed(idNoFeed) ?? {}
  if (respondida) frases.push(quemEscreveu(respondida.por, new Date(respondida.em)))
  explicarNoFeed(idNoFeed, [explicacao.dizer(situacaoDe(ant, slot)), ...frases].join(' '))
  // Um "obrigado" que ela deixou passar não esperava por nenhuma colega.
  if (faltavam.length > 0 && !esperava) return
  if (semDona || explicacao.alarme === 'a-cada-vez' || explicacao.alarme === 'se-ninguem-atender') {
    const semPressa = explicacao.alarme === 'se-ninguem-atender'
    contarPerdida(recebida, semDona || oQueFalta({ ant, parou }, slot), semPressa, ant?.id)
    // Ela tentou: o que faltava antes já não falta.
    encerrarSilencio(recebida)
    return
  }
  if (explicacao.alarme || ANTES_DE_TENTAR.includes(parou) || faltavam.length > 0)
    lembrarSilencio(recebida, { ant, parou }, faltavam)
  // Quem leu e não quis responder também mostra que não falta nada.
  else if (ant) encerrarSilencio(recebida)
  if (explicacao.alarme) avisarUmaVezNoDia(slot, parou, oQueFalta({ ant, parou }, slot))
}

/** Os assuntos são divididos: a resposta de uma não traz o que cabia à que falhou. */
function contarAParteQueFaltou({ slot, idNoFeed }: Recebida, desfechos: Desfecho[]): void {
  const falhou = desfechos.find((desfecho) => desfecho.parou && distancia(desfecho) < 0)
  const explicacao = falhou?.parou && EXPLICACOES[falhou.parou]
  if (!explicacao) return
  const respondeu = desfechos.find(({ parou }) => !parou)?.ant
  explicarNoFeed(
    idNoFeed,
    `${explicacao.dizer(situacaoDe(falhou.ant, slot))} ${situacaoDe(respondeu, slot).ela} respondeu o que cabia a ela: veja na conversa se faltou algo.`,
  )
}

/** Cada uma pode ter deixado a mensagem para a outra: as ordens a mudar são as de qualquer delas. */
function quemMaisLeu({ ant, parou }: Desfecho, desfechos: Desfecho[]): Ant[] {
  const leuEDeixou = (fim?: PorQueParou) => fim !== undefined && LEU_E_DEIXOU.includes(fim)
  if (!leuEDeixou(parou)) return []
  return desfechos.flatMap((outra) =>
    outra.ant && outra.ant !== ant && leuEDeixou(outra.parou) ? [outra.ant] : [],
  )
}

/** O que as ordens de uma deixaram passar podia ser de outra, que não estava lá. */
function quemMaisFaltava(parou: PorQueParou, desfechos: Desfecho[]): Ausente[] {
  if (!LEU_E_DEIXOU.includes(parou)) return []
  return desfechos.flatMap((outra) => {
    const estava = outra.parou && COMO_ESTAVA[outra.parou]
    return outra.ant && estava ? { ant: outra.ant, estava } : []
  })
}

function soSeDespede({ texto }: Recebida): boolean {
  const cortesia = lerCortesia(texto)
  return cortesia === 'agradecimento' || cortesia === 'aceno'
}

function lembrarSilencio({ slot, chegouEm }: Recebida, ultimo: Desfecho, faltavam: Ausente[] = []): void {
  const antes = silencios.get(slot)
  const silencio = { ultimo, faltavam, chegouEm }
  silencios.set(slot, silencio)
  if (!antes || deQuemFala(antes) !== deQuemFala(silencio)) avisarTela('talvim:antsChanged')
}

const deQuemFala = ({ ultimo, faltavam }: Silencio): string =>
  [ultimo.parou, ultimo.ant?.id, ...faltavam.map(({ ant }) => ant.id)].join(' ')

function encerrarSilencio({ slot, chegouEm }: Recebida): void {
  const silencio = silencios.get(slot)
  // Quem escreveu antes pode terminar de ser atendido depois, e não diz nada da mensagem que ficou sem resposta.
  if (!silencio || chegouEm < silencio.chegouEm) return
  silencios.delete(slot)
  avisarTela('talvim:antsChanged')
}

function avisarUmaVezNoDia(slot: number, motivo: PorQueParou, texto: string): void {
  const hoje = new Date().toDateString()
  const chave = `${slot} ${motivo}`
  if (avisados.get(chave) === hoje) return
  avisados.set(chave, hoje)
  notify('Um cliente ficou sem resposta', texto)
}

/** Pelo id de cada Obrela, uma coisa de cada vez: resolvida, a linha dela mostra a seguinte. */
function linhasDaEquipe(): Record<string, string> {
  const contratadas = store.listAnts().filter(({ hired }) => hired)
  const linhas: Record<string, string> = {}
  const perdidas = perdidasPorVer()
  for (const { slot } of store.numerosDeWhatsApp()) {
    const saida = explicarSaida(slot)
    for (const ant of contratadas) if (saida && !porQueNaoRecebe(ant, slot)) linhas[ant.id] ??= saida
    const silencio = silencios.get(slot)
    if (saida || !silencio) continue
    const { ultimo, faltavam } = silencio
    const agora = contratadas.map((ant) => ({ ant, parou: porQueNaoAtende(ant, slot) }))
    if (faltavam.length > 0) {
      for (const parada of aindaParadas(faltavam, agora)) linhas[parada.ant.id] ??= oQueFalta(parada, slot)
      continue
    }
    const alguemAtende = agora.some(({ parou }) => !parou)
    const desfecho = alguemAtende ? ultimo : quemChegouMaisPerto(agora)
    const resolvido =
      ultimo.parou === 'menu-sem-atendente'
        ? !menuSemQuemAssine(slot)
        : alguemAtende && ultimo.parou && ANTES_DE_TENTAR.includes(ultimo.parou)
    // O menu não é de nenhuma delas: a falta dele aparece na primeira linha.
    const { ant = contratadas[0] } = desfecho
    if (ant && !resolvido) linhas[ant.id] ??= oQueFalta(comOMenuParado(desfecho, slot), slot)
  }
  for (const { id } of contratadas) if (perdidas[id]) linhas[id] ??= perdidas[id]
  return linhas
}

function aindaParadas(faltavam: Ausente[], agora: DeUma[]): DeUma[] {
  const faltava = ({ id }: Ant) => faltavam.some(({ ant }) => ant.id === id)
  return agora.filter(({ ant, parou }) => parou && PARADAS.includes(parou) && faltava(ant))
}

function porQueNaoAtende(ant: Ant, slot: number): PorQueParou | undefined {
  const parou = porQueNaoRecebe(ant, slot)
  if (parou) return parou
  if (!podeResponderWhatsApp(ant, slot)) return 'sem-responder'
  return ant.status === 'trabalhando' ? undefined : porQueEstaParada(ant)
}

/** Iniciar a que só lê o número não faria ninguém responder nele. */
function comOQueFaltaAParada({ ant, parou }: Desfecho, slot: number): Desfecho {
  const soLe = ant && parou && PARADAS.includes(parou) && !podeResponderWhatsApp(ant, slot)
  return { ant, parou: soLe ? 'sem-responder' : parou }
}

/** O menu ligado que ninguém assina é o que falta, e não as ordens ou o horário de quem ficou na equipe. */
function comOMenuParado(desfecho: Desfecho, slot: number): Desfecho {
  const { ant, parou = 'nao-contratada' } = desfecho
  const nemTentou = ant && (parou === 'ignorada' || ANTES_DE_TENTAR.includes(parou))
  return nemTentou && menuSemQuemAssine(slot) ? { parou: 'menu-sem-atendente' } : desfecho
}

const quemChegouMaisPerto = (desfechos: Desfecho[]): Desfecho =>
  desfechos.toSorted((a, b) => distancia(a) - distancia(b))[0] ?? {}

const distancia = ({ parou }: Desfecho): number => (parou ? DO_MAIS_PERTO.indexOf(parou) : -1)

function oQueFalta({ ant, parou = 'nao-contratada' }: Desfecho, slot: number): string {
  const explicacao = EXPLICACOES[parou]
  const dizer = explicacao?.agora ?? explicacao?.dizer
  return dizer?.(situacaoDe(ant, slot)) ?? ''
}

const situacaoDe = (ant: Ant | undefined, slot: number): Situacao => ({
  ela: ant ? nomeDaObrela(ant) : 'A Obrela',
  horario: ant ? descreverExpediente(ant.schedule) : '',
  numero: rotuloDoNumero(slot),
})
