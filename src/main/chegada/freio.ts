import { criarCorrenteDeEntrega } from '#main/agents/fila/corrente'
import {
  FreioPorContato,
  JANELA_PADRAO_MS,
  TEXTO_DO_FREIO,
  type VereditoDoFreio,
} from '#main/agents/fila/freio'
import { expirou } from '#main/base/chats'
import { runtimes } from '#main/equipe/runtimes'
import { store } from '#main/store/store'
import { notificarSemVazar } from '#main/tela/notificacoes'
import { canalDoNumero } from '#shared/numeros'
import { CAMINHOS, TELAS } from '#shared/telas'
import { atendenteDoMenu } from './atendente'
import { avisarQuemEscreveu } from './aviso-do-aplicativo'
import { porQueNaoSegue } from './portoes'
import { entregarRecado } from './recado'
import type { Recebida } from './recebida'
import { frearUmaVez } from './vistas'

const LIMITE_ATE_O_PRIMEIRO_TIQUE = 30
const LIBERADO: VereditoDoFreio = { tipo: 'liberado', quantas: 0 }
const NAO_AVISEI = '[freio] não consegui avisar o contato sobre o limite:'
const O_QUE_FAZER = `Veja no canal WhatsApp quem é: se for um cliente de verdade, aumente o limite em ${CAMINHOS.atendimento}; se não for, bloqueie no WhatsApp.`

type Alcance = 'avisado' | 'sem-aviso' | 'em-grupo'

const NA_JANELA: Record<Alcance, (quantas: number) => string> = {
  avisado: (quantas) =>
    `${quantas} mensagens na última hora — parei de acionar as Obrelas para esse número e avisei a pessoa.`,
  'sem-aviso': (quantas) =>
    `${quantas} mensagens na última hora — parei de acionar as Obrelas para esse número, mas não consegui avisar a pessoa.`,
  'em-grupo': (quantas) =>
    `${quantas} mensagens em grupos na última hora — parei de acionar as Obrelas para o que essa pessoa escreve neles. Ela não foi avisada, e os outros do grupo continuam atendidos.`,
}

const NO_RELATORIO: Record<Alcance, string> = {
  avisado: 'Parei de acionar as Obrelas para ele nesta hora e o avisei.',
  'sem-aviso': 'Parei de acionar as Obrelas para ele nesta hora, mas não consegui avisá-lo.',
  'em-grupo': 'Parei de acionar as Obrelas para o que ele escreve em grupos nesta hora, sem avisá-lo.',
}

const freio = new FreioPorContato({ limite: LIMITE_ATE_O_PRIMEIRO_TIQUE, janelaMs: JANELA_PADRAO_MS })

/** A conversa só passa para uma pessoa depois de o aviso sair: o passe o barraria. */
const avisos = criarCorrenteDeEntrega((erro) => console.error(NAO_AVISEI, erro))

/** Conta a mensagem, e diz se ela para aqui. A que vem depois do aviso vai a uma pessoa, como ele promete. */
export function freiarAbuso(recebida: Recebida): boolean {
  return frearUmaVez(recebida.evento, () => {
    const { tipo, quantas } = contar(recebida)
    if (tipo === 'estourou') avisos.encadear(recebida.chatId, () => avisarDoFreio(recebida, quantas))
    if (tipo === 'calado' && !recebida.emGrupo)
      avisos.encadear(recebida.chatId, () => {
        if (!porQueNaoSegue(recebida, 'passou-para-humano')) entregarRecado(recebida)
      })
    return tipo !== 'liberado'
  })
}

export function ajustarFreio(): void {
  try {
    freio.ajustar({ limite: store.getConfigAtendimento().limiteMensagensPorHora, janelaMs: JANELA_PADRAO_MS })
  } catch (erro) {
    console.error('[freio] não consegui ler o limite por hora:', erro)
  }
}

/** Na dúvida a mensagem passa: pior é calar um cliente. */
function contar(recebida: Recebida): VereditoDoFreio {
  try {
    // O que esperou o computador acordar chega todo junto, e não é da última hora.
    const { escritaEm } = recebida
    if (escritaEm && expirou(escritaEm, Date.now(), JANELA_PADRAO_MS)) return LIBERADO
    if (!store.ehONumeroDoGestor(recebida.autor)) return freio.registrar(quemConta(recebida))
  } catch (erro) {
    console.error('[freio] falha ao contar a mensagem:', erro)
  }
  return LIBERADO
}

/** Em um grupo conta quem escreveu, somados todos os grupos: um só não cala os outros, nem escapa criando mais um. */
const quemConta = ({ emGrupo, autor, chatId }: Recebida): string =>
  emGrupo ? `em grupos|${autor || chatId}` : chatId

/** O gestor só ouve que a pessoa foi avisada depois que o aviso saiu mesmo. */
async function avisarDoFreio(recebida: Recebida, quantas: number): Promise<void> {
  const atendente = atendenteDoMenu(recebida.slot)
  const alcance = await avisarAPessoa(recebida)
  const titulo = 'Um contato mandou mensagens demais'
  notificarSemVazar({
    noWindows: { titulo, corpo: `Abra o ${TELAS.obreleiro}, no canal WhatsApp, para ver qual é.` },
    naJanela: { titulo, corpo: `${NA_JANELA[alcance](quantas)} ${O_QUE_FAZER}` },
    vai: { tela: 'obreleiro', onde: canalDoNumero(recebida.slot) },
  })
  if (!atendente) return
  const registro = `Freio de abuso: um contato mandou ${quantas} mensagens na última hora e passou do limite configurado. ${NO_RELATORIO[alcance]} Quem decide bloquear é você.`
  runtimes.get(atendente.id)?.log('erro', 'ninguem', registro)
}

async function avisarAPessoa(recebida: Recebida): Promise<Alcance> {
  // No grupo todos o leriam.
  if (recebida.emGrupo) return 'em-grupo'
  return (await avisarQuemEscreveu(recebida, TEXTO_DO_FREIO, NAO_AVISEI)) ? 'avisado' : 'sem-aviso'
}
