import {
  type EventoDaFila,
  FilaDeAtendimento,
  type LeituraDoMenu,
  type Lote,
  type MotivoDaSaida,
  type OpcoesDaFila,
} from '#main/agents/fila/fila'
import { TEXTOS_DA_FILA } from '#main/agents/fila/textos'
import type { AntRuntime, MensagemNaFila } from '#main/agents/runtime/runtime'
import { type Conversa, chaveDaConversa } from '#main/base/conversa'
import { semEsperar } from '#main/base/sem-esperar'
import { store } from '#main/store/store'
import { ehAConversaDoGestor } from '#main/whatsapp/celular-dele'
import type { PorQueParou } from '#main/whatsapp/por-que-parou'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'
import { nomeDaObrela } from '#shared/obrelas'
import { CAMINHOS } from '#shared/telas'
import { atende, comecar } from './comecadas'
import { enviarNoWhatsApp } from './envio'
import { deixarEsperando } from './passe'

/** `ficouSemNinguem` é chamada se, com ela na fila, quem a atenderia parar de trabalhar. */
export type ComEspera = { ficouSemNinguem?: () => void }

/** `autor`: em um grupo, o chat de quem escreveu. */
type Escrita = Conversa & ComEspera & { autor?: string }

type EntradaDaFila<M extends Escrita> = {
  mensagem: M
  /** Sempre a mesma função para o mesmo trabalho: é por ela que as mensagens seguidas viram um lote. */
  rodar(runtime: AntRuntime, lote: Lote<M>): Promise<PorQueParou | undefined>
  /** Como o relatório chama quem escreveu. */
  quem: string
  /** Não recebe nenhum texto da fila: os grupos e o gestor. */
  mudo?: boolean
  /** Não espera atrás de ninguém: o gestor. */
  semFila?: boolean
  /** Perguntado a cada vez: o gestor muda a equipe enquanto a pessoa espera. Sem isto, só ela. */
  quemAtende?: () => AntRuntime[]
}

const OPCOES_DE_RESERVA: OpcoesDaFila = { simultaneos: 8, tetoDeEspera: 20, minutosParaResponder: 1 }
const FALHA_AO_AVISAR = '[fila] falha inesperada ao avisar o contato:'

const REGISTRO_DA_SAIDA: Record<MotivoDaSaida, string> = {
  parada:
    'Fila de atendimento: parei de trabalhar com uma pessoa esperando a vez. Quem eu tinha prometido chamar espera por você.',
  desistiu: 'Fila de atendimento: a pessoa escolheu sair da fila (opção 2). Quem estava atrás avançou.',
  silencio: `Fila de atendimento: a pessoa não respondeu ao menu da fila no prazo e saiu dela. Se isso virar rotina, aumente o prazo em ${CAMINHOS.atendimento}.`,
}

/** Decide na hora; a promessa se cumpre quando a mensagem sai da fila, com o motivo se ninguém a atendeu. */
export function enfileirarWhatsApp<M extends Escrita>(
  runtime: AntRuntime,
  { mensagem, rodar, quem, mudo = false, semFila = false, quemAtende = () => [runtime] }: EntradaDaFila<M>,
): Promise<PorQueParou | undefined> {
  for (const ela of quemAtende()) if (atende(ela, mensagem)) comecar(ela, mensagem)
  return new Promise((concluir) => {
    const { ficouSemNinguem = () => {} } = mensagem
    const decisao = filaDe(runtime).entrar(
      mensagem,
      {
        conteudo: mensagem,
        pessoa: deQuemE(mensagem),
        trabalho: rodar,
        quemAtende,
        concluir,
        ficouSemNinguem,
      },
      semFila,
    )
    if (decisao.tipo === 'fila-cheia') {
      runtime.log(
        'erro',
        'contato',
        `Fila de atendimento CHEIA (${decisao.naFrente} pessoas esperando): não coloquei ${quem} na fila — pedi o recado. Se isto se repetir, aumente os atendimentos simultâneos ou o teto da fila em ${CAMINHOS.atendimento}.`,
      )
      if (!mudo) pedirRecado(runtime, mensagem)
      concluir('fila-cheia')
    } else if (decisao.tipo === 'entrou-na-fila' && !mudo) {
      semEsperar(perguntarSeAguarda(runtime, mensagem, decisao.naFrente), FALHA_AO_AVISAR)
      runtime.log(
        'whatsapp-recebido',
        'contato',
        `Fila de atendimento: ${quem} entrou na fila com ${decisao.naFrente} na frente — avisei e perguntei se quer aguardar.`,
      )
    }
  })
}

/** O gestor chama quem quiser, em quantos grupos quiser; sem saber quem escreveu em um grupo, vale o grupo. */
function deQuemE({ chatId, slot, autor = '' }: Escrita): string {
  const quem = autor || chatId
  return ehAConversaDoGestor(quem) ? chaveDaConversa({ chatId, slot }) : chatDaPessoa(quem)
}

