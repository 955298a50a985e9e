import { apara } from '#main/base/texto'
import { consultarServico, type FalhaDoServico } from './servico'

export const RESOLUCOES = ['512', '1k', '2k'] as const
export type Resolucao = (typeof RESOLUCOES)[number]

export type Imagem = { base64: string; tipo: string }
export type MotivoDaImagem = 'recusada' | 'imagem-desligada' | 'sem-provedor' | 'cota' | 'teto' | 'falhou'

/** `restantes` é quantas imagens o período do cliente ainda permite. */
type ImagemGerada = ({ ok: true; restantes: number } & Imagem) | { ok: false; motivo: MotivoDaImagem }

/** Subir quatro fotos pela internet de uma loja demora, e desenhar também. */
const PRAZO_DA_IMAGEM = 150_000

const MOTIVO_DO_CODIGO = new Map<string, MotivoDaImagem>([
  ['imagem-desligada', 'imagem-desligada'],
  ['sem-provedor', 'sem-provedor'],
  ['cota-estourada', 'cota'],
  ['teto-de-imagens', 'teto'],
])

/** Com `entradas`, edita. Sem `resolucao`, vale o padrão do serviço, que anota que ninguém escolheu. */
export async function gerarImagem(
  descricao: string,
  entradas: Imagem[],
  resolucao?: Resolucao,
): Promise<ImagemGerada> {
  const resposta = await consultarServico({
    caminho: '/imagens/gerar',
    metodo: 'POST',
    corpo: { descricao, entradas, resolucao },
    prazo: PRAZO_DA_IMAGEM,
    etiqueta: '[imagens] não consegui gerar:',
  })
  if (!resposta.ok) return { ok: false, motivo: porQueNaoGerou(resposta) }
  const { tipo, restantes } = resposta.valor
  const base64 = apara(resposta.valor.base64)
  if (!base64) return { ok: false, motivo: 'falhou' }
  return {
    ok: true,
    base64,
    tipo: apara(tipo) || 'image/png',
    restantes: typeof restantes === 'number' ? restantes : 0,
  }
}

function porQueNaoGerou(falha: FalhaDoServico): MotivoDaImagem {
  if (falha.motivo !== 'recusa') return 'falhou'
  return falha.status === 422 ? 'recusada' : (MOTIVO_DO_CODIGO.get(falha.codigo) ?? 'falhou')
}
