import type { PromessaQuebrada } from '#main/agents/fila/fila'
import { TEXTOS_DA_FILA } from '#main/agents/fila/textos'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import type { Conversa } from '#main/base/conversa'
import { mensagemDoErro } from '#main/base/erros'
import { passouPeloMenu } from '#main/store/passes/passes'
import { store } from '#main/store/store'
import type { PorQueParou } from '#main/whatsapp/por-que-parou'
import { TURNOS_POR_OPCAO } from '#shared/atendimento'
import { CAMINHOS } from '#shared/telas'
import { enviarNoWhatsApp } from './envio'
import { concluirOpcao } from './opcao-aberta'
import { donoDaConversa } from './reconferencia'

export const MOTIVO_DO_EXECUTOR = {
  'opcao-sem-saida': `a opção passou do limite de mensagens sem resolver (${TURNOS_POR_OPCAO} consultas, mais uma mensagem por dado que ela pede)`,
  'nao-se-le':
    'o contato respondeu com algo que a opção não lê, como uma foto ou um áudio que não deu para entender',
  'obrela-nao-resolveu': 'a Obrela não conseguiu concluir a consulta desta opção',
  'nao-contratada': 'a Obrela da consulta saiu da equipe',
  pausada: 'a consulta precisava da Obrela, e ela estava pausada',
  'fora-do-expediente': 'a consulta caiu fora do expediente da Obrela',
  'fluxo-nao-gravou': 'não consegui guardar o ponto do atendimento neste computador',
  'opcao-mal-configurada': `a opção do menu está incompleta em ${CAMINHOS.atendimento}`,
  'consulta-sem-alcance': `a Obrela não alcança o que esta opção consulta (em ${CAMINHOS.conexoes}, veja se ela ainda existe, se está valendo e se está liberada para a Obrela e para os clientes)`,
  'contato-sem-numero': 'a consulta usa o número de quem escreveu, e o WhatsApp não mostra o deste contato',
}
export type MotivoDoExecutor = keyof typeof MOTIVO_DO_EXECUTOR

const JA_PEDI = 'Já pedi para uma pessoa da nossa equipe continuar com você neste mesmo WhatsApp.'
export const NAO_CONSEGUI = 'Não consegui concluir isso por aqui agora.'

/** Quando o menu não tem como seguir. Nada é prometido ao contato antes de o passe estar gravado. */
export async function passarConversaAoHumano(
  runtime: AntRuntime,
  conversa: Conversa,
  motivo: MotivoDoExecutor,
): Promise<PorQueParou> {
  concluirOpcao(runtime, conversa)
  const porque = MOTIVO_DO_EXECUTOR[motivo]
  if (!reservar(runtime, conversa, porque, passouPeloMenu(porque))) return 'execucao-falhou'
  await enviarNoWhatsApp(runtime, conversa, comQuemContinua(NAO_CONSEGUI), 'aviso-da-passagem')
  return 'passou-para-humano'
}

const NA_FILA: Record<PromessaQuebrada, { motivo: string; oQueHouve: string }> = {
  parada: {
    motivo: 'Esperava na fila quando a Obrela parou de trabalhar.',
    oQueHouve: TEXTOS_DA_FILA.naoVouChamar,
  },
  'sem-resposta': {
    motivo: 'Esperou na fila, e a Obrela não respondeu.',
    oQueHouve: NAO_CONSEGUI,
  },
}

/** Quem ouviu que seria chamado na fila. */
export async function passarQuemEsperava(
  runtime: AntRuntime,
  conversa: Conversa,
  porque: PromessaQuebrada,
): Promise<void> {
  const { motivo, oQueHouve } = NA_FILA[porque]
  concluirOpcao(runtime, conversa)
  // Ele já leu que uma pessoa continua.
  if (donoDaConversa(runtime, conversa) === 'humano') return
  if (!reservar(runtime, conversa, motivo)) return
  await enviarNoWhatsApp(runtime, conversa, comQuemContinua(oQueHouve), 'aviso-da-passagem')
}

/** O que houve e, com as pessoas fora do horário, quando alguém responde. */
export function comQuemContinua(oQueHouve: string): string {
  const { texto, humanoNoHorario } = store.avisoDaPassagem()
  return `${oQueHouve} ${humanoNoHorario ? JA_PEDI : texto}`
}

function reservar(
  runtime: AntRuntime,
  { chatId, slot }: Conversa,
  motivo: string,
  noRelatorio?: string,
): boolean {
  try {
    if (runtime.events.aoPassarParaHumano(chatId, motivo, slot, noRelatorio)) return true
    runtime.log(
      'erro',
      'ninguem',
      'Atendimento por menu: não consegui registrar que esta conversa é de uma pessoa, então não prometi nada ao contato. Continuo atendendo até conseguir.',
    )
  } catch (erro) {
    runtime.log(
      'erro',
      'contato',
      `Atendimento por menu: falhei ao passar a conversa para uma pessoa: ${mensagemDoErro(erro)}`,
    )
  }
  return false
}
