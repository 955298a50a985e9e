import { registrarQueNaoAtendeu } from '#main/agents/entradas/no-relatorio'
import { comoEstavaParada, porQueEstaParada } from '#main/agents/execucao/parada'
import type { Lote } from '#main/agents/fila/fila'
import { pedidoDaChamadaNoGrupo } from '#main/agents/prompt/whatsapp/chamada-no-grupo'
import type { Execucao } from '#main/agents/runtime/contratos'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { procurarONomeDoGrupo } from '#main/whatsapp/nome-do-grupo'
import type { PorQueParou } from '#main/whatsapp/por-que-parou'
import type { Ant } from '#shared/obrelas'
import { deixouDeLado, runAteEnviar } from './ate-enviar'
import { equipeDiante } from './colegas'
import { falasComAnexos, lembrarDaChegada, trouxeArquivo } from './execucao-do-contato'
import { enfileirarWhatsApp } from './fila'
import { nomeEntreAspas, quemFalou, temAudio } from './lote'
import type { MensagemDoContato } from './mensagem'
import { nomeLimpoDoGrupo } from './onde'
import { conversaSaiuDeMim } from './reconferencia'
import { semDeixarEmSilencio } from './sem-silencio'

/** `chamadas`: todas as que a mesma mensagem chamou, e ela entre elas. */
type ChamadaNoGrupo = MensagemDoContato & { chamadas: Ant[] }

/** Ser chamada pelo nome basta: as ordens permanentes não são consultadas. */
export async function atenderChamadaNoGrupo(
  runtime: AntRuntime,
  chamada: ChamadaNoGrupo,
): Promise<PorQueParou | undefined> {
  const { chatId } = chamada
  const remetente = lembrarDaChegada(runtime, chamada)
  if (!runtime.isRunning()) {
    runtime.log(
      'whatsapp-recebido',
      'contato',
      `${comoEstavaParada(runtime.ant)} — foi chamada pelo nome ${noGrupo(chatId)}, e não atendeu.`,
    )
    return porQueEstaParada(runtime.ant)
  }
  return enfileirarWhatsApp(runtime, {
    mensagem: chamada,
    rodar: processarChamadaNoGrupo,
    quem: nomeEntreAspas(remetente),
    mudo: true,
  })
}

async function processarChamadaNoGrupo(
  runtime: AntRuntime,
  lote: Lote<ChamadaNoGrupo>,
): Promise<PorQueParou | undefined> {
  const [{ chatId, slot }] = lote
  await procurarONomeDoGrupo({ chatId, slot })
  const parou = conversaSaiuDeMim(runtime, { chatId, slot })
  if (parou) return parou

  const grupo = nomeLimpoDoGrupo(chatId)
  const falas = falasComAnexos(runtime, lote)
  const equipe = equipeDiante(runtime.ant, slot, { juntas: lote.flatMap(({ chamadas }) => chamadas) })
  const pedido = pedidoDaChamadaNoGrupo({ chatId, grupo, falas, equipe })
  const quem = quemFalou(falas)
  const servido = { tipo: 'chamada-no-grupo', chatId, slot, temAudio: temAudio(lote), quem } as const
  const execucao = await runAteEnviar(runtime, pedido, servido, { leArquivo: trouxeArquivo(falas) })
  await semDeixarEmSilencio(runtime, { chatId, slot }, falas, execucao)
  if (!execucao.ok) {
    registrarQueNaoAtendeu(runtime, 'falha', `Não consegui atender a chamada ${noGrupo(chatId)}`, execucao)
    return execucao.respondeuAoChat ? undefined : execucao.parou
  }
  const [oQueHouve, parouPorque] = comoTerminou(execucao)
  runtime.log(
    'whatsapp-recebido',
    'contato',
    `${umGrupo(chatId)}: ${quem} a chamou pelo nome, e ${oQueHouve}.`,
  )
  return parouPorque
}

function comoTerminou(execucao: Execucao): [oQueHouve: string, porque?: PorQueParou] {
  if (execucao.respondeuAoChat) return ['ela atendeu']
  if (execucao.envioSemSucesso === 'ja-respondido') return ['uma colega já tinha respondido']
  // Quem escreveu não esperava nada dela.
  if (deixouDeLado(execucao)) return ['ela entendeu que não era com ela', 'despedida']
  return ['ela terminou sem responder', 'terminou-sem-enviar']
}

const noGrupo = (chatId: string): string =>
  nomeLimpoDoGrupo(chatId) ? `no grupo "${nomeLimpoDoGrupo(chatId)}"` : 'em um grupo'
const umGrupo = (chatId: string): string =>
  nomeLimpoDoGrupo(chatId) ? `Grupo "${nomeLimpoDoGrupo(chatId)}"` : 'Em um grupo'
