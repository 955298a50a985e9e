import { PARADAS } from '#main/agents/execucao/parada'
import { chaveDeChat } from '#main/base/chats'
import { quemEscreveu } from '#main/colonia/envios'
import { aplicativoFechando } from '#main/plataforma/ciclo/ciclo'
import { store } from '#main/store/store'
import { explicarNoFeed } from '#main/tela/mensagens'
import { notify } from '#main/tela/notificacoes'
import { podeEntregarAsObrelas } from '#main/whatsapp/passes'
import { dizerPorQueParou, type PorQueParou } from '#main/whatsapp/por-que-parou'
import { saiuDoWhatsApp } from '#main/whatsapp/saidas'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'
import { podeResponderWhatsApp } from '#shared/acessos'
import { descreverExpediente } from '#shared/expediente'
import { type Ant, nomeDaObrela } from '#shared/obrelas'
import { menuSemQuemAssine, rotuloDoNumero } from './atendente'
import {
  contarPerdida,
  contarPerdidas,
  fecharConversa,
  fecharMensagem,
  marcarSemResposta,
  QUEM_E,
} from './em-aberto'
import { COM_VOCE_EM_OUTRO_NUMERO, EXPLICACOES, RESPONDA, type Situacao, soAParteDela } from './explicacoes'
import { marcarComHumano } from './feed'
import { avisarQuemFicouNoMeio } from './fim-do-horario'
import type { Desfecho } from './papeis'
import { avisarQuemElaAtendia, faltaDeQuemSaiu } from './quem-saiu'
import type { Recebida } from './recebida'

/** Quem também responde no número e não estava, quando as que trabalhavam deixaram a mensagem passar. */
type Ausente = { ant: Ant; estava: string }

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

/** O dia em que o gestor foi avisado de cada motivo, em cada número. */
const avisados = new Map<string, string>()

/** De uma mensagem que parou antes das Obrelas ou, com `ant`, que era só dela: sem motivo, ela a atendeu. */
export function contarDesfecho(recebida: Recebida, parou: PorQueParou | undefined, ant?: Ant): void {
  dizerPorQueParou(parou, ant?.id)
  if (parou || ant) contarSeNinguemRespondeu(recebida, [{ ant, parou }])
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
      store.mudarNoFeed(idNoFeed, { respondida: { por: atendeu.ant.id, em: new Date().toISOString() } })
    fecharConversa(recebida)
    contarAParteQueFaltou(recebida, desfechos)
    return
  }
  avisarQuemFicouNoMeio(
    recebida,
    desfechos.flatMap(({ ant, parou }) => (ant && parou === 'fora-do-expediente' ? [ant] : [])),
  )
  const comOQueFaltava = desfechos.map((desfecho) => comOQueFaltaAParada(desfecho, slot))
  const maisPerto = comOMenuParado(quemChegouMaisPerto(comOQueFaltava), slot)
  const { ant, parou = 'nao-contratada' } = comOQueEsperaOGestor(maisPerto, recebida)
  // Com `ant`, ela a recebeu: a conversa pode ter passado para uma pessoa justamente por esta mensagem.
  if (!ant && COM_HUMANO.includes(parou)) marcarComHumano(idNoFeed)
  // O recado diz também o que ele queria antes, e quem escolheu uma opção já não hesita diante do menu.
  if (parou === 'recado' || parou === 'menu-perguntou') fecharConversa(recebida)
  // O menu ainda vai responder, e diz como terminou; a limpeza já decidiu quem continua à espera.
  if (parou !== 'menu-guiado' && parou !== 'limpa') fecharMensagem(recebida)
  const esperava = !store.soSeDespede(recebida, recebida.texto)
  if (esperava && !ant && COM_HUMANO.includes(parou) && estaEmOutroNumero(recebida))
    marcarSemResposta(recebida, { porque: COM_VOCE_EM_OUTRO_NUMERO })
  const explicacao = EXPLICACOES[parou]
  if (!explicacao) return
  if (explicacao.quieta) {
    const porque = explicacao.dizer(situacaoDe(ant, slot))
    marcarSemResposta(recebida, { porque, obrelaId: ant?.id, quieta: true })
    return
  }
  if (esperava && (DO_MAIS_PERTO.includes(parou) || desfechos.some((uma) => uma.parou === 'demitida')))
    avisarQuemElaAtendia(recebida, desfechos)
  const comUmaPessoa = !podeEntregarAsObrelas(recebida)
  const faltavam = quemMaisFaltava(parou, comOQueFaltava)
  const frases = [
    explicacao.dizer(situacaoDe(ant, slot)),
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
  else if (explicacao.conselho) frases.push(comUmaPessoa ? RESPONDA : explicacao.conselho)
  const porque = frases.join(' ')
  const aConferir = parou === 'sem-confirmacao' ? parou : undefined
  explicarNoFeed(idNoFeed, porque, aConferir)
  const { semEspera } = explicacao
  const prometida = esperava && !respondida && !semEspera && store.contaComAEquipe(recebida)
  const alarme = explicacao.alarme ?? (prometida ? 'a-cada-vez' : undefined)
  if (semDona || alarme === 'a-cada-vez' || alarme === 'se-ninguem-atender') {
    const promessa = parou === 'para-a-equipe' ? 'pessoa' : undefined
    const perdida = { porque, obrelaId: ant?.id, promessa, aConferir } as const
    contarPerdida(recebida, perdida, alarme === 'se-ninguem-atender')
    // Só esta mensagem diz que ela saiu: a próxima dele tomaria o lugar desta no recado.
    if (semDona) contarPerdidas()
    return
  }
  const [ausente] = faltavam
  // Um "obrigado" não espera por ninguém.
  if (respondida || semEspera || !esperava) return
  const aVista = !comUmaPessoa && marcarSemResposta(recebida, { porque, obrelaId: (ausente?.ant ?? ant)?.id })
  const texto = oQueFalta({ ant, parou }, slot)
  if (alarme) avisarUmaVezNoDia(slot, parou, aVista ? `${texto} ${QUEM_E}` : texto)
}

