import { registrarQueNaoAtendeu } from '#main/agents/entradas/no-relatorio'
import { run } from '#main/agents/execucao/execucao'
import type { Lote } from '#main/agents/fila/fila'
import { porQueNaoAlcanca } from '#main/agents/kit/conexoes/opcao-sem-alcance'
import { ditoNaOpcao, remember } from '#main/agents/memoria/conversas'
import type { EscopoDaOpcao, Servido } from '#main/agents/origens/servido'
import { quemEscreveu } from '#main/agents/prompt/fichas'
import { pedidoDaOpcao } from '#main/agents/prompt/whatsapp/opcao'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { COMO_VOLTAR } from '#main/store/atendimento/ofertas'
import { store } from '#main/store/store'
import type { PorQueParou } from '#main/whatsapp/por-que-parou'
import { type ConsultaDaOpcao, type NaOpcao, type OpcaoDoMenu, TURNOS_POR_OPCAO } from '#shared/atendimento'
import { atende } from './comecadas'
import { enviarNoWhatsApp, mandarSemLembrar, type NaoSaiu } from './envio'
import { peloMenu } from './lote'
import type { MensagemDoContato } from './mensagem'
import { ondeFoiEscrita } from './onde'
import { comEstaMensagem, concluirOpcao, mudarOPonto } from './opcao-aberta'
import { type PerguntaDaOpcao, type Resolucao, resolverParametros } from './parametros-da-opcao'
import { deixarEsperando, MOTIVO_DO_EXECUTOR, type MotivoDoExecutor, passarConversaAoHumano } from './passe'
import { conversaSaiuDeMim } from './reconferencia'

export type MensagemAoMenu = MensagemDoContato & {
  chegouEm: string
  /** Depois de ela chegar, o que veio por este número foi apagado. */
  foiLimpa(): boolean
}

type EntradaDaConsulta = MensagemAoMenu & {
  opcao: OpcaoDoMenu
  consulta: ConsultaDaOpcao
  naOpcao: NaOpcao
}
type Vez = { escopo: EscopoDaOpcao; turno: number; teto: number }

/** Nada, quando ele teve a resposta. A que não saiu ainda pode sair. */
type Desistencia = MotivoDoExecutor | NaoSaiu | 'menu-perguntou' | 'parada' | undefined

const COMECA_COM_PASSAR = /^passar(?![\p{L}\p{N}_])/iu
const COMECA_COM_PERGUNTAR = /^perguntar(?![\p{L}\p{N}_])\s*/iu

/** O trabalho que a fila roda: a opção pergunta, responde ou chama uma pessoa. */
export async function consultarPelaOpcao(
  runtime: AntRuntime,
  lote: Lote<EntradaDaConsulta>,
): Promise<PorQueParou | undefined> {
  const { chegouEm } = lote.at(-1) ?? lote[0]
  const entrada = { ...lote[0], chegouEm, texto: lote.map(({ texto }) => texto).join('\n') }
  const parou = conversaSaiuDeMim(runtime, entrada)
  if (parou) return parou
  const motivo = await conduzir(runtime, entrada)
  if (motivo === 'envio-barrado' || motivo === 'sem-confirmacao' || motivo === 'menu-perguntou') return motivo
  // O número já pode ser de outro celular, e o passe traria de volta o cliente apagado.
  if (entrada.foiLimpa()) return 'limpa'
  if (motivo === 'parada') return deixarEsperando(runtime, entrada, 'sem-resposta')
  return motivo && passarConversaAoHumano(runtime, entrada, motivo, entrada.opcao)
}

async function conduzir(runtime: AntRuntime, chegada: EntradaDaConsulta): Promise<Desistencia> {
  const naOpcao = comEstaMensagem(chegada.naOpcao, chegada.texto)
  if (!naOpcao) return 'nao-se-le'
  const entrada = { ...chegada, naOpcao }
  const abrir = () => store.abrirOpcao(entrada, entrada.opcao.id, naOpcao)
  if (!mudarOPonto(runtime, 'abrir a opção deste contato neste computador', abrir)) return 'fluxo-nao-gravou'
  const resolucao = await resolver(runtime, entrada)
  if (resolucao.tipo === 'falhou') return resolucao.motivo

  const teto = TURNOS_POR_OPCAO + resolucao.perguntas
  const turno = naOpcao.mensagens
  if (turno > teto) return 'opcao-sem-saida'

  // A pergunta é do aplicativo, e sai mesmo fora do expediente dela.
  if (resolucao.tipo === 'perguntar') return perguntarAoContato(runtime, entrada, resolucao.pergunta)
  if (!atende(runtime, entrada)) return 'parada'
  return consultar(runtime, entrada, {
    escopo: { ...resolucao.escopo, ultimaVez: turno === teto },
    turno,
    teto,
  })
}

async function resolver(runtime: AntRuntime, entrada: EntradaDaConsulta): Promise<Resolucao> {
  let resolucao = resolverParametros(entrada.chatId, entrada.consulta, entrada.naOpcao.respostas)
  // Também antes de perguntar: não se pede o CPF de quem já não vai ser atendido por aqui.
  const semAlcance =
    resolucao.tipo === 'falhou' ? undefined : await porQueNaoAlcanca(runtime.ant, entrada.consulta)
  if (semAlcance) resolucao = { tipo: 'falhou', motivo: semAlcance }
  if (resolucao.tipo === 'falhou') {
    runtime.log(
      'erro',
      'contato',
      `${peloMenu(entrada.chatId)}: a opção "${entrada.opcao.rotulo}" não pôde ser executada — ${MOTIVO_DO_EXECUTOR[resolucao.motivo]}.`,
    )
  }
  return resolucao
}

