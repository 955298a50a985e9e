import { useState } from 'react'
import type { RespostaDeConexoes } from '#shared/conexoes'
import type { Conexoes } from './useConexoes'

/** `recusa`: para a que veio sem motivo. `falha`: para quando nem resposta veio. */
type Frases = { rastro: string; recusa: string; falha?: string }

const FRASES = {
  salvar: { rastro: 'não consegui salvar a conexão', recusa: 'O app não conseguiu salvar esta conexão.' },
  remover: { rastro: 'não consegui remover a conexão', recusa: 'O app não conseguiu remover esta conexão.' },
  revisar: {
    rastro: 'não consegui gravar a conferência',
    recusa: 'O app não conseguiu gravar esta mudança.',
    falha:
      'Não consegui gravar esta mudança neste computador. O que vale é o que estava gravado antes — confira a lista abaixo antes de contar com ela.',
  },
  criadoras: {
    rastro: 'não consegui gravar quem pode criar conexão',
    recusa: 'O app não conseguiu gravar essa autorização.',
    falha: 'Não consegui gravar essa autorização neste computador. O que vale é o que estava gravado antes.',
  },
} satisfies Record<string, Frases>

/** Um tipo de mudança no cadastro: a aceita troca a lista inteira, e a recusada a deixa como estava. */
export function useGravacao(qual: keyof typeof FRASES, trocar: Conexoes['trocar']) {
  const [ocupado, setOcupado] = useState(false)
  const [erro, setErro] = useState('')
  const { rastro, recusa, falha = recusa }: Frases = FRASES[qual]

  /** Responde se foi aceita; nunca rejeita. */
  async function gravar(pedido: Promise<RespostaDeConexoes>): Promise<boolean> {
    setOcupado(true)
    setErro('')
    try {
      const resposta = await pedido
      if (resposta.ok) trocar(resposta)
      else setErro(resposta.erro || recusa)
      return resposta.ok
    } catch (causa) {
      console.error(`[conexoes] ${rastro}:`, causa)
      setErro(falha)
      return false
    } finally {
      setOcupado(false)
    }
  }
  return { ocupado, erro, gravar, esquecerErro: () => setErro('') }
}
