import {
  apara,
  listaDe,
  numeroNaFaixa,
  paraNumero,
  registroDe,
  textoDoGestor,
  umaLinha,
} from '#main/base/texto'
import { comDesconhecidos } from '#main/store/estado/conserto'
import {
  type ConfigAtendimento,
  escolheuOHorario,
  FAIXA_GATILHO,
  FAIXA_MENSAGENS_POR_HORA,
  FAIXA_MINUTOS_DA_FILA,
  FAIXA_MINUTOS_HUMANO,
  FAIXA_MINUTOS_PARADA,
  FAIXA_SIMULTANEOS,
  FAIXA_TETO_DA_FILA,
  gatilhosDeFabrica,
  PEDIDO_DE_EXEMPLO,
  RESPOSTA_DE_EXEMPLO,
  type Roteiro,
  TETO_CARACTERES_FRASE,
  TETO_CARACTERES_PALAVRA,
  TETO_OPCOES_MENU,
  TETO_PALAVRAS_GATILHO,
} from '#shared/atendimento'
import type { Completo } from '#shared/campos'
import { normalizarParaComparar } from '#shared/comparar'
import { FORMA_DA_HORA } from '#shared/expediente'
import { SLOT_PADRAO, TETO_NUMEROS_WHATSAPP } from '#shared/numeros'
import type { Expediente } from '#shared/obrelas'
import { diasDaSemana } from '#shared/tarefas'
import { CAMINHOS } from '#shared/telas'
import { type CorteDaConfig, normalizarOpcoes } from './opcoes'

/** O que a abertura achou de errado em um cadastro: a linha do console e o que o gestor lê no relatório. */
export type AvisoDaAbertura = { linha: string; aviso: string }

/**
 * O aviso de privacidade vem entre ela e as opções: não pode terminar em dois-pontos.
 * O "de" serve para todo nome: o "da" erraria com "Pão da Marta".
 */
export const SAUDACAO_PADRAO =
  'Olá! Sou {obrela}, assistente digital de {empresa}. Posso te ajudar com as opções abaixo.'

/** Também vem depois de "Registrei o seu recado." */
const FORA_DO_HORARIO_PADRAO =
  'Nosso atendimento com uma pessoa funciona {horario}. Alguém da nossa equipe responde no próximo horário.'

const FAIXAS = {
  minutosAteEncerrar: FAIXA_MINUTOS_PARADA,
  minutosComHumano: FAIXA_MINUTOS_HUMANO,
  atendimentosSimultaneos: FAIXA_SIMULTANEOS,
  tetoDaFila: FAIXA_TETO_DA_FILA,
  minutosParaResponderNaFila: FAIXA_MINUTOS_DA_FILA,
  limiteMensagensPorHora: FAIXA_MENSAGENS_POR_HORA,
}
type CampoNumerico = keyof typeof FAIXAS

/** O que vale enquanto o gestor não salva nada: o menu de exemplo, desligado. */
export function configPadraoDeAtendimento(): ConfigAtendimento {
  return {
    roteiros: [roteiroDeExemplo()],
    horarioHumano: { days: [1, 2, 3, 4, 5], start: '08:00', end: '18:00', timezone: 'America/Sao_Paulo' },
    foraDoHorarioTexto: FORA_DO_HORARIO_PADRAO,
    minutosAteEncerrar: 180,
    minutosComHumano: 360,
    atendimentosSimultaneos: 8,
    tetoDaFila: 20,
    minutosParaResponderNaFila: 1,
    limiteMensagensPorHora: 30,
    atualizadoEm: '',
  }
}

