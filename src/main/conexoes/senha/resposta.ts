import { mensagemDoErro } from '#main/base/erros'
import { semEsperar } from '#main/base/sem-esperar'
import { lerArquivoDeConexoes, linhasDoEditor } from '#main/conexoes/editor/linhas'
import { testarSistema } from '#main/conexoes/editor/teste'
import { MASCARA_SIGILO } from '#main/store/conversas/mensagens'
import { novaMensagem } from '#main/store/conversas/nova-mensagem'
import { store } from '#main/store/store'
import { type HillMessage, O_GESTOR } from '#shared/mensagens'
import { CAMINHOS } from '#shared/telas'
import { type ColetaDeSegredo, cancelarColeta, encerrarColeta, falarNoCanalDoCofre } from './coleta'
import * as textos from './textos'
import { guardarSegredoDeConexao } from './vaga'

const TENTATIVAS_DA_COLETA = 3
const TETO_DO_SEGREDO = 512
const PALAVRAS_DE_DESISTENCIA = new Set([
  ...['cancelar', 'cancela', 'cancele', 'cancelado', 'desistir', 'desisto', 'esquece', 'esqueca', 'esqueça'],
  ...['deixa', 'deixa pra depois', 'deixa para depois', 'depois', 'parar', 'pare', 'sair', 'nao', 'não', 'n'],
])

/**
 * Responde a mensagem dele, sempre mascarada: o que foi digitado só chega ao cofre.
 * Guardar não espera por nada, então nem o prazo nem o fim do turno desmentem uma senha já guardada.
 */
export function receberCredencialDoGestor(
  coleta: ColetaDeSegredo,
  texto: string,
  anexos: string[],
): HillMessage {
  const mascarada = store.appendMessage(
    novaMensagem({ channelId: coleta.obrelaId, from: O_GESTOR, text: MASCARA_SIGILO, deConexao: true }),
  )
  const resposta = texto.trim()
  const porque = porQueNaoServe(resposta, anexos)
  if (desistiu(resposta)) cancelarColeta(coleta.obrelaId, 'Você pediu para deixar para depois.')
  else if (porque) recusar(coleta, porque)
  else guardar(coleta, resposta)
  return mascarada
}

const desistiu = (resposta: string): boolean =>
  resposta.length <= TETO_DO_SEGREDO &&
  PALAVRAS_DE_DESISTENCIA.has(resposta.toLowerCase().replace(/[.!…]+$/, ''))

function porQueNaoServe(resposta: string, anexos: string[]): string | null {
  if (anexos.length > 0)
    return 'não aceito arquivo aqui — não abri o que você anexou (ele ficou na pasta de anexos, sem ninguém ler)'
  if (!resposta) return 'veio vazio'
  if (/\s/.test(resposta))
    return `tem espaço (ou quebra de linha), e o que eu guardo aqui é uma senha ou chave, que não tem espaço — se a sua senha realmente tem, cadastre-a em ${CAMINHOS.conexoes}`
  if (resposta.length > TETO_DO_SEGREDO)
    return `tem mais de ${TETO_DO_SEGREDO} caracteres, o que é texto e não credencial`
  return null
}

function recusar(coleta: ColetaDeSegredo, porque: string): void {
  coleta.tentativas++
  if (coleta.tentativas < TENTATIVAS_DA_COLETA)
    falarNoCanalDoCofre(coleta.obrelaId, textos.descartei(coleta, porque))
  else
    cancelarColeta(
      coleta.obrelaId,
      `Isso ${porque}, e já foram ${coleta.tentativas} tentativas — parei de esperar para não engolir mais nenhuma mensagem sua.`,
    )
}

function guardar(coleta: ColetaDeSegredo, segredo: string): void {
  const { obrelaId, conexao } = coleta
  const falha = falhaAoGuardar(coleta, segredo)
  if (falha) {
    encerrarColeta(coleta, { estado: 'falhou', motivo: falha })
    falarNoCanalDoCofre(obrelaId, textos.naoGuardei(coleta, falha))
    store.relatar(
      obrelaId,
      'falha',
      'ninguem',
      `Não consegui guardar a senha da conexão "${conexao}": ${falha}`,
    )
    return
  }
  encerrarColeta(coleta, { estado: 'guardada' })
  console.log(`[cofre] a senha de "${conexao}" que ${obrelaId} pediu foi guardada sem passar pelo modelo`)
  store.relatar(
    obrelaId,
    'tarefa-concluida',
    'ninguem',
    `Você informou a senha da conexão "${conexao}" e o app a guardou no cofre.`,
    { detail: textos.guardeiNoRelatorio(coleta) },
  )
  semEsperar(testarEContar(coleta), '[cofre] não consegui contar que guardei a senha:')
}

function falhaAoGuardar(coleta: ColetaDeSegredo, segredo: string): string | null {
  try {
    return guardarSegredoDeConexao(coleta, segredo)
  } catch (erro) {
    console.error('[cofre] não consegui guardar a senha:', erro)
    return `Não consegui guardar a senha agora (${mensagemDoErro(erro)}). Nada foi alterado.`
  }
}

async function testarEContar(coleta: ColetaDeSegredo): Promise<void> {
  const teste = await testar(coleta.conexao).catch((erro) => {
    console.error('[cofre] não consegui testar a conexão:', erro)
    return ''
  })
  falarNoCanalDoCofre(coleta.obrelaId, textos.guardei(coleta, store.nomeDe(coleta.obrelaId), teste))
}

// Pelo nome: o id de uma conexão renomeada na tela continua o antigo.
async function testar(conexao: string): Promise<string> {
  const lido = lerArquivoDeConexoes()
  const achada = lido.ok && linhasDoEditor(lido.arquivo).find(({ nome }) => nome === conexao)
  return achada ? (await testarSistema(achada)).mensagem : ''
}
