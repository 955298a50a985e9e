import { PARADAS } from '#main/agents/execucao/parada'
import { quemEscreveu } from '#main/colonia/envios'
import { aplicativoFechando } from '#main/plataforma/ciclo/ciclo'
import { store } from '#main/store/store'
import { explicarNoFeed } from '#main/tela/mensagens'
import { dizerPorQueParou, type PorQueParou } from '#main/whatsapp/por-que-parou'
import { comUmaPessoa, daMesmaPessoa } from '#main/whatsapp/quem-espera'
import { saiuDoWhatsApp } from '#main/whatsapp/saidas'
import { podeResponderWhatsApp } from '#shared/acessos'
import { descreverExpediente } from '#shared/expediente'
import { type Ant, nomeDaObrela } from '#shared/obrelas'
import { menuSemQuemAssine, rotuloDoNumero } from './atendente'
import { deixarSemResposta, fecharConversa, fecharMensagem } from './em-aberto'
import { COM_UMA_PESSOA, EXPLICACOES, SEM_ESPERA, type Situacao, soAParteDela } from './explicacoes'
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
  if (esperava && !ant && COM_HUMANO.includes(parou) && comUmaPessoa().some(daMesmaPessoa(recebida)))
    deixarSemResposta(recebida, { porque: COM_UMA_PESSOA, promessa: 'pessoa' }, true)
  const dizer = EXPLICACOES[parou]
  if (!dizer) return
  const explicacao = dizer(situacaoDe(ant, slot))
  if (parou === 'menu-sem-escolha') {
    deixarSemResposta(recebida, { porque: explicacao, quieta: true }, true)
    return
  }
  if (esperava && (DO_MAIS_PERTO.includes(parou) || desfechos.some((uma) => uma.parou === 'demitida')))
    avisarQuemElaAtendia(recebida, desfechos)
  const faltavam = quemMaisFaltava(parou, comOQueFaltava)
  const deixou = LEU_E_DEIXOU.includes(parou) && faltavam.length === 0
  const semDona = esperava && deixou ? faltaDeQuemSaiu(recebida) : ''
  // Enquanto esta era lida, outra pode ter escrito a ele a pedido do gestor.
  const { respondida } = store.mensagemDoFeed(idNoFeed) ?? {}
  const porque = [
    explicacao,
    ...quemMaisLeu({ ant, parou }, comOQueFaltava).map(
      (outra) => `${nomeDaObrela(outra)} também leu e não respondeu.`,
    ),
    ...faltavam.map(
      (outra) => `${nomeDaObrela(outra.ant)}, que também responde aqui, estava ${outra.estava}.`,
    ),
    ...(semDona ? [semDona] : []),
    ...(respondida ? [quemEscreveu(respondida.por, new Date(respondida.em))] : []),
  ].join(' ')
  explicarNoFeed(idNoFeed, porque, parou === 'sem-confirmacao' ? parou : undefined)
  // Um "obrigado" não espera por ninguém; quem leu que a equipe responde, sim, e o que leu não é a resposta.
  const promessa = parou === 'para-a-equipe' ? 'pessoa' : undefined
  if (!promessa && (respondida || !esperava || SEM_ESPERA.includes(parou))) return
  // O que as ordens dele a mandam deixar passar não o chama a cada vez.
  const pelasOrdens = deixou && !semDona && !store.contaComAEquipe(recebida)
  deixarSemResposta(recebida, { porque, promessa }, pelasOrdens)
}

/** Os assuntos são divididos: a resposta de uma não traz o que cabia à que falhou. */
function contarAParteQueFaltou(recebida: Recebida, desfechos: Desfecho[]): void {
  const { slot, idNoFeed } = recebida
  const falhou = desfechos.find((desfecho) => desfecho.parou && distancia(desfecho) < 0)
  const dizer = falhou?.parou && EXPLICACOES[falhou.parou]
  if (!dizer) return
  const respondeu = desfechos.find(({ parou }) => !parou)?.ant
  const porque = `${dizer(situacaoDe(falhou.ant, slot))} ${soAParteDela(situacaoDe(respondeu, slot).ela)}`
  explicarNoFeed(idNoFeed, porque, 'em-parte')
  deixarSemResposta(recebida, { porque })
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

/** Iniciar a que só lê o número não faria ninguém responder nele. */
function comOQueFaltaAParada({ ant, parou }: Desfecho, slot: number): Desfecho {
  const soLe = ant && parou && PARADAS.includes(parou) && !podeResponderWhatsApp(ant, slot)
  return { ant, parou: soLe ? 'sem-responder' : parou }
}

/** O menu ligado que ninguém assina é o que falta, e não as ordens ou o horário de quem ficou na equipe. */
function comOMenuParado(desfecho: Desfecho, slot: number): Desfecho {
  const { ant, parou = 'nao-contratada' } = desfecho
  return ant && ANTES_DE_TENTAR.includes(parou) && menuSemQuemAssine(slot)
    ? { parou: 'menu-sem-atendente' }
    : desfecho
}

/** O que ela deixou com ele não foi esquecido: a espera já está na lista, e um clique dele a resolve. */
function comOQueEsperaOGestor(desfecho: Desfecho, recebida: Recebida): Desfecho {
  if (!desfecho.parou || !LEU_E_DEIXOU.includes(desfecho.parou)) return desfecho
  const dela = store.emAberto().filter(daMesmaPessoa(recebida))
  const comEle = dela.findLast(({ promessa }) => promessa === 'gestor')
  return comEle
    ? { ant: store.getAnt(comEle.obrelaId ?? '') ?? desfecho.ant, parou: 'espera-o-gestor' }
    : desfecho
}

const quemChegouMaisPerto = (desfechos: Desfecho[]): Desfecho =>
  desfechos.toSorted((a, b) => distancia(a) - distancia(b))[0] ?? {}

const distancia = ({ parou }: Desfecho): number => (parou ? DO_MAIS_PERTO.indexOf(parou) : -1)

const situacaoDe = (ant: Ant | undefined, slot: number): Situacao => ({
  ela: ant ? nomeDaObrela(ant) : 'A Obrela',
  horario: ant ? descreverExpediente(ant.schedule) : '',
  numero: rotuloDoNumero(slot),
  foraDoWhatsApp: saiuDoWhatsApp(slot),
})
