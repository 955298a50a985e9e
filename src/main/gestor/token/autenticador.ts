import { randomBytes } from 'node:crypto'
import type { Gravacao } from '#main/base/arquivos-do-cliente'
import { type ChaveDoToken, DIGITOS, type EstadoDoToken, SEGUNDOS_DO_CODIGO } from '#shared/token'
import { apagarCadastro, DANIFICADO, gravarCadastro, lerCadastro, segredoDe } from './cadastro'
import { impressaoDoCodigo, semOCodigo, sortearCodigosDeRecuperacao } from './recuperacao'
import { deBase32, paraBase32, passoDoCodigo } from './totp'

// Tudo aqui é síncrono: entre conferir um código e queimá-lo não cabe outra conferência.

type Desligamento = { ok: boolean; porRecuperacao: boolean }

const BYTES_DO_SEGREDO = 20
const EMISSOR = encodeURIComponent('Talvim')
const CONTA = encodeURIComponent('Talvim (gestor)')

export const tokenAtivo = (): boolean => lerCadastro() !== null

export function estadoDoToken(): EstadoDoToken {
  const cadastro = lerCadastro()
  return {
    ativo: cadastro !== null,
    desde: cadastro?.criadoEm ?? '',
    recuperacaoRestantes: cadastro?.recuperacao.length ?? 0,
    semChave: cadastro !== null && segredoDe(cadastro) === null,
    danificado: cadastro === DANIFICADO,
  }
}

/** Sem a chave, nem o código certo confere. */
export const comAutenticador = (): boolean => {
  const { ativo, semChave } = estadoDoToken()
  return ativo && !semChave
}

/** Nada é gravado: a chave só passa a valer com `confirmarToken`. */
export const novaChave = (): ChaveDoToken => chaveDoSegredo(randomBytes(BYTES_DO_SEGREDO))

/** Responde os códigos de recuperação, que só aqui existem por extenso. Lança quando o disco recusa. */
export function confirmarToken(segredo: string, codigo: string): string[] | null {
  // Senão quem pegasse o computador aberto trocaria o autenticador do gestor pelo seu.
  const { ativo, danificado } = estadoDoToken()
  if (ativo && !danificado) return null
  const bytes = deBase32(segredo)
  const passo = bytes && passoDoCodigo(bytes, codigo, Date.now())
  if (bytes === null || passo === null) return null

  const codigos = sortearCodigosDeRecuperacao()
  const gravacao = gravarCadastro({
    segredo: paraBase32(bytes),
    criadoEm: new Date().toISOString(),
    ultimoContador: passo,
    recuperacao: codigos.map(impressaoDoCodigo),
  })
  if (!gravacao.ok)
    throw new Error('Não consegui gravar o cadastro do autenticador.', { cause: gravacao.erro })
  console.log(
    `[token] aprovação por autenticador LIGADA nesta máquina · ${codigos.length} códigos de recuperação gerados`,
  )
  return codigos
}

/** O código que confere é queimado antes de ser aceito. */
export function conferirToken(codigo: string): boolean {
  const cadastro = lerCadastro()
  const segredo = cadastro && segredoDe(cadastro)
  if (!cadastro || !segredo) return false
  const passo = passoDoCodigo(segredo, codigo, Date.now(), cadastro.ultimoContador)
  if (passo === null) return false
  return deuCerto(
    gravarCadastro({ ...cadastro, ultimoContador: passo }),
    '[token] não consegui registrar o uso do código — recusei por segurança:',
  )
}

export function revelarChave(codigo: string): ChaveDoToken | null {
  const cadastro = lerCadastro()
  const segredo = cadastro && segredoDe(cadastro)
  return segredo && conferirToken(codigo) ? chaveDoSegredo(segredo) : null
}

export function gerarCodigosDeRecuperacao(codigo: string): string[] | null {
  if (!conferirToken(codigo)) return null
  // Lido depois da conferência: o de antes traria de volta o passo que ela queimou.
  const cadastro = lerCadastro()
  if (!cadastro || !segredoDe(cadastro)) return null
  const codigos = sortearCodigosDeRecuperacao()
  const gravacao = gravarCadastro({ ...cadastro, recuperacao: codigos.map(impressaoDoCodigo) })
  if (!deuCerto(gravacao, '[token] não consegui gravar os códigos de recuperação:')) return null
  console.log(`[token] ${codigos.length} códigos de recuperação novos — os anteriores não valem mais`)
  return codigos
}

export function consumirRecuperacao(codigo: string): boolean {
  const cadastro = lerCadastro()
  const recuperacao = cadastro && semOCodigo(cadastro.recuperacao, codigo)
  if (!cadastro || !recuperacao) return false
  return deuCerto(
    gravarCadastro({ ...cadastro, recuperacao }),
    '[token] não consegui queimar o código de recuperação — recusei por segurança:',
  )
}

export function desligarToken(codigo: string): Desligamento {
  const naoDesligou = { ok: false, porRecuperacao: false }
  if (!tokenAtivo()) return { ok: true, porRecuperacao: false }
  const porRecuperacao = !conferirToken(codigo)
  if (porRecuperacao && !consumirRecuperacao(codigo)) return naoDesligou
  if (!deuCerto(apagarCadastro(), '[token] não consegui apagar o cadastro do autenticador:'))
    return naoDesligou
  const como = porRecuperacao ? ' — por CÓDIGO DE RECUPERAÇÃO' : ''
  console.log(`[token] aprovação por autenticador DESLIGADA nesta máquina${como}`)
  return { ok: true, porRecuperacao }
}

/** Para a que foi gravada quando o cofre não abria: sem isto, ela ficaria à vista até o próximo código. */
export function selarChave(): void {
  const cadastro = lerCadastro()
  if (cadastro && 'segredo' in cadastro)
    deuCerto(gravarCadastro(cadastro), '[token] a chave do autenticador continua sem selo:')
}

function chaveDoSegredo(bytes: Buffer): ChaveDoToken {
  const segredo = paraBase32(bytes)
  return {
    segredo,
    uri: `otpauth://totp/${EMISSOR}:${CONTA}?secret=${segredo}&issuer=${EMISSOR}&digits=${DIGITOS}&period=${SEGUNDOS_DO_CODIGO}`,
    grupos: segredo.replace(/.{4}(?=.)/g, '$& '),
  }
}

function deuCerto(gravacao: Gravacao, etiqueta: string): boolean {
  if (!gravacao.ok) console.error(etiqueta, gravacao.erro ?? gravacao.motivo)
  return gravacao.ok
}
