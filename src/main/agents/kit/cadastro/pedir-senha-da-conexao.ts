/*
 * Lets the model ask for the password request of a connection that is already registered, giving
 * only its name. It normalises the name, refuses an empty one and leaves the rest to
 * pedirSenhaAoApp, along with a function that finds the destination when called.
 */
import { z } from 'zod'
import type { AcessoEfetivo } from '#main/agents/guarda/acesso'
import { cadastraConexao } from '#main/agents/kit/condicoes'
import { ferramenta } from '#main/agents/kit/ferramenta'
import { emMinusculas } from '#main/conexoes/registro/campos'
import { destinoEsperandoSenha } from '#main/conexoes/registro/liberadas'
import { calarParaOsContatos } from './cadastro'
import { pedirSenhaAoApp } from './pedido-de-senha'

const DESCRICAO = `
Faz o APP pedir ao gestor a senha (ou a chave) de uma conexão já cadastrada, e guardar.
Use quando a senha não foi digitada na hora do cadastro, ou quando você disse que a conexão está "sem senha".
Você nunca vê o valor: o app pergunta na conversa, mostra para onde a senha vai e guarda direto.
NUNCA peça a senha você mesma na conversa, e nunca aceite se ele oferecer:
senha escrita ali entra na sua memória e nos seus resumos,
e isso é vazamento.`.trim()

const SEM_NOME =
  'Não pedi nada: falta o nome da conexão. Chame de novo com o nome exato que aparece no cadastro (o mesmo que eu uso para consultar).'

export const pedirSenhaDaConexao = ferramenta({
  nome: 'pedir_senha_da_conexao',
  tentativa: 'pedir a senha de uma conexão',
  quando: cadastraConexao,
  descricao: DESCRICAO,
  // Nenhum campo para o texto da pergunta: ela é escrita pelo aplicativo.
  campos: { conexao: z.string().describe('Nome cadastrado da conexão (banco ou sistema)') },
  usar({ conexao }, execucao) {
    // Runs before the name is checked, so it takes effect even when the call ends in SEM_NOME.
    calarParaOsContatos(execucao)
    const nome = emMinusculas(conexao)
    // The destination goes as a function so that obterAcesso is read after the collection ends;
    // computed here, it would show the access from before the password.
    return nome ? pedirSenhaAoApp(nome, () => destinoDe(nome, execucao.obterAcesso()), execucao) : SEM_NOME
  },
})

/**
 * The comparison is exact, which is why the name is normalised first. Databases are searched
 * before APIs, so a shared name resolves to the database. With no match, or no destinoVisivel,
 * destinoEsperandoSenha answers.
 */
const destinoDe = (nome: string, { bancos, apis }: AcessoEfetivo): string =>
  [...bancos, ...apis].find((conexao) => conexao.nome === nome)?.destinoVisivel ?? destinoEsperandoSenha(nome)