/** Só "aguardar" e "sair" consomem a mensagem. */
export function responderMenuDaFila(runtime: AntRuntime, conversa: Conversa, texto: string): LeituraDoMenu {
  const leitura = runtime.filaDoWhatsApp?.lerMenuDaFila(conversa, texto) ?? 'nao-se-aplica'
  if (leitura === 'aguardar') {
    avisar(runtime, conversa, TEXTOS_DA_FILA.vaiAguardar)
    runtime.log('whatsapp-enviado', 'ninguem', 'Fila de atendimento: a pessoa escolheu aguardar a vez.')
  }
  return leitura
}

export function tiqueDaFila({ filaDoWhatsApp }: AntRuntime): void {
  filaDoWhatsApp?.ajustar(opcoesDaFila())
  filaDoWhatsApp?.tique()
}

export function estaNaEspera({ filaDoWhatsApp }: AntRuntime, conversa: Conversa): boolean {
  return (filaDoWhatsApp?.naFrenteDe(conversa) ?? -1) >= 0
}

export const temLugarNaFila = ({ filaDoWhatsApp }: AntRuntime, conversa: Conversa): boolean =>
  filaDoWhatsApp?.temLugarPara(conversa) === true

/** Ela saiu da equipe. Quem uma colega também atende espera por ela, no lugar em que estava. */
export function deixarAFila(runtime: AntRuntime): void {
  runtime.filaDoWhatsApp?.dispensarAEspera(({ quemAtende }) => {
    const colega = quemAtende().find((outra) => outra !== runtime && outra.atendeClientes())
    return colega && filaDe(colega)
  })
}

/** Solta, sem avisar ninguém, tudo o que esperava a vez. Vem antes de interromper o que está em andamento. */
export function esvaziarFila(runtime: AntRuntime, slot?: number, porque?: 'fila-esvaziada' | 'parada'): void {
  runtime.filaDoWhatsApp?.esvaziar(slot, porque)
  for (const [chave, conversa] of runtime.comecadas)
    if (slot === undefined || conversa.slot === slot) runtime.comecadas.delete(chave)
}

function filaDe(runtime: AntRuntime): FilaDeAtendimento<MensagemNaFila> {
  runtime.filaDoWhatsApp ??= new FilaDeAtendimento(opcoesDaFila(), {
    agora: () => Date.now(),
    executar: (_conversa, lote) => rodarLoteDaFila(runtime, lote),
    temQuemAtenda: ({ quemAtende }) => quemAtende().some((ela) => ela.atendeClientes()),
    avisar: (conversa, texto) => enviarNoWhatsApp(runtime, conversa, texto),
    deixarEsperando: (conversa, porque) => deixarEsperando(runtime, conversa, porque),
    registrar: (evento) => registrarEventoDaFila(runtime, evento),
  })
  return runtime.filaDoWhatsApp
}

function opcoesDaFila(): OpcoesDaFila {
  try {
    const config = store.getConfigAtendimento()
    return {
      simultaneos: config.atendimentosSimultaneos,
      tetoDeEspera: config.tetoDaFila,
      minutosParaResponder: config.minutosParaResponderNaFila,
    }
  } catch (erro) {
    // Um número errado é melhor do que não atender.
    console.error('[fila] não consegui ler a configuração da fila:', erro)
    return OPCOES_DE_RESERVA
  }
}

function rodarLoteDaFila(
  runtime: AntRuntime,
  [primeira, ...outras]: Lote<MensagemNaFila>,
): Promise<PorQueParou | undefined> {
  if (outras.length > 0) {
    runtime.log(
      'whatsapp-recebido',
      'contato',
      `Juntei ${outras.length + 1} mensagens seguidas do mesmo contato em um atendimento só.`,
    )
  }
  return primeira.trabalho(runtime, [primeira.conteudo, ...outras.map(({ conteudo }) => conteudo)])
}

function registrarEventoDaFila(runtime: AntRuntime, evento: EventoDaFila): void {
  if (evento.tipo === 'saiu') runtime.log('whatsapp-recebido', 'contato', REGISTRO_DA_SAIDA[evento.motivo])
  if (evento.tipo === 'erro')
    runtime.log('erro', 'contato', `Fila de atendimento: ${evento.detalhe || 'falha sem descrição'}`)
}

async function perguntarSeAguarda(runtime: AntRuntime, conversa: Conversa, naFrente: number): Promise<void> {
  const saiu = await enviarNoWhatsApp(
    runtime,
    conversa,
    TEXTOS_DA_FILA.entrouNaFila(nomeDaObrela(runtime.ant), naFrente),
  )
  if (saiu) filaDe(runtime).marcarPerguntado(conversa)
}

function pedirRecado(runtime: AntRuntime, conversa: Conversa): void {
  // Antes do envio: o que ele já estava escrevendo é o recado, e não uma volta à fila.
  store.lembrarFala(conversa, 'pedido-de-recado')
  avisar(runtime, conversa, TEXTOS_DA_FILA.filaCheia)
}

function avisar(runtime: AntRuntime, conversa: Conversa, texto: string): void {
  semEsperar(enviarNoWhatsApp(runtime, conversa, texto), FALHA_AO_AVISAR)
}
