/*
 * Defines the tool that reopens, by list number, something the manager sent over WhatsApp. It
 * marks the task as having read someone else's words, then leaves the lookup to a hook supplied by
 * the running task.
 */
import { z } from 'zod'
import { enviaNoWhatsApp, reabreOQueEleMandou } from '#main/agents/kit/condicoes'
import { ferramenta } from '#main/agents/kit/ferramenta'
import { anotarLeitura } from '#main/agents/origens/ferrolho'

const TETO_DE_NUMEROS = 20

const SEM_NUMEROS = 'Diga os NÚMEROS da lista "O que o gestor te mandou pelo WhatsApp" (ex.: [14, 15]).'

export const abrirOQueEleMandou = ferramenta({
  nome: 'abrir_o_que_ele_mandou',
  tentativa: 'abrir o que você mandou',
  quando: reabreOQueEleMandou,
  descricao: ({ fatos }) =>
    `Abre, pelo NÚMERO, o que o gestor te mandou pelo WhatsApp e está na lista "O que o gestor te mandou pelo WhatsApp" do seu contexto: o áudio volta como o texto transcrito; o documento volta com o caminho para você abrir com Read${enviaNoWhatsApp(fatos) ? ' ou reenviar com whatsapp_enviar_arquivo' : ''}. Só os números dessa lista existem — não invente.`,
  campos: {
    numeros: z
      .array(z.int().min(1))
      .min(1)
      .max(TETO_DE_NUMEROS)
      .describe('Os números da lista (ex.: [14] ou [14, 15, 16])'),
  },
  // The mark is set before the hook is awaited, so it stands even if opening fails halfway.
  async usar({ numeros }, { ganchos, ferrolho }) {
    // Ele pode ter encaminhado a fala de outra pessoa.
    anotarLeitura(ferrolho, { especie: 'de-outra-pessoa' })
    // The hint about numbers covers two cases: the hook is absent, or it resolves to an empty
    // text, which ?? would let through.
    return (await ganchos.abrirOQueOGestorMandou?.(numeros)) || SEM_NUMEROS
  },
})
