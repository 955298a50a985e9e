import { randomInt, randomUUID } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { chatDe } from './mensagens'

export type Aparelho = { numero: string; nome: string }
export type Grupo = { id: string; nome: string }

/** `codigo` é o que o QR diz, e só existe durante um pareamento. */
export type Numero = {
  slot: number
  status: 'STOPPED' | 'SCAN_QR_CODE' | 'WORKING'
  conta: { id: string; nome: string } | null
  codigo?: string
  grupos: Grupo[]
}

const TETO_DE_NUMEROS = 8

/** Os oito lugares de número de uma conta, gravados a cada mudança. */
export class Numeros {
  readonly todos: Numero[]

  constructor(
    private readonly arquivo: string,
    private readonly aoMudar: (numero: Numero) => void,
  ) {
    this.todos = existsSync(arquivo)
      ? JSON.parse(readFileSync(arquivo, 'utf8'))
      : Array.from({ length: TETO_DE_NUMEROS }, (_, slot) => desligado(slot))
  }

  de(slot: number): Numero {
    const numero = this.todos[slot]
    if (!numero) throw new Error(`Não existe o número de slot ${slot}.`)
    return numero
  }

  /** Um número que já está vinculado continua como está. */
  parear(slot: number): void {
    if (this.de(slot).status !== 'STOPPED') return
    this.trocar({ ...desligado(slot), status: 'SCAN_QR_CODE', codigo: `pareamento:${randomUUID()}` })
  }

  vincular(slot: number, { numero, nome }: Aparelho): void {
    const conta = { id: chatDe(numero), nome }
    const anterior = this.de(slot)
    const grupos = anterior.conta?.id === conta.id ? anterior.grupos : []
    this.trocar({ slot, status: 'WORKING', conta, grupos })
  }

  desvincular(slot: number): void {
    this.trocar(desligado(slot))
  }

  criarGrupo(slot: number, nome: string): Grupo {
    const grupo = { id: `120363${randomInt(10 ** 11, 10 ** 12)}@g.us`, nome }
    this.de(slot).grupos.push(grupo)
    this.gravar()
    return grupo
  }

  private trocar(numero: Numero): void {
    this.todos[numero.slot] = numero
    this.gravar()
    this.aoMudar(numero)
  }

  private gravar(): void {
    mkdirSync(dirname(this.arquivo), { recursive: true })
    writeFileSync(`${this.arquivo}.tmp`, JSON.stringify(this.todos, null, 2))
    renameSync(`${this.arquivo}.tmp`, this.arquivo)
  }
}

const desligado = (slot: number): Numero => ({ slot, status: 'STOPPED', conta: null, grupos: [] })