export function roteiroDeExemplo(): Roteiro {
  return {
    slot: SLOT_PADRAO,
    ativo: false,
    obrelaId: '',
    saudacao: SAUDACAO_PADRAO,
    avisoLgpd:
      'Para te atender, guardo o que você escrever aqui pelo tempo do atendimento. Você pode pedir para falar com uma pessoa a qualquer momento.',
    opcoes: [
      {
        id: 'informacoes',
        rotulo: 'Informações, horário e endereço',
        acao: {
          tipo: 'responder',
          texto: RESPOSTA_DE_EXEMPLO,
        },
      },
      {
        id: 'orcamento',
        rotulo: 'Pedir um orçamento',
        acao: { tipo: 'responder', texto: PEDIDO_DE_EXEMPLO },
      },
      { id: 'falar-com-pessoa', rotulo: 'Falar com uma pessoa', acao: { tipo: 'humano' } },
    ],
    gatilhos: gatilhosDeFabrica(),
  }
}

export function normalizarConfig(
  bruto: unknown,
  atualizadoEm: string,
  corte?: CorteDaConfig,
): ConfigAtendimento {
  const gravada = comRoteiros(registroDe(bruto))
  const padrao = configPadraoDeAtendimento()
  const numero = (campo: CampoNumerico) => numeroNaFaixa(gravada[campo], FAIXAS[campo], padrao[campo])
  const config: Completo<ConfigAtendimento> = {
    roteiros: normalizarRoteiros(gravada.roteiros, corte),
    horarioHumano: normalizarHorario(gravada.horarioHumano, padrao.horarioHumano),
    horarioPorEscolher: gravada.horarioPorEscolher === true || undefined,
    foraDoHorarioTexto:
      textoDoGestor(gravada.foraDoHorarioTexto, TETO_CARACTERES_FRASE) || FORA_DO_HORARIO_PADRAO,
    minutosAteEncerrar: numero('minutosAteEncerrar'),
    minutosComHumano: numero('minutosComHumano'),
    atendimentosSimultaneos: numero('atendimentosSimultaneos'),
    tetoDaFila: numero('tetoDaFila'),
    minutosParaResponderNaFila: numero('minutosParaResponderNaFila'),
    limiteMensagensPorHora: numero('limiteMensagensPorHora'),
    atualizadoEm,
  }
  return comDesconhecidos(config, gravada)
}

/** O das pessoas da equipe; `null` enquanto o gestor não o escolhe. */
export const horarioDasPessoas = (config: ConfigAtendimento): Expediente | null =>
  escolheuOHorario(config) ? config.horarioHumano : null

export function linhasDoCorte({ opcoesDescartadas, consultasIncompletas }: CorteDaConfig): string[] {
  const linhas: string[] = []
  if (opcoesDescartadas > 0) {
    linhas.push(
      `[store] menu do atendimento: ${opcoesDescartadas} opção(ões) além do teto de ${TETO_OPCOES_MENU} NÃO foram gravadas`,
    )
  }
  if (consultasIncompletas > 0) {
    linhas.push(
      `[store] menu do atendimento: ${consultasIncompletas} opção(ões) de consulta sem ferramenta/consulta/origem que este app aceite — NÃO foram gravadas como consulta`,
    )
  }
  return linhas
}

export function avisosDaAbertura({
  opcoesDescartadas,
  consultasIncompletas,
}: CorteDaConfig): AvisoDaAbertura[] {
  const avisos = []
  if (opcoesDescartadas > 0) {
    avisos.push({
      linha: `[store] menu do atendimento: ${opcoesDescartadas} opção(ões) além do teto de ${TETO_OPCOES_MENU} descartada(s) na abertura`,
      aviso: `O menu de atendimento tinha mais opções do que o app aceita: ${opcoesDescartadas} ficaram de fora e o menu está com as ${TETO_OPCOES_MENU} primeiras. O limite é ${TETO_OPCOES_MENU} porque o cliente responde digitando um número — confira as opções em ${CAMINHOS.atendimento}.`,
    })
  }
  if (consultasIncompletas > 0) {
    avisos.push({
      linha: `[store] menu do atendimento: ${consultasIncompletas} opção(ões) de consulta com cadastro que este app não aceita (sem ferramenta, ou com parâmetro sem origem)`,
      aviso: `${consultasIncompletas} opção(ões) do menu que consultam sistema estão com o cadastro antigo: agora a opção precisa dizer QUAL ferramenta (banco, planilha ou integração), QUAL consulta cadastrada e DE ONDE vem cada valor. Enquanto não for recadastrada em ${CAMINHOS.atendimento}, ela não é oferecida no menu — ou cai para uma pessoa quando alguém a escolhe. Nada foi adivinhado de propósito: quem escolhe o que uma consulta alcança é você, não a mensagem do cliente.`,
    })
  }
  return avisos
}

