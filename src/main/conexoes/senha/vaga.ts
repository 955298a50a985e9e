import { apara, ehRegistro } from '#main/base/texto'
import { type ArquivoDeConexoes, lerComAsListas, todasAsLinhas } from '#main/conexoes/registro/arquivo'
import { emMinusculas, type Linha, linhasDe, obrelasLiberadas } from '#main/conexoes/registro/campos'
import { destinoDaLinha } from '#main/conexoes/registro/catalogo'
import { mudarPelaObrela } from '#main/conexoes/registro/gravacao'
import { temSegredo } from '#main/conexoes/registro/segredos'
import { CAMINHOS } from '#shared/telas'

/** `conexao` em minúsculas; `obrelaId` é a dona da conversa em que a senha é pedida. */
export type Vaga = { obrelaId: string; conexao: string }

export type Impedimento = 'nao-existe' | 'sem-espaco' | 'ja-tem' | 'de-outra'

/** O que o gestor lê antes de digitar: para onde a senha vai, e que senha é. */
export type DescricaoDaVaga = { destino: string; rotulo: string }

const POR_QUE_NAO_GUARDEI: Record<Impedimento, (conexao: string) => string> = {
  'nao-existe': (conexao) => `Não existe conexão chamada "${conexao}" no cadastro deste computador.`,
  'de-outra': (conexao) =>
    `A conexão "${conexao}" não está liberada para essa Obrela, então não guardei nada. Quem escolhe quem usa cada conexão é você, em ${CAMINHOS.conexoes}.`,
  'sem-espaco': (conexao) =>
    `A conexão "${conexao}" está cadastrada sem espaço para senha, então não guardei nada. Se ela precisa de senha, cadastre a autenticação dela em ${CAMINHOS.conexoes}.`,
  'ja-tem': (conexao) =>
    `A conexão "${conexao}" já tem senha guardada e eu não substituo senha por conversa. Se ela mudou, troque em ${CAMINHOS.conexoes} — lá você vê o que está mudando.`,
}

const mudouDeDestino = (conexao: string): string =>
  `O endereço da conexão "${conexao}" mudou depois que eu pedi a senha, então não guardei nada. Confira em ${CAMINHOS.conexoes} para onde ela aponta agora.`

export function descreverVaga(vaga: Vaga): DescricaoDaVaga | Impedimento {
  const lido = lerComAsListas()
  const achada = lido.ok ? acharVaga(lido.arquivo, vaga) : 'nao-existe'
  if (typeof achada === 'string') return achada
  return { destino: destinoNaPergunta(achada.linha), rotulo: rotuloDe(achada.linha, achada.credencial) }
}

/** A frase da recusa ou da falha, para o gestor; `null` quando guardou. */
export function guardarSegredoDeConexao(vaga: Vaga & DescricaoDaVaga, segredo: string): string | null {
  let leu = false
  const guardar = (arquivo: ArquivoDeConexoes) => {
    leu = true
    const achada = acharVaga(arquivo, vaga)
    if (typeof achada === 'string') return POR_QUE_NAO_GUARDEI[achada](vaga.conexao)
    if (destinoNaPergunta(achada.linha) !== vaga.destino) return mudouDeDestino(vaga.conexao)
    achada.credencial.segredo = segredo
    return null
  }
  return mudarPelaObrela(
    guardar,
    (falha) => `Não guardei a senha: ${falha}.${leu ? '' : ' Nada foi alterado.'}`,
  )
}

function acharVaga(
  arquivo: ArquivoDeConexoes,
  { obrelaId, conexao }: Vaga,
): { linha: Linha; credencial: Linha } | Impedimento {
  const linha = linhasDe(todasAsLinhas(arquivo)).find(({ nome }) => emMinusculas(nome) === conexao)
  if (!linha) return 'nao-existe'
  const { credencial, obrelas } = linha
  if (!ehRegistro(credencial)) return 'sem-espaco'
  if (temSegredo(credencial.segredo)) return 'ja-tem'
  return obrelasLiberadas(obrelas).includes(obrelaId) ? { linha, credencial } : 'de-outra'
}

/** Quem escreveu o endereço foi um modelo: um asterisco reescreveria a pergunta, e um "о" cirílico passa por "o". */
const destinoNaPergunta = (linha: Linha): string =>
  destinoDaLinha(linha)
    .replace(/[\p{C}*`~]|[^\S ]/gu, '\uFFFD')
    .replace(/^(?:https:[/\\]*)?[^/]*/i, (servidor) => servidor.replace(/\P{ASCII}/gu, '\uFFFD'))

function rotuloDe({ url }: Linha, { tipo, usuario, nome }: Linha): string {
  if (!apara(url)) return `a senha do usuário ${pedacoDeIdentificador(usuario)} no banco`
  if (emMinusculas(tipo) === 'basic')
    return `a senha do usuário ${pedacoDeIdentificador(usuario)} nesse sistema`
  if (emMinusculas(tipo) === 'cabecalho') return `a chave que vai no cabeçalho ${pedacoDeIdentificador(nome)}`
  return 'o token de acesso desse sistema'
}

/** Só o que tem cara de nome: uma frase no lugar do usuário não chega à pergunta. */
const pedacoDeIdentificador = (nome: unknown): string =>
  /^[\w.@-]{1,40}$/.test(apara(nome)) ? `"${apara(nome)}"` : 'cadastrado'
