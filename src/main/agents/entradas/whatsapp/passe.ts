import type { PromessaQuebrada } from '#main/agents/fila/fila'
import { TEXTOS_DA_FILA } from '#main/agents/fila/textos'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import type { Conversa } from '#main/base/conversa'
import { mensagemDoErro } from '#main/base/erros'
import { passouPeloMenu } from '#main/store/passes/passes'
import { store } from '#main/store/store'
import type { PorQueParou } from '#main/whatsapp/por-que-parou'
import { type OpcaoDoMenu, TURNOS_POR_OPCAO } from '#shared/atendimento'
import { CAMINHOS } from '#shared/telas'
import { enviarNoWhatsApp, mandarNoWhatsApp } from './envio'
import { concluirOpcao } from './opcao-aberta'
import { donoDaConversa } from './reconferencia'

export const MOTIVO_DO_EXECUTOR = {
  'opcao-sem-saida': `a opção passou do limite de mensagens sem resolver (${TURNOS_POR_OPCAO} consultas, mais uma mensagem por dado que ela pede)`,
  'nao-se-le':
    'o contato respondeu com algo que a opção não lê, como uma foto, um texto longo ou um áudio que não deu para entender',
  'obrela-nao-resolveu': 'a Obrela não conseguiu concluir a consulta desta opção',
  'fluxo-nao-gravou': 'não consegui guardar o ponto do atendimento neste computador',
  'opcao-mal-configurada': `a opção do menu está incompleta em ${CAMINHOS.atendimento}`,
  'consulta-sem-alcance': `a Obrela não alcança o que esta opção consulta (em ${CAMINHOS.conexoes}, veja se ela ainda existe, se está valendo e se está liberada para a Obrela e para os clientes)`,
  'arquivo-sumiu': `o arquivo da planilha não está mais ali. Escolha-o de novo em ${CAMINHOS.conexoes}`,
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
  opcao?: OpcaoDoMenu,
): Promise<PorQueParou> {
  concluirOpcao(runtime, conversa)
  const porque = `${opcao ? `opção "${opcao.rotulo}": ` : ''}${MOTIVO_DO_EXECUTOR[motivo]}`
  if (!reservar(runtime, conversa, porque)) return 'execucao-falhou'
  await enviarNoWhatsApp(runtime, conversa, comQuemContinua(NAO_CONSEGUI), 'aviso-da-passagem')
  return 'passou-para-humano'
}

/** O que o deixou sem resposta passa: a conversa não fica reservada, e elas e o menu continuam com ele. */
export async function deixarEsperando(
  runtime: AntRuntime,
  conversa: Conversa,
  porque: PromessaQuebrada,
): Promise<PorQueParou> {
  concluirOpcao(runtime, conversa)
  // Ele já leu que uma pessoa continua.
  if (donoDaConversa(runtime, conversa) === 'humano') return 'passou-para-humano'
  const frase = comQuemContinua(porque === 'parada' ? TEXTOS_DA_FILA.naoVouChamar : NAO_CONSEGUI)
  // Antes do envio: é por isto que o gestor ouve dele na hora.
  store.lembrarPromessa(conversa, frase)
  return (await mandarNoWhatsApp(runtime, conversa, frase)) ?? 'uma-pessoa-continua'
}

/** O que houve e, com as pessoas fora do horário, quando alguém responde. */
export function comQuemContinua(oQueHouve: string): string {
  const { texto, humanoNoHorario } = store.avisoDaPassagem()
  return `${oQueHouve} ${humanoNoHorario ? JA_PEDI : texto}`
}

function reservar(runtime: AntRuntime, { chatId, slot }: Conversa, motivo: string): boolean {
  try {
    if (runtime.events.aoPassarParaHumano(chatId, motivo, slot, passouPeloMenu(motivo))) return true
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
