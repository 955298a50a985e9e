import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { type App, abrirApp } from '#apoio/app'
import { iniciarServicoLocal } from '../../servico-local/servico'
import { ambienteDoAgenteNu, rodarAgenteNu } from './agente-nu'
import { emMB, emMs, type Medida, mediana, memoriaDe } from './medida'

/** Quantas Obrelas respondem juntas → quanto levou. */
type Cronometro = (quantas: number) => Promise<number>

const VOLTAS = 15
const EXECUCOES = 50
const EQUIPE = ['lia', 'dora', 'nina']
/** O modelo do serviço local usa a ferramenta e responde com o que ela disse. */
export const PEDIDO = 'usar listar_equipe {}'

export async function medirExecucao(): Promise<Medida[]> {
  const pasta = mkdtempSync(join(tmpdir(), 'medir-execucao-'))
  const servico = await iniciarServicoLocal({ porta: 0, pasta })
  const app = await abrirApp({ TALVIM_API_URL: servico.endereco, TALVIM_SITE_URL: servico.endereco })
  try {
    const chave = await entrar(app)
    const pagina = await app.abrir()
    await porParaTrabalhar(pagina)
    const noTalvim: Cronometro = (quantas) =>
      pagina.evaluate(`perguntar(${JSON.stringify(EQUIPE.slice(0, quantas))})`)
    const ambiente = ambienteDoAgenteNu(pasta, servico.endereco, chave)
    const agentesNus: Cronometro = async (quantos) => {
      const inicio = performance.now()
      await Promise.all(Array.from({ length: quantos }, () => rodarAgenteNu(PEDIDO, ambiente)))
      return performance.now() - inicio
    }
    return [
      await comparar('Da mensagem do gestor à resposta na tela', 1, noTalvim, agentesNus),
      await comparar('Três Obrelas respondendo ao mesmo tempo', 3, noTalvim, agentesNus),
      await medirMemoria(app, noTalvim),
    ]
  } finally {
    await app.fechar()
    await servico.fechar()
    rmSync(pasta, { recursive: true, force: true, maxRetries: 5 })
  }
}

async function comparar(
  nome: string,
  quantas: number,
  noTalvim: Cronometro,
  agentesNus: Cronometro,
): Promise<Medida> {
  // A primeira vez carrega o pacote do agente, e não conta.
  await noTalvim(quantas)
  const nossos: number[] = []
  const nus: number[] = []
  for (let volta = 0; volta < VOLTAS; volta++) {
    nossos.push(await noTalvim(quantas))
    nus.push(await agentesNus(quantas))
  }
  const [nosso, nu] = [mediana(nossos), mediana(nus)]
  return {
    nome,
    valor: emMs(nosso),
    referencia: `${emMs(nu)} do agente sozinho`,
    razao: nosso / nu,
    meta: 1.2,
  }
}

async function medirMemoria(app: App, noTalvim: Cronometro): Promise<Medida> {
  const depoisDeRodar = async () => {
    for (let feitas = 0; feitas < EXECUCOES; feitas += EQUIPE.length) await noTalvim(EQUIPE.length)
    return memoriaDe(app.pid())
  }
  // As primeiras levam a memória do Node ao tamanho de trabalho dela.
  const antes = await depoisDeRodar()
  const depois = await depoisDeRodar()
  return {
    nome: `Memória do processo principal depois de mais ${EXECUCOES} execuções`,
    valor: emMB(depois),
    referencia: `${emMB(antes)} antes delas`,
    razao: depois / antes,
    meta: 1.1,
  }
}

/** Cria a conta e responde a chave dela; o aplicativo fica fechado. */
export async function entrar(app: App): Promise<string> {
  const pagina = await app.pagina()
  const dados = { nome: 'Padaria Sol', email: 'sol@exemplo.example', documento: '529.982.247-25' }
  const criada = await pagina.evaluate(`talvim.contas.criarConta(${JSON.stringify(dados)})`)
  const { chave } = criada as { chave: string }
  await app.entrar(chave)
  await app.matar()
  return chave
}

async function porParaTrabalhar(pagina: Page): Promise<void> {
  for (const id of EQUIPE)
    await pagina.evaluate(`talvim.ants.hire('${id}').then(() => talvim.ants.start('${id}'))`)
  await pagina.getByRole('button', { name: 'Obreleiro (Chat)' }).click()
  await pagina.getByRole('textbox', { name: 'Mensagem' }).waitFor()
  await pagina.evaluate(NA_PAGINA)
}

/** Espera a resposta de cada uma; a da conversa aberta, até ser desenhada. */
const NA_PAGINA = `
  globalThis.perguntar = async (equipe) => {
    const inicio = performance.now()
    await Promise.all(equipe.map(async (id) => {
      const respondida = new Promise((resolver) => {
        const parar = talvim.on.message((mensagem) => {
          if (mensagem.channelId !== id || mensagem.from.kind !== 'ant') return
          parar()
          resolver(mensagem)
        })
      })
      await talvim.chat.send(id, '${PEDIDO}')
      const resposta = await respondida
      if (!resposta.text.startsWith('Usei a ferramenta')) throw new Error(resposta.text)
      const desenhada = () => document.querySelector('[data-mensagem="' + resposta.id + '"]')
      while (id === '${EQUIPE[0]}' && !desenhada()) await new Promise(requestAnimationFrame)
    }))
    return performance.now() - inicio
  }`
