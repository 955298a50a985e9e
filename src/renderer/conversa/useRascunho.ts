import { useCallback, useRef, useState, useSyncExternalStore } from 'react'
import { flushSync } from 'react-dom'
import { lugarDoAnexo } from '#shared/anexos'
import type { AnexoSalvo, Escrito, RascunhoDaConversa } from '#shared/chat'
import type { HillMessage } from '#shared/mensagens'
import { mostrarAviso } from '../pecas/avisos'
import { Salvador } from '../pecas/salvador'
import { lerAnexos, recusaDosGrandes, separarGrandes } from './anexos'

const SO_ANEXOS = 'Veja os arquivos que anexei.'
const NAO_ENVIEI = 'Não consegui enviar. O que você escreveu continua aqui; tente de novo.'
const NAO_ANEXEI = 'Não consegui anexar. Tente de novo.'

const NADA: Escrito = { texto: '', anexos: [] }

export type Guardado = Salvador<RascunhoDaConversa, true>

/** Um só enquanto a página existir: um envio ou um anexo termina também com a tela já fechada. */
let aberto: Guardado | undefined

export async function abrirRascunho(canal?: string): Promise<Guardado> {
  const guardado = aberto ? aberto.rascunho.valor : await talvim.chat.rascunho()
  aberto ??= new Salvador(guardado, { salvar: talvim.chat.guardarRascunho })
  if (canal) aberto.mudar({ ...aberto.rascunho.valor, canal: { id: canal, nome: '' } })
  return aberto
}

/** O que o gestor escreve em cada conversa, e a que ele tem aberta. */
export function useRascunhos(guardado: Guardado) {
  const ouvir = useCallback(
    (ouvinte: () => void) => {
      guardado.aoMudar = ouvinte
      return () => {
        guardado.aoMudar = () => {}
      }
    },
    [guardado],
  )
  const { valor } = useSyncExternalStore(ouvir, () => guardado.rascunho)
  const mudar = (mudanca: (atual: RascunhoDaConversa) => Partial<RascunhoDaConversa>) => {
    const atual = guardado.rascunho.valor
    guardado.mudar({ ...atual, ...mudanca(atual) })
  }
  return { valor, mudar }
}

export type Rascunhos = ReturnType<typeof useRascunhos>

/** Espera por ele na conversa em que foi escrito, e só some quando é enviado. */
export function useRascunho(
  { valor, mudar: mudarTodos }: Rascunhos,
  canal: string,
  paraClientes: readonly string[] = [],
) {
  const { texto, anexos: guardados } = valor.escritos[canal] ?? NADA
  // A tabela de preços deste mês continua de onde a do mês passado estava.
  const anexos = guardados.map((anexo) => ({
    ...anexo,
    paraClientes: anexo.paraClientes ?? lugarDoAnexo(anexo.caminho, paraClientes) !== undefined,
  }))
  const [lendo, setLendo] = useState<string[]>([])
  const [falhou, setFalhou] = useState<{ canal: string; frase: string }>()
  const enviando = useRef(new Set<string>()).current

  function mudar(mudanca: (atual: Escrito) => Partial<Escrito>): void {
    mudarTodos(({ escritos: { [canal]: atual = NADA, ...outros } }) => {
      const escrito = { ...atual, ...mudanca(atual) }
      const vazio = escrito.texto === '' && escrito.anexos.length === 0
      return { escritos: vazio ? outros : { ...outros, [canal]: escrito } }
    })
  }

  async function enviar(
    aoGuardar: (mensagem: HillMessage) => void,
    antes = async (): Promise<unknown> => undefined,
  ): Promise<void> {
    const vazio = !texto.trim() && anexos.length === 0
    if (vazio || lendo.includes(canal) || enviando.has(canal)) return
    enviando.add(canal)
    setFalhou(undefined)
    const caminhos = anexos.map(({ caminho }) => caminho)
    const marcados = anexos.filter((anexo) => anexo.paraClientes).map(({ caminho }) => caminho)
    const mensagem = await antes()
      .then(() => talvim.chat.send(canal, texto.trim() || SO_ANEXOS, caminhos, marcados))
      .catch((erro) => {
        console.error('[conversa] não consegui enviar a mensagem:', erro)
      })
    // Já na tela quando o próximo Enter vier: antes da pintura ele mandaria o mesmo pedido outra vez.
    flushSync(() => {
      if (!mensagem) return setFalhou({ canal, frase: NAO_ENVIEI })
      mudar((atual) => ({
        texto: atual.texto.startsWith(texto) ? atual.texto.slice(texto.length) : atual.texto,
        anexos: atual.anexos.filter(({ caminho }) => !caminhos.includes(caminho)),
      }))
      aoGuardar(mensagem)
    })
    enviando.delete(canal)
  }

  async function anexar(arquivos: File[]): Promise<void> {
    const { cabem, grandes } = separarGrandes(arquivos)
    if (grandes.length > 0) mostrarAviso(recusaDosGrandes(grandes))
    if (cabem.length === 0) return
    setFalhou(undefined)
    setLendo((antes) => [...antes, canal])
    try {
      const salvos = await talvim.chat.anexar(await lerAnexos(cabem))
      mudar((atual) => ({ anexos: [...atual.anexos, ...salvos] }))
    } catch (erro) {
      console.error('[conversa] não consegui anexar:', erro)
      setFalhou({ canal, frase: NAO_ANEXEI })
    }
    setLendo((antes) => antes.toSpliced(antes.indexOf(canal), 1))
  }

  const remover = ({ caminho }: AnexoSalvo) =>
    mudar((atual) => ({ anexos: atual.anexos.filter((anexo) => anexo.caminho !== caminho) }))

  const marcar = ({ caminho }: AnexoSalvo, paraClientes: boolean) =>
    mudar((atual) => ({
      anexos: atual.anexos.map((anexo) => (anexo.caminho === caminho ? { ...anexo, paraClientes } : anexo)),
    }))

  return {
    texto,
    setTexto: (novo: string) => mudar(() => ({ texto: novo })),
    anexos,
    lendoAnexos: lendo.includes(canal),
    falha: falhou?.canal === canal ? falhou.frase : undefined,
    enviar,
    anexar,
    remover,
    marcar,
    paraClientes,
  }
}

export type Rascunho = ReturnType<typeof useRascunho>
