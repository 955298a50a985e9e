import type { AcessoEfetivo } from '#main/agents/guarda/acesso'
import { escreveNesteNumero, podeResponderNesteNumero } from '#main/agents/guarda/concessoes'
import {
  atendeOGestor,
  type ComServido,
  conversaDoProprioGestorNa,
  type EscopoDaOpcao,
  escopoDa,
  poderesDa,
  slotDoContato,
} from '#main/agents/origens/servido'
import type { LinhasDe } from '#shared/conexoes'
import { restringirAoAlvo } from './escopo'
import type { FatosDaExecucao } from './fatos'

/** Quando uma ferramenta existe numa execução que não é de uma opção do menu. */
export type Condicao = (fatos: FatosDaExecucao) => boolean

export const sempre: Condicao = () => true

export const guardaHistoricoDeGrupo: Condicao = (fatos) =>
  fatos.acesso.historicoGrupo && poderesDa(fatos).comoGestor

export const leWhatsApp: Condicao = ({ acesso }) => acesso.whatsappLer

export const enviaNoWhatsApp: Condicao = (fatos) =>
  poderesDa(fatos).enviaNoWhatsApp && podeResponderNesteNumero(fatos.acesso, slotDoContato(fatos))

/** Onde só lê, a quem ele escolheu. */
export const escreveAAlguem: Condicao = (fatos) =>
  poderesDa(fatos).enviaNoWhatsApp && escreveNesteNumero(fatos.acesso, slotDoContato(fatos))

export const entregaArquivos: Condicao = ({ acesso }) => acesso.pastasEntrega.length > 0

export const podeNavegarNaWeb: Condicao = (fatos) =>
  fatos.acesso.web && fatos.navegacaoLigada && atendeOGestor(fatos)

export const anotaEmArquivo: Condicao = ({ acesso }) => acesso.pastasEscrita.length > 0

export const abreEndereco: Condicao = (fatos) => poderesDa(fatos).gestorPresente && podeNavegarNaWeb(fatos)

export const reabreOQueEleMandou: Condicao = (fatos) => fatos.oQueEleMandou && poderesDa(fatos).usaOQueEleDeu

/** A agenda é do gestor: só ele, no Talvim ou no número dele com o autenticador ligado. */
export const agendaNesteCanal: Condicao = (fatos) =>
  poderesDa(fatos).comoGestor || conversaDoProprioGestorNa(fatos) !== ''

export const mexeNaAgenda: Condicao = (fatos) => fatos.acesso.agenda && agendaNesteCanal(fatos)

export const podeCancelarAgenda: Condicao = (fatos) =>
  mexeNaAgenda(fatos) && (poderesDa(fatos).gestorPresente || fatos.ordemComToken)

export const chamaApi: Condicao = (fatos) => conexoesAqui(fatos.acesso.apis, fatos, 'chamar_api').length > 0

export const consultaBanco: Condicao = (fatos) =>
  conexoesAqui(fatos.acesso.consultas, fatos, 'consultar_banco').length > 0

export const consultaBancoLivre: Condicao = (fatos) =>
  poderesDa(fatos).comoGestor && fatos.acesso.bancos.length > 0

export const lePlanilha: Condicao = (fatos) =>
  conexoesAqui(fatos.acesso.planilhas, fatos, 'ler_planilha').length > 0

export const cadastraConexao: Condicao = (fatos) => poderesDa(fatos).comoGestor && fatos.acesso.criarConexoes

export type Conexao = { nome: string; somenteGestor: boolean }

/** As que esta execução alcança; na opção do menu, só o alvo dela. */
export function conexoesAqui<T extends Conexao>(
  conexoes: T[],
  execucao: ComServido,
  ferramenta: EscopoDaOpcao['ferramenta'],
): T[] {
  const { comoGestor } = poderesDa(execucao)
  const aqui = conexoes.filter(({ somenteGestor }) => comoGestor || !somenteGestor)
  return restringirAoAlvo(escopoDa(execucao), ferramenta, aqui)
}

type ComLinhas = Conexao & { linhasDe?: LinhasDe; escrita?: boolean }

/** O gestor disse que é de todos, como preços e horários: é o que ela lê para responder a um cliente. */
export const ehDeTodos = ({ somenteGestor, escrita, linhasDe }: ComLinhas): boolean =>
  !somenteGestor && !escrita && linhasDe?.de === 'todos'

export const nomesDeTodos = ({ planilhas, consultas }: AcessoEfetivo): string[] =>
  [...planilhas, ...consultas].filter(ehDeTodos).map(({ nome }) => nome)
