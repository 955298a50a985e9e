import { mkdtempSync, readFileSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as esperar } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { type App, abrirApp } from '#apoio/app'
import { idDaChave } from '#main/conta/conta'
import { Store } from '#main/store/store'
import type { TipoDeRegistro } from '#shared/mensagens'
import { iniciarServicoLocal, type ServicoLocal } from '../../servico-local/servico'
import type { WhatsApp } from '../../servico-local/whatsapp/whatsapp'
import { ate, emMB, emMs, type Medida, mediana, PRAZO } from './medida'
import { daSonda, sondar } from './whatsapp'

type Loja = { idade: string; app: App; chave: string; whatsapp: WhatsApp; estado: string }
type Tempos = Record<'abertura' | 'memoria' | 'canal' | 'resposta' | 'escrito' | 'pausa', number>

const EQUIPE = ['lia', 'dora']
const DIA = 86_400_000
const IDADES: [idade: string, dias: number][] = [
  ['uma semana', 7],
  ['um ano', 365],
  ['três anos', 3 * 365],
]
const CLIENTES_POR_DIA = 200
const MENSAGENS_POR_DIA = 41
const ABERTURAS = 5
const CLIENTES = 7
/** Com folga para a varredura, que é de minuto em minuto. */
const UM_MINUTO = 65_000
/** O que se grava depois da resposta espera o lote. */
const FIM_DA_GRAVACAO = 3_000

/** A mesma loja em três idades, abertas lado a lado: o que os anos pesam no dia a dia. */
export async function medirAnos(): Promise<Medida[]> {
  const pasta = mkdtempSync(join(tmpdir(), 'medir-anos-'))
  const servico = await iniciarServicoLocal({ porta: 0, pasta })
  const lojas: Loja[] = []
  try {
    for (const [idade, dias] of IDADES) lojas.push(await abrirLoja(servico, idade, dias))
    const aberturas = lojas.map((): number[] => [])
    for (let volta = 0; volta < ABERTURAS; volta++)
      for (const [qual, { app }] of lojas.entries()) {
        aberturas[qual]?.push((await abrir(app)).tempo)
        await app.mandarSair()
      }
    const usadas = await usar(lojas)
    const tempos = usadas.map((uso, qual) => ({ ...uso, abertura: mediana(aberturas[qual] ?? []) }))
    const antiga = await abrirLoja(servico, 'um ano no formato antigo', 365, false)
    lojas.push(antiga)
    const { tempo } = await abrir(antiga.app)
    return [
      ...comparar(lojas, tempos),
      informar('Primeira abertura com um ano ainda todo no estado', tempo, tempos),
    ]
  } finally {
    for (const { app } of lojas) await app.fechar()
    await servico.fechar()
    rmSync(pasta, { recursive: true, force: true, maxRetries: 5 })
  }
}

/** Fechada, com o passado gravado. */
async function abrirLoja(servico: ServicoLocal, idade: string, dias: number, comMeses = true): Promise<Loja> {
  const app = await abrirApp({
    TALVIM_API_URL: servico.endereco,
    TALVIM_SITE_URL: servico.endereco,
    NODE_OPTIONS: `--import=${new URL('sonda.mjs', import.meta.url)}`,
  })
  const chave = servico.criarConta()
  const pagina = await app.entrar(chave)
  const whatsapp = servico.whatsappDe(chave)
  whatsapp.vincular()
  await ate(() => pagina.evaluate(`talvim.ants.hire('lia').then(Boolean, () => false)`))
  await pagina.evaluate(`talvim.ants.hire('dora')`)
  await app.mandarSair()

  const store = new Store((nome) => join(app.pastaDeDados, 'clientes', idDaChave(chave), nome))
  store.setInstrucoes('lia', 'Responda a todos os clientes.')
  store.setAcesso('lia', { numeros: [{ slot: 0, ler: true, responder: true }] })
  for (let haDias = dias; haDias > 0; haDias--) {
    viverUmDia(store, Date.now() - haDias * DIA)
    // O estado de cada mês já sai menor: nem esta medida teria memória para três anos de uma vez.
    if (comMeses && haDias % 30 === 1) await store.arquivarRegistros()
  }
  receberUmClientePorMinuto(store)
  store.gravarAgora()
  return { idade, app, chave, whatsapp, estado: store.file }
}

