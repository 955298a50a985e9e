import { Raia } from '#main/base/raia'
import { comecoDe } from '#main/base/texto'
import { destinoDaPasta, lembrarDestino, verificarCaminho } from '#main/caminhos/caminho-real'
import { chaveTexto } from '#main/caminhos/caminhos'
import { caminhoProibido } from '#main/caminhos/pastas-protegidas'
import { store } from '#main/store/store'
import { win } from '#main/tela/janela-principal'
import { notify } from '#main/tela/notificacoes'
import { escolherPasta } from '#main/tela/seletor/seletores'
import type { CaminhoEscolhido } from '#shared/canais'
import type { AcessoCliente, Ant, PastaLiberada } from '#shared/obrelas'

const TETO_DO_AVISO = 400

type Conferida = { fica?: PastaLiberada | undefined; recusa?: string }

/** Uma por Obrela: um salvamento preso em um disco lento não pode desfazer o que veio depois dele. */
const raias = new Map<string, Raia>()

export function salvarAcesso(obrelaId: string, acesso: AcessoCliente): Promise<Ant | null> {
  const raia = raias.get(obrelaId) ?? new Raia(Number.POSITIVE_INFINITY)
  raias.set(obrelaId, raia)
  return raia.entrar(() => conferirESalvar(obrelaId, acesso))
}

export async function escolherPastaParaLiberar(): Promise<CaminhoEscolhido> {
  const caminho = await escolherPasta({
    titulo: 'Escolha a pasta que a Obrela pode usar',
    botao: 'Liberar esta pasta',
    dona: win,
  })
  if (!caminho) return null
  const erro = await verificarCaminho(caminho, 'liberar')
  return erro ? { erro } : { caminho }
}

/** Na abertura: sem isto, valeria o lugar a que cada pasta leva hoje. */
export function lembrarPastasLiberadas(): void {
  for (const { caminho, destino } of store.listAnts().flatMap((ant) => ant.acessoCliente?.pastas ?? []))
    if (destino) lembrarDestino(caminho, destino)
}

async function conferirESalvar(obrelaId: string, acesso: AcessoCliente): Promise<Ant | null> {
  const ant = store.getAnt(obrelaId)
  if (!ant) return null
  const antes = new Map(ant.acessoCliente?.pastas?.map((pasta) => [chaveTexto(pasta.caminho), pasta]))
  const pastas: PastaLiberada[] = []
  const recusas: string[] = []
  for (const pasta of acesso.pastas ?? []) {
    if (!pasta.caminho.trim()) continue
    const { fica, recusa } = await conferirPasta(pasta, antes.get(chaveTexto(pasta.caminho)))
    if (fica) pastas.push(fica)
    if (recusa) recusas.push(`${pasta.caminho}: ${recusa}`)
  }
  if (recusas.length > 0) avisarRecusas(recusas)
  return store.setAcesso(obrelaId, { ...acesso, pastas })
}

/** Só vai ao disco pela pasta nova, ou pela que passa a aceitar gravação. */
async function conferirPasta(
  { caminho, modo }: PastaLiberada,
  anterior: PastaLiberada | undefined,
): Promise<Conferida> {
  const proibida = caminhoProibido(caminho)
  if (proibida) return { recusa: proibida }
  const ampliou = modo === 'ler-escrever' && anterior?.modo !== 'ler-escrever'
  if (anterior && !ampliou) return { fica: { ...anterior, caminho, modo } }
  const recusa = await verificarCaminho(caminho, 'liberar')
  return recusa ? { recusa, fica: anterior } : { fica: { caminho, modo, destino: destinoDaPasta(caminho) } }
}

function avisarRecusas(recusas: string[]): void {
  for (const recusa of recusas) console.warn(`[acessos] pasta recusada — ${recusa}`)
  const titulo = recusas.length === 1 ? 'Não pude liberar essa pasta' : 'Não pude liberar algumas pastas'
  notify(titulo, comecoDe(recusas.join('\n'), TETO_DO_AVISO))
}
