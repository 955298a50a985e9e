import { pastaAnexos, pastasNossasNoUserData } from '#main/conta/conta'
import { resolverCaminho } from './caminho-real'
import { chaveTexto, dentroDe } from './caminhos'
import { estaMaquina, type Maquina } from './maquina'
import { chaveProibida } from './pastas-protegidas'
import {
  formaDeUnixRecusada,
  formatoDeCaminho,
  linkParaFora,
  type MoldeDeRecusa,
  nomeEnganosoRecusado,
} from './recusas-de-caminho'

/** `abs` é o caminho como foi escrito, por extenso; `chave`, a do lugar de verdade. */
export type LugarConferido = { abs: string; chave: string }
export type CaminhoConferido = ({ ok: true } & LugarConferido) | { ok: false; recusa: string }

/** As chaves das pastas liberadas, guardadas enquanto dura uma execução. */
export type Bases = {
  maquina: Maquina
  contem: (chave: string, pastas: readonly string[]) => Promise<boolean>
  /** A pasta foi alcançada sem passar por atalho: se virar um depois, ela não leva a outro lugar. */
  confirmar: (chave: string, pastas: readonly string[]) => void
}

const CAMPOS_DE_CAMINHO = [
  'file_path',
  'notebook_path',
  'path',
  'file',
  'filePath',
  'dir',
  'directory',
  'cwd',
]
const CAMPOS_TALVEZ_CAMINHO = ['pattern', 'glob', 'globs']

export const pastaDeTrabalho = pastaAnexos

export function caminhosDaEntrada(
  entrada: Record<string, unknown>,
  { caminhos }: Maquina = estaMaquina,
): string[] {
  const pareceDestino = (texto: string) =>
    texto === '~' ||
    texto.startsWith('~/') ||
    caminhos.regras.isAbsolute(texto) ||
    caminhos.formaAmbigua(texto)
  return [
    ...CAMPOS_DE_CAMINHO.flatMap((campo) => textosDe(entrada[campo])),
    ...CAMPOS_TALVEZ_CAMINHO.flatMap((campo) => textosDe(entrada[campo])).filter(pareceDestino),
  ]
}

function textosDe(valor: unknown): string[] {
  if (Array.isArray(valor)) return valor.flatMap(textosDe)
  return typeof valor === 'string' && valor.trim() ? [valor.trim()] : []
}

/** O mesmo caminho a que a ferramenta do agente vai chegar; `null` quando o texto não serve. */
export function expandirComoOCli(
  bruto: string,
  cwd: string,
  { caminhos, ambiente }: Maquina = estaMaquina,
): string | null {
  const texto = bruto.trim()
  if (!texto || bruto.includes('\0') || caminhos.formaAmbigua(texto)) return null
  const { regras } = caminhos
  const naCasa = texto === '~' || texto.startsWith('~/')
  const absoluto = regras.resolve(cwd, naCasa ? regras.join(ambiente().casa, texto.slice(1)) : texto)
  // A ferramenta abre "pasta /" com o espaço, e a chave seria a de "pasta", que é outro lugar.
  return absoluto === absoluto.trimEnd() ? absoluto : null
}

export function criarBases(cwd: string, maquina: Maquina = estaMaquina): Bases {
  const { caminhos, destinos } = maquina
  const textos = new Map<string, string>()
  const reais = new Map<string, string>()

  // Vazia quer dizer que nada fica dentro dela.
  const chaveDoTexto = (pasta: string): string => {
    const pronta = textos.get(pasta)
    if (pronta !== undefined) return pronta
    const absoluta = expandirComoOCli(pasta, cwd, maquina)
    const chave = absoluta === null ? '' : chaveTexto(absoluta, caminhos)
    textos.set(pasta, chave)
    return chave
  }
  const chaveReal = async (pasta: string): Promise<string> => {
    const pronta = reais.get(pasta)
    if (pronta !== undefined) return pronta
    const chave = await aondeLevaAPasta(pasta, chaveDoTexto(pasta), maquina)
    reais.set(pasta, chave)
    return chave
  }

  return {
    maquina,
    async contem(chave, pastas) {
      if (pastas.some((pasta) => dentroDe(chave, chaveDoTexto(pasta), caminhos))) return true
      for (const pasta of pastas) if (dentroDe(chave, await chaveReal(pasta), caminhos)) return true
      return false
    },
    confirmar(chave, pastas) {
      for (const base of pastas.map(chaveDoTexto))
        if (!destinos.has(base) && dentroDe(chave, base, caminhos)) destinos.set(base, base)
    },
  }
}

