import { apagarArquivo } from '#main/base/apagar'
import {
  apagarSobra,
  estaPreso,
  type Gravacao,
  gravarArquivo,
  lerArquivo,
} from '#main/base/arquivos-do-cliente'
import { codigoDoErro } from '#main/base/erros'
import { apara, listaDe, registroDe } from '#main/base/texto'
import { gravacaoDoClienteTravada } from '#main/base/trava'
import { arquivoDoCliente } from '#main/conta/conta'
import { abrirSelo, selar } from '#main/plataforma/cofre'
import { ehImpressao } from './recuperacao'
import { deBase32 } from './totp'

/** Em base32. Só fica sem selo no computador que não tem o cofre do sistema. */
type SegredoGuardado = { segredoSelado: string } | { segredo: string }

type Cadastro = SegredoGuardado & {
  criadoEm: string
  /** O último passo aceito: nenhum código dele ou de antes vale mais. */
  ultimoContador: number
  /** As impressões dos códigos de recuperação que ainda não foram usados. */
  recuperacao: string[]
}

/** Ligado, sem nada que confira: um antivírus segurando o arquivo não pode desligar a proteção. */
const QUE_NAO_SE_DEIXA_LER: Cadastro = { segredoSelado: '', criadoEm: '', ultimoContador: 0, recuperacao: [] }

/** Também ligado, mas para sempre: nem um código de recuperação o desliga, e o gestor grava outro por cima. */
export const DANIFICADO: Cadastro = { ...QUE_NAO_SE_DEIXA_LER }

const arquivoDoToken = (): string => arquivoDoCliente('gestor-token.json')

/** `null` quer dizer desligado. */
export function lerCadastro(): Cadastro | null {
  const lido = lerArquivo(arquivoDoToken())
  if (lido.estado === 'ausente') return null
  const cadastro = lido.estado === 'lido' && normalizarCadastro(lido.valor)
  if (cadastro) return cadastro
  const erro = lido.estado === 'ilegivel' && lido.erro
  // Só a palavra do sistema: o erro de um JSON estragado cita um trecho dele, que pode ser o segredo.
  console.error(
    '[token] não consegui ler o cadastro do autenticador:',
    codigoDoErro(erro) ?? 'está danificado',
  )
  return estaPreso(erro) ? QUE_NAO_SE_DEIXA_LER : DANIFICADO
}

/** `null` quando o selo não abre aqui: a proteção continua ligada, e só um código de recuperação a desliga. */
export function segredoDe(cadastro: Cadastro): Buffer | null {
  if ('segredo' in cadastro) return deBase32(cadastro.segredo)
  return deBase32(abrirSelo(cadastro.segredoSelado) ?? '')
}

export function gravarCadastro(cadastro: Cadastro): Gravacao {
  return gravarArquivo(arquivoDoToken(), comSelo(cadastro), { segredo: true })
}

export function apagarCadastro(): Gravacao {
  if (gravacaoDoClienteTravada()) return { ok: false, motivo: 'travado' }
  try {
    apagarArquivo(arquivoDoToken())
  } catch (erro) {
    return { ok: false, motivo: 'falhou', erro }
  }
  apagarSobra(`${arquivoDoToken()}.tmp`)
  return { ok: true }
}

export function normalizarCadastro(bruto: unknown): Cadastro | null {
  const { segredo, segredoSelado, criadoEm, ultimoContador, recuperacao } = registroDe(bruto)
  const resto = {
    criadoEm: apara(criadoEm),
    ultimoContador: Number.isFinite(ultimoContador) ? Number(ultimoContador) : 0,
    recuperacao: listaDe(recuperacao).filter(ehImpressao),
  }
  if (apara(segredoSelado)) return { segredoSelado: apara(segredoSelado), ...resto }
  return deBase32(apara(segredo)) && { segredo: apara(segredo), ...resto }
}

export function comSelo(cadastro: Cadastro): Cadastro {
  if (!('segredo' in cadastro)) return cadastro
  const { segredo, ...resto } = cadastro
  const segredoSelado = selar(segredo)
  return segredoSelado === null ? cadastro : { segredoSelado, ...resto }
}

/** Para levá-lo a outro computador; `null` quando o selo não abre nem neste. */
export function semSelo(cadastro: Cadastro): Cadastro | null {
  if ('segredo' in cadastro) return cadastro
  const { segredoSelado, ...resto } = cadastro
  const segredo = abrirSelo(segredoSelado)
  return segredo === null ? null : { segredo, ...resto }
}
