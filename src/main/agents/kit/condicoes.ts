import { podeResponderNesteNumero } from '#main/agents/guarda/concessoes'
import { atendeOGestor, PODERES } from '#main/agents/origens/origem-da-execucao'
import type { EscopoDaOpcao } from '#main/agents/runtime/contratos'
import { type AlvoDaOpcao, restringirAoAlvo } from './escopo'
import type { FatosDaExecucao } from './fatos'

/** Quando uma ferramenta existe numa execução que não é de uma opção do menu. */
export type Condicao = (fatos: FatosDaExecucao) => boolean

export const sempre: Condicao = () => true

export const guardaHistoricoDeGrupo: Condicao = ({ acesso, origem }) =>
  acesso.historicoGrupo && PODERES[origem].comoGestor

export const leWhatsApp: Condicao = ({ acesso }) => acesso.whatsappLer

export const enviaNoWhatsApp: Condicao = ({ acesso, slotDaExecucao, origem }) =>
  PODERES[origem].enviaNoWhatsApp && podeResponderNesteNumero(acesso, slotDaExecucao)

export const podeNavegarNaWeb: Condicao = (fatos) =>
  fatos.acesso.web && fatos.navegacaoLigada && atendeOGestor(fatos)

export const abreEndereco: Condicao = (fatos) => fatos.gestorPresente && podeNavegarNaWeb(fatos)

export const reabreOQueEleMandou: Condicao = ({ oQueEleMandou, origem }) =>
  oQueEleMandou && PODERES[origem].usaOQueEleDeu

/** A agenda é do gestor: só ele, no Talvim ou no número dele com o autenticador ligado. */
export const agendaNesteCanal: Condicao = ({ origem, gestorNoWhatsApp }) =>
  atendeOGestor({ origem, chatEhDoGestor: gestorNoWhatsApp !== '' })

export const mexeNaAgenda: Condicao = (fatos) => fatos.acesso.agenda && agendaNesteCanal(fatos)

export const podeCancelarAgenda: Condicao = (fatos) =>
  mexeNaAgenda(fatos) && (fatos.gestorPresente || fatos.ordemComToken)

export const chamaApi: Condicao = (fatos) => conexoesAqui(fatos.acesso.apis, fatos, 'chamar_api').length > 0

export const consultaBanco: Condicao = (fatos) =>
  conexoesAqui(fatos.acesso.consultas, fatos, 'consultar_banco').length > 0

export const consultaBancoLivre: Condicao = ({ acesso, origem }) =>
  PODERES[origem].comoGestor && acesso.bancos.length > 0

export const lePlanilha: Condicao = (fatos) =>
  conexoesAqui(fatos.acesso.planilhas, fatos, 'ler_planilha').length > 0

export const cadastraConexao: Condicao = ({ acesso, origem }) =>
  PODERES[origem].comoGestor && acesso.criarConexoes

export type Conexao = { nome: string; somenteGestor: boolean }

/** As que esta execução alcança; na opção do menu, só o alvo dela. */
export function conexoesAqui<T extends Conexao>(
  conexoes: T[],
  { origem, escopo }: Pick<FatosDaExecucao, 'origem'> & { escopo?: AlvoDaOpcao | undefined },
  ferramenta: EscopoDaOpcao['ferramenta'],
): T[] {
  const daOrigem = conexoes.filter(({ somenteGestor }) => PODERES[origem].comoGestor || !somenteGestor)
  return restringirAoAlvo(escopo, ferramenta, daOrigem)
}
