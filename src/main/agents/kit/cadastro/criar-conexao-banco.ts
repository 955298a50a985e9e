/*
 * Offers the model a tool that registers a PostgreSQL, MySQL or SQL Server connection from a
 * conversation with the manager. The connection is saved without a password, and the shared path
 * in `cadastrarConexao` then has the app ask for it. What the model should do before and after the
 * call is set by the texts, not by code.
 */
import { z } from 'zod'
import { cadastraConexao } from '#main/agents/kit/condicoes'
import { listaDeTextos, textoOpcional } from '#main/agents/kit/conexoes/campos'
import { ferramenta } from '#main/agents/kit/ferramenta'
import { criarConexaoDeBanco } from '#main/conexoes/cadastro/conexao-nova'
import { DIALETOS } from '#shared/conexoes'
import { cadastrarConexao } from './cadastro'

/**
 * Tells the model to stop after registering, since nothing in the code prevents it from exploring
 * the bank in its next step.
 */
const DESCRICAO = `
Cadastra uma conexão com um banco de dados da empresa, conversando com O GESTOR — é assim
que ele conecta um banco sem preencher formulário nenhum.
Pergunte a ele, na conversa, o que faltar: qual é o banco (PostgreSQL, MySQL ou SQL Server), o endereço
do servidor, o nome da base e com que usuário entrar (de preferência um só de leitura).
Só depois chame esta ferramenta.
A SENHA NÃO É PEDIDA POR VOCÊ: você cadastra a conexão sem senha, e o APP a pede ao gestor em seguida,
mostrando para onde ela vai.
Nunca peça senha na conversa, nunca aceite se ele oferecer e nunca a ponha em campo nenhum: é recusado.
A conexão nasce SOMENTE LEITURA e "só quando o gestor pedir":
não é usada em atendimento de WhatsApp.
DEPOIS DE CADASTRAR, PARE. O app já testa a conexão e mostra o resultado a ele.
Diga em uma frase que ela está gravada e pergunte o que ele precisa de lá.
Não explore o banco nem liste tabelas por conta própria:
explorar_banco e gravar_consulta_banco são para quando ele disser o que quer.
Campo que não existe nesta ferramenta é descartado sem chegar ao cadastro — não invente campo.`.trim()

/**
 * `porta` may be left out and then follows the dialect, 3306 for mysql for example. It has a field
 * of its own: a host written as "db:1" is refused. `senha` and `chave` are declared so that a
 * filled one can be noticed and refused.
 */
export const criarConexaoBanco = ferramenta({
  nome: 'criar_conexao_banco',
  tentativa: 'cadastrar uma conexão',
  quando: cadastraConexao,
  descricao: DESCRICAO,
  campos: {
    nome: z
      .string()
      .describe(
        'Apelido curto, minúsculas/números/_ — é por ele que o gestor vai pedir depois. PERGUNTE A ELE como quer chamar e sugira o nome do NEGÓCIO, não o do servidor: "clinica", "loja", "financeiro"; nunca um nome técnico como "dashboard_postgres" nem o nome da própria base. Ele vai ter várias conexões e precisa reconhecer esta pelo nome.',
      ),
    descricao: z
      .string()
      .describe('O que este banco guarda, em uma linha (ex.: "agenda e cadastro de pacientes")'),
    dialeto: z.enum(DIALETOS).describe('Qual banco é'),
    host: z.string().describe('Endereço do servidor (ex.: 192.168.0.10 ou banco.empresa.example)'),
    porta: z.number().min(1).max(65_535).optional().describe('Porta, se for diferente da padrão do banco'),
    base: z.string().describe('Nome da base de dados dentro do servidor'),
    usuario: z.string().describe('Usuário do banco (o ideal é um usuário só de leitura)'),
    obrelas: listaDeTextos(
      'ids das outras Obrelas que também podem usar esta conexão. Vazio = só eu (é o padrão certo).',
    ),
    senha: textoOpcional(
      'NÃO PREENCHA. Senha não passa por mim: quem pede e guarda é o app. Preencher = recusa.',
    ),
    chave: textoOpcional(
      'NÃO PREENCHA. Mesmo caso da senha: qualquer segredo aqui faz a chamada ser recusada.',
    ),
  },
  usar: (entrada, execucao) =>
    cadastrarConexao(
      entrada,
      {
        // Order matters: `quem` overrides the `obrelas` of the input with the checked list. If
        // "ziva" creates it and asks for ['Tevo'], ['ziva', 'tevo'] is what gets registered.
        fazer: (quem) => criarConexaoDeBanco({ ...entrada, ...quem }),
        // Says that the bank has no query yet, so the model doesn't try to run one. The result of
        // the password prompt is added on the next line of the answer.
        frase: (nome) =>
          `Conexão de banco "${nome}" cadastrada (somente leitura, e por enquanto só para as minhas tarefas com o gestor). Ainda não há consulta nenhuma nela.`,
      },
      execucao,
    ),
})
