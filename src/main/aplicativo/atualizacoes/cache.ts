import { join } from 'node:path'
import { gravarArquivoDaMaquina, lerArquivo } from '#main/base/arquivos-do-cliente'
import { apara, registroDe } from '#main/base/texto'
import { pastaDeDados } from '#main/plataforma/aplicativo'
import { urlInstaladorPadrao } from './site'
import { type ArquivoDeVersoes, normalizarArquivo } from './versoes'

type Cache = { remoto?: ArquivoDeVersoes; verificadoEm?: string; dispensada?: string }

export const VERSOES = 'versoes.json'

/** O que o disco recusou vale até o aplicativo fechar: senão a busca diria que não há versão nova. */
let porGravar: Cache = {}

/** O que não se deixa ler vale como nada: a próxima busca refaz tudo. */
export function lerCache(): Cache {
  const lido = lerArquivo(arquivoDoCache())
  const { remoto, verificadoEm, dispensada } = registroDe(lido.estado === 'lido' && lido.valor)
  return {
    remoto: normalizarArquivo(remoto, urlInstaladorPadrao()) ?? undefined,
    verificadoEm: apara(verificadoEm) || undefined,
    dispensada: apara(dispensada) || undefined,
    ...porGravar,
  }
}

export function gravarCache(mudanca: Cache): void {
  const gravacao = gravarArquivoDaMaquina(arquivoDoCache(), { ...lerCache(), ...mudanca })
  porGravar = gravacao.ok ? {} : { ...porGravar, ...mudanca }
  if (!gravacao.ok) console.error('[atualizacoes] não consegui gravar o cache:', gravacao.erro)
}

/** Um só para o computador: a versão instalada é a mesma em todas as contas. */
const arquivoDoCache = (): string => join(pastaDeDados(), VERSOES)
