import type { RequestListener } from 'node:http'
import { join } from 'node:path'
import { setTimeout as esperar } from 'node:timers/promises'
import type { BrowserContext } from 'playwright-core'
import { computadorDeTeste } from '#apoio/computador'
import { abrirInternet } from '#apoio/internet'
import { listarProcessos } from '#apoio/processos'
import { lerAssentada } from '#main/navegador/assentar'
import { extrator } from '#main/navegador/extrator'
import { FIRME, lerPagina, PRAZO_PARA_ASSENTAR } from '#main/navegador/leitura'
import { configurarNavegacao } from '#main/navegador/navegacao'
import { lancarNavegador } from '#main/plataforma/navegadores/lancamento'
import { acharNavegador } from '#main/plataforma/navegadores/navegador-instalado'
import { fecharOsMarcados } from '#main/plataforma/navegadores/ocultos/freio'
import { compararComOPlaywright, frioEQuente } from './frio-e-quente'
import { emMs, type Medida } from './medida'

const SITE = 'moinho.com.br'
const ENDERECO = `https://${SITE}/`
const MINUTO = 60_000

const PAGINA = `<title>Moinho</title>${Array.from({ length: 10 }, (_, i) => `<script src="/${i}.js"></script>`).join('')}
  <table>${Array.from({ length: 500 }, (_, i) => `<tr><td><a href="/farinha/${i}">Farinha ${i}</a><td>R$ 96,00`).join('')}</table>`

export const atenderComOMoinho: RequestListener = ({ url }, resposta) =>
  resposta.end(url?.endsWith('.js') ? '' : PAGINA)

export async function medirWeb(): Promise<Medida[]> {
  const computador = computadorDeTeste()
  const internet = await abrirInternet()
  internet.site(SITE, atenderComOMoinho)
  configurarNavegacao(true)
  try {
    const leituras = await compararComOPlaywright(
      'Ler uma página de 500 linhas e 10 scripts',
      () => frioEQuente(ler).finally(fecharOsMarcados),
      () => peloPlaywright(join(computador.raiz, 'perfil'), internet.portaDosSites),
    )
    return [...leituras, await medirOcio(computador.raiz)]
  } finally {
    await fecharOsMarcados()
    await internet.fechar()
    computador.apagar()
  }
}

async function ler(): Promise<void> {
  const lida = await lerPagina('ana', ENDERECO)
  if (!lida.ok) throw new Error(lida.motivo)
}

/** Com um perfil no disco e a mesma espera até a página parar de mudar, como no nosso, mas direto ao site. */
function peloPlaywright(perfil: string, porta: number): Promise<number[]> {
  const args = ['--no-proxy-server', `--host-resolver-rules=MAP ${SITE} 127.0.0.1:${porta}, MAP * ~NOTFOUND`]
  let contexto: BrowserContext | undefined
  return frioEQuente(async () => {
    contexto ??= await lancarNavegador(acharNavegador() ?? '', perfil, { args })
    const pagina = await contexto.newPage()
    let pedidos = 0
    const acabou = () => pedidos--
    pagina.on('request', () => pedidos++)
    pagina.on('requestfinished', acabou).on('requestfailed', acabou)
    await pagina.goto(ENDERECO)
    const janela = {
      get fechada() {
        return pagina.isClosed()
      },
      get sossegada() {
        return pedidos === 0
      },
    }
    const espera = { prazo: PRAZO_PARA_ASSENTAR, firme: () => FIRME }
    await lerAssentada(janela, async () => pagina.evaluate(await extrator()), espera)
    void pagina.close().catch(() => {})
  }).finally(() => contexto?.close())
}

async function medirOcio(raiz: string): Promise<Medida> {
  await ler()
  const inicio = performance.now()
  const passou = () => performance.now() - inicio
  while (passou() < 2 * MINUTO && listarProcessos().some(({ comando }) => comando.includes(raiz)))
    await esperar(1_000)
  return {
    nome: 'Da última leitura até não sobrar navegador oculto',
    valor: emMs(passou()),
    referencia: 'um minuto',
    razao: passou() / MINUTO,
    meta: 1,
  }
}
