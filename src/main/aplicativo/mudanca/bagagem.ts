import { lstat, readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { VERSOES } from '#main/aplicativo/atualizacoes/cache'
import { codigoDoErro } from '#main/base/erros'
import { arquivoDoCliente, pastaAnexos, pastaDoCliente } from '#main/conta/conta'
import { pastaDeEntregas } from '#main/entregas/pastas-de-entrega'
import { pastaDeDados } from '#main/plataforma/aplicativo'
import { caminhosDaqui } from '#main/plataforma/caminhos/caminhos'
import type { Caminhos } from '#main/plataforma/caminhos/regras-de-caminho'
import { mesDoArquivo } from '#main/store/registros/meses'
import type { TamanhoDaMudanca } from '#shared/mudanca'

export const ESTADO = 'talvim-state.json'
export const CONEXOES = 'integracoes.json'
export const AUTENTICADOR = 'gestor-token.json'
export const ORIGENS = 'origens.json'
export const TAREFAS = 'tarefas.json'
export const REGISTROS = 'registros'
export const ANEXOS = 'anexos'
export const ENTREGAS = 'entregas'

/** O que mais houver na conta fica: as senhas de site, a agenda, os perfis do navegador, o que veio do WhatsApp. */
const ARQUIVOS = [ESTADO, CONEXOES, 'receitas.json', AUTENTICADOR, 'logo.json', VERSOES, TAREFAS, ORIGENS]
const PASTAS = [REGISTROS, ANEXOS, ENTREGAS] as const

/** O começo do nome de um arquivo que ainda está sendo restaurado. */
export const TEMPORARIO = '.talvim-restaurando-'

const TETO_DO_CAMINHO = 1_024
const PROIBIDO_NO_WINDOWS = /[<>:"|?*\\\p{Cc}]/u

export type Lugares = Record<'conta' | 'dados' | (typeof PASTAS)[number], string>

/** Um arquivo que vai: `caminho` é o nome dele no pacote. */
export type Volume = { caminho: string; noDisco: string; bytes: number }

export type Destino = { base: string; partes: string[]; noDisco: string }

export class Ilegivel extends Error {
  constructor(
    readonly noDisco: string,
    cause: unknown,
  ) {
    super(`não consegui ler ${noDisco}`, { cause })
  }
}

export const lugaresDaqui = (): Lugares => ({
  conta: pastaDoCliente(),
  dados: pastaDeDados(),
  registros: arquivoDoCliente(REGISTROS),
  anexos: pastaAnexos(),
  entregas: pastaDeEntregas(),
})

export async function tamanhoDaMudanca(): Promise<TamanhoDaMudanca> {
  return tamanhoDe(await listarBagagem(lugaresDaqui()))
}

export const tamanhoDe = (volumes: Volume[]): TamanhoDaMudanca => ({
  arquivos: volumes.length,
  bytes: volumes.reduce((soma, { bytes }) => soma + bytes, 0),
})

/** Só os nomes e os tamanhos, na ordem do pacote. Lança `Ilegivel`. */
export async function listarBagagem(lugares: Lugares): Promise<Volume[]> {
  const volumes: Volume[] = []
  for (const caminho of ARQUIVOS) {
    const noDisco = join(pastaDoArquivo(caminho, lugares), caminho)
    const achado = await stat(noDisco).catch(seFaltar(noDisco))
    if (achado?.isFile()) volumes.push({ caminho, noDisco, bytes: achado.size })
  }
  for (const pasta of PASTAS)
    for await (const volume of listarArquivosDaPasta(lugares[pasta], pasta))
      if (!ficaAqui(volume.caminho)) volumes.push(volume)
  return volumes
}

export const ehEntrega = ({ caminho }: { caminho: string }): boolean => caminho.startsWith(`${ENTREGAS}/`)

/** `null` para o nome que não é de nada que um pacote leve, que sai da pasta ou que este sistema não aceita. */
export function destinoDoItem(
  caminho: string,
  lugares: Lugares,
  caminhos: Caminhos = caminhosDaqui,
): Destino | null {
  const em = (base: string, partes: string[]) => ({
    base,
    partes,
    noDisco: caminhos.regras.join(base, ...partes),
  })
  if (ARQUIVOS.includes(caminho)) return em(pastaDoArquivo(caminho, lugares), [caminho])
  if (caminho.length > TETO_DO_CAMINHO) return null
  const [primeira, ...partes] = caminho.split('/')
  const pasta = ficaAqui(caminho) ? undefined : PASTAS.find((uma) => uma === primeira)
  const serve = partes.length > 0 && partes.every((parte) => ehSoUmNome(parte, caminhos))
  return pasta && serve ? em(lugares[pasta], partes) : null
}

/** Dos registros só vão os meses: ao lado deles há o que está estragado e o que ainda se grava. */
const ficaAqui = (caminho: string): boolean =>
  caminho.startsWith(`${REGISTROS}/`) && !mesDoArquivo(caminho.slice(`${REGISTROS}/`.length))

const pastaDoArquivo = (nome: string, { conta, dados }: Lugares): string => (nome === VERSOES ? dados : conta)

/** Os atalhos ficam de fora: por um deles, o pacote levaria qualquer pasta do computador. */
async function* listarArquivosDaPasta(pasta: string, prefixo: string): AsyncGenerator<Volume> {
  for (const nome of (await readdir(pasta).catch(seFaltar(pasta))) ?? []) {
    const [noDisco, caminho] = [join(pasta, nome), `${prefixo}/${nome}`]
    const achado = await lstat(noDisco).catch(seFaltar(noDisco))
    if (achado?.isDirectory()) yield* listarArquivosDaPasta(noDisco, caminho)
    else if (achado?.isFile() && !nome.startsWith(TEMPORARIO)) yield { caminho, noDisco, bytes: achado.size }
  }
}

const seFaltar =
  (noDisco: string) =>
  (erro: unknown): undefined => {
    if (codigoDoErro(erro) !== 'ENOENT') throw new Ilegivel(noDisco, erro)
  }

function ehSoUmNome(parte: string, { regras, nomeEnganoso }: Caminhos): boolean {
  if (['', '.', '..'].includes(parte) || parte.startsWith(TEMPORARIO) || nomeEnganoso(parte)) return false
  return regras.sep === '/' || !PROIBIDO_NO_WINDOWS.test(parte)
}
