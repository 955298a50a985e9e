import { avisoEspacado } from '#main/base/aviso-espacado'
import { semFalhar } from '#main/base/erros'
import { semEsperar } from '#main/base/sem-esperar'
import { servicoResponde } from '#main/integrations/conta-no-servico'
import { aplicativoFechando } from '#main/plataforma/ciclo/ciclo'
import { notify } from '#main/tela/notificacoes'
import { diaLocal } from '#shared/dias'
import type { Tarefa } from '#shared/tarefas'
import {
  chatDaEntrega,
  contarAsQueCairam,
  contarAsQuePerderamODia,
  contarOQueFaltou,
  temOQueContar,
  temQuemFaca,
} from './desfecho'
import { estaRodando, executar, liberar, reservar } from './execucao'
import { deveRodar } from './horario'
import { listarTarefas, mudarTarefas } from './tarefas'

const MINUTO = 60_000
const FOLGA_NA_VIRADA = 500

const avisarDoDisco = avisoEspacado()

export function iniciarTarefas(): void {
  const conferir = () => semEsperar(tiqueDasTarefas(), '[tarefas] o tique falhou:')
  const conferirAgoraENaVirada = () => {
    conferir()
    // Um intervalo que escorrega pula um minuto do relógio, e o das 23:59 não teria outro depois.
    setTimeout(conferir, MINUTO - (Date.now() % MINUTO) + FOLGA_NA_VIRADA).unref()
  }
  semFalhar(contarAsQueCairam, '[tarefas] não contei as que caíram com o aplicativo:')
  conferirAgoraENaVirada()
  setInterval(conferirAgoraENaVirada, MINUTO).unref()
}

export async function tiqueDasTarefas(): Promise<void> {
  if (aplicativoFechando()) return
  const agora = new Date()
  contarAsQuePerderamODia(agora)
  const esperam = listarTarefas().some((tarefa) => temOQueContar(tarefa) || vezDela(tarefa, agora) !== 'nao')
  if (!esperam) return

  const haInternet = await servicoResponde()
  // Reservada na saída, a tarefa gastaria o dia sem rodar.
  if (aplicativoFechando()) return
  if (!haInternet) return anotarQueFaltou(agora)
  contarOQueFaltou()
  for (const tarefa of listarTarefas()) {
    const vez = vezDela(tarefa, agora)
    if (vez === 'nao' || !reservarOuAvisar(tarefa, agora)) continue
    const entrega = chatDaEntrega(tarefa) ? ' com entrega no WhatsApp' : ''
    console.log(`[tarefas] rodando "${tarefa.nome}" (${vez})${entrega}`)
    void executar(tarefa, vez).then((rodada) => liberar(tarefa, rodada))
  }
}

const vezDela = (tarefa: Tarefa, agora: Date) =>
  temQuemFaca(tarefa) && !estaRodando(tarefa.id) ? deveRodar(tarefa, agora) : 'nao'

/** Ela continua devida até o fim do dia, e a tela e o resultado dizem por que atrasou. */
function anotarQueFaltou(agora: Date): void {
  const diaSemInternet = diaLocal(agora)
  mudarTarefas(
    (tarefa) => tarefa.diaSemInternet !== diaSemInternet && vezDela(tarefa, agora) !== 'nao',
    (tarefa) => ({ ...tarefa, diaSemInternet }),
  )
}

/** Sem a reserva no disco ela rodaria de novo na próxima abertura: espera o tique seguinte. */
function reservarOuAvisar({ id, nome }: Tarefa, agora: Date): boolean {
  try {
    return reservar(id, agora)
  } catch (erro) {
    console.error(`[tarefas] não reservei o dia de "${nome}":`, erro)
    avisarDoDisco(() =>
      notify(
        'Uma tarefa agendada está esperando',
        `Não rodei "${nome}" porque o disco não aceitou a gravação. Veja se ele está cheio; tento de novo a cada minuto.`,
      ),
    )
    return false
  }
}
