import type { CanUseTool, McpSdkServerConfigWithInstance } from '@anthropic-ai/claude-agent-sdk'
import type { AcessoEfetivo } from '#main/agents/guarda/acesso'
import type { SituacaoDoDocumento } from '#main/agents/guarda/execucao-guardada'
import type { Conversas, MarcasDoEnvio } from '#main/agents/memoria/conversas'
import type { Ferrolho, MarcasDeFora } from '#main/agents/origens/ferrolho'
import type { Servido } from '#main/agents/origens/servido'
import type { Conversa } from '#main/base/conversa'
import type { DesfechoDaColeta, PedidoDeColeta } from '#main/conexoes/senha/coleta'
import type { RegistroDeCadastro, RegistroDeChamada, RegistroDeConexao } from '#main/conexoes/usos'
import type { PedidoDeToken, RespostaDoToken } from '#main/gestor/token/aprovacoes'
import type { PorQueParou } from '#main/whatsapp/por-que-parou'
import type { Resposta } from '#main/whatsapp/quem-espera'
import type { Decisao } from '#shared/decisoes'
import type { ActionLog, ArquivoEntregue, HillMessage } from '#shared/mensagens'
import type { Ant, Avisado } from '#shared/obrelas'
import type {
  AcaoNaAgenda,
  AlvoDaMudanca,
  EnvioSemSucesso,
  Escrita,
  PedidoDeDecisao,
  SobreOTexto,
} from './coleta'
import type { PorQueInterromper } from './interrupcoes'

/** O que muda no jeito de rodar um pedido, seja de quem for. */
export type DetalhesDaExecucao = {
  /** Pede um modelo que abra arquivos. */
  leArquivo?: boolean
  /** Se os passos acabarem no meio, vem outra tentativa. */
  podeContinuar?: boolean
  /** Houve uma tentativa antes: o que ela já tinha feito, em frases, e o que já tinha lido. */
  continua?: { jaFeito: string[]; trava: Ferrolho | undefined }
}

export type Execucao = {
  ok: boolean
  texto: string
  /** Só quando `ok` é falso. */
  parou?: PorQueParou
  /** A resposta fica fora da memória; também pelo que não veio de um sistema (`ficaForaDaMemoria`). */
  leuDeSistema?: boolean
  travaDeSaida?: Ferrolho
  /** Os áudios do gestor que a resposta pode repetir, por número. */
  conteudoDeAudio?: number[]
  /** Ela parou no meio por falta de passos, e pode ser continuada. */
  pararamOsPassos?: boolean

  /** Daqui em diante, também quando ela parou no meio: o que foi feito continua feito. */
  arquivos?: ArquivoEntregue[]
  /** O que ela mudou na agenda dele, em frases. */
  naAgenda?: string[]
  /** O que ela mudou, enviou ou consultou, em frases: o mesmo pedido, lido de novo, o faria outra vez. */
  jaFeito?: string[]
  /** Se não, ela falhou antes de fazer qualquer coisa, e o pedido pode ser repetido. */
  modeloRespondeu?: boolean
  /** Ela só recebeu recusas e falhas dos bancos, das planilhas e das APIs que procurou. */
  sistemasNaoResponderam?: boolean
  /** O texto final de uma tarefa agendada não vai a ele. */
  nadaAContar?: boolean
  /** A qualquer pessoa. */
  enviouNoWhatsApp?: boolean
  /** Ausente quando a execução não tem conversa a responder. */
  respondeuAoChat?: boolean
  /** O que ela escreveu a esta conversa. */
  ditoAoChat?: string
  /** O último envio que não deu certo. */
  envioSemSucesso?: EnvioSemSucesso | undefined
  /** Como o gestor o lê. */
  porQueBarrado?: string | undefined
  /** O ferrolho segurou o que ela quis responder a esta conversa. */
  respostaPresa?: boolean
  aDecidir?: PedidoDeDecisao[]
  /** Ela entregou uma conversa a uma pessoa da empresa. */
  passouAConversa?: boolean
}

/** O que dá para fazer com uma execução enquanto ela anda. */
export type ExecucaoEmVoo = {
  /** Só no que serve a quem escreveu para a empresa: por qual número. O resto é do gestor. */
  slot?: number | undefined
  /** Só quando alguém a mandou parar. */
  interrompidaPor?: PorQueInterromper
  /** Pede ao agente que pare; pode falhar. */
  interrupt(): Promise<void>
  /** Encerra o processo dele. */
  abortar(): void
}

export type TarefaAgendada = {
  nome: string
  pedido: string
  /** Ela não pôde começar na hora marcada. */
  atrasada: boolean
  /** Foi por isso que ela atrasou. */
  faltouInternet?: boolean
  /** O gestor mandou fazer agora, seja qual for a hora marcada. */
  aPedido?: boolean
  /** "HH:MM". */
  marcadaPara: string
  /** O chat do gestor no WhatsApp que recebe o resultado; vazio quer dizer nenhum. */
  chatDoGestor: string
}

