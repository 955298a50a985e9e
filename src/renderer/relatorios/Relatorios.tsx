import { useState } from 'react'
import { diaLocal } from '#shared/dias'
import type { DailyReport } from '#shared/mensagens'
import type { Ant } from '#shared/obrelas'
import { TELAS } from '#shared/telas'
import { comTelefones } from '../formatos/contatos'
import { nomePeloId } from '../formatos/nomes'
import { Campo, Escolha } from '../pecas/Campo'
import { Cartao } from '../pecas/Cartao'
import { ConviteAoBook } from '../pecas/ConviteAoBook'
import type { Casca } from '../pecas/casca'
import { Dobra } from '../pecas/Dobra'
import { Lido } from '../pecas/Lido'
import { ObrelasLidas } from '../pecas/ObrelasLidas'
import { semEmpilhar } from '../pecas/sem-empilhar'
import { useLeitura } from '../pecas/useLeitura'
import { LogCompleto } from './LogCompleto'
import './relatorios.css'

/** Em uma hora cheia ela registra dezenas de ações por segundo, e as Obrelas esperam enquanto o dia é lido de novo. */
const FOLGA = 3_000

const TETO_A_VISTA = 5

/** O dia de uma Obrela. */
export function Relatorios({ casca }: { casca: Casca }) {
  const sairam = casca.ants.filter(({ hired, jaFoiDaEquipe }) => !hired && jaFoiDaEquipe)
  const ants = [...casca.contratadas, ...sairam]
  const [primeira] = ants
  return (
    <section className="tela">
      <h1>{TELAS.relatorios}</h1>
      <ObrelasLidas casca={casca}>
        {primeira ? (
          <Consulta ants={ants} primeira={primeira.id} />
        ) : (
          <ConviteAoBook casca={casca}>Sem Obrelas contratadas ainda. 🐜</ConviteAoBook>
        )}
      </ObrelasLidas>
    </section>
  )
}

function Consulta({ ants, primeira }: { ants: Ant[]; primeira: string }) {
  const [antId, setAntId] = useState(primeira)
  const [dia, setDia] = useState(() => diaLocal(new Date()))
  const [recentesPrimeiro, setRecentesPrimeiro] = useState(true)
  const leitura = useLeitura<DailyReport>({
    ler: () => talvim.reports.daily(antId, dia),
    chave: `${antId} ${dia}`,
    relerCom: (reler) => {
      const relerComFolga = semEmpilhar(async () => {
        reler()
        await new Promise((passou) => setTimeout(passou, FOLGA))
      })
      return talvim.on.log(
        (registro) => registro.antId === antId && diaLocal(new Date(registro.at)) === dia && relerComFolga(),
      )
    },
    // Sem dia, a resposta misturaria todos.
    soAPedido: dia === '',
    rastro: '[relatorios] não consegui ler o relatório',
  })
  return (
    <>
      <div className="relatorios-filtros">
        <Escolha
          rotulo="Obrela"
          valor={antId}
          opcoes={ants.map(({ id }) => id)}
          rotular={(id) => nomePeloId(id, ants)}
          mudar={setAntId}
        />
        <Campo rotulo="Dia" type="date" valor={dia} mudar={setDia} />
      </div>
      {dia === '' ? (
        <p className="vazio">Escolha um dia para ver o relatório.</p>
      ) : (
        <Lido leitura={leitura} espera="Abrindo o relatório..." falha="Não consegui ler este relatório.">
          {(relatorio) => (
            <>
              <Resumo relatorio={relatorio} />
              <LogCompleto
                logs={relatorio.logs}
                recentesPrimeiro={recentesPrimeiro}
                inverter={() => setRecentesPrimeiro(!recentesPrimeiro)}
              />
            </>
          )}
        </Lido>
      )}
    </>
  )
}

function Resumo({ relatorio: { headline, highlights, falhas, logs } }: { relatorio: DailyReport }) {
  return (
    <Cartao titulo={headline}>
      {highlights.length > 0 && <Lista frases={highlights} />}
      {falhas.length > 0 && (
        <Cartao embutido nivel={3} titulo="O que não deu certo">
          <Lista frases={falhas.slice(0, TETO_A_VISTA)} />
          {falhas.length > TETO_A_VISTA && (
            <Dobra titulo={`Mais ${falhas.length - TETO_A_VISTA}`}>
              <Lista frases={falhas.slice(TETO_A_VISTA)} />
            </Dobra>
          )}
        </Cartao>
      )}
      {highlights.length + falhas.length > 0 && logs.length > highlights.length && (
        <p className="nota">O resto do dia está no log completo, abaixo.</p>
      )}
    </Cartao>
  )
}

const Lista = ({ frases }: { frases: string[] }) => (
  <ul className="relatorios-destaques">
    {frases.map((frase, posicao) => (
      <li key={posicao}>{comTelefones(frase)}</li>
    ))}
  </ul>
)
