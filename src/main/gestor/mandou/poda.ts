import type { Dirent } from 'node:fs'
import { lstat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { DiasDoQueEleMandou } from '#main/store/equipe/equipe'
import { apagarAudios, apagarDocumentos } from './apagar'
import {
  ARQUIVOS,
  type Armazem,
  gravandoEmSerie,
  lerDocumentos,
  pastaDaObrelaNoArmazem,
  pastasDeObrelas,
  removerPastaDaObrela,
  TRANSCRICOES,
} from './armazem'
import { listar, olhar, remover, TEMPORARIO } from './disco'
import { dentroDaJanela, podarDocumentos } from './itens'
import { concluirMudancasDeId } from './mudanca-de-id'

type PedidoDePoda = DiasDoQueEleMandou & {
  /** Um arquivo fora do índice pode ter acabado de chegar. */
  retencaoOrfaoMs: number
  agora?: number
}
type PodaComHora = PedidoDePoda & { agora: number }

type Poda = { transcricoes: number; documentos: number; orfaos: number }

const NADA: Poda = { transcricoes: 0, documentos: 0, orfaos: 0 }

/** Tira o que venceu, o que não é de ninguém e as sobras de gravações interrompidas. */
export function podarDoGestor(pedido: PedidoDePoda): Promise<Poda> {
  const comHora = { ...pedido, agora: pedido.agora ?? Date.now() }
  return gravandoEmSerie(NADA, async (armazem) => {
    // No meio de uma troca de id, o que é dela pareceria não ser de ninguém.
    if (await concluirMudancasDeId(armazem)) return NADA
    const entradas = await listar(armazem.pasta)
    if (!entradas?.length) return NADA
    for (const entrada of entradas) {
      if (entrada.isFile() && entrada.name.endsWith(TEMPORARIO))
        await remover(join(armazem.pasta, entrada.name))
    }
    const transcricoes = await podarTranscricoes(armazem, pastasDeObrelas(entradas), comHora)
    const arquivos = await listar(join(armazem.pasta, ARQUIVOS))
    const documentos = await podarOIndice(armazem, arquivos, comHora)
    const orfaos = await podarOrfaos(armazem, arquivos ?? [], comHora.agora - pedido.retencaoOrfaoMs)
    return { transcricoes, documentos, orfaos }
  })
}

async function podarTranscricoes(
  armazem: Armazem,
  pastas: string[],
  { obrelas, dasOutras, agora }: PodaComHora,
): Promise<number> {
  const diasDaPasta = new Map(obrelas.map(({ id, dias }) => [pastaDaObrelaNoArmazem(id), dias]))
  let sairam = 0
  for (const dela of pastas) {
    const dias = diasDaPasta.get(dela) ?? dasOutras
    if (dias === undefined) {
      if (await removerPastaDaObrela(armazem, dela)) sairam++
    } else {
      sairam += (await apagarAudios(armazem, dela, ({ em }) => !dentroDaJanela(em, dias, agora))).quantos
      await remover(join(armazem.pasta, dela, TRANSCRICOES + TEMPORARIO))
    }
  }
  return sairam
}

/** Com `arquivos` nulo a pasta não se deixou listar, e ninguém é dado por sumido. */
async function podarOIndice(
  armazem: Armazem,
  arquivos: Dirent[] | null,
  { obrelas, dasOutras, agora }: PodaComHora,
): Promise<number> {
  const naPasta = arquivos && new Set(arquivos.map(({ name }) => name))
  const diasDe = (antId: string) => obrelas.find(({ id }) => id === antId)?.dias ?? dasOutras
  const { documentos } = await apagarDocumentos(armazem, (todos) => {
    const presentes = todos.filter(({ caminho }) => naPasta?.has(basename(caminho)) ?? true)
    const partilha = podarDocumentos(presentes, diasDe, agora)
    return { ...partilha, mudou: partilha.mudou || presentes.length < todos.length }
  })
  return documentos
}

async function podarOrfaos(armazem: Armazem, arquivos: Dirent[], limite: number): Promise<number> {
  const documentos = await lerDocumentos(armazem)
  if (!documentos) return 0
  const indexados = new Set(documentos.map(({ caminho }) => basename(caminho).toLowerCase()))
  let orfaos = 0
  for (const { name } of arquivos.filter((um) => um.isFile() && !indexados.has(um.name.toLowerCase()))) {
    const caminho = join(armazem.pasta, ARQUIVOS, name)
    const info = await olhar(caminho, () => lstat(caminho), null)
    if (name.toLowerCase().endsWith(TEMPORARIO)) await remover(caminho)
    else if (info && info.mtimeMs < limite && (await remover(caminho))) orfaos++
  }
  return orfaos
}
