import { citarEmUmaLinha } from '#main/agents/terceiros/citacao'

export const QUEM_SO_ENCERRA =
  'Se a pessoa só encerrou a conversa (um "ok", um joinha) e não pede nem responde nada, você pode não escrever: responda apenas ENCERRADA.'

export const pedidoAQuemNaoEnviou = (pedido: string, escreveu: string): string =>
  `${pedido}

ATENÇÃO: você já leu isto uma vez e terminou sem chamar whatsapp_enviar. NADA foi enviado: o que você escreveu no fim, ninguém recebeu. Foi isto:
${citarEmUmaLinha(escreveu)}
Se era a resposta, envie-a agora com whatsapp_enviar. ${QUEM_SO_ENCERRA} Se não há nada a dizer por outro motivo, responda apenas: IGNORAR.`
