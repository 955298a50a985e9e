/*
 * Offers the model a tool that stores a named SELECT under a registered database connection. The
 * zod fields shape the input, and usar hands cadastrarConsulta two callbacks: one that does the
 * storing through gravarConsultaDeBanco and one that words the success. The query rules live in
 * the description, which the model reads before filling the fields. The tool exists only while
 * cadastraConexao holds, that is, when the run acts as the gestor and the access allows creating
 * connections.
 */
import { z } from 'zod'
import { cadastraConexao } from '#main/agents/kit/condicoes'
import { textoOpcional } from '#main/agents/kit/conexoes/campos'
import { HORA_NO_BANCO } from '#main/agents/kit/conexoes/resumos'
import { ferramenta } from '#main/agents/kit/ferramenta'
import { gravarConsultaDeBanco } from '#main/conexoes/cadastro/consulta-nova'
import { emMinusculas } from '#main/conexoes/registro/campos'
import { CAMINHOS } from '#shared/telas'
import { cadastrarConsulta, comOsBancos } from './cadastro'

/**
 * This text is built once, when the module loads, so what goes into it must not depend on a run.
 * Whatever varies per run is added later by comOsBancos.
 */
const DESCRICAO = `
Grava uma CONSULTA NOMEADA num banco cadastrado — é o trabalho que o gestor confiou a você:
ele diz o que precisa saber; você descobre onde isso está com explorar_banco, escreve o SELECT, MOSTRA na
conversa a consulta e o que ela responde, e grava depois que ele aprovar.
Regras do SQL: um único SELECT (ou WITH ... SELECT), sem ponto e vírgula no meio, sem comentário e sem nada
que mude dado. INSERT, UPDATE e DELETE são recusados aqui em qualquer situação: esses o gestor cadastra na
tela, olhando.
Todo valor que varia entra como ":parametro" (ex.: "WHERE cpf = :cpf") e é declarado em "parametros", nunca
escrito dentro do SQL: é o marcador que impede um dado escrito por outra pessoa de virar comando.
Cada um escreve um telefone, um CPF ou um CNPJ de um jeito: compare a coluna direto com ele, como em
fone = :fone, e o aplicativo compara só os dígitos. Chame o parâmetro de um telefone de fone, telefone ou celular.
Onde a mesma célula tem dois telefones, use like '%' || :fone || '%' e exija que :fone tenha dez letras ou mais: um
só dígito acharia todos os clientes.
Traga também o nome do cliente: duas pessoas podem ter o mesmo telefone, e é por essa coluna que o gestor as separa.
${HORA_NO_BANCO}
A consulta nasce "só quando o gestor pedir": serve às tarefas dele e NÃO é usada no atendimento automático
do WhatsApp (quem a libera para o atendimento é ele, na tela).
Ela só entra nas suas ferramentas na PRÓXIMA tarefa: não diga que já testou.`

export const gravarConsultaBanco = ferramenta({
  nome: 'gravar_consulta_banco',
  tentativa: 'cadastrar uma consulta',
  quando: cadastraConexao,
  // A function rather than a fixed text, because comOsBancos needs the execucao at hand.
  descricao: (execucao) => comOsBancos(DESCRICAO, execucao),
  campos: {
    banco: z.string().describe('Nome cadastrado da conexão de banco onde a consulta vai morar'),
    nome: z
      .string()
      .describe('Nome da consulta, minúsculas/números/_ (ex.: horarios_livres). É por ele que eu a chamo.'),
    descricao: z
      .string()
      .describe('O que ela responde, em uma linha — é o que eu leio depois para saber quando usá-la'),
    sql: z.string().describe('Um SELECT completo, com :parametro no lugar de cada valor que varia'),
    parametros: z
      .array(
        z.object({
          nome: z.string().describe('Nome do parâmetro, sem os dois-pontos (ex.: cpf)'),
          descricao: textoOpcional('O que vai nele, em poucas palavras (ex.: "só números")'),
        }),
      )
      .default([])
      .describe('Todos os :parametro do SQL, e só eles — sobrar ou faltar faz a gravação ser recusada'),
  },
  // An omitted parametros arrives here as an empty list, and an omitted parameter descricao as an
  // empty text, so neither is undefined further on.
  usar: (entrada, execucao) =>
    cadastrarConsulta(
      {
        // The order of the spreads matters: quem comes last, so a key it shares with entrada takes
        // its value from the app and not from what the model typed.
        fazer: (quem) => gravarConsultaDeBanco({ ...entrada, ...quem }),
        // The name comes from the callback's argument, not from entrada.nome, and the bank passes
        // through emMinusculas, so the sentence may spell either one differently from the model's
        // input.
        frase: (nome) =>
          `Consulta "${nome}" gravada no banco "${emMinusculas(entrada.banco)}" como somente leitura e "só quando o gestor pedir". Ela aparece para o gestor em ${CAMINHOS.conexoes}, e entra nas minhas ferramentas na próxima tarefa.`,
      },
      execucao,
    ),
})
