import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import type { NaoLidas } from '#shared/chat'
import type { HillMessage } from '#shared/mensagens'
import { numeroDoCanal } from '#shared/numeros'
import { avisarFalha } from '../pecas/avisos'
import { semEmpilhar } from '../pecas/sem-empilhar'
import { useLeitura } from '../pecas/useLeitura'
import {
  aEspera,
  comAnteriores,
  comChegada,
  comEnvio,
  comMensagem,
  comSeguintes,
  comTroca,
  HISTORICO_VAZIO,
  type Historico,
  historicoCom,
  jaRespondida,
  marcadasDe,
  POR_LER,
} from './historico'
import { prepararTexto } from './Texto'
import { useRolagem } from './useRolagem'
import { useTrabalho } from './useTrabalho'

/** A conversa de um canal, do abrir ao fechar: cada canal aberto tem a sua. */
export function useConversa(canal: string, contar: (naoLidas: NaoLidas) => void) {
  const rolagem = useRolagem()
  const { acompanhar, semSairDoLugar } = rolagem
  const [historico, setHistorico] = useState(POR_LER)
  const [soFavoritas, setSoFavoritas] = useState(false)
  const { fazendo, comecou, conferirSeParou } = useTrabalho(canal)
  // O que chega no mesmo instante já encontra a lista certa, sem esperar a pintura.
  const atual = useRef(POR_LER)
  const mostrar = useCallback((mudanca: Partial<Historico>) => {
    atual.current = { ...atual.current, ...mudanca }
    setHistorico(atual.current)
  }, [])

  const mostrarLido = useCallback(
    (lido: Historico, chegadas: HillMessage[]) => {
      if (lido.noPassado) return mostrar(lido)
      mostrar({ ...lido, mensagens: chegadas.reduce(comChegada, lido.mensagens) })
      // Só agora ele as vê, e também as que chegaram durante a leitura.
      talvim.chat.marcarVisto(canal).then(contar, naoContei)
    },
    [canal, contar, mostrar],
  )

  const leitura = useLeitura({
    async ler() {
      const pedido = Promise.all([talvim.chat.history(canal), talvim.chat.marcadas(canal), prepararTexto()])
      const [[lidas, marcadas], chegadas] = await comAsQueChegam(canal, pedido)
      // Outra leitura pode ter alcançado as mais novas antes, e a lista já ter o que ele enviou depois.
      if (atual.current.noPassado) mostrarLido(historicoCom(lidas, marcadas), chegadas)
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
      const { noPassado } = atual.current
      if (daqui) mostrar(comMensagem(atual.current, mensagem))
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
  const voltarAoFim = useCallback(async () => {
    if (atual.current.noPassado) await reler()
    acompanhar()
  }, [acompanhar, reler])

  const enviada = useCallback(
    async (mensagem: HillMessage) => {
      setSoFavoritas(false)
      // Sem espera quando a lista já tem as mais novas: o próximo Enter precisa encontrá-la pronta.
      if (atual.current.noPassado) await reler()
      acompanhar()
      const lista = comEnvio(atual.current.mensagens, mensagem)
      if (!atual.current.noPassado) mostrar({ mensagens: lista })
      if (!jaRespondida(lista, mensagem)) comecou()
    },
    [acompanhar, comecou, mostrar, reler],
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
    semSairDoLugar('comeco', () => flushSync(() => mostrar(comAnteriores(atual.current, lidas))))
  }, [canal, mostrar, semSairDoLugar])

  const lerSeguintes = useCallback(async () => {
    const ultima = atual.current.mensagens.at(-1)
    if (!ultima) return
    const lido = await comAsQueChegam(canal, talvim.chat.history(canal, { depoisDe: ultima.id })).catch(
      avisarFalha('Não consegui ler as mensagens seguintes. Tente de novo.'),
    )
    if (!lido || !atual.current.noPassado || atual.current.mensagens.at(-1)?.id !== ultima.id) return
    const [lidas, chegadas] = lido
    semSairDoLugar('fim', () => flushSync(() => mostrarLido(comSeguintes(atual.current, lidas), chegadas)))
  }, [canal, mostrarLido, semSairDoLugar])

  /** A que foi apagada deixa tudo como está. */
  const alcancar = useCallback(
    async (id: string) => {
      if (atual.current.mensagens.some((mensagem) => mensagem.id === id)) return
      const pedido = Promise.all([talvim.chat.history(canal, { perto: id }), talvim.chat.marcadas(canal)])
      const [[lidas, marcadas], chegadas] = await comAsQueChegam(canal, pedido)
      if (lidas.length > 0) flushSync(() => mostrarLido(historicoCom(lidas, marcadas, id), chegadas))
    },
    [canal, mostrarLido],
  )

  const marcadas = useMemo(() => marcadasDe(historico), [historico])
  const favoritas = useMemo(() => marcadas.filter(({ favorite }) => favorite), [marcadas])

  return {
    ...historico,
    rolagem,
    favoritas,
    fixadas: marcadas.filter(({ pinned }) => pinned),
    aEspera: useMemo(() => aEspera(historico), [historico]),
    visiveis: soFavoritas ? favoritas : historico.mensagens,
    /** As mais novas ficaram fora da lista. */
    faltamNovas: historico.noPassado && !soFavoritas,
    lerAnteriores,
    lerSeguintes,
    voltarAoFim,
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

export type ConversaAberta = ReturnType<typeof useConversa>

/** O que chega durante uma leitura é mais novo do que ela. */
async function comAsQueChegam<T>(canal: string, pedido: Promise<T>): Promise<[T, HillMessage[]]> {
  const chegadas: HillMessage[] = []
  const parar = talvim.on.message((mensagem) => {
    if (mensagem.channelId === canal) chegadas.push(mensagem)
  })
  return [await pedido.finally(parar), chegadas]
}

const naoContei = (erro: unknown) => console.error('[conversa] não consegui contar as não lidas:', erro)
const naoReli = (erro: unknown) => console.error('[conversa] não consegui reler o feed:', erro)