export type ResultadoDaTarefa = {
  ok: boolean
  texto: string
  interrompida?: true
  /** O gestor não recebeu nada, porque não havia o que contar. */
  semNovidade?: true
  /** Da que não deu certo: pedir de novo não faz nada duas vezes. */
  nadaFeito?: boolean
  /** O modelo nem respondeu. */
  nemComecou?: boolean
  /** Por que o resultado não chegou ao celular dele, ou não se sabe se chegou. */
  semEntrega?: string
  /** Da que falhou: o texto pode repetir o que ela leu. */
  marcas?: MarcasDeFora
}

/** A execução de quem chama uma colega. */
export type QuemChama = Pick<Extract<Servido, { tipo: 'colega' }>, 'atendendo' | 'trava' | 'audios'>

export type RespostaDaColega = {
  texto: string
  leuDeSistema: boolean
  trava?: Ferrolho
  conteudoDeAudio?: number[]
}

/** Por onde uma Obrela conta ao aplicativo o que faz. */
export type EventosDaObrela = {
  onLog(registro: ActionLog): void
  onMessage(mensagem: HillMessage): void
  onAtividade(canalId: string, oQue: string): void
  /** `resposta` é o que ela quer responder a quem escreveu. */
  onNeedsApproval(resumo: string, marcas: MarcasDeFora, longe?: GestorLonge, resposta?: PedidoDeDecisao): void
  aoPassarParaHumano(chatId: string, motivo: string, slot: number, noRelatorio?: string): boolean
}

export type ColegaDaEquipe = {
  id: string
  nome: string
  /** O do catálogo, quando o gestor lhe deu um apelido. */
  outroNome?: string
  papel: string
  tagline: string
}
/** `parada` diz como ela está, quando não trabalha. */
export type TrabalhosDaColega = {
  id: string
  nome: string
  comOGestor: string[]
  parada?: string | undefined
}
export const nomesDasColegas = (equipe: ColegaDaEquipe[]): string[] =>
  equipe.flatMap(({ nome, outroNome = nome }) => [nome, outroNome])

export type LinhaDoFeed = {
  de: string
  chatId: string
  texto: string
  quando: string
  arquivo?: string
  /** Só na última de cada cliente, e para o gestor: se já teve resposta, de quem, ou quem o atende agora. */
  situacao?: string
}
/** `desde`: só do que alguma Obrela guarda. */
export type GrupoDoWhatsApp = Avisado & { desde?: string | undefined }
export type DesfechoDoHistorico = 'ligado' | 'ja-ligado' | 'desligado' | 'nao-estava'

/** Ele não está no Talvim, e a pergunta também vai ao celular, se o que ela leu deixar. */
export type GestorLonge = { trava: Ferrolho | undefined }

/** Na `dividida`, as colegas ainda podem dizer a parte delas. */
export type RespostaDada = Resposta & { dividida?: boolean }

/** O lado do aplicativo em uma execução. */
export type Colonia = {
  listarEquipe(): ColegaDaEquipe[]
  /** O que cada contratada faz quando o gestor pede a ela, no aplicativo. */
  trabalhosDaEquipe(): TrabalhosDaColega[]
  ultimasWhatsApp(quantidade: number, slots: number[], obrelaId?: string, soDoChat?: string): LinhaDoFeed[]
  /** O que ela e os contatos disseram com o aplicativo aberto, e quem ficou sem resposta. */
  conversasComContatos(obrelaId: string, slots: number[]): string[]
  /** Quem escreveu para a empresa, com o nome que escolheu mostrar. */
  contatosConhecidos(): { chatId: string; nome: string }[]
  /** O que escreveram para a empresa e ela pode ter lido. */
  textosDosContatos(): string[]
  avisarGestor(obrelaId: string, assunto: string, mensagem: string, marcas: MarcasDeFora): void
  /** Fica na lista até o gestor responder a isto, ou dizer que respondeu; `quem`, em um grupo. Responde o id da espera. */
  deixarEsperandoOGestor(
    obrelaId: string,
    cliente: Conversa & { quem?: string },
    assunto: string,
    leuAte?: string,
  ): string | undefined
  salvarOrdem(obrelaId: string, ordem: string): 'gravada' | 'repetida'
  /**
   * O aplicativo mostra ao gestor cada uma, e só ele a solta; `longe` quando ele não está no Talvim, `sobre` quando ela
   * atendia uma pessoa.
   */
  pedirDecisoes(
    obrelaId: string,
    pedidos: PedidoDeDecisao[],
    como: { trava: Ferrolho | undefined; longe: boolean; sobre?: string | undefined },
  ): void
  /** Só um dela, e que ainda espera por ele; com `atendendo`, só a resposta a essa pessoa. */
  retirarPedido(obrelaId: string, codigo: string, atendendo?: string): Decisao | undefined
  /** Seja qual for o assunto. */
  porQueNaoChamar(origemId: string, destinoId: string): string | null
  listarGruposDoWhatsApp(slots: number[]): Promise<GrupoDoWhatsApp[]>
  guardarHistoricoDoGrupo(
    obrelaId: string,
    chatId: string,
    nome: string,
    ligar: boolean,
  ): Promise<DesfechoDoHistorico>
  /** Sem `de`, quem escreveu foi o aplicativo. */
  contarEnvioAEquipe(conversa: Conversa, texto: string, marcas?: MarcasDoEnvio & { de?: Ant }): void
  /** De uma conversa que ela ainda não conhece, o que as colegas ouviram e disseram antes desta hora. */
  aprenderComAsColegas(ela: { ant: Ant; conversas: Conversas }, conversa: Conversa, antesDe: string): void
  /** Só do que ela disse à pessoa: um lugar na fila não é resposta. */
  contarRespostaNoFeed(conversa: Conversa, ant: Ant, resposta: RespostaDada): void
  /** Um texto é a recusa, já na frase que a Obrela lê. */
  falarCom(
    origemId: string,
    destinoId: string,
    mensagem: string,
    quemChama: QuemChama,
  ): Promise<string | { texto: string; trava?: Ferrolho }>
  /** Sem `slot`, o passe fica no número em que o contato escreveu por último. */
  passarParaHumano(
    obrelaId: string,
    chatId: string,
    motivo: string,
    slot?: number,
  ): { passou: boolean; frase: string }
  coletarSegredoDeConexao(pedido: PedidoDeColeta): Promise<DesfechoDaColeta>
  pedirTokenDoGestor(pedido: PedidoDeToken): Promise<RespostaDoToken>
}

