/*
 * Lets the manager set the hours in which a person can take over a conversation, and the text the
 * client reads outside them. Until they are chosen, the hours in config are only a suggestion, and
 * escolheuOHorario is what decides this for the reminder, the status line and the hint under the
 * text. Changing the days or hours and accepting the suggestion go through the same function,
 * which saves the hours and ends the pending state together.
 */
import { useRef } from 'react'
import { type ConfigAtendimento, escolheuOHorario, TETO_CARACTERES_FRASE } from '#shared/atendimento'
import { descreverExpediente } from '#shared/expediente'
import type { Expediente } from '#shared/obrelas'
import { TELAS } from '#shared/telas'
import { Botao } from '../pecas/Botao'
import { CampoLongo } from '../pecas/Campo'
import { Cartao } from '../pecas/Cartao'
import { DiasEHoras } from '../pecas/DiasEHoras'
import type { DaOperacao } from './roteiro'

const SEM_TEXTO = 'Vazio, o cliente lê um texto pronto, com o horário escolhido acima.'
const SEM_DIAS =
  'Sem nenhum dia marcado acima, este texto não é usado. O cliente lê que agora não há uma pessoa para atendê-lo, e que a sua equipe foi avisada.'
const SEM_HORARIO = 'Só é usado depois que você escolhe o horário.'
const MARCA = 'No lugar de {horario}, o cliente lê os dias e o horário escolhidos acima.'

/**
 * Shared by the card and by the reminder, which quotes it to send the reader there; with two
 * copies, the reminder could name a card that does not exist.
 */
const TITULO = 'Horário das pessoas da sua equipe'

/** O cartão fica no fim da aba, e o cliente lê o horário dele desde o primeiro dia do menu. */
export function LembreteDoHorario({ config }: { config: ConfigAtendimento }) {
  // Must come before the hours are described: config.horarioHumano is filled in even while it is
  // just a suggestion, and showing it here would announce hours that are not in force.
  if (!escolheuOHorario(config)) {
    return (
      <p className="nota">
        Quem pede uma pessoa lê que ela vai ser chamada, <strong>a qualquer hora</strong>. Para o cliente ler
        quando há gente, escolha o "{TITULO}", mais abaixo.
      </p>
    )
  }
  return (
    <p className="nota">
      Quem pede uma pessoa é atendido no horário da sua equipe:{' '}
      <strong>{descreverExpediente(config.horarioHumano)}</strong>. Para mudar, vá a "{TITULO}", mais abaixo.
    </p>
  )
}

export function HorarioDeQuemAtende({ config, mudar }: DaOperacao) {
  // Points to the status line, which takes the focus after the suggestion is accepted. Its
  // tabIndex of -1 lets code focus it without adding a stop to the Tab order.
  const situacao = useRef<HTMLParagraphElement>(null)
  // Both fields travel in one change. Without horarioPorEscolher set to false, the new hours would
  // be stored and the choice would still be marked as pending.
  const escolher = (horarioHumano: Expediente) => mudar({ horarioHumano, horarioPorEscolher: false })

  // Accepts the suggestion by saving the very hours already on screen, so the only thing that
  // changes is that they are now chosen.
  function aceitar(): void {
    escolher(config.horarioHumano)
    // O botão some com o foco.
    situacao.current?.focus()
  }
  return (
    <Cartao titulo={TITULO}>
      <p className="nota">
        Quando você ou alguém da loja pode assumir uma conversa. <strong>Não é o horário das Obrelas</strong>,
        que fica em {TELAS.equipe}. Quem precisa de uma pessoa fora deste horário lê quando ela vai responder.
        As horas são as mesmas em todos os dias. Se o sábado só vai até o meio-dia, deixe-o desmarcado e conte
        isso no texto abaixo.
      </p>
      <DiasEHoras
        expediente={config.horarioHumano}
        mudar={escolher}
        dicaDoDiaInteiro="Marcar significa que sempre tem gente para assumir"
      />
      <p ref={situacao} tabIndex={-1} className="nota pouso">
        {escolheuOHorario(config) ? (
          <>
            Está valendo: <strong>{descreverExpediente(config.horarioHumano)}</strong>. Ele pode passar da
            meia-noite, como das 22:00 às 06:00.
          </>
        ) : (
          <>
            <strong>Este horário ainda não vale: é só uma sugestão.</strong> Enquanto você não escolhe, quem
            precisa de uma pessoa lê que ela vai ser chamada, a qualquer hora, e você é avisado. Para ele
            valer, mude os dias ou as horas.{' '}
            <Botao className="link" fazer={aceitar}>
              Usar este horário
            </Botao>
          </>
        )}
      </p>
      <CampoLongo
        rotulo="O que o cliente lê fora deste horário"
        rows={2}
        placeholder="Ex.: Nosso atendimento é de segunda a sexta, das 8h às 18h. Respondemos no próximo dia útil."
        dica={dicaDoTexto(config)}
        valor={config.foraDoHorarioTexto}
        teto={TETO_CARACTERES_FRASE}
        mudar={(foraDoHorarioTexto) => mudar({ foraDoHorarioTexto })}
      />
    </Cartao>
  )
}

/**
 * The order of the tests matters: unchosen hours come first, then hours with no day, and the text
 * is looked at last, because in the first two cases it is not used whatever it says. A text of
 * blanks only counts as empty, so it gets SEM_TEXTO and not the hint about {horario}.
 */
function dicaDoTexto(config: ConfigAtendimento): string {
  if (!escolheuOHorario(config)) return SEM_HORARIO
  if (config.horarioHumano.days.length === 0) return SEM_DIAS
  return config.foraDoHorarioTexto.trim() ? MARCA : SEM_TEXTO
}
