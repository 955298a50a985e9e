import type { Eventos } from '#shared/canais'

type Aviso = {
  id: number
  titulo?: string
  texto: string
  tom: 'falha' | 'noticia'
  citado?: boolean | undefined
}

const TETO_DE_AVISOS = 30
const TEMPO_DA_PASSAGEIRA = 8_000

let avisos: Aviso[] = []
let ultimoId = 0
const ouvintes = new Set<() => void>()

/** Diz, dentro da página, o que não deu certo. Fica até o gestor fechar. */
export const mostrarAviso = (texto: string): void => acrescentar({ texto, tom: 'falha' })

export function mostrarNoticia({ title, body, passageira, citado }: Eventos['talvim:notification']): void {
  acrescentar({ titulo: title, texto: body, tom: 'noticia', citado })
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

/** Uma notícia pode citar um cliente; a falha de um gesto do gestor, não. */
export const retirarNoticias = (): void => trocar(avisos.filter(({ tom }) => tom !== 'noticia'))

export const fecharAvisos = (): void => trocar([])

export const avisosAbertos = (): Aviso[] => avisos

export function ouvirAvisos(ouvinte: () => void): () => void {
  ouvintes.add(ouvinte)
  return () => ouvintes.delete(ouvinte)
}

/** O aviso repetido volta para cima em vez de se empilhar. */
function acrescentar(novo: Omit<Aviso, 'id'>): void {
  const outros = avisos.filter(({ titulo, texto }) => titulo !== novo.titulo || texto !== novo.texto)
  trocar([{ ...novo, id: ++ultimoId }, ...outros].slice(0, TETO_DE_AVISOS))
}

function trocar(novos: Aviso[]): void {
  avisos = novos
  for (const ouvinte of ouvintes) ouvinte()
}
