import { existsSync } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { arquivoDoCliente } from '#main/conta/conta'
import { type JanelaAVista, NavegadorAVista } from '#main/plataforma/navegadores/leitura/janela-a-vista'
import type { JanelaDeLeitura, Responder } from '#main/plataforma/navegadores/leitura/janela-de-leitura'
import { Particoes } from '#main/plataforma/navegadores/leitura/particoes'
import { apagarDoNavegador } from '#main/plataforma/navegadores/ocultos/sobras'
import { destinosPermitidos } from './enderecos'

const JANELA_DE_GRAVACAO = {
  titulo: 'Talvim — ensinando a automação (grave e feche quando terminar)',
  largura: 1180,
  altura: 820,
}

const particoes = new Particoes(destinosPermitidos)
let daGravacao: NavegadorAVista | undefined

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
export async function abrirJanelaDoZero(dono: string, responder: Responder): Promise<JanelaDeLeitura> {
  await apagarLoginsAntigos().catch((erro: unknown) =>
    console.error('[navegador] não apaguei os logins antigos das automações:', erro),
  )
  return particoes.abrirJanela(pastaDaParticao(dono), responder)
}

/** À vista do gestor, com os cookies de todas as gravações e de mais ninguém. Uma por vez. */
export function abrirJanelaDeGravacao(): Promise<JanelaAVista> {
  const pasta = join(arquivoDoCliente('navegacao'), 'talvim-receitas')
  daGravacao ??= new NavegadorAVista(pasta, destinosPermitidos, JANELA_DE_GRAVACAO)
  return daGravacao.abrirJanela()
}

/** Quem vier depois com o mesmo id não herda os logins dele. */
export const apagarParticao = (dono: string): Promise<void> => particoes.apagar(pastaDaParticao(dono))

export const levarParticaoParaOutroId = (de: string, para: string): Promise<void> =>
  particoes.mover(pastaDaParticao(de), pastaDaParticao(para))

/** Cada automação já teve os seus; hoje nenhuma os lê. */
async function apagarLoginsAntigos(): Promise<void> {
  const pasta = arquivoDoCliente('navegacao')
  const nomes = existsSync(pasta) ? await readdir(pasta) : []
  const antigas = nomes.filter((nome) => nome.startsWith('talvim-nav-receita-'))
  await Promise.all(antigas.map((nome) => apagarDoNavegador(join(pasta, nome))))
}

/** Na pasta da conta: a Obrela de mesmo id em outra conta tem outra, e as duas somem com os dados da sua. */
function pastaDaParticao(dono: string): string {
  return join(arquivoDoCliente('navegacao'), `talvim-nav-${dono.replace(/[^\w-]/g, '')}`)
}
