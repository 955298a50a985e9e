import { z } from 'zod'
import { gravarArquivo, lerArquivo } from '#main/base/arquivos-do-cliente'
import { type FormasDe, listaDeValidos, talvez, texto, textoOuNada } from '#main/base/formas'
import { arquivoDoCliente } from '#main/conta/conta'
import type { Atendentes } from '#shared/canais'
import type { Escrito, RascunhoDaConversa } from '#shared/chat'

// Na pasta da conta, e não no navegador: ali ficaria para quem entrasse depois com outra.
const arquivo = () => arquivoDoCliente('rascunho.json')

const ESCRITO = z.object({
  texto,
  anexos: listaDeValidos(
    z.object({ nome: z.string(), caminho: z.string(), paraClientes: talvez(z.boolean()) }),
  ),
  cartao: textoOuNada,
} satisfies FormasDe<Escrito>)

const RASCUNHO = z.object({
  escritos: z.record(z.string(), ESCRITO).catch({}),
  canal: talvez(z.object({ id: z.string(), nome: z.string() })),
} satisfies FormasDe<RascunhoDaConversa>)

export const canaisDoRascunho = {
  'chat:rascunho': lerRascunho,
  'chat:guardarRascunho': guardarRascunho,
} satisfies Atendentes

/** O que ele ainda escreve ali, ou já anexou. */
export function temRascunho(canal: string): boolean {
  const { texto, anexos } = lerRascunho().escritos[canal] ?? { texto: '', anexos: [] }
  return texto.trim() !== '' || anexos.length > 0
}

function lerRascunho(): RascunhoDaConversa {
  const lido = lerArquivo(arquivo())
  return RASCUNHO.catch({ escritos: {} }).parse(lido.estado === 'lido' ? lido.valor : {})
}

function guardarRascunho(rascunho: RascunhoDaConversa): true {
  const gravacao = gravarArquivo(arquivo(), RASCUNHO.parse(rascunho), { segredo: true })
  if (!gravacao.ok) throw new Error('Não guardei o rascunho.', { cause: gravacao.erro })
  return true
}
