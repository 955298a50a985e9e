import { Falha } from '../pecas/Lido'
import { quandoFoi } from './regras'
import type { useEntrada } from './useEntrada'

export function ContasLembradas({ entrada }: { entrada: ReturnType<typeof useEntrada> }) {
  const { enviando } = entrada
  const { valor: contas = [], falhou, reler } = entrada.contas
  if (falhou) return <Falha tentarDeNovo={reler}>Não consegui ler as contas deste computador.</Falha>
  if (contas.length === 0) return null
  const agora = Date.now()
  return (
    <section className="contas-lembradas" aria-labelledby="entrar-de-novo">
      <h2 id="entrar-de-novo">Entrar de novo</h2>
      <ul>
        {contas.map((conta) => (
          <li key={conta.id}>
            <button
              type="button"
              className="botao"
              disabled={enviando}
              onClick={() => entrada.entrarDeNovo(conta.id)}
            >
              <strong>{conta.cliente || 'Conta sem nome'}</strong>
              <small className="secundario">{quandoFoi(conta.ultimoAcessoEm, agora)}</small>
              {conta.deixouDeAtender && (
                <small className="aviso">Fechada: ninguém atende o WhatsApp dela por aqui.</small>
              )}
            </button>
            <button
              type="button"
              className="link"
              title="Tira o atalho desta lista. Os dados desta conta continuam guardados."
              disabled={enviando}
              onClick={() => entrada.esquecer(conta)}
            >
              Esquecer
            </button>
            <button
              type="button"
              className="link perigo"
              title="Apaga tudo desta conta neste computador. Não tem volta."
              disabled={enviando}
              onClick={() => entrada.apagarDados(conta.id)}
            >
              Apagar dados
            </button>
          </li>
        ))}
      </ul>
      <p className="secundario">
        Cada conta tem os dados dela separados neste computador — uma não enxerga a outra. Sair de uma não
        apaga nada.
      </p>
    </section>
  )
}
