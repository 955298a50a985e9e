import { avisoEspacado } from '#main/base/aviso-espacado'
import { semFalhar } from '#main/base/erros'
import { aplicativoFechando } from '#main/plataforma/ciclo/ciclo'
import { notify } from '#main/tela/notificacoes'
import type { Tarefa } from '#shared/tarefas'
import { chatDaEntrega, contarAsQueCairam, executar, liberar, reservar, temQuemFaca } from './execucao'
import { deveRodar } from './horario'
import { listarTarefas } from './tarefas'

const MINUTO = 60_000
const FOLGA_NA_VIRADA = 500

const avisarDoDisco = avisoEspacado()

export function iniciarTarefas(): void {
  const conferir = () => semFalhar(tiqueDasTarefas, '[tarefas] o tique falhou:')
  const conferirAgoraENaVirada = () => {
    conferir()
    // Um intervalo que escorrega pula um minuto do relógio, e o das 23:59 não teria outro depois.
    setTimeout(conferir, MINUTO - (Date.now() % MINUTO) + FOLGA_NA_VIRADA).unref()
  }
  semFalhar(contarAsQueCairam, '[tarefas] não contei as que caíram com o aplicativo:')
  conferirAgoraENaVirada()
  setInterval(conferirAgoraENaVirada, MINUTO).unref()
}

export function tiqueDasTarefas(): void {
  // Reservada na saída, a tarefa gastaria o dia sem rodar.
  if (aplicativoFechando()) return
  const agora = new Date()
  for (const tarefa of listarTarefas()) {
    const vez = deveRodar(tarefa, agora)
    if (vez === 'nao' || !temQuemFaca(tarefa) || !reservarOuAvisar(tarefa, agora)) continue
    const entrega = chatDaEntrega(tarefa) ? ' com entrega no WhatsApp' : ''
    console.log(`[tarefas] rodando "${tarefa.nome}" (${vez})${entrega}`)
    void executar(tarefa, vez).then(() => liberar(tarefa.id))
  }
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
        `Não rodei "${nome}" porque não consegui gravar neste computador. Veja se o disco está cheio; eu tento de novo a cada minuto.`,
      ),
    )
    return false
  }
}
