import { useRef, useState } from 'react'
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

/** Em uma hora cheia ela registra dezenas de ações por segundo, e cada leitura traz o dia inteiro. */
const MENOR_FOLGA = 1_000
/** As Obrelas esperam enquanto um dia cheio é lido: a leitura ocupa no máximo um décimo do tempo. */
const FOLGA_POR_LEITURA = 10

const TETO_A_VISTA = 5

/** O dia de uma Obrela. */
export function Relatorios({ casca }: { casca: Casca }) {
  const sairam = useLeitura({
    ler: talvim.reports.foraDaEquipe,
    rastro: '[relatorios] não consegui ler quem já saiu da equipe',
  })
  // O que fez quem saiu da equipe continua guardado.
  const ants = [
    ...casca.contratadas,
    ...casca.ants.filter(({ id, hired }) => !hired && sairam.valor?.includes(id)),
  ]
  const primeira = ants[0]
  return (
    <section className="tela">
      <h1>{TELAS.relatorios}</h1>
      <ObrelasLidas casca={casca}>
        {primeira && <Consulta ants={ants} primeira={primeira.id} />}
        {(!primeira || sairam.falhou) && (
          <Lido leitura={sairam} espera="Lendo..." falha="Não consegui ler quem já saiu da equipe.">
            {() =>
              !primeira && <ConviteAoBook casca={casca}>Sem Obrelas contratadas ainda. 🐜</ConviteAoBook>
            }
          </Lido>
        )}
      </ObrelasLidas>
    </section>
  )
}

function Consulta({ ants, primeira }: { ants: Ant[]; primeira: string }) {
  const [antId, setAntId] = useState(primeira)
  const [dia, setDia] = useState(() => diaLocal(new Date()))
  const [recentesPrimeiro, setRecentesPrimeiro] = useState(true)
  const folga = useRef(MENOR_FOLGA)
  const ehOQueEstaAberto = (deQuem: string, quando: string) => deQuem === antId && quando === dia
  const leitura = useLeitura<DailyReport>({
    ler: async () => {
      const inicio = performance.now()
      const relatorio = await talvim.reports.daily(antId, dia)
      folga.current = Math.max(MENOR_FOLGA, FOLGA_POR_LEITURA * (performance.now() - inicio))
      return relatorio
    },
    chave: `${antId} ${dia}`,
    relerCom: (reler) => {
      const relerComFolga = semEmpilhar(async () => {
        reler()
        await new Promise((passou) => setTimeout(passou, folga.current))
      })
      return talvim.on.log(
        ({ antId: deQuem, at }) => ehOQueEstaAberto(deQuem, diaLocal(new Date(at))) && relerComFolga(),
      )
    },
    ouvir: (mostrar) =>
      talvim.on.dailyReport((novo) => ehOQueEstaAberto(novo.antId, novo.date) && mostrar(novo)),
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
          <Comeco frases={falhas} />
        </Cartao>
      )}
      {highlights.length + falhas.length > 0 && logs.length > highlights.length && (
        <p className="nota">O resto do dia está no log completo, abaixo.</p>
      )}
    </Cartao>
  )
}

function Comeco({ frases }: { frases: string[] }) {
  const escondidas = frases.slice(TETO_A_VISTA)
  return (
    <>
      <Lista frases={frases.slice(0, TETO_A_VISTA)} />
      {escondidas.length > 0 && (
        <Dobra titulo={`Mais ${escondidas.length}`}>
          <Lista frases={escondidas} />
        </Dobra>
      )}
    </>
  )
}

const Lista = ({ frases }: { frases: string[] }) => (
  <ul className="relatorios-destaques">
    {frases.map((frase, posicao) => (
      <li key={posicao}>{comTelefones(frase)}</li>
    ))}
  </ul>
)
