import { apara, listaDe, registroDe } from '#main/base/texto'
import { CAMINHOS, CONTROLES } from '#shared/telas'

/** A falha que já nasce com a sua frase. */
export class FalhaDoMotor extends Error {}

/** Quem largou a ligação foi o aplicativo, sem esperar o fim do comando. */
export class Desistencia extends FalhaDoMotor {}

/** O banco só avisou, e usou outro valor no lugar de um que recebeu. `mudados`: o que ele não deixou desfazer. */
export class ValorTrocado extends FalhaDoMotor {
  constructor(readonly mudados = 0) {
    super(
      'o banco não entende um dos valores e usaria outro no lugar dele (como uma palavra onde cabe um número)',
    )
  }
}

type Falha = { codigos: string; texto?: RegExp; frase: string; semDesfecho?: true }

const CERTIFICADO = `o servidor usa um certificado próprio, que eu não consigo verificar. Se esse banco é da sua rede e você confia nele, marque "${CONTROLES.confiarNoCertificado}" na conexão, em ${CAMINHOS.conexoes} — a ligação continua criptografada, o que deixa de haver é a prova de que o servidor é quem diz ser`

/** Vale a primeira que servir, por um dos códigos ou pelo texto. */
const FALHAS: Falha[] = [
  {
    codigos: 'ERR_MODULE_NOT_FOUND MODULE_NOT_FOUND',
    frase: 'o driver desse banco não veio nesta instalação do app (é problema nosso, não seu)',
  },
  {
    codigos: 'ERR_TLS_CERT_ALTNAME_INVALID',
    texto: /self[- ]signed|unable to verify|certificate/i,
    frase: CERTIFICADO,
  },
  { codigos: 'ECONNREFUSED', frase: 'o servidor recusou a conexão (endereço ou porta)' },
  { codigos: 'ENOTFOUND EAI_AGAIN EHOSTUNREACH ENETUNREACH', frase: 'não achei esse endereço na rede' },
  {
    codigos: 'ETIMEDOUT ESOCKETTIMEDOUT ETIMEOUT 57014 ER_QUERY_TIMEOUT ER_STATEMENT_TIMEOUT',
    frase: 'o servidor não respondeu a tempo',
    semDesfecho: true,
  },
  {
    codigos: 'ECONNRESET EPIPE PROTOCOL_CONNECTION_LOST 57P01',
    texto: /connection terminated/i,
    frase: 'a conexão caiu no meio',
    semDesfecho: true,
  },
  {
    codigos: '28P01 28000 ER_DBACCESS_DENIED_ERROR',
    texto: /access denied|^login failed|password must be/i,
    frase: 'usuário ou senha recusados pelo banco',
  },
  {
    codigos: '3D000 ER_BAD_DB_ERROR',
    texto: /unknown database|cannot open database/i,
    frase: 'esse banco de dados não existe nesse servidor',
  },
  {
    codigos: '42P01 42703 42S02 42S22',
    texto: /doesn't exist|invalid (?:object|column) name/i,
    frase: 'a tabela ou coluna citada na consulta não existe nesse banco',
  },
  {
    codigos: '42501 ER_TABLEACCESS_DENIED_ERROR ER_COLUMNACCESS_DENIED_ERROR',
    texto: /permission (?:was )?denied/i,
    frase: 'o usuário cadastrado não tem permissão para ler isso',
  },
  {
    codigos: '25006',
    texto: /read[- ]only/i,
    frase: 'a consulta tentou gravar e a conexão está em modo somente leitura',
  },
]

/** Nunca repete a mensagem do cliente, que pode trazer o SQL, um valor ou o usuário. */
export function mensagemDeErro(erro: unknown): string {
  if (erro instanceof FalhaDoMotor) return erro.message
  const [codigo] = codigosDaFalha(erro)
  return (
    falhaConhecida(erro)?.frase ??
    (codigo ? `o banco recusou a consulta (${codigo})` : 'o banco recusou a consulta')
  )
}

/** Não se sabe se o servidor chegou a fazer o que foi pedido. */
export const ficouSemDesfecho = (erro: unknown): boolean =>
  erro instanceof Desistencia || falhaConhecida(erro)?.semDesfecho === true

/** O do cliente, o estado SQL e o da causa. Vêm do servidor: só passa o que tem forma de código. */
export function codigosDaFalha(erro: unknown): string[] {
  const { code, sqlState, cause } = oPrimeiro(erro)
  return [code, sqlState, registroDe(cause).code].map(apara).filter((codigo) => /^\w{1,60}$/.test(codigo))
}

function falhaConhecida(erro: unknown): Falha | undefined {
  const codigos = codigosDaFalha(erro)
  const mensagem = semOQueFoiCitado(apara(oPrimeiro(erro).message))
  return FALHAS.find(
    (falha) =>
      falha.codigos.split(' ').some((codigo) => codigos.includes(codigo)) || falha.texto?.test(mensagem),
  )
}

const oPrimeiro = (erro: unknown): Record<string, unknown> =>
  registroDe(listaDe(registroDe(erro).errors)[0] ?? erro)

/** Uma tabela ou um valor chamado "certificate" não pode levar o gestor a desligar a verificação. */
const semOQueFoiCitado = (mensagem: string): string => mensagem.replace(/(?<!\w)["'`].*["'`](?!\w)/s, '')
