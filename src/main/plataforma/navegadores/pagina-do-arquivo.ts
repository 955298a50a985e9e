import { isUtf8 } from 'node:buffer'
import { basename, extname } from 'node:path'
import { ignorar } from '#main/base/erros'
import type { Sessao } from './leitura/fio'
import { argumentosDaJanela, ficarComAPrimeiraAba } from './leitura/janela-a-vista'
import { abrirComFio, type NavegadorComFio } from './leitura/navegador-com-fio'
import { ficarNaWeb } from './leitura/perfil'
import { avaliarNoFio } from './mundo-a-parte'
import { type Lancamento, ProcessoOculto } from './ocultos/processo-oculto'
import { criarPerfilTemporario } from './ocultos/sobras'

/** O que está ao lado do arquivo, pelo nome; nada, quando a página não pode ter aquilo. */
type LerVizinho = (nome: string) => Promise<Buffer | undefined>

type NaJanela = NavegadorComFio & { aba: Sessao }

/** Ninguém escuta nele: cada pedido da página é respondido aqui, e um endereço `file:` não abre a partir dele. */
const ORIGEM = 'https://arquivo.talvim.example/'
const MEDIDAS = { largura: 1_000, altura: 800 }

/** O que um navegador mostra como página, com tudo o que ela traz. */
const PAGINAS = new Map([
  ['.html', 'text/html'],
  ['.htm', 'text/html'],
  ['.shtml', 'text/html'],
  ['.xhtml', 'application/xhtml+xml'],
  ['.xht', 'application/xhtml+xml'],
  ['.svg', 'image/svg+xml'],
  ['.xml', 'text/xml'],
])
const TIPOS = new Map([...PAGINAS, ['.css', 'text/css']])

/** A caixa de areia também segura o que não é um pedido: um `<meta refresh>` para "mailto:", por exemplo. */
const POLITICA = [
  "default-src 'none'",
  "img-src 'self' data:",
  "media-src 'self' data:",
  "font-src 'self' data:",
  "style-src 'self' data: 'unsafe-inline'",
  "form-action 'none'",
  "base-uri 'none'",
  'sandbox allow-same-origin',
].join('; ')

export const ehPagina = (arquivo: string): boolean => PAGINAS.has(extname(arquivo).toLowerCase())

/**
 * À vista do gestor, sem rede e sem scripts: quem a escreveu pode ter ouvido um estranho, e uma foto de fora levaria no
 * endereço dela o que a página diz. Rejeita quando nenhum navegador abre.
 */
export async function abrirPaginaDoArquivo(arquivo: string, lerVizinho: LerVizinho): Promise<void> {
  const titulo = `${basename(arquivo)} — sem internet`
  const processo = new ProcessoOculto({ abrir: (lancamento) => abrirJanela(lancamento, titulo) })
  const { aba } = (await processo.emprestar()).contexto
  aba.on('close', () => void processo.fechar())
  aba.on('Fetch.requestPaused', ({ requestId, request }) => {
    responder(request.url, lerVizinho)
      .then((resposta) =>
        resposta
          ? aba.send('Fetch.fulfillRequest', { requestId, ...resposta })
          : // Com outro motivo, a página de erro do navegador tomaria o lugar desta.
            aba.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' }),
      )
      .catch(ignorar)
  })
  const preparar = `${await ficarNaWeb()}; document.title = ${JSON.stringify(titulo)}`
  aba.on('Page.domContentEventFired', () => void avaliarNoFio(aba, preparar).catch(ignorar))
  await Promise.all([
    aba.send('Page.enable'),
    aba.send('Emulation.setScriptExecutionDisabled', { value: true }),
    aba.send('Fetch.enable', { patterns: [{ requestStage: 'Request' }] }),
  ])
  await aba.send('Page.navigate', { url: ORIGEM + encodeURIComponent(basename(arquivo)) })
}

async function abrirJanela(lancamento: Lancamento, titulo: string): Promise<NaJanela> {
  const pasta = await criarPerfilTemporario(lancamento.rastro)
  const argumentos = argumentosDaJanela({ titulo, ...MEDIDAS })
  const navegador = await abrirComFio(lancamento, { pasta }, { argumentos, aVista: true })
  const { fio } = navegador
  const targetId = await ficarComAPrimeiraAba(fio.navegador)
  const { sessionId } = await fio.navegador.send('Target.attachToTarget', { targetId, flatten: true })
  return { ...navegador, aba: fio.sessao(sessionId) }
}

async function responder(endereco: string, lerVizinho: LerVizinho) {
  if (!endereco.startsWith(ORIGEM)) return undefined
  const nome = decodeURIComponent(new URL(endereco).pathname.slice(1))
  const conteudo = await lerVizinho(nome)
  if (!conteudo) return undefined
  const tipo = TIPOS.get(extname(nome).toLowerCase())
  const comLetras = isUtf8(conteudo) ? `${tipo}; charset=utf-8` : tipo
  return {
    responseCode: 200,
    responseHeaders: [
      { name: 'Content-Security-Policy', value: POLITICA },
      ...(tipo && comLetras ? [{ name: 'Content-Type', value: comLetras }] : []),
    ],
    body: conteudo.toString('base64'),
  }
}
