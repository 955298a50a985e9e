import { z } from 'zod'
import { enviaNoWhatsApp, sempre } from '#main/agents/kit/condicoes'
import { ferramenta } from '#main/agents/kit/ferramenta'
import {
  chatDaExecucao,
  lugarDa,
  quemRespondeNoLugarDela,
  slotDaExecucao,
} from '#main/agents/origens/servido'
import type { PedidoDeDecisao } from '#main/agents/runtime/coleta'
import { TETO_DO_QUE_ELE_LE } from '#shared/decisoes'
import { TELAS } from '#shared/telas'
import { deixarNaEspera } from './avisar-gestor'
import { porQueNaoDeixarOutro, porQueNaoPedirOutra, soNoComputador } from './recados-da-tarefa'

/** O que vai em volta do texto também conta. */
const TETO_DA_RESPOSTA = TETO_DO_QUE_ELE_LE - 200
const LONGA_DEMAIS = `O gestor NÃO recebeu este pedido: a resposta é longa demais para ele conferir. Chame de novo com uma de até ${TETO_DA_RESPOSTA} caracteres.`

/** Nenhum pedido fica guardado: o gestor responde conversando, e ela age em outra execução. */
export const pedirAprovacao = ferramenta({
  nome: 'pedir_aprovacao',
  tentativa: 'pedir a sua autorização',
  quando: sempre,
  descricao: `Pede autorização do gestor ANTES de executar uma ação sensível (sobrescrever ou apagar arquivo do gestor, mandar mensagem para muita gente, qualquer coisa com dinheiro ou que não tenha volta). Chame ANTES de agir e pare aí: a ação só pode ser feita depois que ele responder no ${TELAS.obreleiro}.`,
  campos: {
    assunto: z.string().describe('A ação em poucas palavras, ex.: "sobrescrever contrato.docx"'),
    mensagem: z
      .string()
      .describe('O que você vai fazer, em qual arquivo/para quem, e o que muda se ele aprovar'),
    resposta: z
      .string()
      .optional()
      .describe(
        'Só quando o que você quer é responder a quem escreveu: a mensagem exata. Ele a lê, e o app a manda se ele aprovar.',
      ),
  },
  usar({ assunto, mensagem, resposta }, execucao) {
    if (JSON.stringify(resposta ?? '').length > TETO_DA_RESPOSTA) return LONGA_DEMAIS
    const demais = porQueNaoPedirOutra(execucao) ?? porQueNaoDeixarOutro(execucao)
    if (demais) return demais
    const ondeEleLe = soNoComputador(execucao)
    const { fatos, ganchos } = execucao
    const respondeAqui =
      lugarDa(fatos) === 'contato' && enviaNoWhatsApp(fatos) && !quemRespondeNoLugarDela(fatos)
    const para = { chatId: chatDaExecucao(fatos), slot: slotDaExecucao(fatos) }
    const espera = deixarNaEspera(execucao, assunto)
    const pedido: PedidoDeDecisao | undefined =
      resposta && respondeAqui
        ? { oQue: { tipo: 'texto', texto: resposta }, para, responde: espera }
        : undefined
    ganchos.aoPedirAprovacao(assunto, mensagem, pedido, espera)
    return `Pedido de autorização entregue ao gestor. NÃO execute a ação agora — encerre a tarefa dizendo que está aguardando a resposta dele.${ondeEleLe}`
  },
})
