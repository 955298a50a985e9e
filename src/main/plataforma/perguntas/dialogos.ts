import { randomUUID } from 'node:crypto'
import type { Page, Route } from 'playwright-core'
import { type Janela, paginaPrincipal } from '#main/plataforma/janela/janela'
import { abrirAoLado, chamarAParte, fioDe, tomarPrimeiraPagina } from '#main/plataforma/janela/navegador'
import type { Medidas } from '#main/plataforma/janela/perfil-do-navegador'
import { lerScript } from '#main/plataforma/navegadores/scripts-das-paginas'
import type { Aparencia, Gesto } from '#shared/scripts-das-paginas'
import { documentoDoDialogo } from './documento-do-dialogo'

/** Uma janela desenhada pelo processo principal: cada gesto a termina com um valor ou a redesenha. */
type Dialogo<Fim> = Medidas & {
  titulo: string
  /** A janela que não recebe nada enquanto esta estiver aberta. */
  dona?: Janela | undefined
  desenhar: () => string | Promise<string>
  agir: (gesto: Gesto) => { fim: Fim } | undefined | Promise<{ fim: Fim } | undefined>
}

// Outra origem que a da página do aplicativo: ela não lê nem responde o que se pergunta aqui.
const ORIGEM_DOS_DIALOGOS = 'https://dialogos-do-talvim.example'

const CORES = ['fundo', 'superficie', 'elevada', 'borda', 'texto', 'secundario', 'acao', 'sobre-acao']
const SEM_APARENCIA: Aparencia = { esquema: '', cores: [], icone: '' }

let vez: Promise<unknown> = Promise.resolve()

/** Responde `undefined` quando a janela foi fechada sem uma escolha. */
export function abrirDialogo<Fim>(dialogo: Dialogo<Fim>): Promise<Fim | undefined> {
  if (!dialogo.dona) return conduzir(dialogo, undefined)
  // Uma janela presa a duas perguntas deixaria a de baixo sem alcance: a segunda espera.
  const resposta = vez.then(() => conduzir(dialogo, paginaPrincipal()))
  vez = resposta.catch(() => {})
  return resposta
}

async function conduzir<Fim>(dialogo: Dialogo<Fim>, dona: Page | undefined): Promise<Fim | undefined> {
  const endereco = `${ORIGEM_DOS_DIALOGOS}/${randomUUID()}`
  const origem = dona ?? paginaPrincipal()
  const primeira = origem ? undefined : await tomarPrimeiraPagina()
  const contexto = (origem ?? primeira)?.context()
  if (!contexto) throw new Error('Não há janela de onde abrir a pergunta.')

  const script = await lerScript('dialogo')
  const aparencia = origem
    ? await chamarAParte(origem, 'lerAparencia', CORES).catch(() => SEM_APARENCIA)
    : SEM_APARENCIA
  let fim: Fim | undefined
  let pagina: Page | undefined
  const responder = async (rota: Route) => {
    if (rota.request().method() === 'GET') {
      const body = documentoDoDialogo(dialogo.titulo, aparencia, await dialogo.desenhar(), script)
      return rota.fulfill({ contentType: 'text/html; charset=utf-8', body })
    }
    const resultado = await dialogo.agir(rota.request().postDataJSON() as Gesto)
    if (!resultado) return rota.fulfill({ contentType: 'text/html', body: await dialogo.desenhar() })
    fim = resultado.fim
    await pagina?.close()
  }

  await contexto.route(endereco, responder)
  // Para o "Colar" do botão direito.
  await contexto.grantPermissions(['clipboard-read'], { origin: ORIGEM_DOS_DIALOGOS })
  try {
    pagina = origem ? await abrirAoLado(origem, endereco, dialogo) : primeira
    if (primeira) await primeira.goto(endereco)
    if (dona && pagina) await prender(dona, pagina)
    if (pagina && !pagina.isClosed()) await pagina.waitForEvent('close', { timeout: 0 })
    return fim
  } finally {
    if (dona) await soltar(dona)
    await contexto.unroute(endereco, responder).catch(() => {})
  }
}

async function prender(dona: Page, dialogo: Page): Promise<void> {
  dona.once('close', () => void dialogo.close().catch(() => {}))
  await chamarAParte(dona, 'prender')
  await largarFocoFingido(dona)
  void manterNaFrente(dona, dialogo).catch(() => {})
}

// A janela principal é maximizada: um clique nela esconderia a pergunta que a prende.
async function manterNaFrente(dona: Page, dialogo: Page): Promise<void> {
  while (!dialogo.isClosed()) {
    await chamarAParte(dona, 'esperarFoco')
    if (!dialogo.isClosed()) await dialogo.bringToFront()
  }
}

// A página comandada se crê sempre em foco; só o foco verdadeiro diz que o gestor voltou a ela.
async function largarFocoFingido(pagina: Page): Promise<void> {
  const fio = await fioDe(pagina)
  for (const enabled of [true, false]) await fio.send('Emulation.setFocusEmulationEnabled', { enabled })
}

async function soltar(dona: Page): Promise<void> {
  if (dona.isClosed()) return
  await chamarAParte(dona, 'soltar').catch(() => {})
  await dona.bringToFront().catch(() => {})
}
