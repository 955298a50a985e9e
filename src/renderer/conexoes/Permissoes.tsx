/*
 * Edits the permission part of a connection draft: whether it may write, which Obrelas may use it,
 * and whether only the manager can trigger it. Both components are controlled by the draft and
 * report changes through mudar, so nothing takes effect here until the editor saves.
 */
import { type Ant, nomeDaObrela } from '#shared/obrelas'
import { CONTROLES } from '#shared/telas'
import { Botao } from '../pecas/Botao'
import { Caixa } from '../pecas/Caixa'
import { Cartao } from '../pecas/Cartao'
import { Interruptor } from '../pecas/Interruptor'
import { comOuSem } from './listas'
import type { EmEdicao, RascunhoDeConexao } from './rascunho'

type Props = EmEdicao<RascunhoDeConexao>

/**
 * The consent text shown next to the write switch; the database wording applies to tipo "banco"
 * and the next one to the other types that reach this card.
 */
const ESCRITA_NO_BANCO =
  'Entendo que, com escrita, uma consulta iniciada por mensagem de cliente pode alterar dados deste banco.'
const ESCRITA_NO_SISTEMA =
  'Entendo que, com escrita, uma consulta iniciada por mensagem de cliente pode alterar dados deste sistema.'

/**
 * Going back to read-only also clears confirmaEscrita. Without that, a user who confirmed,
 * switched to reading and then returned to writing would find the consent already given. Choosing
 * write sends only the mode, so pressing it again doesn't undo a confirmation.
 */
export function OQuePodeFazer({ dados: { tipo, modo, confirmaEscrita }, mudar }: Props) {
  const escreve = modo === 'leitura-escrita'
  return (
    <Cartao embutido nivel={3} titulo="O que ela pode fazer">
      <div className="botoes">
        <Botao aria-pressed={!escreve} fazer={() => mudar({ modo: 'leitura', confirmaEscrita: false })}>
          Somente leitura (padrão)
        </Botao>
        <Botao aria-pressed={escreve} fazer={() => mudar({ modo: 'leitura-escrita' })}>
          Ler e escrever
        </Botao>
      </div>
      {escreve ? (
        <Caixa tom="aviso">
          <Interruptor
            rotulo={tipo === 'banco' ? ESCRITA_NO_BANCO : ESCRITA_NO_SISTEMA}
            ligado={confirmaEscrita}
            mudar={(confirmada) => mudar({ confirmaEscrita: confirmada })}
          />
        </Caixa>
      ) : (
        <p className="nota">
          Só consulta. A pergunta de um cliente no WhatsApp não consegue alterar nem apagar nada.
        </p>
      )}
    </Cartao>
  )
}

/**
 * Turning a switch on or off starts from the full obrelas list, not from the ids visible on
 * screen, so ids without a switch are part of what comOuSem receives. An empty list is valid and
 * only brings up a note.
 */
export function QuemPodeUsar({ dados: { obrelas, somenteGestor }, mudar, ants }: Props & { ants: Ant[] }) {
  // Ids that are allowed but match nobody in ants. With obrelas ["a", "b"] and only "a" in the
  // team, this is ["b"]: it has no switch, so it is listed by id to keep the permission visible.
  const demitidas = obrelas.filter((id) => !ants.some((ant) => ant.id === id))
  return (
    <Cartao embutido nivel={3} titulo={CONTROLES.quemPodeUsar} className="editor-quem-usa">
      {ants.length === 0 ? (
        <p className="nota">Você ainda não tem Obrela contratada — cadastre a conexão e libere depois.</p>
      ) : (
        <div className="conexoes-obrelas">
          {ants.map((ant) => (
            <Interruptor
              key={ant.id}
              rotulo={nomeDaObrela(ant)}
              ligado={obrelas.includes(ant.id)}
              mudar={(liberada) => mudar({ obrelas: comOuSem(obrelas, ant.id, liberada) })}
            />
          ))}
        </div>
      )}
      {obrelas.length === 0 && (
        <p className="nota">Ninguém liberado: a conexão fica cadastrada e nenhuma Obrela a usa.</p>
      )}
      {demitidas.length > 0 && (
        <p className="nota">
          Guardadas de antes, de Obrela que não está mais na equipe: <code>{demitidas.join(', ')}</code>.
          Ficam como estão — se você recontratar, a liberação volta a valer.
        </p>
      )}
      <Interruptor
        rotulo={
          <>
            Só quando <strong>eu</strong> pedir
          </>
        }
        ajuda="mensagem de cliente ou de colega não dispara esta conexão"
        ligado={somenteGestor}
        mudar={(fechada) => mudar({ somenteGestor: fechada })}
      />
    </Cartao>
  )
}
