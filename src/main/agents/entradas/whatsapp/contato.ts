import { comoEstavaParada, porQueEstaParada } from '#main/agents/execucao/parada'
import { type Lote, NINGUEM_REPETE } from '#main/agents/fila/fila'
import { respondeuPorUltimo } from '#main/agents/memoria/conversas'
import { quemEscreveu } from '#main/agents/prompt/fichas'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { ehGrupo } from '#main/base/chats'
import { mensagemDoErro } from '#main/base/erros'
import { store } from '#main/store/store'
import type { PorQueParou } from '#main/whatsapp/por-que-parou'
import { type Ant, temOrdens } from '#shared/obrelas'
import type { NaVez } from './colegas'
import { atende } from './comecadas'
import { anotarChegada, responderAoContato } from './execucao-do-contato'
import { enfileirarWhatsApp, estaNaEspera } from './fila'
import { nomeEntreAspas } from './lote'
import type { MensagemDoContato } from './mensagem'

/** As que respondem a um contato. Ele tem um lugar só, na fila de uma delas. */
export type EquipeDoContato = {
  /** Perguntado a cada vez: o gestor muda a equipe e os acessos enquanto ele espera. */
  quemAtende(): AntRuntime[]
  /** Como a vez dele terminou para cada uma; sem motivo, ela o atendeu. */
  contar(ant: Ant, parou: PorQueParou | undefined): void
  /** Em um grupo, a que já a responde com o que foi dito ali. */
  doHistorico?: Ant | undefined
}

/** Uma colega ainda pode responder. */
const DEIXOU_OU_FALHOU: PorQueParou[] = [
  'ignorada',
  'servico-indisponivel',
  'passou-do-tempo',
  'execucao-falhou',
]

/** Como a vez dele terminou para cada uma; sem motivo, ela o atendeu. */
type Desfechos = Map<AntRuntime, PorQueParou | undefined>

type ComEquipe = MensagemDoContato & { equipe: EquipeDoContato; anotaram: Set<AntRuntime> }

const sozinha = (runtime: AntRuntime): EquipeDoContato => ({ quemAtende: () => [runtime], contar: () => {} })

/**
 * Elas só fazem o que as ordens permanentes mandam. O lugar dele é na fila de `titular`, e a promessa se cumpre
 * quando a mensagem sai dela.
 */
export async function atenderWhatsApp(
  titular: AntRuntime,
  recebida: MensagemDoContato,
  equipe = sozinha(titular),
): Promise<PorQueParou | undefined> {
  const mensagem: ComEquipe = { ...recebida, equipe, anotaram: new Set() }
  const juntas = equipe.quemAtende()
  for (const ela of juntas) anotar(ela, mensagem)
  if (!juntas.some(({ ant }) => temOrdens(ant))) return 'sem-ordens'

  const remetente = quemEscreveu(titular, recebida.de, recebida.chatId)
  const quem = nomeEntreAspas(remetente)
  // Quem espera a vez não perde o que acrescenta durante uma pausa.
  if (!juntas.some((ela) => atende(ela, recebida)) && !estaNaEspera(titular, recebida)) {
    for (const ela of juntas)
      ela.log('whatsapp-recebido', 'contato', `${comoEstavaParada(ela.ant)} — não atendeu ${quem}.`)
    return porQueEstaParada(titular.ant)
  }
  const { quemAtende } = equipe
  return enfileirarWhatsApp(titular, {
    mensagem,
    rodar: atenderNaVez,
    quem,
    mudo: remetente.grupo || store.soSeDespede(recebida, recebida.texto),
    quemAtende,
  })
}

/** Uma vez só em cada uma: na chegada ou, em quem entrou na equipe enquanto ele esperava, na vez dele. */
function anotar(ela: AntRuntime, mensagem: ComEquipe): void {
  if (!mensagem.anotaram.has(ela)) anotarChegada(ela, mensagem)
  mensagem.anotaram.add(ela)
}

