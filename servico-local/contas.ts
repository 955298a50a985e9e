/*
 * Keeps the local service's accounts in one JSON file and registers new ones. There is no copy in
 * memory: each lookup and each registration reads the file again. A registration cleans the
 * fields, validates them, looks for a repeated e-mail and only then writes the whole list back.
 */
import { createHash, randomInt } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { documentoValido } from './documento'

export type ContaDoServico = {
  chave: string
  cliente: string
  email: string
  documento: string
  criadaEm: string
}
/**
 * `ok` decides the shape: a success carries the account, a failure the HTTP status and the message
 * to show.
 */
type Cadastro = { ok: true; conta: ContaDoServico } | { ok: false; status: number; erro: string }

/** Sem as letras e os números que se confundem quando alguém copia a chave à mão. */
const ALFABETO = 'ABCDEFGHJKMNPQRSTUVWXYZ23456789'

/** Lidas do disco a cada pedido: apagar uma conta do arquivo é o jeito de ver a chave ser recusada. */
export function lerContas(pasta: string): ContaDoServico[] {
  // No file yet means no accounts, but a file with broken JSON throws.
  const arquivo = arquivoDasContas(pasta)
  return existsSync(arquivo) ? JSON.parse(readFileSync(arquivo, 'utf8')) : []
}

export const contaDaChave = (pasta: string, chave: string): ContaDoServico | undefined =>
  lerContas(pasta).find((conta) => conta.chave === chave)

/** Nomeia a conta onde a chave não deve aparecer. */
export const idDaConta = ({ chave }: Pick<ContaDoServico, 'chave'>): string =>
  createHash('sha256').update(chave).digest('hex').slice(0, 16)

export function cadastrar(pasta: string, dados: unknown): Cadastro {
  // The body may be anything, even null, so each field stays unknown until `limpo` turns it into
  // text.
  const { nome, email, documento } = (dados ?? {}) as Record<string, unknown>
  const conta = {
    chave: novaChave(),
    cliente: limpo(nome),
    email: limpo(email).toLowerCase(),
    documento: limpo(documento),
    criadaEm: new Date().toISOString(),
  }
  if (!conta.cliente || !conta.email) {
    return { ok: false, status: 400, erro: 'Preencha o nome e o e-mail para criar a conta.' }
  }
  if (!documentoValido(conta.documento)) {
    return { ok: false, status: 400, erro: 'Este CPF ou CNPJ não é válido. Confira os números.' }
  }
  // Reading, checking and writing are all synchronous, so no other request in this process can
  // slip in between and register the same e-mail. Addresses are stored in lower case, so capitals
  // do not make a second account.
  const contas = lerContas(pasta)
  if (contas.some(({ email }) => email === conta.email)) {
    return {
      ok: false,
      status: 409,
      erro: 'Este e-mail já tem uma conta. Entre com a chave dela, que aparece no terminal.',
    }
  }
  gravar(pasta, [...contas, conta])
  return { ok: true, conta }
}

const arquivoDasContas = (pasta: string): string => join(pasta, 'contas.json')

/**
 * Whatever is not text becomes empty and is then refused by the required-field or document check.
 */
const limpo = (valor: unknown): string => (typeof valor === 'string' ? valor.trim() : '')

/**
 * Gives TALVIM followed by three groups of four characters, joined by hyphens.
 */
const novaChave = (): string => ['TALVIM', ...Array.from({ length: 3 }, grupoDaChave)].join('-')

/**
 * The upper bound of `randomInt` is exclusive, so the index always falls inside the alphabet.
 */
const grupoDaChave = (): string =>
  Array.from({ length: 4 }, () => ALFABETO.charAt(randomInt(ALFABETO.length))).join('')

function gravar(pasta: string, contas: ContaDoServico[]): void {
  mkdirSync(pasta, { recursive: true })
  const arquivo = arquivoDasContas(pasta)
  // The list is written beside the real file and then renamed over it, so a process that dies
  // halfway leaves the old list whole. The mode lets only the owner read and write the file.
  writeFileSync(`${arquivo}.tmp`, JSON.stringify(contas, null, 2), { mode: 0o600 })
  renameSync(`${arquivo}.tmp`, arquivo)
}
