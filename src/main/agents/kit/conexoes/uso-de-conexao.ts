import type { Conexao } from '#main/agents/kit/condicoes'
import { quandoNadaVem } from '#main/agents/kit/escopo'
import type { ExecucaoDasFerramentas } from '#main/agents/kit/ferramenta'
import { oMaisEstrito } from '#main/agents/origens/ferrolho'
import { contatoServido, escopoDa, poderesDa } from '#main/agents/origens/servido'
import { type Conferir, conferirDeQuemSao } from '#main/conexoes/pessoas'
import {
  linhaDeRegistro,
  linhaDeRegistroDeCadastro,
  linhaDeRegistroDeConexao,
  type QuemUsa,
  type RegistroDeCadastro,
  type RegistroDeChamada,
  type RegistroDeConexao,
} from '#main/conexoes/usos'
import type { LinhasDe } from '#shared/conexoes'

/** O que uma leitura precisa saber da execução. */
export type QuemConsulta = Pick<ExecucaoDasFerramentas, 'fatos' | 'obterAnt'>

export const quemUsa = ({ obterAnt, fatos }: QuemConsulta): QuemUsa => ({
  obrelaId: obterAnt().id,
  comoGestor: poderesDa(fatos).comoGestor,
})

/** O que muda dados e é só do gestor, um estranho não a convence a usar: ele o pede sem as palavras de outro à vista. */
export const podeSerPedidoDeOutro = (
  conexao: Conexao | undefined,
  { ferrolho }: ExecucaoDasFerramentas,
): boolean => conexao?.somenteGestor === true && oMaisEstrito(ferrolho, 'pede') === true

/** Só um cliente precisa disto: o gestor vê as linhas de todos. */
export const conferirPara = (
  { fatos }: Pick<QuemConsulta, 'fatos'>,
  linhasDe: LinhasDe,
): Conferir | undefined => (contatoServido(fatos) === undefined ? undefined : conferirDeQuemSao(linhasDe))

/**
 * Um sistema responde o mesmo a quem não deve e a quem está nele com outro telefone, e cada um a seu jeito: sem linhas,
 * com uma soma zerada, com uma frase. Ao gestor, "0 linhas" pode ser a resposta.
 */
export function seNaoHaNada({ fatos }: Pick<QuemConsulta, 'fatos'>): string[] {
  if (contatoServido(fatos) === undefined) return []
  const escopo = escopoDa(fatos)
  return [NAO_ACHAR_NAO_PROVA_NADA + (escopo ? `Nesta opção, ${quandoNadaVem(escopo)}` : UMA_PESSOA_CONFERE)]
}

const NAO_ACHAR_NAO_PROVA_NADA =
  'Se não há nada deste cliente (nenhuma linha, ou só um zero ou um vazio), disso não se conclui nada: o telefone ou o documento dele pode não estar no cadastro, ou ser outro. NÃO diga que ele não deve, não tem pedido ou não é cliente. '
const UMA_PESSOA_CONFERE =
  'Diga que não achou nada com esse dado e, para alguém conferir, passe a conversa para uma pessoa da empresa: só prometer isso a ele não avisa ninguém.'

export function avisarApi(registro: RegistroDeChamada, { ganchos, obterAnt }: ExecucaoDasFerramentas): void {
  console.log(`[chamar_api] ${obterAnt().id}: ${linhaDeRegistro(registro)}`)
  ganchos.aoChamarApi(registro)
}

export function avisarConexao(
  registro: RegistroDeConexao,
  { ganchos, obterAnt }: ExecucaoDasFerramentas,
): void {
  console.log(`[conexao] ${obterAnt().id}: ${linhaDeRegistroDeConexao(registro)}`)
  ganchos.aoUsarConexao(registro)
}

export function avisarCadastro(
  registro: RegistroDeCadastro,
  { ganchos, obterAnt }: ExecucaoDasFerramentas,
): void {
  console.log(`[cadastro] ${obterAnt().id}: ${linhaDeRegistroDeCadastro(registro)}`)
  ganchos.aoCadastrarConexao(registro)
}
