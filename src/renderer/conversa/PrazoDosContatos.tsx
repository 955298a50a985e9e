import { memo } from 'react'
import { temIdentificador } from '#shared/identificadores'
import { type HillMessage, podeCitarContato } from '#shared/mensagens'
import { numeroDoCanal } from '#shared/numeros'

/** Ele lê a tempo que um telefone vai sair da conversa. O feed some inteiro antes disso. */
export const PrazoDosContatos = memo(function PrazoDosContatos({ mensagem }: { mensagem: HillMessage }) {
  const noFeed = numeroDoCanal(mensagem.channelId) !== null
  const texto = mensagem.text.replaceAll(CONTATO_DO_SUPORTE, '')
  if (noFeed || !podeCitarContato(mensagem) || !temIdentificador(texto)) return null
  return (
    <p className="secundario">
      Os telefones, e-mails e CPFs desta mensagem podem ser de um cliente e somem 24 horas depois dela. Anote
      antes os que você quer guardar.
    </p>
  )
})
