import type { Socket } from 'node:net'
import type { Tabela } from '#main/conexoes/tabela'
import type { Dialeto } from '#shared/conexoes'

export type PedidoAoBanco = {
  dialeto: Dialeto
  host: string
  porta: number
  base: string
  /** Vazios quando a conexão não tem credencial. */
  usuario: string
  segredo: string
  /** Com os marcadores já na forma do dialeto. */
  sql: string
  valores: string[]
  escrita: boolean
  prazoMs: number
  tetoLinhas: number
  tetoBytes: number
  confiarNoCertificado: boolean
}

/** A ligação é de quem chama o motor, e ele a fecha no fim, aconteça o que acontecer com o cliente. */
export type Ligacao = {
  /** Ainda sem conectar. */
  novoSoquete: () => Socket
  /** Para a falha que o cliente avisa por evento, fora de qualquer chamada. */
  caiu: (erro: unknown) => void
}

export type Motor = (pedido: PedidoAoBanco, ligacao: Ligacao) => Promise<Tabela>
