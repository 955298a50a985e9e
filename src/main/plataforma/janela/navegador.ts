import { createHash } from 'node:crypto'
import { basename, join } from 'node:path'
import type { BrowserContext, CDPSession, Page } from 'playwright-core'
import { ignorar } from '#main/base/erros'
import { dentroDoPrazo } from '#main/base/prazo'
import { appEmpacotado, pastaDeDados, sistema } from '#main/plataforma/aplicativo'
import { aoEncerrar } from '#main/plataforma/ciclo/ciclo'
import { impedirCopiaDasAbas } from '#main/plataforma/navegadores/copia-das-abas'
import {
  argumentosDeJanela,
  lancarNavegador,
  noPrimeiroQueServe,
  PRAZO_DO_NAVEGADOR,
} from '#main/plataforma/navegadores/lancamento'
import { avaliarNoFio } from '#main/plataforma/navegadores/mundo-a-parte'
import { acharNavegador } from '#main/plataforma/navegadores/navegador-instalado'
import { type Argumentos, chamada, chamadaQueFica } from '#main/plataforma/navegadores/scripts-das-paginas'
import { encerrarProcessosCom } from '#main/plataforma/processos'
import type { ScriptsDasPaginas } from '#shared/scripts-das-paginas'
import { type Medidas, PAGINA_DE_ABERTURA, prepararPerfil } from './perfil-do-navegador'

/** As medidas são as da primeira janela quando ela deixa de estar maximizada. */
export type Abertura = Medidas & {
  /** Em desenvolvimento, o endereço de quem serve a página no lugar do disco: o único que o navegador alcança. */
  endereco?: string
}

type NaJanela = ScriptsDasPaginas['janela']

/** Ninguém pode escutar na porta zero: tudo o que o navegador tenta buscar morre aqui, sem consultar nome algum. */
const SEM_SAIDA = '127.0.0.1:0'

const SEM_NAVEGADOR = 'Não encontrei um navegador para abrir a janela: instale o Google Chrome ou o Edge.'
const NENHUM_ABRIU =
  'Nenhum navegador deste computador conseguiu abrir a janela. Reinicie o computador e tente de novo; se continuar assim, instale ou atualize o Google Chrome.'

const estado = {
  aberto: undefined as Promise<BrowserContext> | undefined,
  livre: undefined as Page | undefined,
  esperadas: new Map<string, (pagina: Page) => void>(),
  fios: new WeakMap<Page, Promise<CDPSession>>(),
}

/** A janela que nasceu com o navegador, maximizada e ainda sem conteúdo, é de quem a pedir primeiro. */
export async function tomarPrimeiraPagina(
  abertura: Abertura = { largura: 1280, altura: 800 },
): Promise<Page | undefined> {
  estado.aberto ??= abrirOPrimeiroQueServe(abertura).catch((erro: unknown) => {
    estado.aberto = undefined
    throw erro
  })
  await estado.aberto
  const pagina = estado.livre
  estado.livre = undefined
  return pagina
}

/** Abre uma janela menor sobre outra, sem barra de endereço e sem laço entre as duas páginas. */
export async function abrirAoLado(de: Page, endereco: string, medidas: Medidas): Promise<Page> {
  const chegada = new Promise<Page>((resolver, rejeitar) => {
    estado.esperadas.set(endereco, resolver)
    de.once('close', () => rejeitar(new Error('A janela de origem foi fechada.')))
  })
  try {
    await chamarAParte(de, 'abrirAoLado', endereco, medidas.largura, medidas.altura)
    return await chegada
  } finally {
    chegada.catch(ignorar)
    estado.esperadas.delete(endereco)
  }
}

/** Avalia em um mundo à parte: os scripts da página não veem nem trocam o que roda ali. */
export const avaliarAParte = async (pagina: Page, expressao: string): Promise<unknown> =>
  avaliarNoFio(await fioDe(pagina), expressao)

/** O que a função guardar vale para as seguintes, até a página ser outra. */
export async function chamarAParte<F extends keyof NaJanela>(
  pagina: Page,
  funcao: F,
  ...argumentos: Argumentos<'janela', F>
): Promise<Awaited<ReturnType<NaJanela[F]>>> {
  const resposta = await avaliarAParte(pagina, await chamadaQueFica('janela', funcao, ...argumentos))
  return resposta as Awaited<ReturnType<NaJanela[F]>>
}

