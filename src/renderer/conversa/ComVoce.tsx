import type { PasseNaTela } from '#shared/passes'
import { CONTROLES } from '#shared/telas'
import { quandoCurto } from '../formatos/tempo'
import { soNoPrimeiroClique } from '../pecas/cliques'
import { Dobra } from '../pecas/Dobra'
import '../pecas/linhas.css'

type Props = {
  sabemos: boolean
  passes: PasseNaTela[]
  devolver: (chatId: string) => void
}

/** As conversas deste número que estão com o gestor e não com as Obrelas. */
export function ComVoce({ sabemos, passes, devolver }: Props) {
  if (sabemos && passes.length === 0) return null
  return (
    <section className="conversa-faixa com-voce" aria-label="Conversas que estão com você">
      <span title="Conversas que estão com você">🙋</span>
      {sabemos ? (
        <Dobra
          titulo={
            passes.length === 1 ? '1 conversa está com você' : `${passes.length} conversas estão com você`
          }
        >
          <p>
            Estas conversas estão com você: as Obrelas <strong>não recebem</strong> as mensagens desses
            contatos. Responda pelo WhatsApp da empresa no seu celular.
          </p>
          <ul className="painel-linhas">
            {passes.map((passe) => (
              <Passe key={passe.chatId} passe={passe} devolver={devolver} />
            ))}
          </ul>
          <p className="secundario">
            Ao devolver, a Obrela <strong>não recebe</strong> o que chegou enquanto a conversa esteve com você
            — se ficou algo combinado, conte a ela.
          </p>
        </Dobra>
      ) : (
        <p className="aviso" role="alert">
          Não consegui ler quais conversas estão com você. Enquanto isso, as Obrelas não atendem o WhatsApp —
          nenhuma pode responder por cima de você. Se este aviso não sumir, escreva para {CONTATO_DO_SUPORTE}.
        </p>
      )}
    </section>
  )
}

function quemReservou({ por, origem, obrelaNome }: PasseNaTela): string {
  if (por === 'obrela') return `${obrelaNome ?? 'Uma Obrela'} passou`
  return origem === 'piloto' ? 'o modo piloto reservou' : 'você assumiu'
}

type PropsDoPasse = { passe: PasseNaTela; devolver: (chatId: string) => void }

function Passe({ passe, devolver }: PropsDoPasse) {
  const { chatId, nome, desde, devolveEm, soNoHorario, obrelaNome, motivo } = passe
  return (
    <li>
      <span className="painel-item">
        <strong>{nome}</strong>{' '}
        <span className="secundario">
          {quemReservou(passe)} {quandoCurto(desde)} · volta {quandoCurto(devolveEm)}
          {soNoHorario && ' (o prazo só conta no horário da sua equipe)'}
        </span>
        {motivo && <span className="com-voce-motivo">{motivo}</span>}
      </span>
      <button
        type="button"
        className="botao pequeno"
        title="As Obrelas voltam a receber as mensagens deste contato agora"
        onClick={soNoPrimeiroClique(() => devolver(chatId))}
      >
        {CONTROLES.devolver} {obrelaNome ? `para ${obrelaNome}` : 'às Obrelas'}
      </button>
    </li>
  )
}
