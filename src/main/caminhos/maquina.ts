import { lstat, realpath } from 'node:fs/promises'
import { codigoDoErro } from '#main/base/erros'
import { ambienteDaqui, caminhosDaqui } from '#main/plataforma/caminhos/caminhos'
import type {
  AmbienteDosCaminhos,
  Caminhos,
  PastaReservada,
} from '#main/plataforma/caminhos/regras-de-caminho'

export type Reserva = PastaReservada & { chave: string }
export type Reservas = { protegidas: Reserva[]; exatas: Reserva[] }

/** O que se sabe deste computador enquanto o aplicativo está aberto; nada disto vai para o disco. */
export type Maquina = {
  caminhos: Caminhos
  ambiente: () => AmbienteDosCaminhos
  aondeLeva: (caminho: string) => Promise<string | null>
  discosDeRede: string[]
  /** Disco → quando ele deixou de responder. */
  discosMudos: Map<string, number>
  /** Montadas na primeira pergunta. */
  reservas?: Reservas
  /** Aonde cada pasta liberada levava quando foi confirmada: trocada por um atalho, ela não vale mais. */
  destinos: Map<string, string>
}

export const novaMaquina = (
  caminhos: Caminhos,
  ambiente: Maquina['ambiente'],
  aondeLeva: Maquina['aondeLeva'],
): Maquina => ({
  caminhos,
  ambiente,
  aondeLeva,
  discosDeRede: [],
  discosMudos: new Map(),
  destinos: new Map(),
})

export const estaMaquina = novaMaquina(caminhosDaqui, ambienteDaqui, aondeLeva)

export function naoExiste(erro: unknown): boolean {
  const codigo = codigoDoErro(erro)
  return codigo === 'ENOENT' || codigo === 'ENOTDIR'
}

/** `null`: não há nada ali. Quando há e não dá para saber aonde leva, falha. */
async function aondeLeva(caminho: string): Promise<string | null> {
  try {
    return await realpath(caminho)
  } catch (erro) {
    if (!naoExiste(erro)) throw erro
  }
  try {
    await lstat(caminho)
  } catch (erro) {
    if (naoExiste(erro)) return null
    throw erro
  }
  // Gravar por um link quebrado cria o arquivo do outro lado.
  throw new Error(`o atalho ${caminho} não leva a lugar nenhum`)
}
