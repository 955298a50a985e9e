import { citarEmUmaLinha } from '#main/agents/terceiros/citacao'

export const pedidoAQuemNaoEnviou = (pedido: string, escreveu: string): string =>
  `${pedido}

ATENÇÃO: você já leu isto uma vez e terminou sem chamar whatsapp_enviar. NADA foi enviado: o que você escreveu no fim, ninguém recebeu. Foi isto:
${citarEmUmaLinha(escreveu)}
Se era a resposta, envie-a agora com whatsapp_enviar. Se não há nada a dizer a quem escreveu, responda apenas: IGNORAR.`