/** Todas ao mesmo tempo, cada uma com as suas ordens. O que vale é o que ele ouviu, seja de quem for. */
async function atenderNaVez(titular: AntRuntime, lote: Lote<ComEquipe>): Promise<PorQueParou | undefined> {
  const [mensagem] = lote
  const { quemAtende, doHistorico } = mensagem.equipe
  const trabalham = quemAtende().filter((ela) => atende(ela, mensagem))
  const primeira = trabalham.find(({ conversas }) => respondeuPorUltimo(conversas, mensagem)) ?? titular
  const todas = trabalham.length > 0 ? comEstaNaFrente(primeira, trabalham) : [titular]
  const faltam = quemAtende().filter((ela) => !todas.includes(ela))
  // Agora: quando a vez dele terminar, elas podem estar de volta.
  const pararam = faltam.map(({ ant }) => ({ ant, parou: porQueEstaParada(ant) }) as const)
  const desfechos: Desfechos = new Map()
  const ler = async (ela: AntRuntime, juntas: AntRuntime[]) => {
    for (const mensagem of lote) anotar(ela, mensagem)
    const leram = new Map([...desfechos].map(([{ ant }, parou]) => [ant.id, parou]))
    const naVez = { juntas: juntas.map(({ ant }) => ant), doHistorico, leram }
    const parou = await semDerrubarAsOutras(ela, lote, naVez)
    // Sozinha, ela responde também pelas outras.
    if (!parou && juntas.length === 1) desfechos.clear()
    desfechos.set(ela, parou)
  }
  await Promise.all(todas.map((ela) => ler(ela, todas)))

  const deixaram = todas.filter((ela) => desfechos.get(ela) === 'ignorada')
  const trabalha = (ela: AntRuntime) => quemAtende().includes(ela) && atende(ela, mensagem)
  // Antes de ele ficar sem resposta: uma depois da outra, e sem uma colega a quem deixar a mensagem.
  if (todas.length > 1 && esperaResposta(lote))
    for (const ela of deixaram)
      if (trabalha(ela) && ninguemFicouComEla(desfechos, trabalha)) await ler(ela, [ela])

  for (const { equipe } of lote) {
    for (const { ant, parou } of pararam) equipe.contar(ant, parou)
    for (const [{ ant }, parou] of desfechos) equipe.contar(ant, parou)
  }
  return oQueValeParaEle([...desfechos.values()])
}

const comEstaNaFrente = (esta: AntRuntime, equipe: AntRuntime[]): AntRuntime[] =>
  equipe.toSorted((a, b) => Number(b === esta) - Number(a === esta))

async function semDerrubarAsOutras(
  runtime: AntRuntime,
  lote: Lote<ComEquipe>,
  naVez: NaVez,
): Promise<PorQueParou | undefined> {
  try {
    return await responderAoContato(runtime, lote, naVez)
  } catch (erro) {
    runtime.log('erro', 'contato', `Fila de atendimento: ${mensagemDoErro(erro)}`)
    return 'execucao-falhou'
  }
}

/** Em um grupo ninguém espera resposta, e um "obrigado" também não. */
const esperaResposta = (lote: Lote<ComEquipe>): boolean =>
  lote.some((uma) => !ehGrupo(uma.chatId) && !store.soSeDespede(uma, uma.texto))

/** Cada uma pode tê-la deixado para a outra, ou para quem falhou ou saiu. */
const ninguemFicouComEla = (desfechos: Desfechos, trabalha: (ela: AntRuntime) => boolean): boolean =>
  [...desfechos].every(
    ([ela, parou]) =>
      parou && !NINGUEM_REPETE.includes(parou) && (DEIXOU_OU_FALHOU.includes(parou) || !trabalha(ela)),
  )

function oQueValeParaEle(desfechos: (PorQueParou | undefined)[]): PorQueParou | undefined {
  if (desfechos.includes(undefined)) return undefined
  if (desfechos.includes('passou-para-humano')) return 'passou-para-humano'
  return desfechos.find((parou) => parou !== 'ignorada') ?? 'ignorada'
}
