import { mkdir, rm } from 'node:fs/promises'
import { chaveTexto, dentroDe } from '#main/caminhos/caminhos'
import { pastaAnexos } from '#main/conta/conta'
import type { AnexoNovo, AnexoSalvo } from '#shared/chat'
import { apagarOQueNaoChegou, gravarSemSubstituir } from './sem-substituir'

const TETO_DO_NOME = 80

/** Guarda o que o gestor escolheu; só vira anexo de uma mensagem quando ela for enviada. */
export async function salvarAnexos(arquivos: AnexoNovo[]): Promise<AnexoSalvo[]> {
  const pasta = pastaAnexos()
  await mkdir(pasta, { recursive: true })
  const salvos: AnexoSalvo[] = []
  try {
    for (const arquivo of arquivos) {
      const nome = nomeLimpo(arquivo.nome)
      const caminho = await gravarSemSubstituir(pasta, nome, Buffer.from(arquivo.dadosBase64, 'base64'))
      salvos.push({ nome, caminho })
    }
    return salvos
  } catch (erro) {
    // A tela não chega a conhecê-los: cada nova tentativa deixaria outra cópia deles no disco.
    await apagarAnexos(salvos.map(({ caminho }) => caminho))
    throw erro
  }
}

export const apagarAnexosPelaMetade = (): Promise<void> => apagarOQueNaoChegou(pastaAnexos())

/** Uma mensagem só leva o que foi anexado por aqui, e não um caminho qualquer do computador. */
export function ehAnexoNosso(caminho: string): boolean {
  const pasta = chaveTexto(pastaAnexos())
  const chave = chaveTexto(caminho)
  return chave !== pasta && dentroDe(chave, pasta)
}

export async function apagarAnexos(caminhos: readonly string[]): Promise<void> {
  for (const caminho of caminhos.filter(ehAnexoNosso)) await rm(caminho, { force: true, maxRetries: 5 })
}

/** Quem recebe o arquivo lê este nome: os acentos ficam. */
const nomeLimpo = (nome: string): string =>
  nome
    .normalize('NFC')
    .replace(/[^\p{L}\p{N}_.\-() ]+/gu, '_')
    .slice(-TETO_DO_NOME)