/** O fio fala com o navegador sobre uma página, por baixo dela. */
export function fioDe(pagina: Page): Promise<CDPSession> {
  const fio = estado.fios.get(pagina) ?? pagina.context().newCDPSession(pagina)
  estado.fios.set(pagina, fio)
  return fio
}

async function abrirOPrimeiroQueServe(abertura: Abertura): Promise<BrowserContext> {
  const onde = { noMac: sistema === 'mac', emDesenvolvimento: !appEmpacotado }
  const modos = await chamada('janela', 'aplicarModos', onde)
  const preferido = acharNavegador()
  const navegador = await noPrimeiroQueServe((programa) => {
    // Um navegador recusa ou estraga o perfil de outro.
    const nome = programa === preferido ? 'navegador' : `navegador-${basename(programa, '.exe')}`
    const perfil = join(pastaDeDados(), nome)
    return iniciar(programa, perfil, abertura, modos).catch(async (erro: unknown) => {
      // Quem não atende comandos também não atende o de fechar, e deixaria uma janela vazia.
      await encerrarProcessosCom([marcaDoPerfil(perfil)]).catch(ignorar)
      throw erro
    })
  })
  if (!navegador) throw new Error(preferido ? NENHUM_ABRIU : SEM_NAVEGADOR)
  return navegador
}

async function iniciar(
  programa: string,
  perfil: string,
  abertura: Abertura,
  modos: string,
): Promise<BrowserContext> {
  const env = prepararPerfil(perfil, abertura)
  await impedirCopiaDasAbas(perfil).catch((erro: unknown) =>
    console.error('[navegador] o que se digita na janela ainda pode ficar no perfil dela:', erro),
  )
  const navegador = await lancarNavegador(programa, perfil, {
    headless: false,
    viewport: null,
    colorScheme: null,
    ignoreDefaultArgs: ['--enable-automation', 'about:blank'],
    args: [...argumentosDaAbertura(abertura), marcaDoPerfil(perfil)],
    env,
  })
  if (!(await aceitaComandos(navegador, modos))) throw new Error('Ele abriu, mas não aceita comandos.')
  aoEncerrar(() => navegador.close())
  navegador.once('close', () => {
    estado.aberto = undefined
  })
  navegador.on('page', receberPagina)
  estado.livre = navegador.pages()[0]
  return navegador
}

// Não pela pasta, que pode ter um acento: a lista de processos do Windows o estraga.
const marcaDoPerfil = (perfil: string): string =>
  `--talvim-janela=${createHash('sha256').update(perfil).digest('hex')}`

async function aceitaComandos(navegador: BrowserContext, modos: string): Promise<boolean> {
  const [pagina] = navegador.pages()
  if (!pagina) return false
  const comandos = Promise.all([navegador.addInitScript(modos), fioDe(pagina)])
  return (await dentroDoPrazo(comandos, PRAZO_DO_NAVEGADOR).catch(() => null)) !== null
}

function argumentosDaAbertura({ endereco }: Abertura): string[] {
  // Sem a primeira regra, os endereços deste próprio computador passariam direto.
  const diretos = ['<-loopback>', ...(endereco ? [new URL(endereco).host] : [])]
  const argumentos = [
    `--app=${PAGINA_DE_ABERTURA}`,
    '--lang=pt-BR',
    ...argumentosDeJanela(),
    `--proxy-server=${SEM_SAIDA}`,
    `--proxy-bypass-list=${diretos.join(';')}`,
  ]
  // O tema que o perfil traz é desta versão.
  if (sistema === 'linux') argumentos.push('--gtk-version=3')
  return argumentos
}

// Uma janela que o aplicativo não pediu (Ctrl+N, um link) não fica aberta.
function receberPagina(pagina: Page): void {
  const entregar = estado.esperadas.get(pagina.url())
  if (entregar) entregar(pagina)
  else void pagina.close().catch(ignorar)
}
