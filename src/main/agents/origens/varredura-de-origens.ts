import type { BigIntStats } from 'node:fs'
import { lstat, readdir } from 'node:fs/promises'
import { resolverCaminho } from '#main/caminhos/caminho-real'
import { dentroDe } from '#main/caminhos/caminhos'
import { irAoDisco } from '#main/caminhos/disco'
import { naoExiste } from '#main/caminhos/maquina'
import { pastaDeEntregas } from '#main/entregas/pastas-de-entrega'
import { procurarPastasDoGestor } from '#main/plataforma/aplicativo'
import { caminhosDaqui } from '#main/plataforma/caminhos/caminhos'
import { comOrigem, comoOrigem, type MarcaDeOrigem, type Marcas } from './marcas-de-origem'
import { classeDaAusencia, juntarOrigens, type Origem } from './origens'

/** As marcas do que sumiu continuam entre as outras, até quem chamou tirá-las. */
type Varredura = { marcas: Marcas; sumidas: string[] }

const AUSENCIA: Origem = { classe: classeDaAusencia(), chat: '' }

/** O mesmo arquivo, com qualquer nome; vazio quando não existe ou o disco não numera os arquivos. */
export async function retratoDoArquivo(chave: string): Promise<string> {
  const visita = await olhar(chave)
  return visita.ok ? retratoDe(visita.valor) : ''
}

// Como número comum, dois arquivos vizinhos teriam o mesmo no Windows.
const olhar = (chave: string) => irAoDisco(chave, () => lstat(chave, { bigint: true }))

// O número de um arquivo apagado volta a ser usado; a hora do nascimento separa os dois.
const retratoDe = ({ dev, ino, birthtimeNs }: BigIntStats): string =>
  ino ? `${dev}:${ino}:${birthtimeNs}` : ''

/**
 * Leva cada marca para onde o arquivo dela está agora. Se ele não está em lugar nenhum, ela fica com o que tomou o nome
 * dele: é assim que o Excel salva. Se só mudou de nome, o que ficou com o antigo é outro, e não serve aos clientes.
 */
export async function varrerMarcas(marcas: Marcas): Promise<Varredura> {
  const ficam = new Map<string, MarcaDeOrigem>()
  const sairam: { chave: string; marca: MarcaDeOrigem; noLugar: string | undefined }[] = []
  for (const [chave, marca] of marcas) {
    const visita = await olhar(chave)
    const ausente = !visita.ok && visita.motivo === 'erro' && naoExiste(visita.erro)
    const noLugar = visita.ok ? retratoDe(visita.valor) : undefined
    if (ausente || (marca.retrato && noLugar && noLugar !== marca.retrato))
      sairam.push({ chave, marca, noLugar })
    else ficam.set(chave, comRetrato(marca, noLugar ?? ''))
  }
  if (sairam.length === 0) return { marcas: ficam, sumidas: [] }

  const sumidas: string[] = []
  const somar = (chave: string, marca: MarcaDeOrigem) => {
    const dali = ficam.get(chave)
    if (dali && marca.soNome) return
    const soma = dali && !dali.soNome && juntarOrigens(comoOrigem(dali), comoOrigem(marca))
    ficam.set(chave, soma ? comOrigem(marca, soma) : marca)
  }
  const comMarca = new Set([...marcas.values()].map((marca) => !marca.soNome && marca.retrato))
  const { nomes, viTudo } = await nomesPeloRetrato([...marcas.keys()].map(caminhosDaqui.regras.dirname))
  for (const { chave, marca, noLugar } of sairam) {
    const novoNome = nomes.get(marca.retrato ?? '')
    if (novoNome) somar(novoNome, marca)
    if (noLugar && !comMarca.has(noLugar)) {
      const origem = novoNome ? juntarOrigens(AUSENCIA, comoOrigem(marca)) : comoOrigem(marca)
      somar(chave, comOrigem({ ...marca, retrato: noLugar }, origem))
    }
    if (noLugar || novoNome) continue
    somar(chave, marca)
    if (viTudo || !marca.retrato) sumidas.push(chave)
  }
  return { marcas: ficam, sumidas }
}

export const comRetrato = (marca: MarcaDeOrigem, retrato: string): MarcaDeOrigem =>
  !retrato || retrato === marca.retrato ? marca : comOrigem({ ...marca, retrato }, comoOrigem(marca))

/** Tudo o que há nas entregas, que podem ter ido com Documentos para outro lugar, e direto nas outras pastas. */
async function nomesPeloRetrato(
  outras: string[],
): Promise<{ nomes: ReadonlyMap<string, string>; viTudo: boolean }> {
  await procurarPastasDoGestor()
  const entregas = (await resolverCaminho(pastaDeEntregas())).chave
  const pastas = new Set([entregas, ...outras])
  const nomes = new Map<string, string>()
  let viTudo = true
  for (const pasta of pastas) {
    const lista = await irAoDisco(pasta, () => readdir(pasta))
    // Sem a pasta de entregas, Documentos está no meio de uma mudança.
    const sumiu = !lista.ok && lista.motivo === 'erro' && naoExiste(lista.erro) && pasta !== entregas
    viTudo &&= lista.ok || sumiu
    for (const nome of lista.ok ? lista.valor : []) {
      const chave = caminhosDaqui.fecharChave(caminhosDaqui.regras.join(pasta, nome))
      const visita = await olhar(chave)
      if (!visita.ok) continue
      nomes.set(retratoDe(visita.valor), chave)
      if (visita.valor.isDirectory() && dentroDe(chave, entregas)) pastas.add(chave)
    }
  }
  nomes.delete('')
  return { nomes, viTudo }
}
