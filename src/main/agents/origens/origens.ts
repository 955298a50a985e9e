import { juntarContatos } from './contato-do-conteudo'

/** Da mais branda para a mais estrita. */
export const ORDEM = ['limpo', 'externo', 'arquivo-da-empresa', 'sistema-alem-de-arquivo'] as const
export type ClasseDeOrigem = (typeof ORDEM)[number]

export type Origem = {
  classe: ClasseDeOrigem
  /** O resumo da conversa de onde veio. Só vale para "externo"; nas outras classes fica vazio. */
  chat: string
  /** O contato a quem a execução servia, e que é o único a usar o arquivo; ausente, ele é da empresa. */
  contato?: string
}

export const ehClasseDeOrigem = (valor: unknown): valor is ClasseDeOrigem =>
  ORDEM.some((classe) => classe === valor)

export const maisEstrita = (a: ClasseDeOrigem, b: ClasseDeOrigem): boolean =>
  ORDEM.indexOf(a) > ORDEM.indexOf(b)

const piorClasse = (a: ClasseDeOrigem, b: ClasseDeOrigem): ClasseDeOrigem => (maisEstrita(b, a) ? b : a)

/** Quem a lê para um contato já não responde a ninguém. */
export const fechaAosContatos = (classe: ClasseDeOrigem): boolean => maisEstrita(classe, 'externo')

/** De um arquivo que ninguém registrou se supõe que leva dado da empresa. */
export const SEM_MARCA: Origem = { classe: 'arquivo-da-empresa', chat: '' }

/** O conteúdo de duas conversas não volta para nenhuma delas. */
export function juntarOrigens(a: Origem, b: Origem): Origem {
  const classe = piorClasse(a.classe, b.classe)
  const contato = juntarContatos(a.contato, b.contato)
  if (a.classe !== b.classe) return { classe, chat: a.classe === classe ? a.chat : b.chat, contato }
  return { classe, chat: a.chat === b.chat ? a.chat : '', contato }
}
