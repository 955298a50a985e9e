import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { apagarSobra, gravarArquivoDaMaquina } from '#main/base/arquivos-do-cliente'

/** Existe do primeiro arquivo de uma restauração até o último, ou até o gestor saber que ela não terminou. */
const anotacao = (conta: string): string => join(conta, 'mudanca-pela-metade.json')

export const estaPelaMetade = (conta: string): boolean => existsSync(anotacao(conta))

/** Também depois da trava: a segunda tentativa pode vir antes de o aplicativo reiniciar. */
export function anotarPelaMetade(conta: string): boolean {
  const gravacao = gravarArquivoDaMaquina(anotacao(conta), { em: new Date().toISOString() })
  if (!gravacao.ok) console.error('[mudanca] não consegui anotar o começo da restauração:', gravacao.erro)
  return gravacao.ok
}

export const riscarPelaMetade = (conta: string): void => apagarSobra(anotacao(conta))
