/*
 * Runs a SELECT written by the model on one of the databases the access lists. The call passes
 * through the shared limit, then to the database, and entregarConexao records it and formats the
 * answer. A refusal uses the record prepared by consultaPedida.
 */
import { z } from 'zod'
import { consultaBancoLivre } from '#main/agents/kit/condicoes'
import { type ExecucaoDasFerramentas, ferramenta } from '#main/agents/kit/ferramenta'
import * as bancos from '#main/conexoes/bancos/consultas'
import { registroSemConexao } from '#main/conexoes/usos'
import { umDosNomes } from './campos'
import { type Consulta, dentroDoTeto, entregarConexao, registrarRecusa } from './consulta'
import { descricaoComLista, HORA_NO_BANCO, resumirBanco } from './resumos'
import { quemUsa } from './uso-de-conexao'

const DESCRICAO = `
Roda uma CONSULTA (somente leitura) que você mesma escreve, num banco em que o gestor permitiu isso.
Use quando ele pedir um número que nenhuma consulta cadastrada dá ("quantos atendimentos em julho?").
Regras: um único SELECT (ou WITH ... SELECT), sem ponto e vírgula no meio, sem comentário e sem nada que
mude dado: INSERT/UPDATE/DELETE e comandos de estrutura são recusados.
Ponha os valores direto no SQL (não existe :parametro aqui).
${HORA_NO_BANCO}
Bancos liberados para SQL livre:`

export const consultarBancoLivre = ferramenta({
  nome: 'consultar_banco_livre',
  tentativa: 'consultar um sistema da empresa',
  quando: consultaBancoLivre,
  descricao: ({ fatos }) => descricaoComLista(DESCRICAO, fatos.acesso.bancos.map(resumirBanco)),
  // The same list feeds the enum and the description, so a name outside it does not reach usar.
  campos: ({ fatos }) => ({
    banco: umDosNomes(fatos.acesso.bancos, 'Nome exato de um dos bancos da lista'),
    sql: z.string().describe('Um SELECT completo, já com os valores dentro'),
  }),
  soLe: true,
  aoPerderAcesso: ({ banco }, execucao) => registrarRecusa(consultaPedida(banco, execucao), 'desconhecida'),
  // The limit of eight is shared with consultar_banco, since both tools use the counter behind
  // dentroDoTeto: after five queries there and three here, the next one in either is refused.
  usar: ({ banco, sql }, execucao) =>
    dentroDoTeto(consultaPedida(banco, execucao), async () => {
      const uso = await bancos.consultarBancoLivre({ ...quemUsa(execucao), banco, sql })
      // deTodos is left at its default of false, so a free query is noted as a reading of a
      // system.
      return entregarConexao(uso, `consulta no banco "${banco}"`, execucao)
    }),
})

function consultaPedida(nome: string, execucao: ExecucaoDasFerramentas): Consulta {
  // A database no longer in the list leaves the destination empty instead of failing, so the
  // refusal can still be recorded.
  const destino = execucao.fatos.acesso.bancos.find((banco) => banco.nome === nome)?.destinoVisivel ?? ''
  // There is no registered query to name, so that slot stays empty and the database goes in as
  // conexao.
  return { nome, registro: { ...registroSemConexao('', 'banco'), conexao: nome, destino }, execucao }
}
