import type { LinhaDoFeed } from '#main/agents/runtime/contratos'
import { MINUTOS_DO_FEED } from '#shared/numeros'

type JanelaDoFeed = {
  quantas: number
  ocultas: number
  /** Falso quando não deu para saber o que esconder, e por isso nada foi mostrado. */
  sabemos: boolean
  /** Por quanto tempo ela guarda o que o gestor manda; `null` quando não guarda. */
  dias: number | null
}

/** Sem ele, a Obrela toma um feed curto ou vazio por "ninguém escreveu". */
export function avisoDaJanelaDoFeed(janela: JanelaDoFeed): LinhaDoFeed {
  const { ocultas, sabemos, dias } = janela
  const frases = [
    oQueOFeedGuarda(janela),
    'O que está nesta lista está disponível para você: áudio que aparece como "🎤 (áudio transcrito)" JÁ ESTÁ transcrito, e o texto ao lado é o conteúdo dele.',
    dias !== null && oQueOGestorMandou(dias),
    'O que sai do feed é apagado do computador do cliente e você não tem como recuperar. Antes de dizer que algo saiu, confira a sua memória desta conversa: o que estiver lá (inclusive áudio transcrito) você TEM, e entrega de lá.',
    sabemos && (ocultas > 0 ? NAO_ACHOU_COM_OCULTAS : NAO_ACHOU),
    'Nunca afirme que "não existe mensagem" ou que "ninguém mandou nada".',
    sabemos ? ocultas > 0 && comUmaPessoa(ocultas) : NAO_VERIFIQUEI,
    'Não responda para o chatId deste aviso.',
  ]
  return {
    de: 'Talvim (aviso do sistema — não é mensagem de ninguém)',
    chatId: 'nao-responder',
    texto: frases.filter(Boolean).join(' '),
    quando: 'aviso do sistema',
  }
}

function oQueOFeedGuarda({ quantas, ocultas, sabemos }: JanelaDoFeed): string {
  const aoVivo = `Este feed é AO VIVO e guarda apenas os últimos ${MINUTOS_DO_FEED} minutos`
  if (!sabemos) return `${aoVivo}.`
  if (quantas + ocultas > 0)
    return `${aoVivo} (${quantas} agora). Mensagem mais antiga que isso não está mais aqui.`
  return `${aoVivo}, e agora está vazio. Vazio quer dizer "nada nos últimos ${MINUTOS_DO_FEED} minutos" — NÃO quer dizer que ninguém escreveu para a empresa.`
}

const oQueOGestorMandou = (dias: number): string =>
  `O que o GESTOR te mandou pelo WhatsApp (o texto dos áudios, os documentos) não depende deste feed: fica guardado com você por ${dias} dia(s) — quando a tarefa é com ele, está na lista "O que o gestor te mandou pelo WhatsApp" do seu contexto e abre pelo número.`

const NAO_ACHOU = `SÓ sobre uma mensagem que você procurou, NÃO encontrou aqui e NÃO está na sua memória, diga que ela não está mais no feed dos últimos ${MINUTOS_DO_FEED} minutos e, se o conteúdo for necessário, pergunte ao gestor.`

const NAO_ACHOU_COM_OCULTAS = `Sobre uma mensagem de conversa que NÃO está com atendimento humano, que você procurou, NÃO encontrou aqui e NÃO está na sua memória: diga que ela não está mais no feed dos últimos ${MINUTOS_DO_FEED} minutos e, se o conteúdo for necessário, pergunte ao gestor. Se você não sabe se a conversa procurada é uma das que estão com uma pessoa, diga só que não a encontrou no feed agora e pergunte ao gestor.`

const comUmaPessoa = (ocultas: number): string =>
  `ATENÇÃO: ${ocultas} mensagem(ns) NÃO estão nesta lista porque a conversa está sendo atendida por uma pessoa da empresa agora. Aquela conversa não é sua: não responda, não peça o conteúdo e não trate como "sem resposta".`

const NAO_VERIFIQUEI =
  'ATENÇÃO: não consegui verificar quais conversas estão com atendimento humano agora, então NÃO estou te mostrando o feed nesta chamada — para você não responder por cima de uma pessoa da empresa. Não diga que não chegou mensagem: diga ao gestor que a verificação falhou.'
