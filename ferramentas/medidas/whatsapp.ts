import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type App, abrirApp } from '#apoio/app'
import { idDaChave } from '#main/conta/conta'
import { roteiroDeExemplo } from '#main/store/atendimento/atendimento'
import { Store } from '#main/store/store'
import { iniciarServicoLocal } from '../../servico-local/servico'
import type { WhatsApp } from '../../servico-local/whatsapp/whatsapp'
import { ambienteDoAgenteNu, rodarAgenteNu } from './agente-nu'
import { entrar, PEDIDO } from './execucao'
import { ate, emMB, emMs, type Medida, mediana, numero, PRAZO } from './medida'
import { MENSAGENS_DO_PICO, OPCOES_DO_MENU, SLOT_DO_MENU, simularPico } from './pico'
import { encher, MENSAGENS } from './store'

const ATENDENTE = 'lia'
const VOLTAS = 15

export async function medirWhatsApp(): Promise<Medida[]> {
  const pasta = mkdtempSync(join(tmpdir(), 'medir-whatsapp-'))
  const servico = await iniciarServicoLocal({ porta: 0, pasta })
  const app = await abrirApp({
    TALVIM_API_URL: servico.endereco,
    TALVIM_SITE_URL: servico.endereco,
    NODE_OPTIONS: `--import=${new URL('sonda.mjs', import.meta.url)}`,
  })
  try {
    const chave = await entrar(app)
    const { whatsapp } = servico
    for (const slot of [0, SLOT_DO_MENU]) whatsapp.vincular(slot)
    await prepararALoja(app, chave)
    const pagina = await app.abrir()
    await pagina.evaluate(`talvim.ants.start('${ATENDENTE}')`)
    await whatsapp.relay.ligado()

    const ambiente = ambienteDoAgenteNu(pasta, servico.endereco, chave)
    const respostas = await medirRespostas(app, whatsapp, () => rodarAgenteNu(PEDIDO, ambiente))
    // Com o chat aberto, cada mensagem também faz a tela recontar as não lidas.
    await pagina.getByRole('button', { name: 'Obreleiro (Chat)' }).click()
    await pagina.getByRole('textbox', { name: 'Mensagem' }).waitFor({ timeout: PRAZO })
    return [...respostas, ...(await medirPico(app, whatsapp))]
  } finally {
    await app.fechar()
    await servico.fechar()
    rmSync(pasta, { recursive: true, force: true, maxRetries: 5 })
  }
}

/** As ordens permanentes atendem o número principal, e o menu guiado, o outro. */
async function prepararALoja(app: App, chave: string): Promise<void> {
  const pagina = await app.abrir()
  await ate(() => pagina.evaluate(`talvim.ants.hire('${ATENDENTE}').then(Boolean, () => false)`))
  await app.mandarSair()

  const store = new Store((nome) => join(app.pastaDeDados, 'clientes', idDaChave(chave), nome))
  encher(store)
  store.adicionarNumeroWhatsApp('Loja 2')
  store.setInstrucoes(ATENDENTE, 'Responda a todos os clientes.')
  store.setAcesso(ATENDENTE, {
    numeros: [0, SLOT_DO_MENU].map((slot) => ({ slot, ler: true, responder: true })),
  })
  store.setConfigAtendimento({
    roteiros: [
      {
        ...roteiroDeExemplo(),
        slot: SLOT_DO_MENU,
        ativo: true,
        obrelaId: ATENDENTE,
        opcoes: OPCOES_DO_MENU,
      },
    ],
  })
  store.gravarAgora()
}

async function medirRespostas(
  app: App,
  whatsapp: WhatsApp,
  agenteNu: () => Promise<void>,
): Promise<Medida[]> {
  const nossos: number[] = []
  const nus: number[] = []
  for (let volta = 0; volta <= VOLTAS; volta++) {
    const cliente = whatsapp.contato(`5541${970_000_000 + volta}`, 'Rita')
    nossos.push(
      await cronometrar(() => {
        cliente.escrever('Tem pão de queijo?')
        return ate(() => cliente.recebidas().length > 0)
      }),
    )
    await ate(() => daSonda(app, 'agente-saiu').length > volta)
    nus.push(await cronometrar(agenteNu))
  }
  // A primeira vez carrega o pacote do agente, e não conta.
  const [nosso = 0, nu = 0, ateOAgente = 0] = [nossos, nus, daSonda(app, 'ate-o-agente')].map((tempos) =>
    mediana(tempos.slice(1)),
  )
  return [
    {
      nome: `Do quadro do relay à abertura do agente, com ${numero(MENSAGENS, 0)} mensagens`,
      valor: emMs(ateOAgente),
      referencia: '10 ms',
      razao: ateOAgente / 10,
      meta: 1,
    },
    {
      nome: 'Da mensagem de um cliente à resposta no serviço',
      valor: emMs(nosso),
      referencia: `${emMs(nu)} do agente sozinho`,
      razao: nosso / nu,
      meta: 1.15,
    },
  ]
}

async function medirPico(app: App, whatsapp: WhatsApp): Promise<Medida[]> {
  const antes = await sondar(app)
  const { certas, respondidas } = await simularPico(whatsapp)
  await ate(() => daSonda(app, 'agente-saiu').length === daSonda(app, 'ate-o-agente').length)
  // A resposta vem atrás dos avisos que a tela ainda não leu.
  await (await app.pagina()).evaluate('talvim.chat.naoLidas()')
  const depois = await sondar(app)
  return [
    {
      nome: `${numero(MENSAGENS_DO_PICO, 0)} mensagens em um minuto, com três quedas: na ordem e uma vez`,
      valor: numero(certas, 0),
      referencia: `${numero(respondidas, 0)} respondidas, as outras recusadas pela fila`,
      razao: MENSAGENS_DO_PICO / certas,
      meta: 1,
    },
    {
      nome: 'O maior tempo que o app ficou preso nesse minuto',
      valor: emMs(depois.pausa),
      referencia: '100 ms',
      razao: depois.pausa / 100,
      meta: 1,
    },
    {
      nome: 'Memória em uso depois dele',
      valor: emMB(depois.memoria),
      referencia: `${emMB(antes.memoria)} antes`,
      razao: depois.memoria / antes.memoria,
      meta: 1.1,
    },
  ]
}

/** A maior pausa desde a última vez, e a memória depois de recolhido o lixo. */
export async function sondar(app: App): Promise<{ pausa: number; memoria: number }> {
  const [pid, vez] = [app.pid(), daSonda(app, 'memoria').length]
  if (pid) process.kill(pid, 'SIGUSR2')
  await ate(() => daSonda(app, 'memoria').length > vez)
  return { pausa: daSonda(app, 'maior-pausa')[vez] ?? 0, memoria: daSonda(app, 'memoria')[vez] ?? 0 }
}

export const daSonda = (app: App, oQue: string): number[] =>
  [...app.saida().matchAll(new RegExp(`\\[sonda\\] ${oQue} (\\S+)\\n`, 'g'))].map(([, valor]) =>
    Number(valor),
  )

async function cronometrar(fazer: () => Promise<void>): Promise<number> {
  const inicio = performance.now()
  await fazer()
  return performance.now() - inicio
}
