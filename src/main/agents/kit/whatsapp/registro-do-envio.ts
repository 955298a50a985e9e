import { podeResponderNesteNumero } from '#main/agents/guarda/concessoes'
import {
  type ExecucaoDasFerramentas,
  lembrancaDaExecucao,
  porQueNaoPodeUsar,
} from '#main/agents/kit/ferramenta'
import { mudarLaFora } from '#main/agents/kit/mudanca-la-fora'
import { oQuePrende } from '#main/agents/origens/ferrolho'
import {
  atendeOGestor,
  chatDaExecucao,
  parteNoGrupo,
  pelaLinhaDoGestor,
  quemRespondeNoLugarDela,
  slotDoContato,
} from '#main/agents/origens/servido'
import type { SobreOTexto } from '#main/agents/runtime/coleta'
import { destinoConfirmado, mesmoDestino } from '#main/base/destinatario'
import { semFalhar } from '#main/base/erros'
import { umaLinha } from '#main/base/texto'
import { redigirIdentificadores } from '#main/store/retencao/redacao'
import { escolhidoPorEle, podeEscreverA } from '#main/whatsapp/avisados'
import { ehAConversaDoGestor } from '#main/whatsapp/celular-dele'
import { comoSeChama } from '#main/whatsapp/saidas'
import type { ParaMandar } from '#shared/decisoes'
import { type Ant, nomeDaObrela } from '#shared/obrelas'
import { caminhoDoPainel, PAINEIS, TELAS } from '#shared/telas'
import type { Destinatario } from './quem-recebe'
import type { Barrado, DestinoBarrado, Envio, Saida } from './saida'
import type { ComoSai } from './so-com-ele'

/** `conteudo` é o texto da mensagem ou o nome do arquivo. */
export type Tentativa = { para: string; conteudo: string }

/** O que o próprio gestor decidiu não é novidade para ele. */
const MOTIVO_NO_RELATORIO: Record<DestinoBarrado['por'], string> = {
  gestor: '',
  portao: 'conversa com uma pessoa, ou número fora do modo piloto',
}
const GESTOR_TROCADO = `NÃO enviei: o número desta conversa deixou de ser o do gestor no meio da tarefa. Não tente de novo. Termine e escreva a resposta normalmente — ela fica no ${TELAS.obreleiro}, no computador dele.`

const SO_A_QUEM_ELE_ESCOLHEU = `NÃO enviei: neste número você só lê, e escreve apenas a quem o gestor marcou em "${PAINEIS.avisados}". Não tente outro formato do número. O que outra pessoa precisa saber, conte ao gestor.`

const naoRespondeNele = (slot: number, ant: Ant): string =>
  `NÃO enviei. ${comoSeChama(slot)} é por onde isto sairia, e por ele você não escreve a esta pessoa. Diga isso ao gestor: ele o libera em ${caminhoDoPainel(nomeDaObrela(ant), 'acessos')}, ou pede isto a quem responde por ele. Não tente outro formato do número.`

const semConfirmacao = lembrancaDaExecucao((): Tentativa[] => [])

export function envioDaExecucao(
  destinatario: Destinatario,
  como: ComoSai,
  execucao: ExecucaoDasFerramentas,
  arquivoDoGestor?: string,
): Envio {
  const { para, slot } = destinatario
  const { fatos, ferrolho, ganchos, obterAnt } = execucao
  // Quem troca de número pode ter perdido o celular: o que foi pedido por ele já não sai para ninguém.
  const chat = chatDaExecucao(fatos)
  const dependeDele = pelaLinhaDoGestor(fatos) || (atendeOGestor(fatos) && mesmoDestino(para, chat))
  const gestorTrocado = () => dependeDele && !ehAConversaDoGestor(chat)
  const quemResponde = mesmoDestino(para, chat) && quemRespondeNoLugarDela(fatos)
  // Atendendo alguém, o número em que outra pessoa escreve não pode mudar o que se ouve.
  const daqui = slotDoContato(fatos)
  const porQueNaoEscreve = () => {
    const [ant, acesso] = [obterAnt(), execucao.obterAcesso()]
    if (escolhidoPorEle(ant, para)) return null
    if (daqui !== undefined) return podeResponderNesteNumero(acesso, daqui) ? null : SO_A_QUEM_ELE_ESCOLHEU
    const escreve = ehAConversaDoGestor(para) || podeEscreverA(ant, { chatId: para, slot })
    return escreve ? null : naoRespondeNele(slot, ant)
  }
  const porQueNaoPode = () => {
    const semAcesso = porQueNaoPodeUsar('whatsapp_enviar', execucao)
    if (semAcesso) return semAcesso
    if (quemResponde) return eDaColega(quemResponde)
    const motivo = porQueNaoEscreve()
    // Ao gestor, cada uma manda a sua parte.
    return motivo || ehAConversaDoGestor(para) ? motivo : ganchos.oQueHaDeNovo({ chatId: para, slot })
  }
  const aoSair = (texto: string) => ganchos.aoSair({ chatId: para, slot }, texto)
  const { id: obrelaId } = obterAnt()
  const respondendo = fatos.servido.tipo === 'contato' ? { obrelaId, chatId: chat } : undefined
  const portoes = { gestorTrocado, porQueNaoPode, respondendo }
  return { de: 'obrela', delas: [obrelaId], para, slot, ...portoes, como, ferrolho, arquivoDoGestor, aoSair }
}

