import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import type { NaoLidas } from '#shared/chat'
import type { HillMessage } from '#shared/mensagens'
import { numeroDoCanal } from '#shared/numeros'
import { avisarFalha } from '../pecas/avisos'
import { semEmpilhar } from '../pecas/sem-empilhar'
import { useLeitura } from '../pecas/useLeitura'
import {
  comAnteriores,
  comChegada,
  comEnvio,
  comTroca,
  HISTORICO_VAZIO,
  type Historico,
  historicoCom,
  jaRespondida,
  marcadasDe,
} from './historico'
import { prepararTexto } from './Texto'
import { useTrabalho } from './useTrabalho'

/** A conversa de um canal, do abrir ao fechar: cada canal aberto tem a sua. */
export function useConversa(
  canal: string,
  contar: (naoLidas: NaoLidas) => void,
  semSairDoLugar: (mudar: () => void) => void,
) {
  const [historico, setHistorico] = useState(HISTORICO_VAZIO)
  const [soFavoritas, setSoFavoritas] = useState(false)
  const { fazendo, comecou, conferirSeParou } = useTrabalho(canal)
  // O que chega no mesmo instante já encontra a lista certa, sem esperar a pintura.
  const atual = useRef(HISTORICO_VAZIO)
  const mostrar = useCallback((mudanca: Partial<Historico>) => {
    atual.current = { ...atual.current, ...mudanca }
    setHistorico(atual.current)
  }, [])

  /** Com uma altura antiga na tela, as que chegam ficam aqui até a próxima leitura. */
  const guardadas = useRef<HillMessage[]>([])

  const leitura = useLeitura({
    async ler() {
      guardadas.current = []
      const [lidas, marcadas] = await Promise.all([
        talvim.chat.history(canal),
        talvim.chat.marcadas(canal),
        prepararTexto(),
      ])
      // O que chegou durante a leitura é mais novo do que ela.
      const { mensagens, noPassado } = atual.current
      const chegadas = noPassado ? guardadas.current : mensagens
      mostrar({ ...historicoCom(lidas, marcadas, false), mensagens: chegadas.reduce(comChegada, lidas) })
      // Só agora ele as vê, e também as que chegaram durante a leitura.
      talvim.chat.marcarVisto(canal).then(contar, naoContei)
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
      const { mensagens, noPassado } = atual.current
      if (daqui && noPassado) guardadas.current.push(mensagem)
      else if (daqui) mostrar({ mensagens: comChegada(mensagens, mensagem) })
      if (daqui && mensagem.from.kind !== 'gestor') void conferirSeParou()
      if (daqui && !noPassado && (!soFavoritas || mensagem.favorite)) marcarVisto()
      else recontar()
    })
  }, [canal, soFavoritas, contar, conferirSeParou, mostrar])

  useEffect(
    () =>
      talvim.on.feedEncolheu(() => {
        talvim.chat.naoLidas().then(contar, naoContei)
        if (numeroDoCanal(canal) !== null)
          talvim.chat.history(canal).then((mensagens) => mostrar({ mensagens }), naoReli)
      }),
    [canal, contar, mostrar],
  )

  const { reler } = leitura
  const enviada = useCallback(
    (mensagem: HillMessage) => {
      const { mensagens, noPassado } = atual.current
      const lista = comEnvio(noPassado ? guardadas.current : mensagens, mensagem)
      if (noPassado) void reler()
      else mostrar({ mensagens: lista })
      setSoFavoritas(false)
      if (!jaRespondida(lista, mensagem)) comecou()
    },
    [comecou, mostrar, reler],
  )

  const emCadaLista = useCallback(
    (mudar: (lista: HillMessage[]) => HillMessage[]) => {
      const { mensagens, marcadasDeFora } = atual.current
      mostrar({ mensagens: mudar(mensagens), marcadasDeFora: mudar(marcadasDeFora) })
    },
    [mostrar],
  )
  const marcar = useCallback(
    (pedido: Promise<HillMessage | undefined>) => {
      pedido.then(
        (marcada) => marcada && emCadaLista((lista) => comTroca(lista, marcada)),
        avisarFalha('Não consegui marcar esta mensagem. Tente de novo.'),
      )
    },
    [emCadaLista],
  )
  const tirar = useCallback(
    (id: string) => emCadaLista((lista) => lista.filter((mensagem) => mensagem.id !== id)),
    [emCadaLista],
  )
  const esvaziar = useCallback(() => mostrar(HISTORICO_VAZIO), [mostrar])

  const lerAnteriores = useCallback(async () => {
    const [primeira] = atual.current.mensagens
    if (!primeira) return
    const lidas = await talvim.chat
      .history(canal, { antesDe: primeira.id })
      .catch(avisarFalha('Não consegui ler as mensagens anteriores. Tente de novo.'))
    // Senão duas leituras do mesmo ponto repetiriam as mensagens.
    if (!lidas || atual.current.mensagens[0]?.id !== primeira.id) return
    semSairDoLugar(() => flushSync(() => mostrar(comAnteriores(atual.current, lidas))))
  }, [canal, mostrar, semSairDoLugar])

  /** A que foi apagada deixa tudo como está. */
  const alcancar = useCallback(
    async (id: string) => {
      const naTela = () => atual.current.mensagens.some((mensagem) => mensagem.id === id)
      if (naTela()) return
      // Entre as mais novas, ela não pode abrir como se fosse do passado: o que chegasse depois não apareceria.
      if (atual.current.noPassado) await reler()
      if (naTela()) return
      const [lidas, marcadas] = await Promise.all([
        talvim.chat.history(canal, { perto: id }),
        talvim.chat.marcadas(canal),
      ])
      if (lidas.length > 0) flushSync(() => mostrar(historicoCom(lidas, marcadas, true)))
    },
    [canal, mostrar, reler],
  )

  const marcadas = useMemo(() => marcadasDe(historico), [historico])

  return {
    ...historico,
    marcadas,
    lerAnteriores,
    alcancar,
    atual,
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
