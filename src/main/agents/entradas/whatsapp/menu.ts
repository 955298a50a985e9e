import { oQueFoiDito } from '#main/agents/entradas/no-relatorio'
import { esquecerODitoNaOpcao } from '#main/agents/memoria/conversas'
import { quemEscreveu } from '#main/agents/prompt/fichas'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import type { Conversa } from '#main/base/conversa'
import { mensagemDoErro } from '#main/base/erros'
import { store } from '#main/store/store'
import type { PorQueParou } from '#main/whatsapp/por-que-parou'
import {
  perguntaAlgo,
  roteiroDoNumero,
  type SituacaoDoContato,
  type VereditoDoMenu,
} from '#shared/atendimento'
import { consultarPelaOpcao, type MensagemAoMenu } from './consulta-da-opcao'
import { enviarNoWhatsApp, mandarNoWhatsApp } from './envio'
import { lembrarDaChegada } from './execucao-do-contato'
import { enfileirarWhatsApp } from './fila'
import { nomeEntreAspas, peloMenu } from './lote'
import { concluirOpcao } from './opcao-aberta'
import { passarConversaAoHumano } from './passe'
import { conversaSaiuDeMim, pilotoNaoDeixa } from './reconferencia'

export type EntradaDoMenu = MensagemAoMenu & { veredicto: VereditoDoMenu }

/** Só cumpre o que o Store já decidiu. Quem chama espera o fim antes de pedir o próximo veredito do chat. */
export async function executarAtendimento(
  runtime: AntRuntime,
  entrada: EntradaDoMenu,
): Promise<PorQueParou | undefined> {
  const { chatId, slot, de, texto, escritaEm, veredicto } = entrada
  if (veredicto.acao !== 'seguir-opcao' || veredicto.comeca) esquecerODitoNaOpcao(runtime.conversas, entrada)
  const piloto = pilotoNaoDeixa(runtime, entrada)
  if (piloto) return piloto
  lembrarDaChegada(runtime, { chatId, slot, de, texto, escritaEm })
  if (veredicto.acao !== 'seguir-opcao') return responderPeloMenu(runtime, entrada, veredicto)
  return conversaSaiuDeMim(runtime, entrada) ?? seguirOpcao(runtime, entrada, veredicto)
}

/** O que o aplicativo diz sozinho nunca responde ao que ele escreveu. */
async function responderPeloMenu(
  runtime: AntRuntime,
  conversa: Conversa,
  veredicto: VereditoDoMenu,
): Promise<PorQueParou> {
  const { acao, resposta, leu } = veredicto
  // Antes da reconferência: o passe que o veredito acabou de gravar barraria o aviso dele mesmo.
  if (acao === 'transferir') {
    await enviarNoWhatsApp(runtime, conversa, resposta, 'aviso-da-passagem')
    return 'passou-para-humano'
  }
  const parou = conversaSaiuDeMim(runtime, conversa)
  if (parou) return parou
  if (acao === 'despedir-se') return 'despedida'
  const naoSaiu = resposta ? await mandarNoWhatsApp(runtime, conversa, resposta) : undefined
  if (resposta && !naoSaiu && leu) lembrarOQueLeu(runtime, conversa, veredicto)
  // A equipe o lê, saiba ele disso ou não.
  return acao === 'para-a-equipe' ? acao : (naoSaiu ?? 'menu-sem-escolha')
}

/** Só o que saiu: o menu que não chegou vai na próxima mensagem. */
function lembrarOQueLeu(runtime: AntRuntime, conversa: Conversa, veredicto: VereditoDoMenu): void {
  try {
    store.registrarMenuEnviado(conversa, veredicto)
  } catch (erro) {
    runtime.log(
      'erro',
      'contato',
      `Atendimento por menu: enviei o menu mas não consegui marcar que ele foi visto (${mensagemDoErro(erro)}). A pessoa pode receber o menu outra vez.`,
    )
  }
  const { acao, leu, ponto, situacao } = veredicto
  if (acao === 'para-a-equipe' && leu?.menuVisto === ponto.menuVisto) return
  const oQueHouve =
    acao === 'repetir-menu'
      ? 'a mensagem não casou com nenhuma opção — reenviei o menu.'
      : menuApresentado(situacao, conversa.slot)
  runtime.log('whatsapp-enviado', 'contato', `${peloMenu(conversa.chatId)}: ${oQueHouve}`)
}

/** O relatório não pode dar por avisado o cliente de um número que está sem o aviso. */
function menuApresentado(situacao: SituacaoDoContato, slot: EntradaDoMenu['slot']): string {
  const { avisoLgpd } = roteiroDoNumero(store.getConfigAtendimento(), slot)
  const abertura = avisoLgpd ? 'a saudação, o aviso de coleta de dados e o menu' : 'a saudação e o menu'
  return {
    'primeiro-contato': `primeiro contato — enviei ${abertura}.`,
    reinicio: `conversa nova (a anterior tinha sido encerrada pelo silêncio) — enviei ${abertura}.`,
    retomada: 'a conversa já tinha começado — enviei o menu em vigor.',
  }[situacao]
}

async function seguirOpcao(
  runtime: AntRuntime,
  conversa: MensagemAoMenu,
  { opcao, ponto }: VereditoDoMenu,
): Promise<PorQueParou | undefined> {
  if (!opcao) {
    runtime.log(
      'erro',
      'ninguem',
      'Atendimento por menu: veredito "seguir-opcao" sem opção — passei para uma pessoa.',
    )
    return passarConversaAoHumano(runtime, conversa, 'fluxo-nao-gravou')
  }
  const { id: opcaoId, rotulo, acao } = opcao
  // O Store transfere quem escolhe "uma pessoa": aqui, a opção mudou com o contato dentro dela.
  if (acao.tipo === 'humano') return passarConversaAoHumano(runtime, conversa, 'fluxo-nao-gravou', opcao)
  if (acao.tipo === 'consultar') {
    // O número pode estar na foto, ou no áudio que não deu para entender.
    if (conversa.tipo && !conversa.audioTranscrito)
      return passarConversaAoHumano(runtime, conversa, 'nao-se-le', opcao)
    const quem = nomeEntreAspas(quemEscreveu(runtime, conversa.de, conversa.chatId))
    const mensagem = {
      ...conversa,
      opcao,
      consulta: acao,
      naOpcao: ponto.naOpcao ?? { mensagens: 0, respostas: [] },
    }
    return enfileirarWhatsApp(runtime, { mensagem, rodar: consultarPelaOpcao, quem })
  }

  // Se o texto não sai, a opção fica aberta e a próxima mensagem o recebe.
  const naoSaiu = await mandarNoWhatsApp(runtime, conversa, acao.texto)
  if (naoSaiu) return naoSaiu
  runtime.colonia.contarRespostaNoFeed(conversa, runtime.ant, {
    de: 'menu',
    leuAte: conversa.chegouEm,
    opcaoId,
  })
  concluirOpcao(runtime, conversa, perguntaAlgo(acao) ? 'pergunta' : 'resposta')
  runtime.log(
    'whatsapp-enviado',
    'contato',
    `${peloMenu(conversa.chatId)}: opção "${rotulo}" — respondi com o texto que você cadastrou para ela (sem gastar IA)${oQueFoiDito(acao.texto)}`,
  )
  return undefined
}
