import { FORA_DO_WHATSAPP } from '#shared/numeros'
import { useLeitura } from '../pecas/useLeitura'

const PERIODO = 15_000

const SEM_O_SERVICO = 'OFFLINE'

/** Os números em que ninguém é atendido: não estão em celular nenhum, ou as mensagens não chegam. Enquanto não se sabe, nenhum. */
export function useForaDoWhatsApp() {
  const status = useLeitura({
    ler: talvim.numeros.status,
    relerCom: talvim.on.antsChanged,
    aCada: PERIODO,
    rastro: '[numeros] não consegui ler se o WhatsApp está conectado',
  })
  const { valor: monitor } = useLeitura({
    ler: talvim.whatsapp.monitor,
    ouvir: talvim.on.monitor,
    aCada: PERIODO,
    rastro: '[numeros] não consegui ler como está a conexão ao vivo',
  })
  const { valor = [] } = status
  // A primeira tentativa quase sempre a traz de volta.
  const semLigacao = monitor?.aoVivo === false && (monitor.tentativas > 1 || monitor.chaveRecusada === true)
  const todos = (estados: string[]) =>
    valor.length > 0 && valor.every(({ status }) => estados.includes(status))
  return {
    status,
    monitor,
    fora: valor
      .filter(({ status }) => semLigacao || status === SEM_O_SERVICO || FORA_DO_WHATSAPP.includes(status))
      .map(({ slot }) => slot),
    /** Os que alguém tirou, quase sempre pelo celular. */
    sairam: valor.filter(({ saiu }) => saiu).map(({ slot }) => slot),
    nenhumConectado: todos(FORA_DO_WHATSAPP),
    semConexao: semLigacao || todos([SEM_O_SERVICO]),
    chaveRecusada: monitor?.chaveRecusada === true,
  }
}
