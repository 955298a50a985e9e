import type { Dirent } from 'node:fs'
import { readdir, readlink, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, dirname, extname, join, parse, resolve } from 'node:path'
import { irAoDisco, modoDoDisco, procurarDiscosDeRede } from '#main/caminhos/disco'
import { pastasDoGestor } from '#main/plataforma/aplicativo'
import { escondidosEm, type Lugar, lugaresDosDiscos } from '#main/plataforma/explorador'

export type Entrada = { nome: string; caminho: string; ehPasta: boolean }
type TipoDeCaminho = 'pasta' | 'arquivo' | 'nada'

/** Uma pasta com milhares de arquivos leva segundos em um pendrive. */
const PRAZO_DA_LISTA = 10_000

/** As pastas primeiro, em ordem alfabética; as extensões só escolhem entre os arquivos. */
export async function listarPasta(pasta: string, extensoes: string[] | undefined): Promise<Entrada[]> {
  const lida = await irAoDisco(pasta, () => readdir(pasta, { withFileTypes: true }), PRAZO_DA_LISTA)
  if (!lida.ok) throw new Error(`A pasta ${pasta} não abriu.`)
  const nomes = lida.valor.map(({ name }) => name)
  const escondidos = new Set(await escondidosEm(pasta, nomes))
  const visiveis = lida.valor.filter(({ name }) => !escondidos.has(name))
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
  const achado = await irAoDisco(caminho, () => stat(caminho))
  if (!achado.ok) return 'nada'
  return achado.valor.isDirectory() ? 'pasta' : 'arquivo'
}

/** Da raiz até a pasta, cada degrau com o seu caminho. */
export function trilhaDaPasta(pasta: string): Lugar[] {
  const { root } = parse(pasta)
  if (pasta === root) return [{ nome: root, caminho: root }]
  return [...trilhaDaPasta(dirname(pasta)), { nome: basename(pasta), caminho: pasta }]
}

export async function lugaresDoComputador(): Promise<Lugar[]> {
  await procurarDiscosDeRede()
  const { documentos, areaDeTrabalho, downloads } = pastasDoGestor()
  const candidatos = [
    { nome: 'Pasta pessoal', caminho: homedir() },
    { nome: 'Documentos', caminho: documentos },
    { nome: 'Área de trabalho', caminho: areaDeTrabalho },
    { nome: 'Downloads', caminho: downloads },
    ...(await lugaresDosDiscos()),
  ]
  const existem: Lugar[] = []
  // Um por vez: na fila atrás de um disco mudo, os outros também pareceriam mudos.
  for (const lugar of candidatos) if ((await tipoDoCaminho(lugar.caminho)) === 'pasta') existem.push(lugar)
  return existem
}

async function lerEntrada(pasta: string, achado: Dirent): Promise<Entrada> {
  const caminho = join(pasta, achado.name)
  const ehPasta = achado.isSymbolicLink() ? await levaAUmaPasta(caminho) : achado.isDirectory()
  return { nome: achado.name, caminho, ehPasta }
}

/** Um atalho para um disco de rede não é seguido. */
async function levaAUmaPasta(atalho: string): Promise<boolean> {
  // O que o OneDrive guarda também é listado como atalho, mas não leva a outro lugar.
  const destino = await readlink(atalho).catch(() => '')
  if (modoDoDisco(resolve(dirname(atalho), destino)) !== 'ir') return false
  return (await tipoDoCaminho(atalho)) === 'pasta'
}
