/*
 * Turns the saving of a WhatsApp group's messages on or off, and answers the model with the
 * sentence it should pass on. The group is found only by its number in the list that
 * listar_grupos_do_whatsapp filled during this same execution, so that tool has to run first. The
 * outcome reported by colonia picks the sentence, except when saving is on but replying is not
 * allowed on that group's number.
 */
import { z } from 'zod'
import { podeResponderNesteNumero } from '#main/agents/guarda/concessoes'
import { guardaHistoricoDeGrupo } from '#main/agents/kit/condicoes'
import { ferramenta } from '#main/agents/kit/ferramenta'
import type { DesfechoDoHistorico } from '#main/agents/runtime/contratos'
import { ACESSOS, TELAS } from '#shared/telas'
import { gruposListados, nomeParaOModelo } from './listar-grupos-do-whatsapp'

/**
 * One entry per outcome, plus "so-guarda", which colonia does not return: it is chosen here. The
 * Record type makes a new outcome fail to compile until it has a sentence.
 */
const FRASE_DO_DESFECHO: Record<DesfechoDoHistorico | 'so-guarda', (grupo: string) => string> = {
  ligado: (grupo) =>
    `Pronto: a partir de agora eu guardo tudo o que for dito em "${grupo}" e passo a responder do que já foi combinado ali. Diga a ele, com estas palavras, que eu guardo daqui para a frente — o que foi dito no grupo ANTES de agora eu não tenho. Aparece em ${TELAS.equipe}, e é lá que ele para ou apaga quando quiser.`,
  'ja-ligado': (grupo) => `Eu já guardava "${grupo}" — nada mudou, e o histórico que existe continua.`,
  'so-guarda': (grupo) =>
    `Eu guardo tudo o que for dito em "${grupo}", mas não respondo ali: para isso, falta marcar "${ACESSOS.responder}" no número que está no grupo, nos meus acessos, em ${TELAS.equipe}. Diga isso a ele, e que eu não tenho o que foi dito ANTES de começar a guardar.`,
  desligado: (grupo) =>
    `Parei de guardar "${grupo}". O que já foi guardado continua no computador dele: quem apaga é ele, em ${TELAS.equipe}. Diga isso — não afirme que apaguei nada.`,
  'nao-estava': (grupo) => `Eu não estava guardando "${grupo}", então não havia o que parar.`,
}

export const guardarHistoricoDoGrupo = ferramenta({
  nome: 'guardar_historico_do_grupo',
  tentativa: 'guardar o histórico de um grupo',
  quando: guardaHistoricoDeGrupo,
  descricao:
    'Passa a guardar (ou para de guardar) todas as mensagens de um grupo de WhatsApp, para depois responder do que já foi dito ali. Use quando O GESTOR pedir. Aponte o grupo pelo número de listar_grupos_do_whatsapp — nunca escreva o nome ou o id do grupo aqui.',
  campos: {
    numero: z
      .int()
      .describe('O número entre colchetes que listar_grupos_do_whatsapp mostrou para esse grupo'),
    guardar: z
      .boolean()
      .describe(
        'true = passar a guardar este grupo; false = parar de guardar (o que já foi guardado NÃO é apagado)',
      ),
  },
  async usar({ numero, guardar }, execucao) {
    const { colonia, ganchos, obterAcesso, obterAnt } = execucao
    const listados = gruposListados(execucao)
    // The list shows numbers from 1, the array counts from 0: [3] is listados[2]. Zero, a negative
    // or a number past the end gives undefined and falls into the refusal below.
    const grupo = listados[numero - 1]
    if (!grupo) return numeroSemGrupo(numero, listados.length)

    const { chatId, nome } = grupo
    const desfecho = await colonia.guardarHistoricoDoGrupo(obterAnt().id, chatId, nome, guardar)
    // The hook hears only real changes; "ja-ligado" and "nao-estava" changed nothing.
    if (desfecho === 'ligado' || desfecho === 'desligado') ganchos.aoGuardarGrupo(guardar)
    const soGuarda = guardar && !podeResponderNesteNumero(obterAcesso(), grupo.slot)
    // "so-guarda" replaces both "ligado" and "ja-ligado", since either would leave out that she
    // cannot reply there. The name is cleaned only for this text; colonia received it as it is.
    return FRASE_DO_DESFECHO[soGuarda ? 'so-guarda' : desfecho](nomeParaOModelo(grupo))
  },
})

function numeroSemGrupo(numero: number, quantos: number): string {
  if (quantos === 0)
    return 'Você ainda não listou os grupos nesta tarefa, então não há a que o número se refira. Chame listar_grupos_do_whatsapp primeiro e use o número entre colchetes.'
  return `Não existe grupo [${numero}] nesta conversa. Os números válidos vão de 1 a ${quantos}. Liste de novo se precisar conferir — e NÃO chute.`
}
