import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { createRequire } from 'node:module'
import { mensagemDoErro } from '#main/base/erros'
import { sistema } from './aplicativo'
import { credencialDoWindows } from './credencial-do-windows'

const SERVICO = 'Talvim'
const CONTA = 'chave-mestra'
const BYTES_DO_NONCE = 12
const BYTES_DA_ETIQUETA = 16

/** O que pedir ao gestor quando o cofre não abre, no começo de uma frase: o do Windows não tem tranca. */
export const ABRIR_O_COFRE = sistema === 'windows' ? 'Reinicie o Windows' : 'Destrave o chaveiro do sistema'

let chaveMestra: Buffer | undefined
let acabouDeRecusar = false
let jaContouPorQue = false

/** Sem o chaveiro do sistema não há cofre: uma chave guardada ao lado dos dados não protege nada. */
export function cofreDisponivel(): boolean {
  return chave() !== undefined
}

/** Sem perguntar ao chaveiro, que trancado abre uma janela e para o aplicativo até alguém responder. */
export const cofreJaAbriu = (): boolean => chaveMestra !== undefined

export function selar(texto: string): string | null {
  const segredo = chave()
  if (!segredo) return null
  const nonce = randomBytes(BYTES_DO_NONCE)
  const cifra = createCipheriv('aes-256-gcm', segredo, nonce)
  const corpo = Buffer.concat([cifra.update(texto, 'utf8'), cifra.final()])
  return Buffer.concat([nonce, cifra.getAuthTag(), corpo]).toString('base64')
}

/** `null` quando o selo veio de outro computador, foi alterado, ou não há chaveiro. */
export function abrirSelo(selo: string): string | null {
  const segredo = chave()
  const bytes = Buffer.from(selo, 'base64')
  if (!segredo || bytes.length < BYTES_DO_NONCE + BYTES_DA_ETIQUETA) return null
  try {
    const cifra = createDecipheriv('aes-256-gcm', segredo, bytes.subarray(0, BYTES_DO_NONCE), {
      authTagLength: BYTES_DA_ETIQUETA,
    })
    cifra.setAuthTag(bytes.subarray(BYTES_DO_NONCE, BYTES_DO_NONCE + BYTES_DA_ETIQUETA))
    const corpo = bytes.subarray(BYTES_DO_NONCE + BYTES_DA_ETIQUETA)
    return Buffer.concat([cifra.update(corpo), cifra.final()]).toString('utf8')
  } catch {
    return null
  }
}

function chave(): Buffer | undefined {
  if (chaveMestra || acabouDeRecusar) return chaveMestra
  chaveMestra = lerOuCriarChave()
  // Dez senhas abertas de uma vez não são dez pedidos para destravar o chaveiro.
  acabouDeRecusar = !chaveMestra
  queueMicrotask(() => {
    acabouDeRecusar = false
  })
  return chaveMestra
}

function lerOuCriarChave(): Buffer | undefined {
  try {
    const entrada = sistema === 'windows' ? credencialDoWindows(SERVICO, CONTA) : entradaDoChaveiro()
    const guardada = entrada.getPassword()
    if (guardada) return Buffer.from(guardada, 'base64')
    const nova = randomBytes(32)
    entrada.setPassword(nova.toString('base64'))
    return nova
  } catch (erro) {
    if (!jaContouPorQue)
      console.warn(
        `[cofre] sem o chaveiro do sistema, o Talvim funciona, mas não guarda senhas (${mensagemDoErro(erro)})`,
      )
    jaContouPorQue = true
    return undefined
  }
}

function entradaDoChaveiro() {
  // Carregado só no primeiro uso: é um módulo nativo, e a abertura do aplicativo não precisa dele.
  const { Entry } = createRequire(import.meta.url)('@napi-rs/keyring') as typeof import('@napi-rs/keyring')
  // Sem isto, no Linux, ele cairia no chaveiro do núcleo, que se perde ao desligar.
  return new Entry(SERVICO, CONTA, { linux: { store: 'secret-service' } })
}
