import { useCallback, useEffect, useRef, useState } from 'react'
import type { NaoLidas } from '#shared/chat'
import type { HillMessage } from '#shared/mensagens'
import { numeroDoCanal } from '#shared/numeros'
import { avisarFalha } from '../pecas/avisos'
import { semEmpilhar } from '../pecas/sem-empilhar'
import { useLeitura } from '../pecas/useLeitura'
import { comChegada, comEnvio, comTroca, jaRespondida } from './historico'
import { prepararTexto } from './Texto'
import { useTrabalho } from './useTrabalho'

/** A conversa de um canal, do abrir ao fechar: cada canal aberto tem a sua. */
export function useConversa(canal: string, contar: (naoLidas: NaoLidas) => void) {
  const [mensagens, setMensagens] = useState<HillMessage[]>([])
  const [soFavoritas, setSoFavoritas] = useState(false)
  const { fazendo, comecou, conferirSeParou } = useTrabalho(canal)
  // O que chega no mesmo instante já encontra a lista certa, sem esperar a pintura.
  const atuais = useRef<HillMessage[]>([])
  const mostrar = useCallback((lista: HillMessage[]) => {
    atuais.current = lista
    setMensagens(lista)
  }, [])

  const leitura = useLeitura({
    async ler() {
      talvim.chat.marcarVisto(canal).then(contar, naoContei)
      const [historico] = await Promise.all([talvim.chat.history(canal), prepararTexto()])
      // O que chegou durante a leitura é mais novo do que ela.
      mostrar(atuais.current.reduce(comChegada, historico))
      return true
    },
    rastro: '[conversa] não consegui ler as mensagens',
  })

  useEffect(() => {
    // Cada contagem percorre o histórico inteiro: uma leva de mensagens não pede uma para cada.
    const marcarVisto = semEmpilhar(() => talvim.chat.marcarVisto(canal).then(contar, naoContei))
    const recontar = semEmpilhar(() => talvim.chat.naoLidas().then(contar, naoContei))
    return talvim.on.message((mensagem) => {
      const daqui = mensagem.channelId === canal
      if (daqui) {
        mostrar(comChegada(atuais.current, mensagem))
        if (mensagem.from.kind !== 'gestor') void conferirSeParou()
      }
      if (daqui && (!soFavoritas || mensagem.favorite)) marcarVisto()
      else recontar()
    })
  }, [canal, soFavoritas, contar, conferirSeParou, mostrar])

  useEffect(
    () =>
      talvim.on.feedEncolheu(() => {
        talvim.chat.naoLidas().then(contar, naoContei)
        if (numeroDoCanal(canal) !== null) talvim.chat.history(canal).then(mostrar, naoReli)
      }),
    [canal, contar, mostrar],
  )

  const enviada = useCallback(
    (mensagem: HillMessage) => {
      const lista = comEnvio(atuais.current, mensagem)
      mostrar(lista)
      setSoFavoritas(false)
      if (!jaRespondida(lista, mensagem)) comecou()
    },
    [comecou, mostrar],
  )

  const marcar = useCallback(
    (pedido: Promise<HillMessage | undefined>) => {
      pedido.then(
        (marcada) => marcada && mostrar(comTroca(atuais.current, marcada)),
        avisarFalha('Não consegui marcar esta mensagem. Tente de novo.'),
      )
    },
    [mostrar],
  )

  const tirar = useCallback(
    (id: string) => mostrar(atuais.current.filter((mensagem) => mensagem.id !== id)),
    [mostrar],
  )
  const esvaziar = useCallback(() => mostrar([]), [mostrar])

  return {
    mensagens,
    atuais,
    leitura,
    soFavoritas,
    setSoFavoritas,
    fazendo,
    conferirSeParou,
    enviada,
    marcar,
    tirar,
    esvaziar,
  }
}

const naoContei = (erro: unknown) => console.error('[conversa] não consegui contar as não lidas:', erro)
const naoReli = (erro: unknown) => console.error('[conversa] não consegui reler o feed:', erro)
