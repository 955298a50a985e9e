import { resolverAcesso } from '#main/agents/guarda/acesso'
import {
  type Condicao,
  conexoesAqui,
  consultaBancoLivre,
  enviaNoWhatsApp,
  guardaHistoricoDeGrupo,
  mexeNaAgenda,
  podeNavegarNaWeb,
} from '#main/agents/kit/condicoes'
import { type FatosDaExecucao, fatosDaExecucao } from '#main/agents/kit/fatos'
import { atendeOGestor } from '#main/agents/origens/servido'
import type { Ant } from '#shared/obrelas'
import { ACESSOS } from '#shared/telas'

type Trabalho = {
  oQue: string
  quando: Condicao
  /** Ausente quando não há o que liberar: basta ele pedir. */
  acesso?: string
}

/** O que nenhuma faz a pedido de uma colega. */
export const TRABALHOS: readonly Trabalho[] = [
  {
    oQue: 'mensagem ou arquivo pelo WhatsApp',
    quando: enviaNoWhatsApp,
    acesso: `"${ACESSOS.responder}", em um número do WhatsApp`,
  },
  { oQue: 'imagem e arte', quando: atendeOGestor },
  { oQue: 'abrir páginas da internet', quando: podeNavegarNaWeb, acesso: `"${ACESSOS.web}"` },
  { oQue: 'a agenda do gestor', quando: mexeNaAgenda, acesso: `"${ACESSOS.agenda}"` },
  {
    oQue: 'guardar o histórico de grupos do WhatsApp',
    quando: guardaHistoricoDeGrupo,
    acesso: `"${ACESSOS.historicoGrupo}"`,
  },
]

/** O que ela faz nesta execução, com os sistemas da empresa que alcança. */
export function trabalhosDaqui(fatos: FatosDaExecucao): string[] {
  const { apis, consultas, planilhas, bancos } = fatos.acesso
  const sistemas = [
    ...conexoesAqui(planilhas, fatos, 'ler_planilha'),
    ...conexoesAqui(consultas, fatos, 'consultar_banco'),
    ...conexoesAqui(apis, fatos, 'chamar_api'),
    ...(consultaBancoLivre(fatos) ? bancos : []),
  ]
  return [
    ...TRABALHOS.filter(({ quando }) => quando(fatos)).map(({ oQue }) => oQue),
    ...sistemas.map(({ nome }) => `consultar "${nome}"`),
  ]
}

/** Quando é o gestor que pede a ela, no aplicativo. */
export const trabalhosComOGestor = (ant: Ant): string[] =>
  trabalhosDaqui(fatosDaExecucao(resolverAcesso(ant), { tipo: 'gestor-na-tela', dito: '' }))

/** Sem os sistemas da empresa, que ela também consulta a pedido de uma colega que os alcance. */
export const soQuandoElePede = (trabalhos: readonly string[]): string[] =>
  trabalhos.filter((trabalho) => TRABALHOS.some(({ oQue }) => oQue === trabalho))
