import type { Noticia } from '#shared/canais'
import { linhasDaTabela } from '#shared/tabela'
import { type LugarNaTela, TELAS } from '#shared/telas'

export type Aviso = {
  id: number
  titulo?: string
  texto: string
  tom: 'falha' | 'noticia'
  vai?: LugarNaTela | undefined
  sobre?: string | undefined
}

const TEMPO_DA_PASSAGEIRA = 8_000

let avisos: Aviso[] = []
let ultimoId = 0
const ouvintes = new Set<() => void>()

/** Diz, dentro da página, o que não deu certo. Fica até o gestor fechar. */
export const mostrarAviso = (texto: string): void =>
  acrescentar({ texto, tom: 'falha', vai: telaCitada(texto) })

export function mostrarNoticia({ title, body, passageira, citado, vai, sobre }: Noticia): void {
  // Um estranho não pode pôr um botão do Talvim no que escreve.
  const lugar = citado ? vai : telaCitada(body)
  acrescentar({ titulo: title, texto: body, tom: 'noticia', vai: lugar, sobre })
  const id = ultimoId
  if (passageira) setTimeout(() => fecharAviso(id), TEMPO_DA_PASSAGEIRA)
}

/** Para o `catch` de um gesto do gestor: sem a frase, o clique pareceria ter dado certo. */
export const avisarFalha =
  (frase: string) =>
  (erro: unknown): void => {
    console.error(`[tela] ${frase}`, erro)
    mostrarAviso(frase)
  }

export const fecharAviso = (id: number): void => trocar(avisos.filter((aviso) => aviso.id !== id))

/** Para o aviso que deixou de ser verdade. */
export const retirarAviso = (texto: string): void => trocar(avisos.filter((aviso) => aviso.texto !== texto))

/** Sem `texto`, todas as que têm este título. */
export const retirarNoticia = (titulo: string, texto?: string): void =>
  trocar(avisos.filter((aviso) => aviso.titulo !== titulo || (texto ?? aviso.texto) !== aviso.texto))

export const retirarNoticiasSobre = (pessoa: string): void =>
  trocar(avisos.filter(({ sobre }) => sobre !== pessoa))

/** Uma notícia pode citar um cliente; a falha de um gesto do gestor, não. */
export const retirarNoticias = (): void => trocar(avisos.filter(({ tom }) => tom !== 'noticia'))

export const avisosAbertos = (): Aviso[] => avisos

export function ouvirAvisos(ouvinte: () => void): () => void {
  ouvintes.add(ouvinte)
  return () => ouvintes.delete(ouvinte)
}

const TELA_PELO_NOME = new Map(linhasDaTabela(TELAS).map(([id, nome]) => [nome, id]))
/** Só no meio de uma frase: no começo, "Sobre" quase nunca é a tela. */
const NOME_DE_TELA = new RegExp(`(?<=\\p{Ll} )(?:${[...TELA_PELO_NOME.keys()].join('|')})\\b`, 'u')

function telaCitada(texto: string): LugarNaTela | undefined {
  const tela = TELA_PELO_NOME.get(NOME_DE_TELA.exec(texto)?.[0] ?? '')
  return tela && { tela }
}

/**
 * O mais novo só toma o lugar do que conta o mesmo, e do que leva à mesma conversa, onde ele lê os dois: o resto fica
 * até ele ler.
 */
function acrescentar(novo: Omit<Aviso, 'id'>): void {
  const oQueConta = ({ titulo, texto }: Omit<Aviso, 'id'>) => titulo ?? texto
  const conversa = ({ vai }: Omit<Aviso, 'id'>) => (vai?.tela === 'obreleiro' ? vai.onde : undefined)
  const sai = (um: Aviso) =>
    oQueConta(um) === oQueConta(novo) || (conversa(um) !== undefined && conversa(um) === conversa(novo))
  trocar([{ ...novo, id: ++ultimoId }, ...avisos.filter((um) => !sai(um))])
}

function trocar(novos: Aviso[]): void {
  avisos = novos
  for (const ouvinte of ouvintes) ouvinte()
}
