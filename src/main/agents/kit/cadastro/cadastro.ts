/*
 * Carries a registration from the tool's input to the answer the model reads, for connections and
 * saved queries alike. The tool supplies `fazer`, which writes the registry, and `frase`, which
 * words the success; the code here adds who is asking, checks the limit and reports the outcome.
 * When the new connection still needs a password, the same call goes on to have the app ask for
 * it.
 */
import { SENHA_NO_PARAMETRO } from '#main/agents/guarda/recusas'
import { descricaoComLista, resumirBanco } from '#main/agents/kit/conexoes/resumos'
import { avisarCadastro, quemUsa } from '#main/agents/kit/conexoes/uso-de-conexao'
import { type ExecucaoDasFerramentas, lembrancaDaExecucao } from '#main/agents/kit/ferramenta'
import type { ResultadoDeCadastro } from '#main/conexoes/cadastro/cadastro'
import { emMinusculas } from '#main/conexoes/registro/campos'
import type { QuemUsa } from '#main/conexoes/usos'
import { store } from '#main/store/store'
import { pedirSenhaAoApp } from './pedido-de-senha'

/** `frase` conta o que ficou cadastrado, com o nome já limpo. */
type Cadastro<Pedido> = { fazer: (pedido: Pedido) => ResultadoDeCadastro; frase: (nome: string) => string }

type ConexaoPedida = { senha: string; chave: string; obrelas: string[] }

const TETO_CADASTROS = 6

const NO_TETO = `Não cadastrei: eu já fiz ${TETO_CADASTROS} cadastros nesta tarefa, que é o máximo. Isso é proteção contra laço, não erro seu. Encerre dizendo ao gestor o que já ficou pronto e o que falta — na próxima conversa dá para continuar.`

const naoContratadas = (ids: string[]): string =>
  `NÃO cadastrei nada: ${ids.join(', ')} não é id de Obrela contratada nesta empresa. Use listar_equipe para ver os ids certos e chame de novo. Se você não sabe quem deve usar a conexão, deixe a lista vazia — aí ela fica só para mim, e o gestor libera as outras quando quiser.`

/**
 * Kept per execution, so the registration tools share one count and a new task starts from zero.
 */
const gastos = lembrancaDaExecucao(() => ({ cadastrosFeitos: 0 }))

/**
 * The list comes from facts fixed when the task began; a bank registered since then isn't in it.
 */
export function comOsBancos(descricao: string, { fatos }: ExecucaoDasFerramentas): string {
  const bancos = fatos.acesso.bancos.map(resumirBanco)
  return descricaoComLista(
    `${descricao}\nBancos cadastrados quando esta tarefa começou:`,
    bancos.length > 0 ? bancos : ['(nenhum — cadastre com criar_conexao_banco)'],
  )
}

/** `senha` e `chave` só existem para serem recusadas: um campo desconhecido sumiria sem o modelo saber. */
export function cadastrarConexao(
  { senha, chave, obrelas: pedidas }: ConexaoPedida,
  { fazer, frase }: Cadastro<QuemUsa & { obrelas: string[] }>,
  execucao: ExecucaoDasFerramentas,
): string | Promise<string> {
  // Has to stay ahead of the returns below, or a refused call would leave the message unmarked.
  calarParaOsContatos(execucao)
  if (senha.trim() || chave.trim()) return SENHA_NO_PARAMETRO
  if (chegouAoTeto(execucao)) return NO_TETO

  const quem = quemUsa(execucao)
  // The agent's own id is taken out here and put back first when registering: for "ziva", ['
  // TEVO', 'tevo', ''] ends as ['ziva', 'tevo'].
  const colegas = new Set(pedidas.map(emMinusculas).filter((id) => id && id !== quem.obrelaId))
  const contratadas = execucao.colonia.listarEquipe().map(({ id }) => id)
  const deFora = [...colegas].filter((id) => !contratadas.includes(id))
  // One unknown id refuses the whole request, so no connection is saved with part of its users
  // missing.
  if (deFora.length > 0) return naoContratadas(deFora)
  return entregarCadastro(fazer({ ...quem, obrelas: [quem.obrelaId, ...colegas] }), frase, execucao)
}

/** Também quando não dá certo: o login que ele disse já está na conversa, e um estranho o arrancaria dela. */
export function calarParaOsContatos({ fatos: { servido } }: ExecucaoDasFerramentas): void {
  if (servido.tipo === 'gestor-na-tela' && servido.mensagem) store.marcarConversaDeConexao(servido.mensagem)
}

export function cadastrarConsulta(
  { fazer, frase }: Cadastro<QuemUsa>,
  execucao: ExecucaoDasFerramentas,
): string | Promise<string> {
  return chegouAoTeto(execucao) ? NO_TETO : entregarCadastro(fazer(quemUsa(execucao)), frase, execucao)
}

const chegouAoTeto = (execucao: ExecucaoDasFerramentas): boolean =>
  gastos(execucao).cadastrosFeitos >= TETO_CADASTROS

async function entregarCadastro(
  resultado: ResultadoDeCadastro,
  frase: (nome: string) => string,
  execucao: ExecucaoDasFerramentas,
): Promise<string> {
  // Refused attempts are reported too, hence before the `ok` test.
  avisarCadastro(resultado.registro, execucao)
  if (!resultado.ok) return resultado.recusa
  // Nothing is awaited between the limit check and this increment, so calls made together can't
  // slip past six. Moving it below the password prompt would break that.
  gastos(execucao).cadastrosFeitos++
  const { nome, precisaSenha, registro } = resultado
  if (!precisaSenha) return frase(nome)
  return `${frase(nome)}\n${await pedirSenhaAoApp(nome, () => registro.destino, execucao)}`
}
