/*
 * Edits the list of parameters a query searches by, with words and limit taken from the chosen
 * tool. Each change sends a new array up through onMudar, and the notes on each row, on the fields
 * and on the questions are worked out again from the list on each render. Adding and removing also
 * move the focus, which needs the new rows in the DOM first.
 */
import { useRef } from 'react'
import { flushSync } from 'react-dom'
import type { ParametroDaOpcao } from '#shared/atendimento'
import { Botao } from '../pecas/Botao'
import type { Colunas } from '../pecas/useColunas'
import type { Alvo } from './alvo'
import { LinhaDeParametro } from './LinhaDeParametro'
import { Notas } from './Notas'
import { conferirCampos, notaDasPerguntas, notasDoParametro } from './notas-dos-parametros'

// Incompleto de propósito: nada é consultado antes de o gestor dizer de onde vem o valor.
const PARAMETRO_NOVO: ParametroDaOpcao = { nome: '', origem: { de: 'resposta', pergunta: '' } }

type Props = {
  alvo: Alvo
  /** As da planilha em que se procura. */
  colunas: Colunas
  parametros: ParametroDaOpcao[]
  onMudar: (parametros: ParametroDaOpcao[]) => void
}

export function ParametrosDaConsulta({ alvo, colunas, parametros, onMudar }: Props) {
  const { ferramenta } = alvo
  const { nome, titulo, teto, somar, noTeto } = ferramenta.parametro
  // Can be above teto, because the limit comes from the tool and changing the tool keeps the
  // parameters. The label then says how many there are and how many are accepted, and nothing is
  // cut.
  const quantos = parametros.length
  const lista = useRef<HTMLUListElement>(null)
  const botaoDeAdicionar = useRef<HTMLButtonElement>(null)

  // flushSync draws the new list before the search by index. The first field of a row may be a
  // select, when the name is picked from columns, so the selector accepts both kinds.
  function trocarEFocar(novos: ParametroDaOpcao[], lugar: number): void {
    flushSync(() => onMudar(novos))
    const proximo =
      lista.current?.children[lugar]?.querySelector<HTMLElement>('input, select') ?? botaoDeAdicionar.current
    proximo?.focus()
  }

  // Parameters have no id, so the rows are keyed by position: removing the first of three hands
  // its row to the second. LinhaDeParametro draws everything from props, so it shows the right
  // parameter after the shift.
  return (
    <div className="consulta-parametros">
      <p className="campo-rotulo">
        {titulo}
        <span className="etiqueta">
          {quantos > teto ? `${quantos} nesta opção · o app aceita ${teto}` : `${quantos} de ${teto}`}
        </span>
      </p>
      <p className="nota">{ferramenta.oQueSaoOsNomes}</p>
      {quantos === 0 ? (
        <p className="nota">
          Sem isto, a resposta é a mesma para todos, como o cardápio de hoje. Para responder a cada cliente
          com o que é dele, como o pedido, diga aqui por qual dado procurar.
        </p>
      ) : (
        <ul ref={lista}>
          {parametros.map((parametro, lugar) => (
            <LinhaDeParametro
              key={lugar}
              parametro={parametro}
              numero={lugar + 1}
              ferramenta={ferramenta}
              colunas={colunas.colunas}
              notas={notasDoParametro(parametro, parametros, ferramenta)}
              onMudar={(campos) => onMudar(parametros.with(lugar, { ...parametro, ...campos }))}
              onRemover={() => trocarEFocar(parametros.toSpliced(lugar, 1), lugar)}
            />
          ))}
        </ul>
      )}
      <Notas notas={conferirCampos(parametros, alvo, colunas)} />
      <Botao
        ref={botaoDeAdicionar}
        travado={quantos >= teto}
        title={quantos >= teto ? noTeto : somar}
        fazer={() => trocarEFocar([...parametros, PARAMETRO_NOVO], quantos)}
      >
        Adicionar {nome}
      </Botao>
      <Notas notas={notaDasPerguntas(parametros)} />
    </div>
  )
}
