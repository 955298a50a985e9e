import {
  FreioPorContato,
  JANELA_PADRAO_MS,
  textoDoFreio,
  type VereditoDoFreio,
} from '#main/agents/fila/freio'
import { enviarTexto } from '#main/agents/kit/whatsapp/saida'
import { semEsperar } from '#main/base/sem-esperar'
import { colonia, runtimes } from '#main/equipe/runtimes'
import { store } from '#main/store/store'
import { notificarSemVazar } from '#main/tela/notificacoes'
import { TELAS } from '#shared/telas'
import { atendenteDoMenu } from './atendente'
import type { Recebida } from './recebida'

const LIMITE_ATE_O_PRIMEIRO_TIQUE = 30
const NAO_AVISEI = '[freio] não consegui avisar o contato sobre o limite:'

const freio = new FreioPorContato({ limite: LIMITE_ATE_O_PRIMEIRO_TIQUE, janelaMs: JANELA_PADRAO_MS })

/** Conta a mensagem, e diz se ela para aqui. Só a primeira que passa do limite gera avisos. */
export function freiarAbuso(recebida: Recebida): boolean {
  const { tipo, quantas } = contar(recebida.chatId)
  if (tipo !== 'estourou') return tipo === 'calado'

  const atendente = atendenteDoMenu(recebida.slot)
  if (!recebida.emGrupo) semEsperar(avisarOContato(recebida, atendente?.name ?? 'nossa equipe'), NAO_AVISEI)
  avisarOGestor(quantas)
  if (atendente) runtimes.get(atendente.id)?.log('erro', registroDoFreio(quantas))
  return true
}

export function ajustarFreio(): void {
  try {
    freio.ajustar({ limite: store.getConfigAtendimento().limiteMensagensPorHora, janelaMs: JANELA_PADRAO_MS })
  } catch (erro) {
    console.error('[freio] não consegui ler o limite por hora:', erro)
  }
}

/** Na dúvida a mensagem passa: pior é calar um cliente. */
function contar(chatId: string): VereditoDoFreio {
  try {
    if (!store.ehONumeroDoGestor(chatId)) return freio.registrar(chatId)
  } catch (erro) {
    console.error('[freio] falha ao contar a mensagem:', erro)
  }
  return { tipo: 'liberado', quantas: 0 }
}

async function avisarOContato({ chatId, slot }: Recebida, nome: string): Promise<void> {
  const saida = await enviarTexto({ de: 'aplicativo', para: chatId, slot, colonia }, textoDoFreio(nome))
  if (saida.desfecho !== 'enviado') console.error(NAO_AVISEI, 'erro' in saida ? saida.erro : saida.desfecho)
}

function avisarOGestor(quantas: number): void {
  const titulo = 'Um contato mandou mensagens demais'
  notificarSemVazar({
    noWindows: { titulo, corpo: `Abra o ${TELAS.obreleiro}, no canal WhatsApp, para ver qual é.` },
    naJanela: {
      titulo,
      corpo: `${quantas} mensagens na última hora — parei de acionar as Obrelas para esse número e avisei a pessoa. Veja no canal WhatsApp quem é: se for um cliente de verdade, aumente o limite em Configurações › Atendimento; se não for, bloqueie no WhatsApp.`,
    },
  })
}

const registroDoFreio = (quantas: number): string =>
  `Freio de abuso: um contato mandou ${quantas} mensagens na última hora e passou do limite configurado. Parei de acionar as Obrelas para ele nesta hora e o avisei. Quem decide bloquear é você.`
