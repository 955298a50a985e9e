import { useEffect, useState } from 'react'
import { Painel } from './Painel'
import type { DaObrela } from './useMudanca'
import { useMudanca } from './useMudanca'

const TETO_DO_APELIDO = 24

export function ComoElaSeChama({ ant, recarregar }: DaObrela) {
  const { andamento, mudar } = useMudanca({ ant, recarregar })
  const guardado = ant.apelido ?? ''
  const [apelido, setApelido] = useState(guardado)
  useEffect(() => setApelido(guardado), [guardado])

  function salvar(): void {
    if (apelido.trim() === guardado) return
    void mudar(async ({ id }) => {
      const gravada = await talvim.ants.setApelido(id, apelido)
      // Um apelido igual ao nome do catálogo não fica: o campo mostra o que ficou.
      setApelido(gravada?.apelido ?? '')
      return gravada
    })
  }
  return (
    <Painel titulo="Como ela se chama na sua empresa" andamento={andamento}>
      <input
        className="campo painel-curto"
        aria-label="Como ela se chama na sua empresa"
        maxLength={TETO_DO_APELIDO}
        placeholder={ant.name}
        autoComplete="off"
        value={apelido}
        onChange={(evento) => setApelido(evento.target.value)}
        onBlur={salvar}
        onKeyDown={({ key }) => key === 'Enter' && salvar()}
      />
      <p className="painel-nota">
        É o nome com que ela se apresenta no WhatsApp dos seus clientes e assina as mensagens aqui. Em branco,
        ela continua sendo <strong>{ant.name}</strong>.
      </p>
    </Painel>
  )
}
