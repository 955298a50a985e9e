import type { Stats } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { irAoDisco } from '#main/caminhos/disco'
import { olharNoDisco } from '#main/caminhos/escrita'
import { naoExiste } from '#main/caminhos/maquina'
import { ondeFicaAgora } from '#main/entregas/pastas-de-entrega'
import { caminhosDaqui } from '#main/plataforma/caminhos/caminhos'
import { comOrigem, comoOrigem, type Marcas } from './marcas-de-origem'
import { juntarOrigens } from './origens'

type Varredura = { marcas: Marcas; removidas: number; mudou: boolean }

/** O mesmo arquivo, com qualquer nome; vazio quando não existe ou o disco não numera os arquivos. */
export async function retratoDoArquivo(chave: string): Promise<string> {
  const lugar = await olharNoDisco(chave)
  return lugar.estado === 'existe' ? retratoDe(lugar.info) : ''
}

// O número de um arquivo apagado volta a ser usado; a hora do nascimento separa os dois.
const retratoDe = ({ dev, ino, birthtimeMs }: Stats): string => (ino ? `${dev}:${ino}:${birthtimeMs}` : '')

/** Tira a marca do que sumiu e leva a do que trocou de nome; na dúvida, a marca fica. */
export async function varrerMarcas(marcas: Marcas): Promise<Varredura> {
  const ficam = new Map(marcas)
  const sumidas: string[] = []
  let mudou = false
  for (const [chave, marca] of marcas) {
    const lugar = await olharNoDisco(chave)
    if (lugar.estado === 'ausente') sumidas.push(chave)
    if (lugar.estado !== 'existe') continue
    const retrato = retratoDe(lugar.info)
    if (retrato === (marca.retrato ?? '')) continue
    ficam.set(chave, comOrigem({ ...marca, retrato }, comoOrigem(marca)))
    mudou = true
  }
  if (sumidas.length === 0) return { marcas: ficam, removidas: 0, mudou }

  const pastas = [...marcas.keys()].map(caminhosDaqui.regras.dirname)
  const nomes = await nomesPeloRetrato(new Set([...pastas, ...pastas.map(ondeFicaAgora)]))
  let removidas = 0
  for (const chave of sumidas) {
    const marca = marcas.get(chave)
    if (!marca || (marca.retrato && !nomes)) continue
    ficam.delete(chave)
    const novoNome = marca.retrato && nomes?.get(marca.retrato)
    if (!novoNome) {
      removidas++
      continue
    }
    const dali = ficam.get(novoNome)
    if (dali && marca.soNome) continue
    const soma = dali && !dali.soNome && juntarOrigens(comoOrigem(dali), comoOrigem(marca))
    ficam.set(novoNome, comOrigem(marca, soma || comoOrigem(marca)))
  }
  return { marcas: ficam, removidas, mudou: true }
}

/** `null`: alguma pasta não pôde ser listada, e o arquivo que falta pode estar nela. */
async function nomesPeloRetrato(pastas: ReadonlySet<string>): Promise<Map<string, string> | null> {
  const nomes = new Map<string, string>()
  for (const pasta of pastas) {
    const lista = await irAoDisco(pasta, () => readdir(pasta))
    if (!lista.ok && !(lista.motivo === 'erro' && naoExiste(lista.erro))) return null
    for (const nome of lista.ok ? lista.valor : []) {
      const chave = caminhosDaqui.fecharChave(caminhosDaqui.regras.join(pasta, nome))
      const retrato = await retratoDoArquivo(chave)
      if (retrato) nomes.set(retrato, chave)
    }
  }
  return nomes
}
