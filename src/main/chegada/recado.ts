import { juntarLote, quemDizSer } from '#main/agents/entradas/whatsapp/lote'
import { comQuemContinua } from '#main/agents/entradas/whatsapp/passe'
import { enviarTexto } from '#main/agents/kit/whatsapp/saida'
import { limparTextoDeTerceiro } from '#main/agents/terceiros/citacao'
import { apresentarRemetente } from '#main/agents/terceiros/remetente'
import { numeroDoChatDireto } from '#main/base/chats'
import { semEsperar } from '#main/base/sem-esperar'
import { cortar } from '#main/base/texto'
import { deixarRecado } from '#main/colonia/colonia'
import { colonia } from '#main/equipe/runtimes'
import { store } from '#main/store/store'
import { passarConversaParaHumano } from '#main/whatsapp/passes'
import { atendenteDoMenu } from './atendente'
import type { Recebida } from './recebida'

const TETO_DO_RECADO = 4_000
const NAO_CONFIRMEI = '[recado] não consegui dizer ao contato que o recado foi registrado:'

/** O que o cliente escreve depois de lhe pedirem um recado, mesmo que o menu tenha sido desligado. */
export function receberRecado(recebida: Recebida): boolean {
  const { chatId, texto, slot } = recebida
  return store.recolherRecado(chatId, texto, slot) && entregarRecado(recebida)
}

/** Ele vai a uma pessoa, com o que escreveu, e lê isso. Falso quando não deu para reservar a conversa. */
export function entregarRecado(recebida: Recebida): boolean {
  const { chatId, slot } = recebida
  const obrela = atendenteDoMenu(slot) ?? store.obrelaDoAtendimento()
  const motivo = obrela ? `Deixou um recado: leia na conversa com ${obrela.name}.` : 'Deixou um recado.'
  const pedido = { chatId, slot, por: 'obrela', obrelaId: obrela?.id, motivo, prometido: true } as const
  if (!passarConversaParaHumano(pedido).ok) return false
  if (obrela) deixarRecado(obrela.id, 'Recado de um cliente', textoDoRecado(recebida))
  semEsperar(confirmar(recebida), NAO_CONFIRMEI)
  return true
}

async function confirmar({ chatId, slot }: Recebida): Promise<void> {
  const texto = comQuemContinua('Registrei o seu recado.')
  const saida = await enviarTexto({ de: 'aviso-da-passagem', para: chatId, slot, colonia }, texto)
  if (saida.desfecho !== 'enviado')
    console.error(NAO_CONFIRMEI, 'erro' in saida ? saida.erro : saida.desfecho)
}

function textoDoRecado(recebida: Recebida): string {
  const { quem, chatId, texto, tipo, audioTranscrito } = recebida
  const numero = numeroDoChatDireto(chatId)
  const remetente = quemDizSer(apresentarRemetente({ nomeExibido: quem, chatId }))
  const palavras = limparTextoDeTerceiro(cortar(juntarLote([recebida]), TETO_DO_RECADO))
  // Sem legenda, o texto de uma mídia já é o rótulo dela.
  const rotulo = tipo && !audioTranscrito && texto !== `[${tipo}]` ? [`[${tipo}]`] : []
  const linhas = [...rotulo, ...palavras.split('\n')]
  return [
    `De ${remetente}, ${numero ? `+${numero}` : 'de quem o WhatsApp não mostra o número'}:`,
    linhas.map((linha) => `> ${linha}`).join('\n'),
    'A conversa está com você: responda pelo WhatsApp da empresa no seu celular.',
  ].join('\n\n')
}
