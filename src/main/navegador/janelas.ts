import { existsSync } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { ignorar } from '#main/base/erros'
import { arquivoDoCliente } from '#main/conta/conta'
import { type JanelaAVista, NavegadorAVista } from '#main/plataforma/navegadores/leitura/janela-a-vista'
import type { JanelaDeLeitura, Responder } from '#main/plataforma/navegadores/leitura/janela-de-leitura'
import { Particoes } from '#main/plataforma/navegadores/leitura/particoes'
import { apagarDoNavegador, limparSobrasDosOcultos } from '#main/plataforma/navegadores/ocultos/sobras'
import { destinosPermitidos } from './enderecos'

const JANELA_DE_GRAVACAO = {
  titulo: 'Talvim — ensinando a automação (grave e feche quando terminar)',
  largura: 1180,
  altura: 820,
}

const particoes = new Particoes(destinosPermitidos)
const daGravacao = new NavegadorAVista(destinosPermitidos, JANELA_DE_GRAVACAO)

/**
 * Uma janela oculta e ainda vazia, com os cookies só deste dono (uma Obrela ou uma automação); quem a abre a fecha.
 * Rejeita quando o navegador não abre.
 */
export const abrirJanelaDeLeitura = (dono: string): Promise<JanelaDeLeitura> =>
  particoes.abrirJanela(pastaDaParticao(dono))

/**
 * Para agir em um site: sem nada do que os sites guardaram antes, e o que eles guardarem some com ela. Quem a abre
 * responde às perguntas deles.
 */
export const abrirJanelaDoZero = (dono: string, responder: Responder): Promise<JanelaDeLeitura> =>
  particoes.abrirJanela(pastaDaParticao(dono), responder)

/** À vista do gestor, e também do zero. Uma por vez. */
export const abrirJanelaDeGravacao = (): Promise<JanelaAVista> => daGravacao.abrirJanela()

/** Quem vier depois com o mesmo id não herda os logins dele. */
export const apagarParticao = (dono: string): Promise<void> => particoes.apagar(pastaDaParticao(dono))

export const levarParticaoParaOutroId = (de: string, para: string): Promise<void> =>
  particoes.mover(pastaDaParticao(de), pastaDaParticao(para))

/**
 * A gravação e cada automação já guardaram os seus no disco; hoje ninguém os lê. O que o Windows ainda segurar fica
 * para a próxima abertura.
 */
export async function apagarLoginsDasAutomacoes(): Promise<void> {
  // Um navegador que sobrou os escreveria de novo.
  await limparSobrasDosOcultos().catch(ignorar)
  const pasta = arquivoDoCliente('navegacao')
  const nomes = existsSync(pasta) ? await readdir(pasta) : []
  const antigas = nomes.filter((nome) => /^talvim-(receitas$|nav-receita-)/.test(nome))
  await Promise.all(antigas.map((nome) => apagarDoNavegador(join(pasta, nome))))
}

/** Na pasta da conta: a Obrela de mesmo id em outra conta tem outra, e as duas somem com os dados da sua. */
function pastaDaParticao(dono: string): string {
  return join(arquivoDoCliente('navegacao'), `talvim-nav-${dono.replace(/[^\w-]/g, '')}`)
}
