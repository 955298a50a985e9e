import { useState } from 'react'
import type { NotasDaVersao } from '#shared/atualizacoes'
import { TELAS } from '#shared/telas'
import { Botao } from '../pecas/Botao'
import { Cartao } from '../pecas/Cartao'
import { Falha } from '../pecas/Lido'
import { Historico } from './Historico'
import { Notas } from './Notas'
import { Resultado } from './Resultado'
import { useAtualizacoes } from './useAtualizacoes'
import './sobre.css'

/** A versão instalada, a que saiu depois dela e o que mudou em cada uma. */
export function Sobre({ cliente }: { cliente: string }) {
  const atualizacoes = useAtualizacoes()
  const { leitura, buscando, buscou, buscar } = atualizacoes
  const { valor: estado } = leitura
  const [historicoAberto, setHistoricoAberto] = useState(false)
  const [notas, setNotas] = useState<NotasDaVersao>()

  return (
    <section className="tela">
      <h1>{TELAS.sobre}</h1>
      <p className="introducao">O Talvim que está neste computador e as atualizações dele.</p>

      <div className="sobre-cartoes">
        <Cartao titulo="Versão instalada">
          <p className="sobre-versao">v{estado?.instalada ?? '...'}</p>
          {leitura.falhou && <Falha tentarDeNovo={leitura.reler}>Não consegui ler a versão.</Falha>}
          <p className="sobre-cliente">
            <span className="secundario">Cliente</span> <strong>{cliente}</strong>
          </p>
        </Cartao>
        <Cartao titulo="Atualizações">
          <p className="nota">
            Quando sai uma versão nova o Talvim avisa aqui. Atualizar é sempre a sua escolha — nada é
            instalado sem você mandar.
          </p>
          <div className="botoes">
            <Botao className="botao primario sobre-buscar" travado={buscando} fazer={buscar}>
              {buscando ? 'Buscando...' : 'Buscar novas atualizações'}
            </Botao>
            <Botao fazer={() => setHistoricoAberto(true)}>Histórico de versões</Botao>
          </div>
          <div role="status" className="sobre-resultado">
            {estado && (buscou || estado.temNova) && (
              <Resultado estado={estado} atualizacoes={atualizacoes} abrirNotas={setNotas} />
            )}
          </div>
        </Cartao>
      </div>
      {/* Lado a lado, e não um dentro do outro: o Esc das notas chegaria também ao histórico. */}
      {historicoAberto && (
        <Historico estado={estado} abrirNotas={setNotas} aoFechar={() => setHistoricoAberto(false)} />
      )}
      {notas && <Notas notas={notas} aoFechar={() => setNotas(undefined)} />}
    </section>
  )
}
