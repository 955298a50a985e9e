import { lstat, mkdir, readdir, rename, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { apagarTudo } from '#main/base/apagar'
import { apagarSobra } from '#main/base/arquivos-do-cliente'
import { ignorar } from '#main/base/erros'
import { ateSoltar, renomear } from '#main/base/insistir'
import { apagarCopiasDoEstado } from '#main/conta/dados-da-raiz'
import { store } from '#main/store/store'
import { type Destino, ESTADO, ehEntrega, type Lugares, ORIGENS, REGISTROS, TEMPORARIO } from './bagagem'
import type { Item } from './pacote'
import { guardaSegredo } from './segredos'
import { nomeDito } from './textos'

export type Chegada = Item & Destino

/** O que demora é o disco confirmar cada arquivo, e ele confirma vários de uma vez. */
const AO_MESMO_TEMPO = 16

/** Responde o nome das que não foram gravadas. Depois da primeira, este processo não grava mais nada na conta. */
export async function gravarChegadas(chegadas: Chegada[]): Promise<string[]> {
  const dePasta = ({ caminho }: Chegada) => caminho.includes('/')
  const [daConta, dasPastas] = [chegadas.filter((chegada) => !dePasta(chegada)), chegadas.filter(dePasta)]
  // As da conta antes: se o disco encher, que seja com as entregas.
  const falharam = await gravarLeva(daConta)
  const espera = (chegada: Chegada) =>
    // Sem a marca de origem, uma entrega ficaria mais livre do que era.
    (falharam.includes(ORIGENS) && ehEntrega(chegada)) ||
    // Ao lado do estado que ficou, os relatórios seriam de duas equipes.
    (falharam.includes(ESTADO) && ehRegistro(chegada))
  return [...falharam, ...(await gravarLeva(dasPastas, espera))]
}

/** Os registros de antes são da equipe que acaba de ser substituída. Responde os que não saíram. */
export async function apagarRegistrosDeAntes({ registros }: Lugares, gravadas: Chegada[]): Promise<string[]> {
  const vieram = new Set(gravadas.filter(ehRegistro).map(({ partes }) => partes.join('/')))
  const ficaram: string[] = []
  for (const nome of await readdir(registros).catch(() => [])) {
    if (vieram.has(nome)) continue
    try {
      ateSoltar(() => apagarTudo(join(registros, nome)))
    } catch (erro) {
      console.error(`[mudanca] não apaguei o registro de antes, ${nome}:`, erro)
      ficaram.push(`${REGISTROS}/${nome}`)
    }
  }
  return ficaram
}

const ehRegistro = ({ caminho }: Chegada): boolean => caminho.startsWith(`${REGISTROS}/`)

async function gravarLeva(leva: Chegada[], espera?: (chegada: Chegada) => boolean): Promise<string[]> {
  const gravadas = new Set<Chegada>()
  const fila = leva.entries()
  const carregadores = Array.from({ length: AO_MESMO_TEMPO }, async () => {
    for (const [posicao, chegada] of fila)
      if (!espera?.(chegada) && (await gravar(chegada, `${TEMPORARIO}${posicao}`))) gravadas.add(chegada)
  })
  await Promise.all(carregadores)
  return leva.filter((chegada) => !gravadas.has(chegada)).map(({ caminho }) => caminho)
}

async function gravar(chegada: Chegada, nomeDoTemporario: string): Promise<boolean> {
  const { caminho, conteudo, base, partes, noDisco } = chegada
  let temporario: string | undefined
  try {
    temporario = join(await criarPastas(base, partes.slice(0, -1)), nomeDoTemporario)
    const mode = guardaSegredo(caminho) || (await ehSoDoDono(noDisco)) ? 0o600 : 0o666
    await rm(temporario, { force: true })
    await writeFile(temporario, conteudo, { mode, flag: 'wx', flush: true })
    if (caminho === ESTADO) apagarCopiasDoEstado(base)
    await porNoLugar(temporario, noDisco)
    return true
  } catch (erro) {
    console.error(`[mudanca] não consegui gravar ${nomeDito(caminho)}:`, erro)
    if (temporario) apagarSobra(temporario)
    return false
  }
}

/** O que uma queda deixou: a mesma restauração o cobriria, mas ela pode não ser repetida. */
export async function apagarTemporarios({ conta, dados, ...pastas }: Lugares): Promise<void> {
  for (const pasta of [conta, dados, ...Object.values(pastas)]) {
    const recursive = pasta !== conta && pasta !== dados
    const achados = await readdir(pasta, { recursive, withFileTypes: true }).catch(() => [])
    for (const { name, parentPath } of achados)
      if (name.startsWith(TEMPORARIO)) apagarSobra(join(parentPath, name))
  }
}

/** Uma a uma: um atalho no meio do caminho levaria a gravação para fora da pasta. */
async function criarPastas(base: string, nomes: string[]): Promise<string> {
  await mkdir(base, { recursive: true })
  let pasta = base
  for (const nome of nomes) {
    pasta = join(pasta, nome)
    const achada = await lstat(pasta).catch(ignorar)
    if (!achada) await mkdir(pasta, { recursive: true })
    else if (!achada.isDirectory()) throw new Error(`${pasta} é um atalho ou um arquivo`)
  }
  return pasta
}

async function ehSoDoDono(arquivo: string): Promise<boolean> {
  const achado = await lstat(arquivo).catch(ignorar)
  return achado !== undefined && (achado.mode & 0o077) === 0
}

async function porNoLugar(temporario: string, noDisco: string): Promise<void> {
  if (store.gravacaoTravada()) return rename(temporario, noDisco).catch(() => renomear(temporario, noDisco))
  // Sem espera até a trava: o que este processo tem na memória cobriria o que acabou de chegar.
  renomear(temporario, noDisco)
  store.travarGravacao()
}
