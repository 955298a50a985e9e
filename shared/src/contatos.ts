import { numeroLegivel } from './numeros'

/** Uma linha de "quem escreveu há pouco"; `numero` fica vazio no contato que o WhatsApp não mostra. */
export type QuemEscreveu = { chatId: string; numero: string; nome: string; quando: string }

/**
 * Quem não tem um nome dado pelo gestor. O número é o WhatsApp que diz; o nome que a pessoa escolheu mostrar vem depois, e
 * nele não cabe outro número.
 */
export function rotuloDoContato(chatId: string, nomeDela = ''): string {
  const [local = '', tipo] = chatId.split('@')
  const fim = `…${local.slice(-4)}`
  if (tipo === 'g.us') return `Grupo do WhatsApp · ${fim}`
  const numero = tipo === 'lid' ? `contato ${fim}` : numeroLegivel(local)
  // "Dora (cel 1)" não passa por telefone.
  const passaPorNumero = (nomeDela.match(/\p{N}/gu)?.length ?? 0) > 3
  const nome = nomeDela
    .split(/\s+/)
    .filter((palavra) => palavra && !(passaPorNumero && /\p{N}/u.test(palavra)))
  return nome.length > 0 ? `${numero} · ${nome.join(' ')}` : numero
}
