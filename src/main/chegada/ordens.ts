import { acompanharWhatsApp } from '#main/agents/entradas/whatsapp/acompanhar'
import { atende } from '#main/agents/entradas/whatsapp/comecadas'
import { atenderWhatsApp, type EquipeDoContato } from '#main/agents/entradas/whatsapp/contato'
import { type ComEspera, temLugarNaFila } from '#main/agents/entradas/whatsapp/fila'
import { PARADAS, porQueEstaParada } from '#main/agents/execucao/parada'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { enumerar } from '#main/base/texto'
import { getRuntime, runtimes } from '#main/equipe/runtimes'
import { store } from '#main/store/store'
import { dizerPorQueParou } from '#main/whatsapp/por-que-parou'
import { type Ant, nomeDaObrela } from '#shared/obrelas'
import { type Desfecho, type Papeis, papeisDaEquipe, porQueNaoRecebe } from './papeis'
import type { Recebida } from './recebida'
import { contarSeNinguemRespondeu } from './sem-resposta'
import { cabeA } from './vistas'

/**
 * Em uma conversa direta a equipe é uma atendente só: quem responde divide um lugar na fila, e quem só lê acompanha.
 * Responde o que houve com as que podiam atender; nunca rejeita.
 */
export async function atenderPelasOrdens(recebida: Recebida): Promise<Desfecho[]> {
  const { respondem, acompanham, fora } = papeisNo(recebida)
  for (const ant of acompanham) acompanhar(ant, recebida, respondem)
  const quemAtende = () => quemResponde(recebida)
  const titular = titularDe(quemAtende(), recebida)
  // Ela ainda pode ser atendida, se alguém voltar logo; o gestor não espera para saber.
  const ficouSemNinguem = () =>
    titular && contarSeNinguemRespondeu(recebida, [{ ant: titular.ant, parou: 'parada' }])
  const desfechos = titular ? await atender(titular, { ...recebida, ficouSemNinguem }, { quemAtende }) : []
  // Só no fim: quem escreveu não espera por estas linhas.
  for (const { ant, parou } of fora) dizerPorQueParou(parou, ant?.id)
  return [...desfechos, ...fora]
}

/**
 * Em um grupo ninguém precisa responder. As que leem a mensagem a dividem como em uma conversa direta, menos quando
 * alguém foi chamada pelo nome: aí as outras só acompanham. `doHistorico` já a responde com o que foi dito ali.
 */
export function acionarNoGrupo(
  recebida: Recebida,
  quais: (id: string) => boolean,
  chamadas: Ant[],
  doHistorico?: Ant,
): void {
  const { respondem, acompanham, fora } = papeisNo(recebida)
  for (const { ant, parou } of fora) if (ant && quais(ant.id)) dizerPorQueParou(parou, ant.id)
  // A busca por quem a recebe, ou no histórico, pode ter demorado.
  if (recebida.foiLimpa()) {
    dizerPorQueParou('limpa')
    return
  }
  const dividem = new Set<string>()
  for (const ant of [...respondem, ...acompanham]) {
    if (!quais(ant.id)) continue
    if (!cabeA(ant.id, recebida.evento)) dizerPorQueParou('outra-copia', ant.id)
    else if (chamadas.length > 0) acompanhar(ant, recebida, chamadas)
    else if (acompanham.includes(ant)) acompanhar(ant, recebida, respondem)
    else dividem.add(ant.id)
  }
  const quemAtende = () => quemResponde(recebida).filter(({ ant }) => dividem.has(ant.id))
  const titular = titularDe(quemAtende(), recebida)
  if (titular) void atender(titular, recebida, { quemAtende, doHistorico })
}

const quemResponde = (recebida: Recebida): AntRuntime[] =>
  papeisNo(recebida).respondem.map(({ id }) => getRuntime(id))

const papeisNo = ({ slot }: Recebida): Papeis => papeisDaEquipe(store.listAnts(), slot)

/**
 * De quem é a fila em que ele espera: a de quem já o tem nela, mesmo que não responda mais, ou a da primeira que
 * trabalha. Com uma fila só, a posição que ele ouve é a verdadeira, e nenhuma atende mais gente do que o gestor deixou.
 */
function titularDe(equipe: AntRuntime[], conversa: Recebida): AntRuntime | undefined {
  if (equipe.length === 0) return undefined
  return (
    [...runtimes.values()].find((ela) => temLugarNaFila(ela, conversa)) ??
    equipe.find((ela) => atende(ela, conversa)) ??
    equipe[0]
  )
}

async function atender(
  titular: AntRuntime,
  recebida: Recebida & ComEspera,
  equipe: Omit<EquipeDoContato, 'contar'>,
): Promise<Desfecho[]> {
  // Já com o motivo: quando a vez dele terminar, ela pode estar de volta.
  const paradas = equipe
    .quemAtende()
    .filter((ela) => !atende(ela, recebida))
    .map(({ ant }) => ({ ant, parou: porQueEstaParada(ant) }) as const)
  const naVez = new Map<string, Desfecho>()
  const contar: EquipeDoContato['contar'] = (ant, parou) => naVez.set(ant.id, { ant, parou })
  try {
    const parou = await atenderWhatsApp(titular, recebida, { ...equipe, contar })
    // Saiu da fila sem a vez dela chegar.
    if (naVez.size === 0) contar(titular.ant, parou)
  } catch (erro) {
    console.error(`[whatsapp] falha ao acionar ${titular.ant.id}`, erro)
    contar(titular.ant, 'execucao-falhou')
  }
  // Parada nas duas horas, o que diz por que ela não atendeu é como estava na primeira.
  for (const { ant, parou } of paradas) {
    const naHora = naVez.get(ant.id)
    if (!naHora || (naHora.parou && PARADAS.includes(naHora.parou))) contar(ant, parou)
  }
  for (const { ant, parou } of naVez.values()) dizerPorQueParou(parou, ant?.id)
  return [...naVez.values()]
}

function acompanhar({ id }: Ant, recebida: Recebida, respondem: Ant[]): void {
  acompanharWhatsApp(getRuntime(id), {
    ...recebida,
    quemResponde: enumerar(respondem.map(nomeDaObrela)),
    aindaRespondem: () => [...runtimes.values()].some((ela) => temLugarNaFila(ela, recebida)),
    aindaVale: () => !recebida.foiLimpa() && !porQueNaoRecebe(store.getAnt(id), recebida.slot),
  })
}
