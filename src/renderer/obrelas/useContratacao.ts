import { useRef, useState } from 'react'
import { BOAS_VINDAS } from '#shared/contas'
import type { Ant } from '#shared/obrelas'
import { retirarNoticia } from '../pecas/avisos'
import type { Casca } from '../pecas/casca'

/** Contrata uma de cada vez; a que falhar deixa as seguintes no carrinho. */
export function useContratacao(itens: Ant[], { limparCarrinho, recarregar }: Casca) {
  const [contratando, setContratando] = useState(false)
  const [contratadas, setContratadas] = useState<Ant[]>()
  const [falha, setFalha] = useState<string>()
  // O estado só muda na próxima pintura: dois Enter seguidos contratariam duas vezes.
  const ocupada = useRef(false)

  async function contratarEscolhidas(): Promise<void> {
    if (ocupada.current || itens.length === 0) return
    ocupada.current = true
    setContratando(true)
    setFalha(undefined)
    try {
      for (const { id } of itens) await talvim.ants.hire(id)
      setContratadas(itens)
      // Elas o mandavam contratar a primeira.
      retirarNoticia(BOAS_VINDAS)
      limparCarrinho()
      recarregar()
    } catch (erro) {
      console.error('[equipe] a contratação parou:', erro)
      setFalha(mensagemDoErro(erro))
    }
    ocupada.current = false
    setContratando(false)
  }
  return { contratando, contratadas, falha, contratarEscolhidas }
}

function mensagemDoErro(erro: unknown): string {
  const mensagem = erro instanceof Error ? erro.message.trim() : ''
  return mensagem || 'não consegui falar com o servidor'
}
