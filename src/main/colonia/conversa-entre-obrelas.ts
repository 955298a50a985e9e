import { audiosValidos, receberDeObrela } from '#main/agents/entradas/colega'
import { resolverAcesso } from '#main/agents/guarda/acesso'
import { type Ferrolho, ficaForaDaMemoria, marcasDeFora } from '#main/agents/origens/ferrolho'
import {
  colegasEsperando,
  contatoServido,
  pelaLinhaDoGestor,
  type Servido,
} from '#main/agents/origens/servido'
import type { Colonia } from '#main/agents/runtime/contratos'
import type { RuntimeDe } from '#main/agents/runtime/runtime'
import { idDoGrupo, membrosDoGrupo } from '#main/store/conversas/ids-de-canal'
import { novaMensagem } from '#main/store/conversas/nova-mensagem'
import { store } from '#main/store/store'
import { avisarTela } from '#main/tela/janela-principal'
import { publicarMensagem } from '#main/tela/mensagens'
import { comoEstaAgora, nomeDaObrela } from '#shared/obrelas'
import { ACESSOS, TELAS } from '#shared/telas'
import { avisarEscadaDePrivilegio, conexoesQueQuemPedeNaoTem } from './escada-de-privilegio'

type Fala = {
  semMemoria?: boolean
  conteudoDeAudio?: number[] | undefined
  /** A de quem fala. */
  trava?: Ferrolho | undefined
  /** A pergunta que esta fala responde: duas podem andar juntas no mesmo canal. */
  respondeA?: string
}

/** Pelo id antigo: uma resposta pode terminar depois de o catálogo trocar o de alguém do grupo. */
const idsNovos = new Map<string, string>()

/** Uma Obrela pergunta e a colega responde, à vista do gestor no canal das duas. Cada pergunta anda sozinha. */
export function conversaEntreObrelas(runtimeDe: RuntimeDe): Colonia['falarCom'] {
  return async (origemId, destinoId, mensagem, quemChama) => {
    const { atendendo: servido, trava, audios } = quemChama
    const recusa = porQueNaoFala(origemId, destinoId, servido)
    if (recusa) return recusa

    const canal = idDoGrupo([origemId, destinoId])
    const conteudoDeAudio = audios && audiosValidos(audios).sort((a, b) => a - b)
    // O resumo das duas entra no atendimento de qualquer contato: nada do WhatsApp fica nele.
    const veioDoWhatsApp = contatoServido({ servido }) !== undefined || pelaLinhaDoGestor({ servido })
    const pergunta = postarNoGrupo(canal, origemId, mensagem, {
      semMemoria: veioDoWhatsApp || ficaForaDaMemoria(trava),
      conteudoDeAudio,
      trava,
    })
    const quem = { id: origemId, nome: store.nomeDe(origemId) }
    const resposta = await receberDeObrela(runtimeDe(destinoId), quem, mensagem, {
      ...quemChama,
      audios: conteudoDeAudio,
    })
    postarNoGrupo(canal, destinoId, resposta.texto, {
      semMemoria: veioDoWhatsApp || resposta.leuDeSistema,
      conteudoDeAudio: resposta.conteudoDeAudio,
      trava: resposta.trava,
      respondeA: pergunta,
    })
    avisarTela('talvim:antsChanged')
    return { texto: resposta.texto, ...(resposta.trava && { trava: resposta.trava }) }
  }
}

/** Responde o id da mensagem. */
export function postarNoGrupo(
  canal: string,
  obrelaId: string,
  texto: string,
  { semMemoria, conteudoDeAudio, trava, respondeA }: Fala,
): string {
  const autora = idDeAgora(obrelaId)
  const mensagem = novaMensagem({
    channelId: idDoGrupo((membrosDoGrupo(canal) ?? []).map(idDeAgora)),
    from: { kind: 'ant', id: autora, name: store.nomeDe(autora) },
    text: texto,
    ...marcasDeFora(trava, semMemoria),
    conteudoDeAudio,
    respondeA,
  })
  publicarMensagem(mensagem)
  return mensagem.id
}

export function levarConversasParaOutroId(de: string, para: string): void {
  idsNovos.set(de, para)
}

const idDeAgora = (id: string): string => (store.getAnt(id) ? id : (idsNovos.get(id) ?? id))

/** Para a lista das colegas: sem isto, ela só descobre ao tentar. */
export function porQueNaoChamar(origemId: string, destinoId: string): string | null {
  const [quemPede, colega] = [store.getAnt(origemId), store.getAnt(destinoId)]
  if (!quemPede || !colega) return null
  const parada = comoEstaAgora(colega)
  if (parada) return `ela está ${parada} agora`
  const dela = resolverAcesso(colega)
  if (!dela.falarComObrelas) return `"${ACESSOS.falarComObrelas}" está desmarcado nos acessos dela`
  return conexoesQueQuemPedeNaoTem(resolverAcesso(quemPede), dela).length > 0
    ? 'ela alcança um sistema da empresa que o gestor não liberou para você'
    : null
}

/** A ordem importa: a primeira razão é a que ela lê. */
function porQueNaoFala(origemId: string, destinoId: string, servido: Servido): string | null {
  const quemPede = store.getAnt(origemId)
  if (!quemPede)
    return `Não consigo te identificar na equipe (id "${origemId}"), então não aciono ninguém por você. Avise o gestor com avisar_gestor.`
  if (!quemPede.hired)
    return 'Você não está mais na equipe do gestor, então não posso acionar colegas em seu nome.'
  const acessoDeQuemPede = resolverAcesso(quemPede)
  if (!acessoDeQuemPede.falarComObrelas)
    return `Você está com "${ACESSOS.falarComObrelas}" desmarcado nos seus acessos, então não posso acionar ninguém por você. Se precisar disso, use avisar_gestor.`

  const colega = store.getAnt(destinoId)
  if (!colega) return `Não existe Obrela com id "${destinoId}". Use listar_equipe para ver os ids.`
  const nome = nomeDaObrela(colega)
  if (!colega.hired)
    return colega.apresentou
      ? `${nome} não está mais na equipe do gestor.`
      : `${nome} ainda não foi contratada pelo gestor.`
  if (colega === quemPede)
    return 'Essa é você mesma. Responda direto — falar_com_obrela é para chamar OUTRA Obrela da equipe.'
  const acessoDaColega = resolverAcesso(colega)
  if (!acessoDaColega.falarComObrelas)
    return `${nome} está com "${ACESSOS.falarComObrelas}" desmarcado nos acessos dela, então não posso acioná-la. Se precisar dela nisso, peça ao gestor para liberar em ${TELAS.equipe} (ou avise o gestor com avisar_gestor).`

  const conexoes = conexoesQueQuemPedeNaoTem(acessoDeQuemPede, acessoDaColega)
  if (conexoes.length > 0) {
    avisarEscadaDePrivilegio(quemPede, colega, conexoes)
    return `Não posso levar esse pedido para ${nome}: ela alcança um sistema da empresa que o gestor não liberou para você, e pedir por ela contornaria essa decisão (a liberação é por Obrela). Já avisei o gestor. Isso vale para qualquer assunto, e não só para este. Se você precisa de algo dela para atender, use avisar_gestor e diga o que precisa — ele libera para você ou responde ele mesmo.`
  }
  // Uma espera pela outra não acabaria nunca.
  if (colegasEsperando({ servido }).map(idDeAgora).includes(destinoId))
    return `${nome} está esperando justamente a sua resposta, então não dá para perguntar a ela agora. Responda com o que você tem e diga o que falta.`
  return null
}