/** Por onde as ferramentas e a guarda contam à execução o que aconteceu. */
export type GanchosDaExecucao = {
  /** O que a pessoa atendida disse depois, esta execução não leu. */
  leuAte: string
  aoPedirAprovacao(assunto: string, mensagem: string, resposta?: PedidoDeDecisao, espera?: string): void
  aoAutorizarEscrita(usoDaFerramenta: string, arquivo: string, copia: string | null): void
  aoNegar(usoDaFerramenta: string, recusa: string): void
  /** Nada saiu nem foi gravado: o aplicativo o mostra ao gestor quando a execução terminar. */
  aoDeixarParaEle(pedido: PedidoDeDecisao): void
  /** Responde o que ela precisa ler antes de mudar algo. Repetida, a chamada passa. */
  antesDeMudar(): Promise<string | null>
  /** O mesmo, na hora em que uma mensagem sairia para esta conversa. */
  oQueHaDeNovo(conversa: Conversa): string | null
  /** Logo que uma mensagem sai. */
  aoSair(conversa: Conversa, texto: string): void
  /** Os quatro só depois de feito; uma recusa não conta. */
  aoFalarComColega(colega: string): void
  aoAnotarOrdem(ordem: string): void
  aoPassarConversa(): void
  aoGuardarGrupo(guardar: boolean): void
  /** Não, para quem procurou os sistemas e não ouviu nenhum: isso se conta. */
  aoNaoTerOQueContar(): boolean
  /** Antes de pedir uma mudança a outro sistema; responde o que chamar quando se souber o que houve. */
  aoTentarMudar(alvo: AlvoDaMudanca): () => void
  /** `anotado` é o que ela lembra disto com quem atende. */
  aoAnotarNoArquivo(escrita: Escrita, anotado: string): void
  aoGerarPdf(caminho: string, bytes: number, copiaDoAnterior: string | null): void
  /** Uma imagem ou uma arte; `feito` abre a linha do relatório. */
  aoEntregarImagem(caminho: string, feito: string): void
  /** Um arquivo passa pelos dois, com "[arquivo enviado: <nome>]" e a legenda como texto. */
  aoEnviarWhatsApp(destino: string, texto: string, slot?: number, sobre?: SobreOTexto): void
  aoEnviarArquivoNoWhatsApp(destino: string, nome: string): void
  aoFicarSemConfirmacao(destino: string): void
  aoRecusarEnvio(motivo: string): void
  aoPrenderEnvio(destino: string): void
  aoPesquisarNaWeb(consulta: string, quantos: number): void
  aoLerPagina(url: string, titulo: string): void
  aoConsultarAgenda(periodo: string, quantos: number): void
  aoMexerNaAgenda(acao: AcaoNaAgenda, titulo: string, quando: string): void
  /** Os três com qualquer desfecho, recusas também. */
  aoChamarApi(registro: RegistroDeChamada): void
  aoUsarConexao(registro: RegistroDeConexao): void
  aoCadastrarConexao(registro: RegistroDeCadastro): void
  audiosDaFala(texto: string): number[] | undefined
  /** Os três só na execução que atende o próprio gestor. */
  situacaoDoArquivoDoGestor?(chave: string): Promise<SituacaoDoDocumento>
  abrirOQueOGestorMandou?(numeros: number[]): Promise<string>
  /** Pelo código que está na memória dela. */
  acharOQueElaDisse?(codigo: string): Promise<HillMessage | undefined>
}

/** O que uma execução entrega ao motor do agente. */
export type KitDaExecucao = {
  sessao: string
  servidores: Record<string, McpSdkServerConfigWithInstance>
  embutidas: string[]
  proibidas: string[]
  permitidas: string[]
  canUseTool: CanUseTool
  cwd: string
  diretorios: string[]
  acesso: AcessoEfetivo
  ferrolho: Ferrolho
}