/** Antes do menu por número, os campos do roteiro ficavam soltos na configuração. */
function comRoteiros(config: Record<string, unknown>): Record<string, unknown> {
  if (Array.isArray(config.roteiros)) return config
  const { slot: _, ativo, obrelaId, saudacao, avisoLgpd, opcoes, gatilhos, ...resto } = config
  return { ...resto, roteiros: [{ ativo, obrelaId, saudacao, avisoLgpd, opcoes, gatilhos }] }
}

function normalizarRoteiros(brutos: unknown, corte?: CorteDaConfig): Roteiro[] {
  const porSlot = new Map<number, Roteiro>()
  for (const bruto of listaDe(brutos)) {
    const roteiro = registroDe(bruto)
    const slot = Number.isInteger(roteiro.slot) ? Number(roteiro.slot) : SLOT_PADRAO
    if (slot < 0 || slot >= TETO_NUMEROS_WHATSAPP || porSlot.has(slot)) continue
    porSlot.set(slot, normalizarRoteiro(roteiro, slot, corte))
  }
  return [...porSlot.values()]
}

export function normalizarRoteiro(
  bruto: Record<string, unknown>,
  slot: number,
  corte?: CorteDaConfig,
): Roteiro {
  const gatilhos = registroDe(bruto.gatilhos)
  const conhecidos = {
    semCasar: numeroNaFaixa(gatilhos.semCasar, FAIXA_GATILHO, 0),
    repetida: numeroNaFaixa(gatilhos.repetida, FAIXA_GATILHO, 0),
    palavras: normalizarPalavras(gatilhos.palavras),
  }
  const roteiro: Completo<Roteiro> = {
    slot,
    ativo: bruto.ativo === true,
    obrelaId: apara(bruto.obrelaId),
    saudacao: textoDoGestor(bruto.saudacao, TETO_CARACTERES_FRASE) || SAUDACAO_PADRAO,
    avisoLgpd: textoDoGestor(bruto.avisoLgpd, TETO_CARACTERES_FRASE),
    opcoes: normalizarOpcoes(bruto.opcoes, corte),
    gatilhos: comDesconhecidos(conhecidos, gatilhos),
  }
  return comDesconhecidos(roteiro, bruto)
}

/** Guardadas como o gestor digitou; "Alguém" e "alguem" são a mesma. */
function normalizarPalavras(bruto: unknown): string[] {
  const palavras = new Map<string, string>()
  for (const item of listaDe(bruto)) {
    if (palavras.size === TETO_PALAVRAS_GATILHO) break
    const palavra = umaLinha(item, TETO_CARACTERES_PALAVRA)
    const forma = normalizarParaComparar(palavra)
    if (forma && !palavras.has(forma)) palavras.set(forma, palavra)
  }
  return [...palavras.values()]
}

function normalizarHorario(bruto: unknown, padrao: Expediente): Expediente {
  const gravado = registroDe(bruto)
  const horario: Expediente = {
    // A lista vazia fica vazia: a empresa que só atende pelo menu nunca tem gente.
    days: Array.isArray(gravado.days) ? diasDaSemana(gravado.days.map(paraNumero)) : padrao.days,
    start: hhmm(gravado.start, padrao.start),
    end: hhmm(gravado.end, padrao.end),
    timezone: apara(gravado.timezone) || padrao.timezone,
  }
  return comDesconhecidos(horario, gravado)
}

function hhmm(bruto: unknown, padrao: string): string {
  const hora = apara(bruto)
  return FORMA_DA_HORA.test(hora) ? hora : padrao
}
