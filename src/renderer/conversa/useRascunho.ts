import { useCallback, useRef, useState, useSyncExternalStore } from 'react'
import { flushSync } from 'react-dom'
import type { AnexoSalvo, RascunhoDaConversa } from '#shared/chat'
import type { HillMessage } from '#shared/mensagens'
import { mostrarAviso } from '../pecas/avisos'
import { Salvador } from '../pecas/salvador'
import { lerAnexos, recusaDosGrandes, separarGrandes } from './anexos'

const SO_ANEXOS = 'Veja os arquivos que anexei.'
const NAO_ENVIEI = 'Não consegui enviar. O que você escreveu continua aqui; tente de novo.'
const NAO_ANEXEI = 'Não consegui anexar. Tente de novo.'

export type Guardado = Salvador<RascunhoDaConversa, true>

/** Um só enquanto a página existir: um envio ou um anexo termina também com a tela já fechada. */
let aberto: Guardado | undefined

export async function abrirRascunho(): Promise<Guardado> {
  if (aberto) return aberto
  const guardado = await talvim.chat.rascunho()
  aberto ??= new Salvador(guardado, { salvar: talvim.chat.guardarRascunho })
  return aberto
}

/** O que o gestor está escrevendo: acompanha quem troca de canal ou de tela, e só some quando é enviado. */
export function useRascunho(guardado: Guardado) {
  const ouvir = useCallback(
    (ouvinte: () => void) => {
      guardado.aoMudar = ouvinte
      return () => {
        guardado.aoMudar = () => {}
      }
    },
    [guardado],
  )
  const { texto, anexos, canal } = useSyncExternalStore(ouvir, () => guardado.rascunho).valor
  const mudar = (mudanca: (atual: RascunhoDaConversa) => Partial<RascunhoDaConversa>) => {
    const atual = guardado.rascunho.valor
    guardado.mudar({ ...atual, ...mudanca(atual) })
  }
  const [lendoAnexos, setLendoAnexos] = useState(0)
  const [falha, setFalha] = useState<string>()
  const enviando = useRef(false)

  async function enviar(canal: string, aoGuardar: (mensagem: HillMessage) => void): Promise<void> {
    const vazio = !texto.trim() && anexos.length === 0
    if (vazio || lendoAnexos > 0 || enviando.current) return
    enviando.current = true
    setFalha(undefined)
    const caminhos = anexos.map(({ caminho }) => caminho)
    const mensagem = await talvim.chat.send(canal, texto.trim() || SO_ANEXOS, caminhos).catch((erro) => {
      console.error('[conversa] não consegui enviar a mensagem:', erro)
    })
    // Já na tela quando o próximo Enter vier: antes da pintura ele mandaria o mesmo pedido outra vez.
    flushSync(() => {
      if (!mensagem) return setFalha(NAO_ENVIEI)
      mudar((atual) => ({
        texto: atual.texto.startsWith(texto) ? atual.texto.slice(texto.length) : atual.texto,
        anexos: atual.anexos.filter(({ caminho }) => !caminhos.includes(caminho)),
      }))
      aoGuardar(mensagem)
    })
    enviando.current = false
  }

  async function anexar(arquivos: File[]): Promise<void> {
    const { cabem, grandes } = separarGrandes(arquivos)
    if (grandes.length > 0) mostrarAviso(recusaDosGrandes(grandes))
    if (cabem.length === 0) return
    setFalha(undefined)
    setLendoAnexos((quantas) => quantas + 1)
    try {
      const salvos = await talvim.chat.anexar(await lerAnexos(cabem))
      mudar((atual) => ({ anexos: [...atual.anexos, ...salvos] }))
    } catch (erro) {
      console.error('[conversa] não consegui anexar:', erro)
      setFalha(NAO_ANEXEI)
    }
    setLendoAnexos((quantas) => quantas - 1)
  }

  const setTexto = (novo: string) => mudar(() => ({ texto: novo }))
  const setCanal = (novo: RascunhoDaConversa['canal']) => mudar(() => ({ canal: novo }))
  const remover = ({ caminho }: AnexoSalvo) =>
    mudar((atual) => ({ anexos: atual.anexos.filter((anexo) => anexo.caminho !== caminho) }))

  return {
    canal,
    setCanal,
    texto,
    setTexto,
    anexos,
    lendoAnexos: lendoAnexos > 0,
    falha,
    enviar,
    anexar,
    remover,
  }
}

export type Rascunho = ReturnType<typeof useRascunho>
