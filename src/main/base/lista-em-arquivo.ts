import { copyFileSync } from 'node:fs'
import type { z } from 'zod'
import { gravarArquivo, lerArquivo } from './arquivos-do-cliente'
import { listaDeValidos } from './formas'
import { emFormaDeId, registroDe } from './texto'

const TETO_DO_ID = 40
const ULTIMO_SUFIXO = 99

type Descricao<Item> = {
  /** A única chave do arquivo, e a etiqueta no console. */
  chave: string
  arquivo: () => string
  forma: z.ZodType<Item>
  /** Como o gestor a chama, no plural e com o artigo: "as tarefas". */
  nome: string
}

/** Todas lançam, com uma frase para o gestor, quando o disco recusa: preso, o arquivo não está vazio. */
type ListaEmArquivo<Item> = {
  ler: () => Item[]
  /** Para a tela: o estragado, que as outras leem como vazio para poder recomeçar, também lança. */
  listar: () => Item[]
  gravar: (itens: Item[]) => void
  /** No lugar do que tem o mesmo id ou, sem ele, no fim. */
  guardar: (item: Item) => void
  /** Responde os que ficaram. */
  apagar: (id: string) => Item[]
}

/** Nada fica na memória: o que não foi gravado não aconteceu. */
export function listaEmArquivo<Item extends { id: string }>({
  chave,
  arquivo,
  forma,
  nome,
}: Descricao<Item>): ListaEmArquivo<Item> {
  const validos = listaDeValidos(forma)
  let estavaEstragado = false

  /** `null` é o arquivo que abriu e não traz a lista. */
  function abrir(): unknown[] | null {
    const lido = lerArquivo(arquivo())
    if (lido.estado === 'ausente') return []
    if (lido.estado === 'ilegivel' && !(lido.erro instanceof SyntaxError))
      throw new Error(`não consegui ler ${nome} salvas neste computador. Tente de novo em um minuto.`, {
        cause: lido.erro,
      })
    const lista = lido.estado === 'lido' && registroDe(lido.valor)[chave]
    return Array.isArray(lista) ? lista : null
  }

  function ler(): Item[] {
    const lista = abrir()
    if (!lista && !estavaEstragado) console.error(`[${chave}] o arquivo está ilegível; a lista começa vazia.`)
    estavaEstragado = !lista
    return validos.parse(lista)
  }

  function listar(): Item[] {
    const itens = ler()
    if (estavaEstragado) throw new Error(`o arquivo com ${nome} está estragado.`)
    return itens
  }

  function gravar(itens: Item[]): void {
    try {
      if (!abrir()) copyFileSync(arquivo(), `${arquivo()}.ilegivel`)
      const gravacao = gravarArquivo(arquivo(), { [chave]: itens })
      if (!gravacao.ok) throw gravacao.erro ?? gravacao.motivo
    } catch (erro) {
      console.error(`[${chave}] não consegui gravar:`, erro)
      throw new Error(`não consegui gravar ${nome} neste computador; nada mudou. Tente de novo.`)
    }
  }

  function guardar(item: Item): void {
    const itens = ler()
    const posicao = itens.findIndex(({ id }) => id === item.id)
    gravar(posicao < 0 ? [...itens, item] : itens.with(posicao, item))
  }

  function apagar(id: string): Item[] {
    const itens = ler()
    const ficam = itens.filter((item) => item.id !== id)
    if (ficam.length < itens.length) gravar(ficam)
    return ficam
  }

  return { ler, listar, gravar, guardar, apagar }
}

/** `semNome` é o id de quem tem um nome sem letra nem algarismo. */
export function idDoNome(
  nome: string,
  semNome: string,
  existentes: readonly string[],
  agora: number,
): string {
  const base = emFormaDeId(nome).slice(0, TETO_DO_ID) || semNome
  for (let n = 1; n <= ULTIMO_SUFIXO; n++) {
    const id = n === 1 ? base : `${base}-${n}`
    if (!existentes.includes(id)) return id
  }
  return `${base}-${agora}`
}
