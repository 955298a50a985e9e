/*
 * Offers the model a tool that registers an HTTP API as a read-only connection. The description
 * and field texts steer the conversation with the manager, and the schema checks the shape of what
 * comes back. The registration goes through `cadastrarConexao`, which refuses secrets, settles who
 * may use the connection and has the app ask for the key afterwards.
 */
import { z } from 'zod'
import { cadastraConexao } from '#main/agents/kit/condicoes'
import { listaDeTextos, textoOpcional } from '#main/agents/kit/conexoes/campos'
import { ferramenta } from '#main/agents/kit/ferramenta'
import { criarConexaoDeApi } from '#main/conexoes/cadastro/conexao-nova'
import { CAMINHOS } from '#shared/telas'
import { cadastrarConexao } from './cadastro'

/**
 * The model reads this text, so the rules are worded as instructions to it. Changing a sentence
 * here doesn't change what the registration accepts; the two have to be kept in step by hand.
 */
const DESCRICAO = `
Cadastra uma conexão com um sistema da empresa que responde por endereço na internet (uma
API: o ERP, a agenda online, o sistema do contador), conversando com o gestor.
Pergunte a ele o endereço exato que devolve os dados, quais informações variam (elas viram campos)
e como o sistema autentica. Só depois chame esta ferramenta.
Regras fixas: o endereço tem de ser https, sem usuário nem senha dentro dele,
e não pode apontar para este computador nem para a rede interna.
Você só cadastra CONSULTA (GET). Integração que cria, altera ou apaga alguma coisa é o gestor
quem cadastra em "${CAMINHOS.conexoes}", olhando para ela.
A CHAVE/SENHA da API não é pedida por você: o APP pede ao gestor e guarda.
Nunca a peça na conversa e nunca a ponha em campo nenhum.
A conexão nasce "só quando o gestor pedir": não é usada em atendimento de WhatsApp.`.trim()

/**
 * `url` and `parametros` describe one thing in two places: for .../pacientes/{cpf} there must be a
 * parameter "cpf" with `onde` set to "caminho". Without any parameters the list defaults to empty.
 */
export const criarConexaoApi = ferramenta({
  nome: 'criar_conexao_api',
  tentativa: 'cadastrar uma conexão',
  quando: cadastraConexao,
  descricao: DESCRICAO,
  campos: {
    nome: z.string().describe('Apelido curto, minúsculas/números/_ (ex.: agenda_online)'),
    descricao: z.string().describe('O que essa consulta responde, em uma linha'),
    url: z
      .string()
      .describe(
        'Endereço https completo. Use {campo} onde o valor entra no caminho (ex.: https://api.empresa.example/pacientes/{cpf})',
      ),
    parametros: z
      .array(
        z.object({
          nome: z
            .string()
            .describe('Nome do campo, com as maiúsculas que o sistema usa (ex.: cpf, celularCliente)'),
          onde: z
            .enum(['consulta', 'caminho'])
            .describe('"caminho" = o {campo} da URL; "consulta" = vai depois do ? na URL'),
          obrigatorio: z.boolean().default(true).describe('O sistema exige esse campo?'),
          descricao: textoOpcional('O que eu devo pôr ali, em poucas palavras'),
        }),
      )
      .default([])
      .describe('Os campos que variam. Todo {campo} da URL precisa estar aqui como "caminho".'),
    // Sempre há uma senha a pedir: é na pergunta dela que o gestor vê para onde a conexão aponta.
    autenticacao: z
      .enum(['bearer', 'basic', 'cabecalho'])
      .describe(
        `Como o sistema autentica: bearer (token), basic (usuário e senha) ou cabecalho (chave num cabeçalho). Se o sistema não pede autenticação nenhuma, eu NÃO cadastro por aqui — diga ao gestor que ele cadastra em ${CAMINHOS.conexoes}.`,
      ),
    usuario: textoOpcional('Só em basic: o usuário'),
    cabecalho: textoOpcional('Só em cabecalho: o nome do cabeçalho (ex.: X-Api-Key)'),
    obrelas: listaDeTextos('ids das outras Obrelas que também podem usar. Vazio = só eu.'),
    senha: textoOpcional(
      'NÃO PREENCHA. Segredo não passa por mim: quem pede e guarda é o app. Preencher = recusa.',
    ),
    chave: textoOpcional('NÃO PREENCHA. Mesmo caso: a chave da API é pedida pelo app, direto ao gestor.'),
  },
  usar: (entrada, execucao) =>
    cadastrarConexao(
      entrada,
      {
        // `quem` is spread last so that its `obrelas`, already cleaned and with the creator in
        // front, replaces the raw list from the input. In the other order, the ids as the model
        // typed them would be saved.
        fazer: (quem) => criarConexaoDeApi({ ...entrada, ...quem }),
        // `nome` is the cleaned name that was stored, which may differ from `entrada.nome`; the
        // model needs this one for later calls.
        frase: (nome) =>
          `Integração "${nome}" cadastrada como consulta (GET), e por enquanto só para as minhas tarefas com o gestor.`,
      },
      execucao,
    ),
})
