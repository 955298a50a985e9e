import { serveAoContato } from '#main/agents/origens/contato-do-conteudo'
import {
  anotarLeitura,
  type Ferrolho,
  ferrolhoLiberaPara,
  leuDaEmpresa,
  oQuePrende,
} from '#main/agents/origens/ferrolho'
import { fechaAosContatos, type Origem } from '#main/agents/origens/origens'
import {
  contatoNaMarca,
  marcadosPara,
  nomeadoPorObrela,
  type OrigemEfetiva,
} from '#main/agents/origens/registro-de-origens'
import { type ComServido, chatDaExecucao, contatoServido, ferrolhoDa } from '#main/agents/origens/servido'
import { resolverCaminho } from '#main/caminhos/caminho-real'
import { dentroDe } from '#main/caminhos/caminhos'
import type { Bases } from '#main/caminhos/caminhos-da-ferramenta'
import { extensaoReal, olharNoDisco } from '#main/caminhos/escrita'
import { leituraDaEntrega, origemDoLugar } from './leitura-marcada'
import { deixariaDeAbrir, foraDestaConversa, gravacaoForaDestaConversa } from './recusas-de-arquivo'

const TETO_DE_ARQUIVOS = 5

export type QuemAbre = ComServido & {
  /** Ela não atende clientes: o que anotou na conversa com o gestor não serve a nenhum deles. */
  calaOQueOGestorDisse: boolean
}

/** O que um contato contou, em um arquivo, não chega a outro. O gestor o usa, e o que ela fizer dele vai marcado. */
export async function porQueNaoAbrirDeContato(
  abs: string,
  lugar: OrigemEfetiva,
  execucao: QuemAbre & { ferrolho: Ferrolho },
): Promise<string | null> {
  const { origem } = lugar
  if (contatoServido(execucao) !== undefined) {
    // O que falta tem a mesma resposta: senão bastaria chutar nomes, e o agente ainda sugere os parecidos.
    const falta = (await olharNoDisco(abs)).estado === 'ausente'
    return falta || !serveA(execucao, origem) || soDoGestor(lugar, execucao) ? foraDestaConversa(abs) : null
  }
  if (origem.contato) anotarLeitura(execucao.ferrolho, { especie: 'arquivo-de-contato', de: origem.contato })
  return null
}

/** O que ela já gravou atendendo esta pessoa, e pode reler sem perder a vez de responder a ela. */
export async function arquivosSoDele(
  execucao: ComServido,
  pastasEntrega: readonly string[],
): Promise<string[]> {
  const pastas = await Promise.all(pastasEntrega.map((pasta) => resolverCaminho(pasta)))
  const abrem: string[] = []
  for (const chave of (await marcadosPara(contatoServido(execucao) ?? '')).toReversed()) {
    if (abrem.length === TETO_DE_ARQUIVOS) break
    if (extensaoReal(chave) === 'bak' || !pastas.some((pasta) => dentroDe(chave, pasta.chave))) continue
    if ((await olharNoDisco(chave)).estado !== 'existe') continue
    if (aindaResponde(await origemDoLugar(chave), execucao)) abrem.push(chave)
  }
  return abrem.toReversed()
}

/**
 * Nem no que os outros contatos recebem ele mexe: a tabela de preços passaria a ser só dele. No que outro contou, só
 * acrescenta, sem ler: é o caderno em que as ordens mandam anotar todos, e dali em diante só o gestor o abre.
 */
export function porQueNaoGravarPeloContato(
  abs: string,
  origem: Origem,
  execucao: ComServido & { ferrolho: Ferrolho },
  soAcrescenta = false,
): string | null {
  if (contatoServido(execucao) === undefined) return null
  const fechado = fechaAosContatos(origem.classe)
  const eDeTodos = !origem.contato && !fechado
  if (eDeTodos) return gravacaoForaDestaConversa(abs)
  if (!serveA(execucao, origem)) return soAcrescenta ? null : gravacaoForaDestaConversa(abs)
  // A marca só aperta: o que ela anotou desta pessoa nunca mais serviria para responder a ela.
  const { ferrolho } = execucao
  return !fechado && leuDaEmpresa(ferrolho) ? deixariaDeAbrir(abs, oQuePrende(ferrolho)) : null
}

/** Um nome também conta o que ela leu: "111.222.333-44.txt" sairia em uma mensagem com o ferrolho aberto. */
export async function apareceNaBusca(
  { chave, ehPasta }: { chave: string; ehPasta: boolean },
  execucao: QuemAbre & { pastasEntrega: readonly string[]; bases: Bases },
): Promise<boolean> {
  const { pastasEntrega, bases } = execucao
  if (contatoServido(execucao) === undefined) return true
  if (ehPasta || !(await bases.contem(chave, pastasEntrega))) return !(await nomeadoPorObrela(chave))
  const lugar = await origemDoLugar(chave)
  if (!serveA(execucao, lugar.origem) || soDoGestor(lugar, execucao)) return false
  return aindaResponde(lugar, execucao)
}

/** Depois de abri-lo, ela não perde a vez de responder a esta conversa. */
function aindaResponde(lugar: OrigemEfetiva, execucao: ComServido): boolean {
  const ferrolho = ferrolhoDa(execucao)
  const leitura = leituraDaEntrega(lugar, ferrolho.chat)
  return !leitura || ferrolhoLiberaPara({ ...ferrolho, leituras: [leitura] }, chatDaExecucao(execucao))
}

/**
 * Sem marca, não foi ela que o fez: é da empresa, e quem o lê já não responde a ninguém. E quem só acompanha a conversa
 * não fala com o cliente: o que anotou com o gestor serve para avisá-lo.
 */
const soDoGestor = ({ origem, semMarca }: OrigemEfetiva, execucao: QuemAbre): boolean =>
  execucao.calaOQueOGestorDisse && execucao.servido.tipo !== 'contato' && !semMarca && !origem.contato

export function serveA(execucao: ComServido, { contato }: Origem): boolean {
  const servido = contatoServido(execucao)
  return servido === undefined || serveAoContato(contato, contatoNaMarca(servido))
}
