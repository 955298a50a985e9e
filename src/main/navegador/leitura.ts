import { mensagemDoErro } from '#main/base/erros'
import type { JanelaDeLeitura } from '#main/plataforma/navegadores/leitura/janela-de-leitura'
import { CAMINHOS } from '#shared/telas'
import { ehArquivoAVista, recusaDoArquivo } from './arquivos'
import { lerAssentada } from './assentar'
import { conferirEndereco, type Recusa, recusa } from './enderecos'
import { type Extraido, extrator, lerExtraido, TETO_DO_ENDERECO } from './extrator'
import { abrirJanelaDeLeitura } from './janelas'
import { navegacaoLigada, tomarVagaDeLeitura, vezesQueParou } from './navegacao'

export type PaginaLida = Extraido & {
  /** Onde a janela terminou, depois dos redirecionamentos. */
  url: string
  em: string
}
type LeituraDaPagina = { ok: true; pagina: PaginaLida } | Recusa

const PRAZO_DE_CARGA_MS = 30_000
/** Depois da carga. Um relógio ou um carrossel muda para sempre, e não pode custar mais do que isto. */
export const PRAZO_PARA_ASSENTAR = 5_000
export const FIRME = 750

const DESLIGADA = `a navegação na internet está desligada neste computador (${CAMINHOS.seguranca}). Diga isso ao gestor: quem liga é ele, na tela.`
const SEM_VAGA = 'já estou com páginas abertas demais agora; tente daqui a pouco.'
const naoCarregou = (host: string): Recusa =>
  recusa(`não consegui carregar ${host} (a página não respondeu no prazo, ou bloqueia automação).`)

/** Toda falha é uma resposta. */
export async function lerPagina(antId: string, endereco: string): Promise<LeituraDaPagina> {
  if (!navegacaoLigada()) return recusa(DESLIGADA)
  const paradas = vezesQueParou()
  const conferido = await conferirEndereco(endereco)
  if (!conferido.ok) return conferido
  const { href, hostname } = conferido.url
  // Enquanto o nome era resolvido ainda não havia janela para o freio fechar.
  if (paradas !== vezesQueParou()) return naoCarregou(hostname)
  const soltarVaga = tomarVagaDeLeitura()
  if (!soltarVaga) return recusa(SEM_VAGA)

  const lida = await lerEmUmaJanela(antId, href)
    .catch((erro: unknown) =>
      console.error('[navegador] não abri a janela de leitura:', mensagemDoErro(erro)),
    )
    .finally(soltarVaga)
  return lida ?? naoCarregou(hostname)
}

async function lerEmUmaJanela(antId: string, url: string): Promise<LeituraDaPagina | undefined> {
  const janela = await abrirJanelaDeLeitura(antId)
  try {
    const carregou = await janela.carregar(url, PRAZO_DE_CARGA_MS)
    const extraido = await lerAssentada(janela, () => extrair(janela), {
      prazo: carregou ? PRAZO_PARA_ASSENTAR : 0,
      firme: (lido) => (!lido || lido.texto || ehArquivoAVista(lido.tipo) ? FIRME : PRAZO_PARA_ASSENTAR),
    })
    if (!extraido?.texto) {
      const arquivo =
        extraido && ehArquivoAVista(extraido.tipo) ? extraido.tipo : await janela.arquivoOferecido()
      if (arquivo !== null) return recusa(recusaDoArquivo(arquivo))
    }
    if (!extraido || (!carregou && !extraido.texto)) return undefined
    const final = janela.endereco().slice(0, TETO_DO_ENDERECO)
    return { ok: true, pagina: { ...extraido, url: final || url, em: new Date().toISOString() } }
  } finally {
    await janela.fechar()
  }
}

async function extrair(janela: JanelaDeLeitura): Promise<Extraido | undefined> {
  const colhido = await janela.colher(await extrator())
  return colhido.ok ? lerExtraido(colhido.valor) : undefined
}