function viverUmDia(store: Store, inicio: number): void {
  for (let n = 0; n < CLIENTES_POR_DIA; n++) {
    const agora = inicio + (n * DIA) / CLIENTES_POR_DIA
    const quem = `Cliente ${n} (5541${990_000_000 + n})`
    const relatar = (tipo: TipoDeRegistro, frase: string) =>
      store.relatar('lia', tipo, 'contato', frase, { agora })
    relatar('whatsapp-recebido', `Mensagem de ${quem}: "Vocês entregam no centro hoje?"`)
    relatar('whatsapp-enviado', `Respondeu a ${quem}: "Entregamos, sim, até as 18h."`)
    relatar('tarefa-concluida', `Agiu sobre mensagem de ${quem}.`)
    relatar('tarefa-concluida', 'Tarefa executada: respondeu um cliente no WhatsApp.')
  }
  for (let n = 0; n < MENSAGENS_POR_DIA; n++) {
    const id = EQUIPE[n % EQUIPE.length] ?? ''
    store.appendMessage({
      id: crypto.randomUUID(),
      channelId: id,
      from: n % 4 > 1 ? { kind: 'ant', id, name: id } : { kind: 'gestor', id: 'gestor', name: 'Você' },
      text: `Recado ${n}: a nota do fornecedor chegou e o pagamento ficou para a semana que vem. `.repeat(2),
      createdAt: new Date(inicio + (n * DIA) / MENSAGENS_POR_DIA).toISOString(),
    })
  }
}

/** Na próxima meia hora, em cada minuto vence uma linha do feed. */
function receberUmClientePorMinuto(store: Store): void {
  for (let haMinutos = 29; haMinutos > 0; haMinutos--)
    store.appendMessage({
      id: crypto.randomUUID(),
      channelId: 'whatsapp',
      from: { kind: 'sistema', id: '5541988880000@c.us', name: 'Rita' },
      text: 'Vocês entregam no centro hoje?',
      createdAt: new Date(Date.now() - haMinutos * 60_000).toISOString(),
    })
}

async function abrir(app: App): Promise<{ pagina: Page; tempo: number }> {
  const inicio = performance.now()
  const pagina = await app.abrir()
  await pagina.getByRole('button', { name: 'Obreleiro (Chat)' }).waitFor({ timeout: PRAZO })
  return { pagina, tempo: performance.now() - inicio }
}

/** Todas abertas juntas, e uma de cada vez em uso: um engasgo da máquina pesa igual em cada uma. */
async function usar(lojas: Loja[]): Promise<Omit<Tempos, 'abertura'>[]> {
  const paginas: Page[] = []
  for (const { app, whatsapp } of lojas) {
    const { pagina } = await abrir(app)
    await pagina.evaluate(`talvim.ants.start('lia')`)
    await whatsapp.relay.ligado()
    await pagina.getByRole('button', { name: 'Obreleiro (Chat)' }).click()
    paginas.push(pagina)
  }
  const usos = lojas.map(() => ({ canal: [] as number[], resposta: [] as number[], escrito: [] as number[] }))
  for (let volta = 0; volta <= CLIENTES; volta++)
    for (const [qual, loja] of lojas.entries()) {
      const canal = await paginas[qual]?.evaluate<number>(
        abrirCanal(EQUIPE[(volta + 1) % EQUIPE.length] ?? ''),
      )
      const { resposta, escrito } = await atenderUm(loja, volta)
      // A primeira vez carrega o pacote do agente, e não conta.
      if (volta === 0) continue
      usos[qual]?.canal.push(canal ?? Number.NaN)
      usos[qual]?.resposta.push(resposta)
      usos[qual]?.escrito.push(escrito)
    }

  for (const { app } of lojas) await sondar(app)
  await esperar(UM_MINUTO)
  const sondagens: { pausa: number; memoria: number }[] = []
  for (const { app } of lojas) sondagens.push(await sondar(app))
  for (const { app } of lojas) await app.mandarSair()
  return usos.map(({ canal, resposta, escrito }, qual) => ({
    canal: mediana(canal),
    resposta: mediana(resposta),
    escrito: mediana(escrito),
    pausa: sondagens[qual]?.pausa ?? Number.NaN,
    memoria: sondagens[qual]?.memoria ?? Number.NaN,
  }))
}

