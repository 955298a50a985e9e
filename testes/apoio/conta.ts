import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { carregarConfiguracao } from '#main/conta/configuracao'
import { pastaDeDados } from '#main/plataforma/aplicativo'

/** Deixa este processo como o aplicativo que abriu nessa conta. A pasta de dados já deve ser a do teste. */
export function usarConta(endereco: string, chave: string): void {
  if (!process.env.XDG_CONFIG_HOME) throw new Error('O teste ainda não tem a sua pasta de dados.')
  mkdirSync(pastaDeDados(), { recursive: true })
  writeFileSync(join(pastaDeDados(), 'conta-ativa.json'), JSON.stringify({ chave }))
  process.env.TALVIM_API_URL = endereco
  carregarConfiguracao()
}
