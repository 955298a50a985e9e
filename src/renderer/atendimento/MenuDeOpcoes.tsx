/*
 * Edits the list of menu options, with the notices about its limit and a preview below. The list
 * lives in roteiro, so adding, removing, moving and editing each build a new array and send it
 * through mudar. The changes that add, remove or move a row are flushed to the DOM at once,
 * because the focus or the scroll that follows depends on the rows already being in place.
 */
import { useRef } from 'react'
import { flushSync } from 'react-dom'
import { type OpcaoDoMenu, TETO_OPCOES_MENU } from '#shared/atendimento'
import { ABAS } from '#shared/telas'
import { Caixa } from '../pecas/Caixa'
import { Cartao } from '../pecas/Cartao'
import type { ParaConsultar } from './FormularioDaConsulta'
import { LinhaDeOpcao } from './LinhaDeOpcao'
import { comLinhaMovida, descreverContagem, novoId } from './menu'
import { PreviaDoMenu } from './PreviaDoMenu'
import type { DoRoteiro } from './roteiro'
import './menu-de-opcoes.css'

const NO_LIMITE = `O menu vai até ${TETO_OPCOES_MENU} opções.`

type Props = DoRoteiro & {
  /** Se o menu está atendendo os clientes deste número. */
  roda: boolean
  opcoesNaoGravadas: number
  paraConsultar: ParaConsultar
}

export function MenuDeOpcoes(props: Props) {
  const { roteiro, deQualNumero, mudar, roda, opcoesNaoGravadas, paraConsultar } = props
  const { opcoes } = roteiro
  // Uses >= so that a list already past the limit locks the button too.
  const cheio = opcoes.length >= TETO_OPCOES_MENU
  const lista = useRef<HTMLOListElement>(null)
  const botaoDeAdicionar = useRef<HTMLButtonElement>(null)

  // Changes the list and then puts the focus where work goes on, since a removed row would take
  // the focus with it. lugar is an index in the new list, not in the old one.
  function trocarEFocar(novas: OpcaoDoMenu[], lugar: number): void {
    // Without flushSync the rows would still be the old ones on the next line, and the search
    // would find the wrong input or none.
    flushSync(() => mudar({ opcoes: novas }))
    // Removing index 1 of three options focuses the one that moved up to index 1. Removing index
    // 2, the last, finds no row there and goes to the add button, as does emptying the list.
    const proximo = lista.current?.children[lugar]?.querySelector('input') ?? botaoDeAdicionar.current
    proximo?.focus()
  }
  // The rows are keyed by id, so a moved row stays the same row to React. Scrolling comes after
  // the flush, when the focused element is already at its new height on the page.
  function mover(lugar: number, passo: -1 | 1): void {
    flushSync(() => mudar({ opcoes: comLinhaMovida(opcoes, lugar, passo) }))
    document.activeElement?.scrollIntoView({ block: 'nearest' })
  }
  // The old length is the index of the new row: with three options, the fourth lands at index 3
  // and its label gets the focus. It starts as an empty reply, with an id of its own to serve as
  // key.
  function adicionar(): void {
    trocarEFocar(
      [...opcoes, { id: novoId(), rotulo: '', acao: { tipo: 'responder', texto: '' } }],
      opcoes.length,
    )
  }

  return (
    <Cartao titulo="Menu de opções" etiqueta={deQualNumero}>
      <p className="nota">O cliente responde com o número que a opção tem na prévia, aqui embaixo.</p>
      {opcoes.length === 0 ? (
        <SemOpcoes transfere={roda} />
      ) : (
        <ol ref={lista} className="opcoes">
          {opcoes.map((opcao, lugar) => (
            <LinhaDeOpcao
              key={opcao.id}
              opcao={opcao}
              numero={lugar + 1}
              ultima={lugar === opcoes.length - 1}
              paraConsultar={paraConsultar}
              onMudar={(campos) => mudar({ opcoes: opcoes.with(lugar, { ...opcao, ...campos }) })}
              onMover={(passo) => mover(lugar, passo)}
              onRemover={() => trocarEFocar(opcoes.toSpliced(lugar, 1), lugar)}
            />
          ))}
        </ol>
      )}
      <div className="botoes">
        <button
          ref={botaoDeAdicionar}
          type="button"
          className="botao"
          disabled={cheio}
          title={cheio ? NO_LIMITE : 'Somar uma opção ao menu'}
          onClick={adicionar}
        >
          Adicionar opção
        </button>
        <span className="nota" role="status">
          {descreverContagem(opcoes)}
        </span>
      </div>
      {cheio && (
        <p className="nota">
          {NO_LIMITE} Para oferecer mais coisas, junte o que é parecido em uma opção e detalhe na resposta
          dela.
        </p>
      )}
      {opcoesNaoGravadas > 0 && <NaoGravadas quantas={opcoesNaoGravadas} />}
      {paraConsultar.conexoes.length === 0 && <SemConexoes {...paraConsultar} />}
      <PreviaDoMenu roteiro={roteiro} roda={roda} />
    </Cartao>
  )
}

/**
 * transfere receives roda: an empty menu passes messages to a person only while the menu is
 * running.
 */
function SemOpcoes({ transfere }: { transfere: boolean }) {
  return transfere ? (
    <p className="aviso">
      Nenhuma opção. Enquanto estiver assim, toda mensagem que chegar é passada para uma pessoa.
    </p>
  ) : (
    <p>Nenhuma opção. O menu não está atendendo, então nada disto vale ainda.</p>
  )
}

function SemConexoes({ onIrParaConexoes }: ParaConsultar) {
  return (
    <p className="nota">
      Uma opção também pode consultar uma planilha ou um sistema seu, como os pedidos ou o estoque, depois de
      ligado ao Talvim.{' '}
      <button type="button" className="link" onClick={onIrParaConexoes}>
        Ver {ABAS.conexoes}
      </button>
    </p>
  )
}

/**
 * Drawn only when the count is above zero, so the plural branch never has to speak of zero
 * options.
 */
function NaoGravadas({ quantas }: { quantas: number }) {
  const titulo =
    quantas === 1
      ? 'Uma opção desta tela não foi guardada neste computador.'
      : `${quantas} opções desta tela não foram guardadas neste computador.`
  return (
    <Caixa tom="erro" titulo={titulo}>
      O menu aceita no máximo {TETO_OPCOES_MENU} opções. O que não foi guardado desaparece quando você abrir
      esta tela de novo: apague ou junte opções até este aviso sair.
    </Caixa>
  )
}
