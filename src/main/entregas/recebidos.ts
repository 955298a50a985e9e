import { lstatSync, readdirSync } from 'node:fs'
import { mkdir } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { apagarTudo } from '#main/base/apagar'
import { apara, primeirosCaracteres } from '#main/base/texto'
import { gravacaoDoClienteTravada } from '#main/base/trava'
import { extensaoReal } from '#main/caminhos/escrita'
import { pastaDosArquivosDoGestor, pastaRecebidos } from '#main/conta/conta'
import type { EventoWhatsApp } from '#main/integrations/eventos-do-whatsapp'
import { baixarMidiaWhatsApp, MidiaAcimaDoTeto } from '#main/integrations/whatsapp'
import { semSobraNoFim } from '#main/plataforma/caminhos/caminhos-do-windows'
import { RETENCAO_FEED_MS } from '#main/store/retencao/retencao'
import { anotarRecebido, esquecerRecebido } from './recebidos-de'
import { gravarSemSubstituir } from './sem-substituir'

/** `nome` é o que o remetente escreveu, sem limpeza nenhuma. */
export type ArquivoRecebido = { caminho: string; nome: string; bytes: number }

type MensagemComMidia = Pick<EventoWhatsApp, 'from' | 'midia' | 'midiaNome' | 'slot'>

const EXTENSOES_DE_TERCEIRO = new Set(['pdf', 'jpg', 'jpeg', 'png'])
const TETO_RECEBIDO = 8 * 1024 * 1024
const TETO_DO_ROTULO = 40
const TETO_DA_EXTENSAO = 16

/** Quantas vezes a pasta foi esvaziada: o que começou a baixar antes de uma delas não fica. */
let limpezas = 0

/** Nunca rejeita: sem o arquivo, a mensagem segue só com o texto. */
export async function baixarRecebido(
  mensagem: MensagemComMidia,
  doGestor: boolean,
): Promise<ArquivoRecebido | null> {
  const noServico = apara(mensagem.midia)
  if (!noServico) return null
  const nome = apara(mensagem.midiaNome) || noServico
  if (!doGestor && !EXTENSOES_DE_TERCEIRO.has(extensaoReal(nome))) {
    return semArquivo(
      `[recebido] não baixei: extensão .${extensaoLimpa(nome)} não está liberada para quem não é o gestor`,
    )
  }
  try {
    const limpezasNoComeco = limpezas
    const dados = await baixarMidiaWhatsApp(noServico, mensagem.slot, TETO_RECEBIDO)
    if (!dados)
      return semArquivo('[recebido] o arquivo já não estava no servidor (mídia fica poucos minutos)')
    if (gravacaoDoClienteTravada())
      return semArquivo('[recebido] download terminou depois da trava da troca de conta — descartado')

    const pasta = doGestor ? pastaDosArquivosDoGestor() : pastaRecebidos()
    await mkdir(pasta, { recursive: true })
    const caminho = await gravarSemSubstituir(pasta, nomeNoDisco(nome, doGestor), dados)
    if (limpezas !== limpezasNoComeco) {
      apagar(caminho)
      return semArquivo('[recebido] download terminou depois da limpeza do WhatsApp — descartado')
    }
    if (!doGestor) anotarRecebido(caminho, mensagem.from)
    console.log(
      `[recebido] guardei ${dados.length} bytes em ${basename(caminho)}${doGestor ? ' (do gestor)' : ''}`,
    )
    return { caminho, nome, bytes: dados.length }
  } catch (erro) {
    if (erro instanceof MidiaAcimaDoTeto)
      return semArquivo(`[recebido] não guardei: ${erro.tamanho} bytes passa do teto`)
    console.error('[recebido] não consegui baixar o arquivo do WhatsApp:', erro)
    return null
  }
}

/** Tudo o que terceiros mandaram; responde quantos arquivos saíram. */
export function apagarRecebidos(): number {
  limpezas++
  return apagarOsQue(
    () => true,
    (erro) => console.error('[recebido] não consegui apagar um arquivo recebido:', erro),
  )
}

/** Conta da última mudança, e não da chegada: o arquivo em uso não vence no meio da conversa. */
export function podarRecebidos(agora = Date.now()): number {
  // O que o disco não soltou agora sai na próxima volta.
  return apagarOsQue((caminho) => agora - lstatSync(caminho).mtimeMs >= RETENCAO_FEED_MS)
}

function semArquivo(linha: string): null {
  console.log(linha)
  return null
}

/** O nome é escolhido por quem manda: nada dele pode mudar a pasta nem esconder outra extensão. */
function nomeNoDisco(nome: string, doGestor: boolean): string {
  const extensao = extensaoLimpa(nome)
  const semExtensao = extensaoReal(nome) ? semSobraNoFim(nome).replace(/\.[^.]*$/, '') : nome
  // O iPhone manda cada acento solto da letra.
  const limpo = semExtensao.normalize('NFC').replace(/[^\p{L}\p{N} ._-]/gu, '')
  // O do gestor pode ser repassado, e quem o recebe lê este nome.
  const rotulo =
    primeirosCaracteres(doGestor ? limpo : limpo.replace(/ +/g, '-'), TETO_DO_ROTULO).replace(/\.+$/, '') ||
    'arquivo'
  return extensao ? `${rotulo}.${extensao}` : rotulo
}

const extensaoLimpa = (nome: string): string =>
  extensaoReal(nome)
    .replace(/[^a-z0-9]/g, '')
    .slice(0, TETO_DA_EXTENSAO)

function apagarOsQue(deveSair: (caminho: string) => boolean, aoFalhar?: (erro: unknown) => void): number {
  let apagados = 0
  for (const caminho of listarRecebidos()) {
    try {
      if (!deveSair(caminho)) continue
      apagar(caminho)
      apagados++
    } catch (erro) {
      aoFalhar?.(erro)
    }
  }
  return apagados
}

function listarRecebidos(): string[] {
  const pasta = pastaRecebidos()
  try {
    return readdirSync(pasta).map((nome) => join(pasta, nome))
  } catch {
    // A pasta só nasce com o primeiro arquivo.
    return []
  }
}

function apagar(caminho: string): void {
  apagarTudo(caminho)
  esquecerRecebido(caminho)
}
