import { gravarArquivo } from '#main/base/arquivos-do-cliente'
import {
  type ArquivoDeConexoes,
  caminhoDoRegistro,
  discoDeRedeDoRegistro,
  lerComAsListas,
  TETO_ARQUIVO_CONEXOES,
  todasAsLinhas,
} from './arquivo'
import { erroEmUmaLinha } from './campos'
import { recarregarIntegracoes } from './catalogo'
import { type FalhaDoArquivo, falhaParaAObrela, falhaParaOGestor } from './falhas'
import { segredosEmClaro, selarSegredos } from './segredos'

/**
 * Muda o arquivo ali mesmo e responde `null`, ou responde por que não: aí nada é gravado.
 * Um segredo novo entra em texto puro, e a gravação o sela.
 */
export type Mudanca<Recusa> = (arquivo: ArquivoDeConexoes) => Recusa | null

/** `null` quando gravou. `seFalhar` recebe a frase para o modelo, em minúsculas e sem ponto final. */
export function mudarPelaObrela<Recusa>(
  mudar: Mudanca<Recusa>,
  seFalhar: (falha: string) => Recusa,
): Recusa | null {
  const rede = discoDeRedeDoRegistro()
  if (rede) return seFalhar(`o arquivo de conexões está em disco de rede (${rede}) e eu não gravo nele`)
  return mudarArquivo(mudar, (falha) => seFalhar(falhaParaAObrela(falha)), '[cadastro]')
}

/** A frase da recusa ou da falha; `null` quando gravou. */
export const mudarPeloGestor = (mudar: Mudanca<string>): string | null =>
  mudarArquivo(mudar, falhaParaOGestor, '[conexoes]')

// Ler, mudar e gravar sem nenhuma espera no meio é o que põe as mudanças em fila: uma nunca apaga a outra.
function mudarArquivo<Recusa>(
  mudar: Mudanca<Recusa>,
  seFalhar: (falha: FalhaDoArquivo) => Recusa,
  etiqueta: string,
): Recusa | null {
  const lido = lerComAsListas()
  if (!lido.ok) return seFalhar(lido.falha)
  const { arquivo } = lido
  const jaEmClaro = new Set(segredosEmClaro(todasAsLinhas(arquivo)))
  const recusa = mudar(arquivo)
  if (recusa !== null) return recusa

  selarSegredos(todasAsLinhas(arquivo))
  if (segredosEmClaro(todasAsLinhas(arquivo)).some((segredo) => !jaEmClaro.has(segredo))) {
    return seFalhar({ motivo: 'sem-cofre', detalhe: '' })
  }
  const falha = gravar(arquivo, etiqueta)
  return falha && seFalhar(falha)
}

function gravar(arquivo: ArquivoDeConexoes, etiqueta: string): FalhaDoArquivo | null {
  const conteudo = { ...arquivo, versao: typeof arquivo.versao === 'number' ? arquivo.versao : 1 }
  if (JSON.stringify(conteudo, null, 2).length > TETO_ARQUIVO_CONEXOES) {
    return { motivo: 'ficaria-grande', detalhe: '' }
  }
  const gravacao = gravarArquivo(caminhoDoRegistro(), conteudo, { segredo: true })
  if (gravacao.ok) {
    recarregarIntegracoes()
    return null
  }
  const detalhe =
    gravacao.motivo === 'travado' ? 'o app está trocando de conta' : erroEmUmaLinha(gravacao.erro)
  console.error(`${etiqueta} não consegui gravar o arquivo de conexões:`, detalhe)
  return { motivo: 'gravacao', detalhe }
}
