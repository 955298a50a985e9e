/** O que a página dos celulares e o serviço dizem um ao outro. */
export type Retrato = {
  contas: { id: string; nome: string }[]
  /** `null` enquanto ninguém criou uma conta. */
  conta: string | null
  aplicativoLigado: boolean
  numeros: NumeroNaPagina[]
  falas: FalaNaPagina[]
}

/** Vinculado (tem `aparelho`) ou à espera do QR (tem `pareamento`); os outros não aparecem. */
export type NumeroNaPagina = {
  slot: number
  aparelho?: Pessoa
  pareamento?: { codigo: string; qr: string }
  grupos: { id: string; nome: string }[]
}

export type Pessoa = { numero: string; nome: string }

/** Sem `autor`, é da empresa. */
export type FalaNaPagina = {
  id: number
  slot: number
  chat: string
  em: string
  autor?: Pessoa
  texto: string
  audio?: string
  arquivo?: { nome: string; endereco: string; ehImagem: boolean }
}

/** Em um áudio, `texto` é o que foi falado; em um arquivo, a legenda. */
export type Escrito = {
  texto: string
  ehAudio?: boolean
  arquivo?: { nome: string; tipo: string; base64: string }
}

export type Gesto =
  | { gesto: 'escanear'; codigo: string; aparelho: Pessoa }
  | { gesto: 'desvincular'; slot: number }
  | { gesto: 'criarGrupo'; slot: number; nome: string }
  /** Sem `autor`, é da empresa. */
  | ({ gesto: 'escrever'; slot: number; chat: string; autor?: Pessoa } & Escrito)
