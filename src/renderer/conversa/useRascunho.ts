import { useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import type { AnexoSalvo } from '#shared/chat'
import type { HillMessage } from '#shared/mensagens'
import { mostrarAviso } from '../pecas/avisos'
import { chaveNaConta, useGuardado } from '../pecas/guardado-da-conta'
import { lerAnexos, recusaDosGrandes, separarGrandes } from './anexos'

const SO_ANEXOS = 'Veja os arquivos que anexei.'
const NAO_ENVIEI = 'Não consegui enviar. O que você escreveu continua aqui; tente de novo.'
const NAO_ANEXEI = 'Não consegui anexar. Tente de novo.'

type Escrito = { texto: string; anexos: AnexoSalvo[] }

const ESCRITO = {
  ler: ({ texto, anexos }: Record<string, unknown>): Escrito => ({
    texto: typeof texto === 'string' ? texto : '',
    anexos: Array.isArray(anexos) ? anexos.filter(ehAnexo) : [],
  }),
  vazio: ({ texto, anexos }: Escrito) => !texto && anexos.length === 0,
}

/** O que o gestor está escrevendo: acompanha quem troca de canal ou de tela, e só some quando é enviado. */
export function useRascunho(contaId: string) {
  const [{ texto, anexos }, mudar] = useGuardado(chaveNaConta('talvim:rascunho-conversa', contaId), ESCRITO)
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
  const remover = ({ caminho }: AnexoSalvo) =>
    mudar((atual) => ({ anexos: atual.anexos.filter((anexo) => anexo.caminho !== caminho) }))

  return { texto, setTexto, anexos, lendoAnexos: lendoAnexos > 0, falha, enviar, anexar, remover }
}

export type Rascunho = ReturnType<typeof useRascunho>

function ehAnexo(bruto: unknown): bruto is AnexoSalvo {
  const { nome, caminho } = (bruto ?? {}) as Partial<AnexoSalvo>
  return typeof nome === 'string' && typeof caminho === 'string'
}
