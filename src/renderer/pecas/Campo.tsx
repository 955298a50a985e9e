import { type ComponentProps, type CSSProperties, type ReactNode, useId, useState } from 'react'
import './campo.css'

type Rotulado = {
  rotulo: string
  /** Só o leitor de tela o diz: para quando o título ao lado ou o exemplo já explicam o campo. */
  rotuloOculto?: boolean
  etiqueta?: string
  dica?: ReactNode
}

type DoTexto = Rotulado & {
  valor: string
  mudar?: (valor: string) => void
  /** Ao sair do campo; no de uma linha, também no Enter. */
  aoTerminar?: () => unknown
  /** Quantos caracteres ficam gravados. Passar dele é permitido, mas é dito. */
  teto?: number
}

type Resto<Elemento extends 'input' | 'textarea'> = Omit<
  ComponentProps<Elemento>,
  'id' | 'value' | 'onChange' | 'onBlur'
>

/** Um texto de uma linha. Sem `mudar`, é só para ler. */
export function Campo(props: DoTexto & Resto<'input'>) {
  const { rotulo, rotuloOculto, etiqueta, dica, className, valor, mudar, aoTerminar, teto, ...resto } = props
  return (
    <Moldura {...{ rotulo, rotuloOculto, etiqueta, className }} dica={avisoDoCorte(valor, teto) ?? dica}>
      {(ligacao) => (
        <input
          autoComplete="off"
          readOnly={!mudar}
          onKeyDown={({ key }) => key === 'Enter' && aoTerminar?.()}
          {...resto}
          {...ligacao}
          value={valor}
          onChange={({ target }) => mudar?.(target.value)}
          onBlur={() => aoTerminar?.()}
        />
      )}
    </Moldura>
  )
}

export function CampoLongo(props: DoTexto & Resto<'textarea'>) {
  const { rotulo, rotuloOculto, etiqueta, dica, className, valor, mudar, aoTerminar, teto, ...resto } = props
  return (
    <Moldura {...{ rotulo, rotuloOculto, etiqueta, className }} dica={avisoDoCorte(valor, teto) ?? dica}>
      {(ligacao) => (
        <textarea
          style={{ '--linhas': resto.rows ?? 2 } as CSSProperties}
          readOnly={!mudar}
          {...resto}
          {...ligacao}
          value={valor}
          onChange={({ target }) => mudar?.(target.value)}
          onBlur={() => aoTerminar?.()}
        />
      )}
    </Moldura>
  )
}

function avisoDoCorte(valor: string, teto = Number.POSITIVE_INFINITY): ReactNode {
  const tamanho = valor.trim().length
  if (tamanho <= teto) return undefined
  return (
    <span className="aviso">
      Cabem {teto} caracteres, e este texto tem {tamanho}: ele fica salvo com o fim cortado. Encurte-o.
    </span>
  )
}

type DaEscolha<T> = Rotulado & {
  valor: T
  opcoes: readonly T[]
  rotular: (opcao: T) => string
  mudar: (valor: T) => void
  disabled?: boolean
  /** Ao lado do rótulo, como o fim de uma frase. */
  emLinha?: boolean
}

/** O valor em vigor que não está entre as opções ganha a sua: senão a lista mostraria outro no lugar dele. */
export function Escolha<T extends string | number>(props: DaEscolha<T>) {
  const { valor, opcoes, rotular, mudar, disabled, emLinha, ...rotulado } = props
  // O que valia ao abrir também fica: senão uma seta sem querer não teria volta.
  const [inicial] = useState(valor)
  const todas = comMaisUma(comMaisUma(opcoes, inicial), valor)
  return (
    <Moldura {...rotulado} className={emLinha ? 'em-linha' : undefined}>
      {(ligacao) => (
        <select
          {...ligacao}
          value={valor}
          disabled={disabled}
          onChange={({ target }) => mudar(todas[target.selectedIndex] ?? valor)}
        >
          {todas.map((opcao) => (
            <option key={opcao} value={opcao}>
              {rotular(opcao)}
            </option>
          ))}
        </select>
      )}
    </Moldura>
  )
}

function comMaisUma<T extends string | number>(opcoes: readonly T[], valor: T): readonly T[] {
  if (opcoes.includes(valor)) return opcoes
  const todas = [...opcoes, valor]
  return typeof valor === 'number' ? todas.sort((a, b) => Number(a) - Number(b)) : todas
}

type Ligacao = { id: string; className: string; 'aria-describedby'?: string }
type DaMoldura = Rotulado & { className?: string; children: (ligacao: Ligacao) => ReactNode }

function Moldura({ rotulo, rotuloOculto, etiqueta, dica, className = '', children }: DaMoldura) {
  const id = useId()
  const idDaDica = dica ? `${id}-dica` : undefined
  return (
    <div className={`campo-moldura ${className}`}>
      <div className={rotuloOculto ? 'so-para-leitores' : 'campo-rotulo'}>
        <label htmlFor={id}>{rotulo}</label>
        {etiqueta && <span className="etiqueta">{etiqueta}</span>}
      </div>
      {children({ id, className: 'campo', 'aria-describedby': idDaDica })}
      {dica && (
        <p id={idDaDica} className="nota">
          {dica}
        </p>
      )}
    </div>
  )
}
