import { mensagemDoErro } from '#main/base/erros'
import { getSiteUrl } from '#main/conta/configuracao'
import { type ArquivoDeVersoes, normalizarArquivo } from './versoes'

const PRAZO_DO_SITE = 8_000

export const urlInstaladorPadrao = (): string => `${getSiteUrl()}/downloads/talvim-setup.exe`

/** O site é público: a chave da conta não vai. `null` para toda falha, que fica no console. */
export async function buscarRemoto(): Promise<ArquivoDeVersoes | null> {
  try {
    const resposta = await fetch(`${getSiteUrl()}/downloads/versao.json`, {
      headers: { 'cache-control': 'no-cache' },
      signal: AbortSignal.timeout(PRAZO_DO_SITE),
    })
    if (resposta.ok) {
      const arquivo = normalizarArquivo(await resposta.json(), urlInstaladorPadrao())
      return arquivo ?? semArquivo('o arquivo não diz a versão')
    }
    // O que ficou por ler seguraria a ligação aberta.
    await resposta.body?.cancel()
    return semArquivo(`o site respondeu ${resposta.status}`)
  } catch (erro) {
    // O `fetch` diz sempre "fetch failed"; o que houve de verdade vem na causa.
    return semArquivo(mensagemDoErro((erro instanceof Error && erro.cause) || erro))
  }
}

function semArquivo(motivo: string): null {
  console.warn('[atualizacoes] não consegui buscar as versões:', motivo)
  return null
}