/** Os assuntos são divididos: a resposta de uma não traz o que cabia à que falhou. */
function contarAParteQueFaltou(recebida: Recebida, desfechos: Desfecho[]): void {
  const { slot, idNoFeed } = recebida
  const falhou = desfechos.find((desfecho) => desfecho.parou && distancia(desfecho) < 0)
  const explicacao = falhou?.parou && EXPLICACOES[falhou.parou]
  if (!explicacao) return
  const respondeu = desfechos.find(({ parou }) => !parou)?.ant
  const porque = `${explicacao.dizer(situacaoDe(falhou.ant, slot))} ${soAParteDela(situacaoDe(respondeu, slot).ela)}`
  explicarNoFeed(idNoFeed, porque, 'em-parte')
  if (explicacao.alarme === 'a-cada-vez')
    contarPerdida(recebida, { porque, obrelaId: falhou.ant?.id, aConferir: 'em-parte' })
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

/** A pessoa que o atende em um número pode não ver o que ele escreve neste. */
const estaEmOutroNumero = ({ chatId, slot }: Recebida): boolean =>
  store.conversasComHumano().some((passe) => passe.chatId === chaveDeChat(chatId) && passe.slot !== slot)

function avisarUmaVezNoDia(slot: number, motivo: PorQueParou, texto: string): void {
  const hoje = new Date().toDateString()
  const chave = `${slot} ${motivo}`
  if (avisados.get(chave) === hoje) return
  avisados.set(chave, hoje)
  notify('Um cliente ficou sem resposta', texto)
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

/** O que ela deixou com ele não foi esquecido: a espera já está na lista, e um clique dele a resolve. */
function comOQueEsperaOGestor(desfecho: Desfecho, { chatId }: Recebida): Desfecho {
  if (!desfecho.parou || !LEU_E_DEIXOU.includes(desfecho.parou)) return desfecho
  const pessoa = chatDaPessoa(chatId)
  const comEle = store
    .emAberto()
    .findLast(({ promessa, chatId: outro }) => promessa === 'gestor' && chatDaPessoa(outro) === pessoa)
  return comEle
    ? { ant: store.getAnt(comEle.obrelaId ?? '') ?? desfecho.ant, parou: 'espera-o-gestor' }
    : desfecho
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
  foraDoWhatsApp: saiuDoWhatsApp(slot),
})
