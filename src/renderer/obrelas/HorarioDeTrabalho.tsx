import { type FocusEvent, useEffect, useState } from 'react'
import type { Ant, Expediente } from '#shared/obrelas'
import { DIAS } from '../formatos/dias'
import { Salvamento } from './Painel'
import type { DaObrela } from './useMudanca'
import { useMudanca } from './useMudanca'
import './horario.css'

type Horas = Pick<Expediente, 'start' | 'end'>

const DIA_INTEIRO: Horas = { start: '00:00', end: '00:00' }
const HORAS_COMUNS: Horas = { start: '08:00', end: '18:00' }
const SEG_A_SEX = [1, 2, 3, 4, 5]
const TODOS = DIAS.map(({ n }) => n)

export function HorarioDeTrabalho({ ant, recarregar }: DaObrela) {
  const { andamento, mudar } = useMudanca({ ant, recarregar })
  const { days, start, end } = ant.schedule
  const diaInteiro = start === end

  const trocar = (mudanca: (atual: Expediente) => Partial<Expediente> | undefined) =>
    void mudar(({ id, schedule }: Ant) => {
      const campos = mudanca(schedule)
      return campos && talvim.ants.setSchedule(id, { ...schedule, ...campos })
    })

  return (
    <div className="horario">
      <fieldset className="horario-linha">
        <legend>Dias</legend>
        <span className="horario-dias">
          {DIAS.map(({ n, curto, nome }) => (
            <button
              key={n}
              type="button"
              title={nome}
              aria-label={nome}
              aria-pressed={days.includes(n)}
              onClick={() => trocar((atual) => diasSemOuCom(atual.days, n))}
            >
              {curto}
            </button>
          ))}
        </span>
        <button type="button" className="link" onClick={() => trocar(() => ({ days: SEG_A_SEX }))}>
          Seg a sex
        </button>
        <button type="button" className="link" onClick={() => trocar(() => ({ days: TODOS }))}>
          Todos
        </button>
        <Salvamento andamento={andamento} />
      </fieldset>
      <fieldset className="horario-linha">
        <legend>Horário</legend>
        {diaInteiro ? (
          <span>24 horas por dia</span>
        ) : (
          <InicioEFim horas={{ start, end }} salvar={(horas) => trocar(() => horas)} />
        )}
        <label title="Marcar faz ela atender o dia inteiro">
          <input
            type="checkbox"
            checked={diaInteiro}
            onChange={(evento) => {
              const horas = evento.target.checked ? DIA_INTEIRO : HORAS_COMUNS
              trocar(() => horas)
            }}
          />
          24 horas
        </label>
      </fieldset>
    </div>
  )
}

/** O último dia não sai: sem nenhum ela nunca trabalharia. */
function diasSemOuCom(days: number[], dia: number): Pick<Expediente, 'days'> | undefined {
  const novos = days.includes(dia) ? days.filter((n) => n !== dia) : [...days, dia].sort((a, b) => a - b)
  return novos.length === 0 ? undefined : { days: novos }
}

/** Só salva o que está completo, ao sair do campo: iguais ou vazias, as horas virariam o dia inteiro. */
function InicioEFim({ horas, salvar }: { horas: Horas; salvar: (horas: Horas) => void }) {
  const { start, end } = horas
  const [digitadas, setDigitadas] = useState(horas)
  // Cada uma por si: a que o gestor ainda digita não se perde quando a outra é gravada.
  useEffect(() => setDigitadas((atuais) => ({ ...atuais, start })), [start])
  useEffect(() => setDigitadas((atuais) => ({ ...atuais, end })), [end])

  function aoSair(evento: FocusEvent): void {
    const novas = { start: digitadas.start || start, end: digitadas.end || end }
    const foiParaOOutro = evento.currentTarget.parentElement?.contains(evento.relatedTarget)
    const iguais = novas.start === novas.end
    setDigitadas(iguais && !foiParaOOutro ? horas : novas)
    if (!iguais && (novas.start !== start || novas.end !== end)) salvar(novas)
  }

  const campo = (qual: keyof Horas, nome: string) => (
    <input
      type="time"
      className="campo"
      aria-label={nome}
      value={digitadas[qual]}
      onChange={(evento) => setDigitadas({ ...digitadas, [qual]: evento.target.value })}
      onBlur={aoSair}
    />
  )
  return (
    <span className="horario-horas">
      {campo('start', 'Início')}
      às
      {campo('end', 'Fim')}
    </span>
  )
}
