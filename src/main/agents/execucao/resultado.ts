import { resolverAcesso } from '#main/agents/guarda/acesso'
import { audiosDaFala } from '#main/agents/memoria/audios-da-fala'
import { type Ferrolho, ficaForaDaMemoria } from '#main/agents/origens/ferrolho'
import { atendeOGestor, chatDaExecucao } from '#main/agents/origens/servido'
import { type Coleta, entreguesNaExecucao, nenhumSistemaRespondeu } from '#main/agents/runtime/coleta'
import type { DetalhesDaExecucao, Execucao } from '#main/agents/runtime/contratos'
import { INTERRUPCOES, type PorQueInterromper } from '#main/agents/runtime/interrupcoes'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { destinoConfirmado } from '#main/base/destinatario'
import { emLista } from '#main/base/texto'
import { ehAConversaDoGestor } from '#main/whatsapp/celular-dele'
import type { TipoDeRegistro } from '#shared/mensagens'
import type { Ant } from '#shared/obrelas'
import type { NomeDoCaso } from './casos-de-falha'
import type { DoGestorNaExecucao } from './do-gestor'
import { explicarFalha } from './explicacao-da-falha'
import type { FimDoFluxo } from './fluxo'
import { tipoDaFalha } from './pedido-no-relatorio'
import { comOQueJaFiz, oQueJaFiz, oQueMudouNaAgenda } from './relato'

const MINUTO = 60_000

/** Pelo que as ferramentas contaram, nunca pelo que o modelo diz que fez. */
export function efeitosDaExecucao(ant: Ant, coleta: Coleta): Omit<Execucao, 'ok' | 'texto'> {
  const chat = chatDaExecucao(coleta)
  const ehDoGestor = atendeOGestor(coleta)
  const comArquivo = [...coleta.arquivosEnviados.values()].map(({ destino }) => destino)
  const destinos = [...coleta.whatsapp, ...comArquivo]
  return {
    arquivos: entreguesNaExecucao(coleta, resolverAcesso(ant).pastasEntrega),
    enviouNoWhatsApp: destinos.length > 0,
    ...(chat && {
      respondeuAoChat: destinos.some((destino) => paraOChatDaExecucao(destino, chat, ehDoGestor)),
      ditoAoChat: coleta.ditoAoChat.join(' '),
    }),
    envioSemSucesso: coleta.envioSemSucesso,
    porQueBarrado: coleta.porQueBarrado,
    respostaPresa: coleta.respostaPresa === true,
    aDecidir: coleta.aDecidir,
    passouAConversa: coleta.efeitos.some(({ tipo }) => tipo === 'passe'),
    naAgenda: oQueMudouNaAgenda(coleta),
    jaFeito: oQueJaFiz(coleta),
    // A continuação só existe porque ele respondeu antes.
    modeloRespondeu: coleta.modeloRespondeu === true || coleta.antes.length > 0,
    sistemasNaoResponderam: nenhumSistemaRespondeu(coleta),
    nadaAContar: coleta.nadaAContar === true,
  }
}

/** Pelo número inteiro: quem tem os mesmos dígitos em outro DDD é outra pessoa, e esta ficaria sem resposta. */
const paraOChatDaExecucao = (destino: string, chat: string, ehDoGestor: boolean): boolean =>
  destinoConfirmado(destino, chat) || (ehDoGestor && ehAConversaDoGestor(destino))

export function respondeu(texto: string, doGestor: DoGestorNaExecucao, ferrolho?: Ferrolho): Execucao {
  const conteudoDeAudio = audiosDaFala(texto, doGestor)
  const leuDeSistema = ferrolho !== undefined && ficaForaDaMemoria(ferrolho)
  return { ok: true, texto, leuDeSistema, ...(conteudoDeAudio && { conteudoDeAudio }) }
}

export function falhaExplicada(
  runtime: AntRuntime,
  tipo: TipoDeRegistro,
  erro: unknown,
  stderr: string,
  caso?: NomeDoCaso,
): Execucao {
  const { nome, paraOGestor, resumo, tecnico } = explicarFalha(erro, stderr, caso)
  runtime.log(tipo, 'ninguem', resumo, tecnico)
  const temMotivoProprio =
    nome === 'chave-recusada' || nome === 'sem-conexao' || nome === 'servico-indisponivel'
  return { ok: false, texto: paraOGestor, parou: temMotivoProprio ? nome : 'execucao-falhou' }
}

/** Só continua o que parou por falta de passos e andou: um erro ou um prazo vencido não se repetem. */
export const deveContinuar = ({
  pararamOsPassos,
  jaFeito = [],
}: Pick<Execucao, 'pararamOsPassos' | 'jaFeito'>): boolean => pararamOsPassos === true && jaFeito.length > 0

export function terminouSemResposta(
  runtime: AntRuntime,
  { coleta, detalhes }: { coleta: Coleta; detalhes: DetalhesDaExecucao },
  { desfechoDoResultado, caso, pararamOsPassos }: Extract<FimDoFluxo, { tipo: 'sem-resposta' }>,
): Execucao {
  const jaFeito = oQueJaFiz(coleta)
  const continua = detalhes.podeContinuar === true && deveContinuar({ pararamOsPassos, jaFeito })
  const tipo = continua ? 'erro' : tipoDaFalha(coleta.servido)
  const falha = falhaExplicada(runtime, tipo, desfechoDoResultado, '', caso)
  return { ...falha, texto: comOQueJaFiz(falha.texto, jaFeito), pararamOsPassos }
}

/** O registro é de quem mandou parar. */
export function foiInterrompida(porque: PorQueInterromper, coleta: Coleta): Execucao {
  const { aoGestor, aColega = aoGestor, parou } = INTERRUPCOES[porque]
  const fala = coleta.servido.tipo === 'colega' ? aColega : aoGestor
  return { ok: false, texto: comOQueJaFiz(fala, oQueJaFiz(coleta)), parou }
}

/** Sem `pararamOsPassos`: o que passou do tempo nunca é continuado. */
export function falhaPorTempo(runtime: AntRuntime, coleta: Coleta, silencio: number): Execucao {
  const resumo = `Tarefa passou de ${Math.round(silencio / MINUTO)} min e foi interrompida.`
  runtime.log(tipoDaFalha(coleta.servido), 'ninguem', resumo)
  const jaFeito = oQueJaFiz(coleta)
  const texto = jaFeito.length > 0 ? passouDoTempoCom(jaFeito) : PASSOU_DO_TEMPO
  return { ok: false, texto, parou: 'passou-do-tempo' }
}

const PASSOU_DO_TEMPO =
  'Essa tarefa passou do tempo e eu interrompi para não te deixar esperando. **Não cheguei a fazer nada** — nenhum arquivo foi criado ou alterado. Pode tentar de novo ou me pedir algo mais específico?'

const passouDoTempoCom = (jaFeito: string[]): string =>
  `
Passei do tempo e interrompi a tarefa aqui — mas **o que eu já tinha feito está salvo**, não se perdeu:

${emLista(jaFeito)}

Confira antes de pedir de novo: se já estiver do jeito que você queria, não precisa repetir. Se faltou algo, me diga só a parte que falta, que aí caibo no tempo.`.trim()