/** Do clique até a última mensagem da conversa estar desenhada. */
const abrirCanal = (id: string): string => `(async () => {
  const botoes = [...document.querySelectorAll('nav[aria-label=Canais] button')]
  const inicio = performance.now()
  botoes.find(({ textContent }) => textContent.toLowerCase().startsWith('${id}')).click()
  do await new Promise(requestAnimationFrame)
  while (!document.querySelector('.mensagens [data-mensagem]'))
  await new Promise(requestAnimationFrame)
  return performance.now() - inicio
})()`

async function atenderUm(
  { app, whatsapp }: Loja,
  volta: number,
): Promise<{ resposta: number; escrito: number }> {
  const cliente = whatsapp.contato(`5541${970_000_000 + volta}`, 'Rita')
  const [antes, inicio] = [escritoPor(app), performance.now()]
  cliente.escrever('Tem pão de queijo?')
  await ate(() => cliente.recebidas().length > 0)
  const resposta = performance.now() - inicio
  await ate(() => daSonda(app, 'agente-saiu').length > volta)
  await esperar(FIM_DA_GRAVACAO)
  return { resposta, escrito: escritoPor(app) - antes }
}

/** Em bytes, por todo caminho: também o que se copia de um arquivo para outro. */
function escritoPor(app: App): number {
  const [, bytes] = /wchar: (\d+)/.exec(readFileSync(`/proc/${app.pid()}/io`, 'utf8')) ?? []
  return Number(bytes)
}

function comparar(lojas: Loja[], tempos: Tempos[]): Medida[] {
  const [semana, ...anos] = tempos
  if (!semana) return []
  return anos.flatMap((ano, qual): Medida[] => {
    const { idade, estado } = lojas[qual + 1] ?? {}
    const contraASemana = (nome: string, campo: keyof Tempos, meta?: number): Medida => {
      const escrever = campo === 'memoria' ? emMB : emMs
      return {
        nome: `${nome}, com ${idade}`,
        valor: escrever(ano[campo]),
        referencia: `${escrever(semana[campo])} com uma semana`,
        razao: ano[campo] / semana[campo],
        meta,
      }
    }
    const tamanho = statSync(estado ?? '').size
    return [
      contraASemana('Abrir o Talvim', 'abertura', (semana.abertura + 500) / semana.abertura),
      contraASemana('Memória em uso', 'memoria'),
      contraASemana('Abrir a conversa de uma Obrela', 'canal'),
      contraASemana('Responder um cliente', 'resposta', 1.2),
      {
        nome: `Gravado no disco por cliente, com ${idade}`,
        valor: emMB(ano.escrito),
        referencia: `${emMB(tamanho)} do estado`,
        razao: ano.escrito / tamanho,
        meta: 3,
      },
      {
        nome: `A maior parada em um minuto com varredura, com ${idade}`,
        valor: emMs(ano.pausa),
        referencia: `50 ms; foi ${emMs(semana.pausa)} com uma semana`,
        razao: ano.pausa / 50,
        meta: 1,
      },
    ]
  })
}

const informar = (nome: string, tempo: number, [semana]: Tempos[]): Medida => ({
  nome,
  valor: emMs(tempo),
  referencia: `${emMs(semana?.abertura ?? Number.NaN)} com uma semana`,
  razao: tempo / (semana?.abertura ?? Number.NaN),
})
