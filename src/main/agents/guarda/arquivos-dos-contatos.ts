import { serveAoContato } from '#main/agents/origens/contato-do-conteudo'
import { type Ferrolho, levarContato } from '#main/agents/origens/ferrolho'
import { fechaAosContatos, type Origem } from '#main/agents/origens/origens'
import {
  contatoNaMarca,
  nomeadoPorObrela,
  type OrigemEfetiva,
} from '#main/agents/origens/registro-de-origens'
import type { Bases } from '#main/caminhos/caminhos-da-ferramenta'
import { olharNoDisco } from '#main/caminhos/escrita'
import type { ExecucaoGuardada } from './execucao-guardada'
import { leituraDaEntrega, origemDoLugar, type QuemLe } from './leitura-marcada'
import { foraDestaConversa, gravacaoForaDestaConversa } from './recusas-de-arquivo'

type QuemServe = Pick<ExecucaoGuardada, 'contatoServido'>

/** O que um contato contou, em um arquivo, não chega a outro. O gestor o usa, e o que ela fizer dele vai marcado. */
export async function porQueNaoAbrirDeContato(
  abs: string,
  { origem }: OrigemEfetiva,
  { contatoServido, ferrolho }: QuemServe & { ferrolho: Ferrolho },
): Promise<string | null> {
  if (contatoServido !== undefined) {
    // O que falta tem a mesma resposta: senão bastaria chutar nomes, e o agente ainda sugere os parecidos.
    const falta = (await olharNoDisco(abs)).estado === 'ausente'
    return falta || !serveA(contatoServido, origem) ? foraDestaConversa(abs) : null
  }
  if (origem.contato) levarContato(ferrolho, { contato: origem.contato, leuArquivoDeContato: true })
  return null
}

/** Nem no que os outros contatos recebem ele mexe: a tabela de preços passaria a ser só dele. */
export function porQueNaoGravarPeloContato(
  abs: string,
  { origem, semMarca }: OrigemEfetiva,
  { contatoServido }: QuemServe,
): string | null {
  if (contatoServido === undefined) return null
  const eDeTodos = !semMarca && !origem.contato && !fechaAosContatos(origem.classe)
  return eDeTodos || !serveA(contatoServido, origem) ? gravacaoForaDestaConversa(abs) : null
}

/** Um nome também conta o que ela leu: "111.222.333-44.txt" sairia em uma mensagem com o ferrolho aberto. */
export async function apareceNaBusca(
  { chave, ehPasta }: { chave: string; ehPasta: boolean },
  quem: QuemServe & QuemLe & { pastasEntrega: readonly string[]; bases: Bases },
): Promise<boolean> {
  const { contatoServido, pastasEntrega, bases } = quem
  if (contatoServido === undefined) return true
  if (ehPasta || !(await bases.contem(chave, pastasEntrega))) return !(await nomeadoPorObrela(chave))
  const lugar = await origemDoLugar(chave)
  return serveA(contatoServido, lugar.origem) && leituraDaEntrega(lugar, quem)?.liberaChat !== ''
}

export const serveA = (contatoServido: string | undefined, { contato }: Origem): boolean =>
  contatoServido === undefined || serveAoContato(contato, contatoNaMarca(contatoServido))
