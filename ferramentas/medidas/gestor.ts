import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { type App, abrirApp } from '#apoio/app'
import { guardarAudio, guardarDocumento, guardarNaContaDe } from '#apoio/mandou'
import { iniciarServicoLocal, type ServicoLocal } from '../../servico-local/servico'
import { medirConsolidacao } from './consolidacao'
import { emMs, type Medida, mediana } from './medida'

type Tempos = { comeco: number; resposta: number }

const VOLTAS = 21
const DIAS = 30
const AUDIOS_POR_DIA = 20
const DOCUMENTOS_POR_DIA = 5
/** Perto de um minuto de fala. */
const FALA =
  'O fornecedor de farinha passa na quinta de manhã, então confere a nota e me avisa do preço. '.repeat(10)

/** Dois aplicativos iguais, que se revezam: em um deles o gestor falou muito durante um mês. */
export async function medirGestor(): Promise<Medida[]> {
  const pasta = mkdtempSync(join(tmpdir(), 'medir-gestor-'))
  const servico = await iniciarServicoLocal({ porta: 0, pasta })
  const ambiente = { TALVIM_API_URL: servico.endereco, TALVIM_SITE_URL: servico.endereco }
  const apps = [await abrirApp(ambiente), await abrirApp(ambiente)] as const
  try {
    for (const app of apps) await contratarEFechar(app, servico.criarConta())
    await guardarUmMes(apps[0])
    const [cheia, vazia] = [await apps[0].abrir(), await apps[1].abrir()]
    const [com, sem]: [Tempos[], Tempos[]] = [[], []]
    for (let volta = 0; volta <= VOLTAS; volta++) {
      com.push(await perguntar(cheia, servico, `Com tudo, volta ${volta}.`))
      sem.push(await perguntar(vazia, servico, `Sem nada, volta ${volta}.`))
    }
    const itens = DIAS * (AUDIOS_POR_DIA + DOCUMENTOS_POR_DIA)
    if (servico.pedidos(`- nº ${itens} ·`).length === 0) throw new Error('A lista não chegou ao modelo.')
    return [
      comparar(`Começo de uma execução do gestor com ${itens} itens de ${DIAS} dias`, com, sem, 'comeco'),
      comparar('A mesma execução, até a resposta', com, sem, 'resposta'),
      ...(await medirConsolidacao(servico)),
    ]
  } finally {
    for (const app of apps) await app.fechar()
    await servico.fechar()
    rmSync(pasta, { recursive: true, force: true, maxRetries: 5 })
  }
}

async function contratarEFechar(app: App, chave: string): Promise<void> {
  const pagina = await app.entrar(chave)
  await pagina.getByText('Teresa').waitFor()
  await pagina.evaluate(`talvim.ants.hire('lia').then(() => talvim.ants.setMemoria('lia', ${DIAS}))`)
  await app.mandarSair()
}

async function guardarUmMes(app: App): Promise<void> {
  const antes = { ...process.env }
  guardarNaContaDe(app)
  for (let haDias = DIAS - 1; haDias >= 0; haDias--) {
    for (let i = 0; i < AUDIOS_POR_DIA; i++) await guardarAudio('lia', FALA, { haDias })
    for (let i = 0; i < DOCUMENTOS_POR_DIA; i++)
      await guardarDocumento('lia', `nota-${haDias}-${i}.pdf`, { haDias })
  }
  if (antes.XDG_CONFIG_HOME === undefined) delete process.env.XDG_CONFIG_HOME
  else process.env.XDG_CONFIG_HOME = antes.XDG_CONFIG_HOME
}

/** O começo vai da mensagem dele ao primeiro pedido ao modelo. */
async function perguntar(pagina: Page, servico: ServicoLocal, texto: string): Promise<Tempos> {
  const [inicio, fim] = await pagina.evaluate<[number, number]>(`(async () => {
    await talvim.ants.start('lia')
    const respondida = new Promise((resolver) => {
      const parar = talvim.on.message(({ from }) => from.kind === 'ant' && resolver(parar()))
    })
    const inicio = Date.now()
    await talvim.chat.send('lia', '${texto}')
    await respondida
    return [inicio, Date.now()]
  })()`)
  return { comeco: Date.parse(servico.pedidos(texto)[0]?.em ?? '') - inicio, resposta: fim - inicio }
}

function comparar(nome: string, com: Tempos[], sem: Tempos[], trecho: keyof Tempos): Medida {
  // A primeira volta carrega o pacote do agente, e não conta.
  const doMeio = (tempos: Tempos[]) => mediana(tempos.slice(1).map((tempo) => tempo[trecho]))
  const [valor, referencia] = [doMeio(com), doMeio(sem)]
  return {
    nome,
    valor: emMs(valor),
    referencia: `${emMs(referencia)} sem nenhum`,
    razao: valor / referencia,
    meta: 1.1,
  }
}
