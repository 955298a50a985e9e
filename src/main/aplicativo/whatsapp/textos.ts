import type { MotivoDoEsquecimento } from '#main/store/retencao/retencao'
import type { ContagemDoEsquecimento, FeedLimpo } from '#shared/chat'
import { OS_GRUPOS_GUARDADOS_FICAM } from '#shared/grupos'
import { MINUTOS_DO_FEED } from '#shared/numeros'
import { TELAS } from '#shared/telas'

export type AlcanceDaLimpeza = 'so-o-feed' | 'feed-e-copias'

type Limpeza = {
  motivo: MotivoDoEsquecimento
  alcance: AlcanceDaLimpeza
  removidas: number
  arquivos: number
  terceiros: ContagemDoEsquecimento | null
  notificacoes: number
}

export const O_QUE_A_TROCA_LEVA = `
Escanear o QR com o MESMO número não apaga nada: o feed e o que as Obrelas anotaram continuam como estão.

Se o número for DIFERENTE, o que veio do número anterior sai deste computador assim que o novo entrar:
• o feed do WhatsApp (os últimos ${MINUTOS_DO_FEED} minutos que aparecem na tela);
• os telefones, e-mails e contatos citados nos recados das Obrelas e nas conversas em grupo (o recado fica, e o contato vira "[contato removido]");
• o resumo de memória de cada Obrela é reescrito sem as pessoas de fora, e é descartado quando sobra pouco;
• nos ${TELAS.relatorios}, os registros de "mensagem recebida" saem, e os outros perdem o nome de quem escreveu;
• o texto dos áudios e os documentos que você mandou às Obrelas pelo WhatsApp.

Não muda: as suas mensagens no ${TELAS.obreleiro}, as ordens permanentes, a ficha da empresa e o registro de que cada Obrela trabalhou. E nada é apagado no WhatsApp de ninguém.

${OS_GRUPOS_GUARDADOS_FICAM}`.trim()

/** Vai para a central de avisos do sistema: leva as contagens, e nenhum dos dois números. */
export function avisoDoNumeroNovo({ removidas, terceiros }: FeedLimpo): string {
  const copias = terceiros
    ? `contato de terceiro em ${terceiros.mensagensDeCanais} mensagem(ns) das Obrelas, ${terceiros.resumos} resumo(s) de memória e ${terceiros.logs} registro(s)`
    : 'mas NÃO consegui limpar o que as Obrelas guardaram — tente desconectar e conectar de novo'
  return `O WhatsApp que entrou é diferente do que estava vinculado, então apaguei o que veio do anterior: ${removidas} mensagem(ns) do feed, ${copias}; e o texto dos áudios e os documentos que você tinha mandado às Obrelas pelo WhatsApp. Suas mensagens, as ordens permanentes e a ficha da empresa ficaram.`
}

export function linhaDaLimpeza(limpeza: Limpeza): string {
  const { motivo, alcance, removidas, arquivos, terceiros, notificacoes } = limpeza
  const passes = terceiros?.passesParaHumano ?? 0
  return [
    `[whatsapp] feed local limpo (${motivo}/${alcance}): ${removidas} mensagem(ns) do feed`,
    arquivos > 0 && `${arquivos} arquivo(s) recebido(s)`,
    destinoDasCopias(limpeza),
    `${notificacoes} notificação(ões) que tentei revogar`,
    passes > 0 && `${passes} passe(s) de atendimento humano encerrados`,
  ]
    .filter(Boolean)
    .join(', ')
}

function destinoDasCopias({ alcance, terceiros }: Limpeza): string {
  if (alcance === 'so-o-feed') return 'cópias mantidas (alcance só do feed)'
  if (!terceiros) return 'FALHEI ao apagar as cópias (o erro está acima)'
  const { mensagensDeCanais, resumos, logs, canaisOrfaos } = terceiros
  return `${mensagensDeCanais} em canais de Obrela/grupo, ${resumos} resumo(s), ${logs} registro(s), ${canaisOrfaos} de canal órfão`
}
