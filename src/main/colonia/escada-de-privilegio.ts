import type { AcessoEfetivo } from '#main/agents/guarda/acesso'
import { avisoEspacado } from '#main/base/aviso-espacado'
import { store } from '#main/store/store'
import { notificarSemVazar } from '#main/tela/notificacoes'
import { type Ant, nomeDaObrela } from '#shared/obrelas'
import { CAMINHOS, TELAS } from '#shared/telas'

type ConexoesDoAcesso = Pick<AcessoEfetivo, 'consultas' | 'planilhas' | 'apis'>
type Conexao = { nome: string; somenteGestor: boolean }

const deVezEmQuando = avisoEspacado()

/** Pedir pela colega um dado que só ela alcança contornaria a liberação, que é por Obrela. */
export function conexoesQueQuemPedeNaoTem(quemPede: ConexoesDoAcesso, colega: ConexoesDoAcesso): string[] {
  return [
    ...soDaColega(quemPede.consultas, colega.consultas).map((nome) => `a consulta de banco "${nome}"`),
    ...soDaColega(quemPede.planilhas, colega.planilhas).map((nome) => `a planilha "${nome}"`),
    ...soDaColega(quemPede.apis, colega.apis).map((nome) => `a integração "${nome}"`),
  ]
}

function soDaColega(deQuemPede: Conexao[], daColega: Conexao[]): string[] {
  const alcanca = new Set(nomes(deQuemPede))
  return nomes(daColega).filter((nome) => !alcanca.has(nome))
}

// As do gestor nenhuma delas usa por conta de uma colega.
const nomes = (conexoes: Conexao[]): string[] =>
  conexoes.filter((conexao) => !conexao.somenteGestor).map((conexao) => conexao.nome)

export function avisarEscadaDePrivilegio(quemPede: Ant, colega: Ant, conexoes: string[]): void {
  const lista = conexoes.join(', ')
  const [quem, ela] = [nomeDaObrela(quemPede), nomeDaObrela(colega)]
  console.warn(
    `[acessos] recusei ${quemPede.id} → ${colega.id}: escada de privilégio por ${conexoes.length} conexão(ões)`,
  )
  const resumo = `Recusei o pedido de ${quem} a ${ela}: ${lista} está liberada para ${ela} e não para ${quem}.`
  const detail = `Isto não é defeito: a liberação das conexões é por Obrela, e pedir o dado pela colega contornaria essa decisão. Para permitir, libere a mesma conexão para ${quem} em ${CAMINHOS.conexoes}.`
  store.relatar(quemPede.id, 'erro', 'ninguem', resumo, { detail })
  // Ela pode ter perguntado outra coisa: recusada é a conversa, e não um dado.
  const titulo = `${quem} não pode falar com ${ela}`
  deVezEmQuando(() =>
    notificarSemVazar({
      // O nome de uma conexão pode ter sido escrito por uma Obrela.
      noWindows: { titulo, corpo: `O motivo está em ${TELAS.relatorios}.` },
      naJanela: {
        titulo,
        corpo: `${lista} está liberada só para ${ela}. Para as duas se falarem, libere também para ${quem} em ${CAMINHOS.conexoes}.`,
      },
      vai: { tela: 'configuracoes', onde: 'conexoes' },
    }),
  )
}
