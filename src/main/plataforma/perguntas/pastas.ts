import type { Dirent } from 'node:fs'
import { readdir, stat } from 'node:fs/promises'
import { homedir, userInfo } from 'node:os'
import { basename, dirname, extname, join, parse } from 'node:path'
import { dentroDoPrazo } from '#main/base/prazo'
import { pastaDeDocumentos, sistema } from '#main/plataforma/aplicativo'

export type Entrada = { nome: string; caminho: string; ehPasta: boolean }
export type Lugar = { nome: string; caminho: string }
type TipoDeCaminho = 'pasta' | 'arquivo' | 'nada'

/** Um disco de rede que não responde não pode segurar a lista dos outros. */
const PRAZO_DO_DISCO = 1_500
const LETRAS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ'

/** As pastas primeiro, em ordem alfabética; as extensões só escolhem entre os arquivos. */
export async function listarPasta(pasta: string, extensoes: string[] | undefined): Promise<Entrada[]> {
  const achados = await readdir(pasta, { withFileTypes: true })
  const visiveis = achados.filter(({ name }) => !/^[.$]/.test(name))
  const entradas = await Promise.all(visiveis.map((achado) => lerEntrada(pasta, achado)))
  const ordem = new Intl.Collator('pt-BR', { numeric: true })
  return entradas
    .filter(({ nome, ehPasta }) => ehPasta || combina(nome, extensoes))
    .sort((a, b) => Number(b.ehPasta) - Number(a.ehPasta) || ordem.compare(a.nome, b.nome))
}

/** Sem extensões, nenhum arquivo combina; "*" combina com todos. */
function combina(nome: string, extensoes: string[] | undefined): boolean {
  if (!extensoes) return false
  return extensoes.includes('*') || extensoes.includes(extname(nome).slice(1).toLowerCase())
}

export async function tipoDoCaminho(caminho: string): Promise<TipoDeCaminho> {
  const achado = await stat(caminho).catch(() => undefined)
  if (!achado) return 'nada'
  return achado.isDirectory() ? 'pasta' : 'arquivo'
}

/** Da raiz até a pasta, cada degrau com o seu caminho. */
export function trilhaDaPasta(pasta: string): Lugar[] {
  const { root } = parse(pasta)
  if (pasta === root) return [{ nome: root, caminho: root }]
  return [...trilhaDaPasta(dirname(pasta)), { nome: basename(pasta), caminho: pasta }]
}

export async function lugaresDoComputador(): Promise<Lugar[]> {
  const conhecidos: Lugar[] = [
    { nome: 'Pasta pessoal', caminho: homedir() },
    { nome: 'Documentos', caminho: pastaDeDocumentos() },
    { nome: 'Área de trabalho', caminho: join(homedir(), 'Desktop') },
    { nome: 'Downloads', caminho: join(homedir(), 'Downloads') },
  ]
  const candidatos = [...conhecidos, ...(await discos())]
  const existem = await Promise.all(candidatos.map(({ caminho }) => existeATempo(caminho)))
  return candidatos.filter((_, i) => existem[i])
}

async function lerEntrada(pasta: string, achado: Dirent): Promise<Entrada> {
  const caminho = join(pasta, achado.name)
  const ehPasta = achado.isSymbolicLink() ? (await tipoDoCaminho(caminho)) === 'pasta' : achado.isDirectory()
  return { nome: achado.name, caminho, ehPasta }
}

async function discos(): Promise<Lugar[]> {
  if (sistema === 'windows')
    return [...LETRAS].map((letra) => ({ nome: `Disco ${letra}:`, caminho: `${letra}:\\` }))
  const montados = sistema === 'mac' ? ['/Volumes'] : [`/media/${userInfo().username}`, '/mnt']
  const listas = await Promise.all(montados.map((pasta) => listarPasta(pasta, undefined).catch(() => [])))
  return [{ nome: 'Computador', caminho: '/' }, ...listas.flat()]
}

async function existeATempo(caminho: string): Promise<boolean> {
  return (await dentroDoPrazo(tipoDoCaminho(caminho), PRAZO_DO_DISCO)) === 'pasta'
}
