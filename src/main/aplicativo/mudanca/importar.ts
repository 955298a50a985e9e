import { comFolego } from '#main/base/aos-poucos'
import { caminhosDaqui } from '#main/plataforma/caminhos/caminhos'
import { estaSaindo } from '#main/plataforma/ciclo/ciclo'
import type { MudancaRestaurada } from '#shared/mudanca'
import {
  CONEXOES,
  destinoDoItem,
  ESTADO,
  ehEntrega,
  type Lugares,
  lugaresDaqui,
  ORIGENS,
  TAREFAS,
} from './bagagem'
import { apagarRegistrosDeAntes, type Chegada, gravarChegadas } from './chegadas'
import { comOsEnderecosDaqui, novosEnderecos } from './enderecos'
import { marcasDepoisDaMudanca } from './origens'
import { abrirPacote, type Item } from './pacote'
import { anotarPelaMetade, estaPelaMetade, riscarPelaMetade } from './pela-metade'
import { comOsSelosDaqui } from './segredos'
import { semAsQueJaPassaram } from './tarefas'
import { FRASE_DO_DEFEITO, mudancaRestaurada, NADA_GRAVADO, nomeDito, recusa } from './textos'

/** Depois do primeiro item gravado, este processo não grava mais nada na conta. */
export async function importar(origem: string, senha: string): Promise<MudancaRestaurada> {
  const lugares = lugaresDaqui()
  const pacote = await abrirPacote(origem, senha)
  if (!pacote.ok) return recusa(FRASE_DO_DEFEITO[pacote.motivo])

  const { chegadas, deFora } = await enderecar(pacote.itens, lugares)
  const segredosPerdidos = await adaptarAEsteComputador(chegadas, lugares)
  const jaEstavaPelaMetade = estaPelaMetade(lugares.conta)
  if (estaSaindo() || !anotarPelaMetade(lugares.conta)) return recusa(NADA_GRAVADO)

  const falharam = await gravarChegadas(chegadas)
  const arquivos = chegadas.length - falharam.length
  const gravadas = chegadas.filter(({ caminho }) => !falharam.includes(caminho))
  if (gravadas.some(({ caminho }) => caminho === ESTADO))
    falharam.push(...(await apagarRegistrosDeAntes(lugares, gravadas)))
  if (arquivos === 0 ? !jaEstavaPelaMetade : falharam.length === 0) riscarPelaMetade(lugares.conta)
  if (arquivos === 0) return recusa(NADA_GRAVADO)

  const mensagem = mudancaRestaurada({ arquivos, falharam, deFora, segredosPerdidos })
  const incompleta = falharam.length + deFora.length + segredosPerdidos > 0
  return { ok: true, arquivos, reiniciar: true, mensagem, incompleta }
}

async function enderecar(
  itens: Item[],
  lugares: Lugares,
): Promise<{ chegadas: Chegada[]; deFora: string[] }> {
  const porLugar = new Map<string, Chegada>()
  const deFora: string[] = []
  for await (const item of comFolego(itens)) {
    const destino = destinoDoItem(item.caminho, lugares)
    const lugar = destino ? caminhosDaqui.fecharChave(destino.noDisco) : ''
    // No Windows "Nota.pdf" e "nota.pdf" são um arquivo só, e o segundo apagaria o primeiro.
    if (destino && !porLugar.has(lugar)) porLugar.set(lugar, { ...item, ...destino })
    else {
      console.warn(`[mudanca] item fora da pasta, ignorado: ${nomeDito(item.caminho)}`)
      deFora.push(item.caminho)
    }
  }
  return { chegadas: [...porLugar.values()], deFora }
}

/** Muda as chegadas ali mesmo, ainda na memória. Responde quantos segredos não puderam ser selados. */
async function adaptarAEsteComputador(chegadas: Chegada[], lugares: Lugares): Promise<number> {
  const ondeFicou = novosEnderecos(chegadas)
  let segredosPerdidos = 0
  for (const chegada of chegadas) {
    if ([ESTADO, CONEXOES].includes(chegada.caminho))
      chegada.conteudo = await comOsEnderecosDaqui(chegada.conteudo, ondeFicou)
    if (chegada.caminho === TAREFAS) chegada.conteudo = semAsQueJaPassaram(chegada.conteudo)
    const { conteudo, perdidos } = comOsSelosDaqui(chegada)
    chegada.conteudo = conteudo
    segredosPerdidos += perdidos
  }

  const trazidas = chegadas.find(({ caminho }) => caminho === ORIGENS)
  const conteudo = await marcasDepoisDaMudanca({
    lugares,
    entregas: chegadas.filter(ehEntrega),
    trazidas: trazidas?.conteudo,
    ondeFicou,
  })
  const destino = destinoDoItem(ORIGENS, lugares)
  if (conteudo && trazidas) trazidas.conteudo = conteudo
  else if (conteudo && destino) chegadas.unshift({ caminho: ORIGENS, conteudo, ...destino })
  return segredosPerdidos
}
