import { type FocusEvent, type ReactNode, useRef, useState } from 'react'
import type { Expediente } from '#shared/obrelas'
import { DiasDaSemana } from './DiasDaSemana'
import { Interruptor } from './Interruptor'
import './dias-e-horas.css'

type Horas = Pick<Expediente, 'start' | 'end'>

const DIA_INTEIRO: Horas = { start: '00:00', end: '00:00' }
const HORAS_COMUNS: Horas = { start: '08:00', end: '18:00' }

/** Curtas, para caberem na linha: o que ele ia clicar abaixo não sai do lugar. */
const RECUSAS = {
  dias: 'Um dia precisa ficar marcado.',
  horas: 'As duas horas precisam ser diferentes.',
}

type Props = {
  expediente: Expediente
  mudar: (expediente: Expediente) => void
  /** Depois de um clique, e ao sair de uma das horas. */
  aoTerminar?: () => unknown
  dicaDoDiaInteiro: string
  /** O que vem depois dos dias. */
  children?: ReactNode
}

export function DiasEHoras({ expediente, mudar: salvar, aoTerminar, dicaDoDiaInteiro, children }: Props) {
  const [recusa, setRecusa] = useState<keyof typeof RECUSAS>()
  const { days, start, end } = expediente
  const diaInteiro = start === end

  function mudar(campos: Partial<Expediente>): void {
    setRecusa(undefined)
    salvar({ ...expediente, ...campos })
  }
  function escolher(campos: Partial<Expediente>): void {
    mudar(campos)
    aoTerminar?.()
  }
  function escolherDias(novos: number[]): void {
    // O último dia não sai: sem nenhum, nunca haveria expediente.
    if (novos.length > 0) escolher({ days: novos })
    else setRecusa('dias')
  }

  const recusar = (qual: keyof typeof RECUSAS) => recusa === qual && <span role="alert">{RECUSAS[qual]}</span>

  return (
    <div className="horario">
      <DiasDaSemana dias={days} mudar={escolherDias}>
        {recusar('dias')}
        {/* Um "salvo ✓" falaria do que ele não conseguiu mudar. */}
        {!recusa && children}
      </DiasDaSemana>
      <fieldset className="horario-linha">
        <legend>Horário</legend>
        {diaInteiro ? (
          <span>24 horas por dia</span>
        ) : (
          <InicioEFim
            horas={{ start, end }}
            mudar={mudar}
            aoTerminar={aoTerminar}
            aoVoltar={() => setRecusa('horas')}
          />
        )}
        <Interruptor
          rotulo="24 horas"
          title={dicaDoDiaInteiro}
          ligado={diaInteiro}
          mudar={(ligado) => escolher(ligado ? DIA_INTEIRO : HORAS_COMUNS)}
        />
        {recusar('horas')}
      </fieldset>
    </div>
  )
}

type PropsDasHoras = Pick<Props, 'aoTerminar'> & {
  horas: Horas
  mudar: (horas: Horas) => void
  aoVoltar: () => void
}

/** Iguais ou vazias, as horas virariam o dia inteiro: ficam só aqui, e valem as de antes de entrar no campo. */
function InicioEFim({ horas, mudar, aoTerminar, aoVoltar }: PropsDasHoras) {
  const [incompletas, setIncompletas] = useState<Horas>()
  const aoEntrar = useRef(horas)
  const mostradas = incompletas ?? horas

  function digitar(novas: Horas): void {
    const valem = novas.start !== '' && novas.end !== '' && novas.start !== novas.end
    setIncompletas(valem ? undefined : novas)
    mudar(valem ? novas : aoEntrar.current)
  }
  function sair({ currentTarget, relatedTarget }: FocusEvent): void {
    const vaiAcertarAOutra =
      mostradas.start === mostradas.end && currentTarget.parentElement?.contains(relatedTarget)
    if (incompletas && !vaiAcertarAOutra) {
      setIncompletas(undefined)
      aoVoltar()
    }
    aoTerminar?.()
  }

  const campo = (qual: keyof Horas, nome: string) => (
    <input
      type="time"
      className="campo"
      aria-label={nome}
      value={mostradas[qual]}
      onFocus={() => {
        aoEntrar.current = horas
      }}
      onChange={({ target }) => digitar({ ...mostradas, [qual]: target.value })}
      onBlur={sair}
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
