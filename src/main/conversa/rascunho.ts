import { z } from 'zod'
import { gravarArquivo, lerArquivo } from '#main/base/arquivos-do-cliente'
import { type FormasDe, listaDeValidos, talvez, texto } from '#main/base/formas'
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
} satisfies FormasDe<Escrito>)

const RASCUNHO = z.object({
  escritos: z.record(z.string(), ESCRITO).catch({}),
  canal: talvez(z.object({ id: z.string(), nome: z.string() })),
} satisfies FormasDe<RascunhoDaConversa>)

export const canaisDoRascunho = {
  'chat:rascunho': lerRascunho,
  'chat:guardarRascunho': guardarRascunho,
} satisfies Atendentes

function lerRascunho(): RascunhoDaConversa {
  const lido = lerArquivo(arquivo())
  return RASCUNHO.catch({ escritos: {} }).parse(lido.estado === 'lido' ? lido.valor : {})
}

function guardarRascunho(rascunho: RascunhoDaConversa): true {
  const gravacao = gravarArquivo(arquivo(), RASCUNHO.parse(rascunho), { segredo: true })
  if (!gravacao.ok) throw new Error('Não guardei o rascunho.', { cause: gravacao.erro })
  return true
}