const eDaColega = (quemResponde: string): string =>
  `NÃO enviei nada: esta conversa é atendida por ${quemResponde}, e você só a acompanha. Se o gestor precisa saber de algo, use avisar_gestor.`

/** Um arquivo leva até dois minutos para subir: a tarefa que para no meio não pode dizer que nada saiu. */
export async function tentarEnvio(
  tentativa: Tentativa,
  enviar: () => Promise<Saida>,
  execucao: ExecucaoDasFerramentas,
): Promise<Saida> {
  const naoSaiu = parteNoGrupo(execucao.fatos)?.anotarEnvio(tentativa)
  const ficouIncerta = ({ desfecho }: Saida) => desfecho === 'nao-confirmado'
  const saida = await mudarLaFora({ alvo: { oQue: 'envio' }, pedir: enviar, ficouIncerta }, execucao)
  if (saida.desfecho === 'barrado' || saida.desfecho === 'falhou') naoSaiu?.()
  return saida
}

/** O motivo vai para o relatório do gestor; a frase, para o modelo. */
export function recusarEnvio(motivo: string, frase: string, { ganchos }: ExecucaoDasFerramentas): string {
  semFalhar(() => ganchos.aoRecusarEnvio(motivo), '[whatsapp] não consegui registrar a recusa de envio:')
  return frase
}

/** O número pode estar desconectado, ou faltar a internet: só às vezes é o WhatsApp que recusa. */
export function recusarPorqueNaoSaiu(erro: string, frase: string, execucao: ExecucaoDasFerramentas): string {
  const porque = umaLinha(redigirIdentificadores(erro).texto).replace(/\.$/, '')
  return recusarEnvio(porque, frase, execucao)
}

/** Nada saiu: quando ela terminar, o aplicativo o mostra ao gestor em um cartão. */
export function deixarParaEle(
  { para, slot, ...sobre }: Destinatario & SobreOTexto,
  oQue: ParaMandar,
  { fatos, ganchos }: ExecucaoDasFerramentas,
): void {
  ganchos.aoDeixarParaEle({ oQue, para: { chatId: para, slot }, ...sobre })
  // A colega que leu o mesmo pedido não faz outro cartão igual.
  parteNoGrupo(fatos)?.anotarEnvio({ para, conteudo: oQue.tipo === 'texto' ? oQue.texto : oQue.nome })
}

/** Quem lê a resposta desta execução não precisa de um cartão. */
export const podeSerCartao = (para: string, { fatos }: ExecucaoDasFerramentas): boolean =>
  !destinoConfirmado(chatDaExecucao(fatos), para)

export function recusarPreso(
  para: string,
  oQue: string,
  frase: string,
  execucao: ExecucaoDasFerramentas,
): string {
  execucao.ganchos.aoPrenderEnvio(para)
  return recusarEnvio(`${oQue} (${oQuePrende(execucao.ferrolho)})`, frase, execucao)
}

export function recusarDestino({ por, frase }: DestinoBarrado, execucao: ExecucaoDasFerramentas): string {
  const motivo = MOTIVO_NO_RELATORIO[por]
  return motivo ? recusarEnvio(motivo, frase, execucao) : frase
}

/** `noFerrolho` responde pelo que depende do que vai na mensagem. */
export function recusarBarrado(
  barrado: Barrado,
  noFerrolho: () => string | Promise<string>,
  execucao: ExecucaoDasFerramentas,
): string | Promise<string> {
  if ('frase' in barrado) return recusarDestino(barrado, execucao)
  if (barrado.por === 'ferrolho') return noFerrolho()
  return recusarEnvio('o número deixou de ser o do gestor no meio da tarefa', GESTOR_TROCADO, execucao)
}

/** Responde a frase para o modelo. Não é uma recusa: o relatório não pode dizer que nada foi enviado. */
export function anotarSemConfirmacao(tentativa: Tentativa, execucao: ExecucaoDasFerramentas): string {
  semConfirmacao(execucao).push(tentativa)
  semFalhar(
    () => execucao.ganchos.aoFicarSemConfirmacao(tentativa.para),
    '[whatsapp] não consegui registrar o envio sem confirmação:',
  )
  return naoConfirmado(tentativa.para)
}

/** A frase para o modelo que insiste no mesmo envio, dele ou de uma colega do grupo, ou `null`. */
export function porQueNaoRepetir(tentativa: Tentativa, execucao: ExecucaoDasFerramentas): string | null {
  if (estaEntre(tentativa, semConfirmacao(execucao))) return naoConfirmado(tentativa.para)
  // A ele mesmo, cada uma pode mandar a sua parte.
  if (ehAConversaDoGestor(tentativa.para)) return null
  return parteNoGrupo(execucao.fatos)?.porQueNaoMandar(tentativa) ?? null
}

export const estaEntre = ({ para, conteudo }: Tentativa, feitas: readonly Tentativa[]): boolean =>
  feitas.some((feita) => feita.conteudo === conteudo && mesmoDestino(feita.para, para))

const naoConfirmado = (para: string): string =>
  `O envio para ${para} NÃO foi confirmado: o serviço não respondeu a tempo, e pode ser que tenha chegado. NÃO envie de novo, nem com outras palavras: a pessoa receberia duas vezes. Não diga que enviou nem que falhou; diga que o envio ficou sem confirmação.`