async function aondeLevaAPasta(pasta: string, chave: string, maquina: Maquina): Promise<string> {
  if (!chave) return ''
  const conhecido = maquina.destinos.get(chave)
  const real = conhecido ?? (await confirmarDestino(chave, maquina))
  if (!real) return ''
  const nossa = pastasNossasNoUserData().some((dela) => chaveTexto(dela, maquina.caminhos) === chave)
  const proibida = nossa ? null : chaveProibida(real, maquina)
  if (!proibida) return real
  console.warn(`[ferramentas] pasta liberada ignorada: ${pasta} leva a ${proibida}`)
  return ''
}

async function confirmarDestino(chave: string, maquina: Maquina): Promise<string> {
  const real = await resolverCaminho(chave, maquina)
  if (real.estado === 'nao-verificado') return ''
  maquina.destinos.set(chave, real.chave)
  return real.chave
}

/** Confere o texto e, depois, o lugar de verdade: um atalho não tira ninguém das pastas liberadas. */
export async function conferirCaminho(
  bruto: string,
  pastas: readonly string[],
  cwd: string,
  bases: Bases,
  molde: MoldeDeRecusa,
): Promise<CaminhoConferido> {
  const { maquina } = bases
  const abs = expandirComoOCli(bruto, cwd, maquina)
  if (abs === null) {
    const texto = bruto.trim()
    const deUnix = texto.startsWith('/') && maquina.caminhos.formaAmbigua(texto)
    return { ok: false, recusa: (deUnix ? formaDeUnixRecusada : formatoDeCaminho)(bruto) }
  }
  if (maquina.caminhos.nomeEnganoso(abs)) return { ok: false, recusa: nomeEnganosoRecusado(abs) }

  const chave = chaveTexto(abs, maquina.caminhos)
  const recusa = await conferirChave(chave, abs, pastas, bases, molde)
  if (recusa) return { ok: false, recusa }

  const real = await resolverCaminho(abs, maquina)
  if (real.estado === 'nao-verificado') {
    console.warn(
      `[ferramentas] ${abs}: NEGADO — não deu para verificar aonde o caminho leva (${real.porque}). Dentro de pasta liberada só autorizo caminho resolvido no disco.`,
    )
    return { ok: false, recusa: molde.naoVerificado(abs, real.porque) }
  }
  if (real.chave === chave) {
    bases.confirmar(chave, pastas)
    return { ok: true, abs, chave }
  }

  const moldeDoLink = { ...molde, fora: molde.link ?? linkParaFora }
  const recusaDoLink = await conferirChave(real.chave, abs, pastas, bases, moldeDoLink)
  return recusaDoLink ? { ok: false, recusa: recusaDoLink } : { ok: true, abs, chave: real.chave }
}

async function conferirChave(
  chave: string,
  abs: string,
  pastas: readonly string[],
  bases: Bases,
  molde: MoldeDeRecusa,
): Promise<string | null> {
  const proibida = chaveProibida(chave, bases.maquina)
  // Os anexos e os recebidos ficam dentro dos dados do aplicativo, que são proibidos.
  if (proibida && !(await bases.contem(chave, pastasNossasNoUserData()))) return molde.proibido(abs, proibida)
  return (await bases.contem(chave, pastas)) ? null : molde.fora(abs)
}