async function perguntarAoContato(
  runtime: AntRuntime,
  entrada: EntradaDaConsulta,
  { campo, texto }: PerguntaDaOpcao,
): Promise<Desistencia> {
  // Antes de a pergunta sair: a resposta pode chegar logo depois.
  if (!esperarResposta(runtime, entrada, campo)) return 'fluxo-nao-gravou'
  if (!(await enviarNoWhatsApp(runtime, entrada, `${texto}\n\n${COMO_VOLTAR}`))) return 'fluxo-nao-gravou'
  runtime.log(
    'whatsapp-enviado',
    'contato',
    `${peloMenu(entrada.chatId)}: opção "${entrada.opcao.rotulo}" — pedi ao contato o dado que a consulta precisa (pergunta que você cadastrou, sem gastar IA).`,
  )
  return 'menu-perguntou'
}

/** O que ele já tinha respondido a ela deixa de servir. */
function esperarResposta(runtime: AntRuntime, entrada: EntradaDaConsulta, campo: string): boolean {
  const { opcao, naOpcao } = entrada
  const respostas = naOpcao.respostas.filter(([respondido]) => respondido !== campo)
  return mudarOPonto(runtime, 'guardar que estou aguardando uma resposta deste contato', () =>
    store.anotarNaOpcao(entrada, opcao.id, { ...naOpcao, respostas, pergunta: campo }),
  )
}

/** Quem entrega é o aplicativo, e só a quem perguntou: a execução não tem ferramenta de envio. */
async function consultar(runtime: AntRuntime, entrada: EntradaDaConsulta, vez: Vez): Promise<Desistencia> {
  const { chatId, slot, opcao } = entrada
  const { escopo, turno, teto } = vez
  const jaDisse = ditoNaOpcao(runtime.conversas, entrada)
  const servido: Servido = { tipo: 'opcao-do-menu', chatId, slot, escopo, releu: jaDisse.length > 0 }
  const execucao = await run(runtime, pedido(runtime, entrada, vez, jaDisse), servido)
  const { ok, texto, sistemasNaoResponderam } = execucao
  if (entrada.foiLimpa()) return
  const saiuDeMim = conversaSaiuDeMim(runtime, entrada)
  if (!ok) {
    const oQue = `${peloMenu(chatId)}: não consegui concluir a opção "${opcao.rotulo}"`
    registrarQueNaoAtendeu(runtime, 'erro', oQue, execucao)
  }
  if (saiuDeMim) return
  const { resposta, continua, campo } = lerResposta(texto.trim(), entrada.consulta)
  // Sem nada do sistema, o que ela escreveu é invenção, por mais certo que pareça.
  if (!ok || sistemasNaoResponderam || !resposta || COMECA_COM_PASSAR.test(resposta))
    return 'obrela-nao-resolveu'

  // Se a resposta não sai, a opção fica aberta e a próxima mensagem consulta de novo.
  const naoSaiu = await mandarSemLembrar(runtime, entrada, resposta)
  if (naoSaiu) return naoSaiu
  // O que ele escreveu durante a consulta ainda não foi lido.
  runtime.colonia.contarRespostaNoFeed(entrada, runtime.ant, {
    de: 'menu',
    leuAte: entrada.chegouEm,
    opcaoId: opcao.id,
  })
  remember(runtime.conversas, entrada, {
    tipo: 'dito-na-opcao',
    resposta: continua ? resposta : undefined,
  })
  if (!continua) concluirOpcao(runtime, entrada, 'resposta')
  else if (campo) esperarResposta(runtime, entrada, campo)
  runtime.log(
    'tarefa-concluida',
    'contato',
    `${peloMenu(chatId)}: opção "${opcao.rotulo}" — respondi. O texto pode ter dados de "${escopo.alvo}", e por isso só fica no celular da empresa.`,
    `mensagem ${turno} de ${teto} nesta opção`,
  )
}

/** Só ela sabe se espera algo dele. Com o nome de um campo, a próxima mensagem é o novo valor desse campo. */
function lerResposta(
  texto: string,
  { parametros }: ConsultaDaOpcao,
): { resposta: string; continua: boolean; campo?: string | undefined } {
  const pergunta = texto.replace(COMECA_COM_PERGUNTAR, '')
  if (pergunta === texto) return { resposta: texto, continua: false }
  const campo = camposPerguntados(parametros).find((nome) =>
    pergunta.toLowerCase().startsWith(`${nome.toLowerCase()}:`),
  )
  return { resposta: pergunta.slice(campo?.length ?? 0).replace(/^:\s*/, ''), continua: true, campo }
}

const camposPerguntados = (parametros: ConsultaDaOpcao['parametros']): string[] =>
  parametros.filter(({ origem }) => origem.de === 'resposta').map(({ nome }) => nome)

function pedido(runtime: AntRuntime, entrada: EntradaDaConsulta, vez: Vez, jaDisse: string[]): string {
  const { chatId, de, texto, escritaEm, opcao, consulta } = entrada
  const mensagem = {
    remetente: quemEscreveu(runtime, de, chatId),
    contexto: ondeFoiEscrita(chatId),
    texto,
    escritaEm,
  }
  return pedidoDaOpcao({
    rotulo: opcao.rotulo,
    instrucao: consulta.instrucao,
    ...vez,
    jaDisse,
    mensagem,
  })
}
