import { type ConfigAtendimento, escolheuOHorario, roteiroDoNumero } from '#shared/atendimento'
import type { NumeroWhatsApp } from '#shared/numeros'
import { type Ant, especialidadeDaObrela, nomeDaObrela, type StatusDaObrela } from '#shared/obrelas'
import { TELAS } from '#shared/telas'
import { minutosEmTexto } from '../formatos/tempo'
import { Caixa } from '../pecas/Caixa'
import { Escolha } from '../pecas/Campo'
import { Interruptor } from '../pecas/Interruptor'
import type { DoRoteiro } from './roteiro'

const NINGUEM = ''

const STATUS_CURTO: Record<StatusDaObrela | 'aguardando-aprovacao', string> = {
  trabalhando: 'trabalhando',
  pausada: 'pausada',
  'fora-do-expediente': 'fora do expediente',
  'aguardando-aprovacao': 'aguardando aprovação',
}

type PropsDosNumeros = {
  numeros: NumeroWhatsApp[]
  config: ConfigAtendimento
  slot: number
  escolher: (slot: number) => void
}

export function NumeroEmEdicao({ numeros, config, slot: emEdicao, escolher }: PropsDosNumeros) {
  return (
    <fieldset className="botoes atendimento-numeros">
      <legend className="so-para-leitores">Número em edição</legend>
      {numeros.map(({ slot, rotulo }) => (
        <button
          key={slot}
          type="button"
          className="botao"
          aria-pressed={slot === emEdicao}
          onClick={() => escolher(slot)}
        >
          {rotulo} <small>{roteiroDoNumero(config, slot).ativo ? 'atende' : 'desligado'}</small>
        </button>
      ))}
    </fieldset>
  )
}

type Props = DoRoteiro & { ants: Ant[]; atendente: Ant | undefined }

/** Se o menu atende este número, e em nome de quem. */
export function AtendimentoGuiado({ roteiro, mudar, ants, atendente }: Props) {
  return (
    <>
      <div className="atendimento-grupo">
        <Interruptor
          rotulo={<strong>Atender pelo menu de opções</strong>}
          ajuda="o cliente escolhe um número; o resto vai para uma pessoa"
          ligado={roteiro.ativo}
          mudar={(ativo) => mudar({ ativo })}
        />
        <p className="nota">
          Desligado, cada Obrela responde aos clientes seguindo as ordens permanentes dela, em {TELAS.equipe}.{' '}
          <strong>Ligado, quem responde é o menu, e não as ordens delas</strong>: o cliente só recebe o que
          está nas opções. O que eles mais perguntam, como os preços, escreva na resposta de uma opção.
        </p>
      </div>
      <Escolha
        emLinha
        rotulo="Quem atende"
        dica="Uma só. É o nome dela que o cliente lê na saudação."
        valor={roteiro.obrelaId}
        opcoes={[NINGUEM, ...ants.map(({ id }) => id)]}
        rotular={(id) => rotuloDeQuemAtende(id, ants)}
        mudar={(obrelaId) => mudar({ obrelaId })}
      />
      {roteiro.ativo && atendente && atendente.status !== 'trabalhando' && (
        <p className="nota">
          <strong>
            {nomeDaObrela(atendente)} está {STATUS_CURTO[atendente.status]} agora.
          </strong>{' '}
          O menu continua respondendo em nome dela. Só as opções que consultam um sistema seu precisam dela
          trabalhando: até lá, quem as escolhe vai para uma pessoa.
        </p>
      )}
    </>
  )
}

type PropsDoImpedimento = { motivo: string; onIrParaEquipe: (() => void) | undefined }

export function Impedimento({ motivo, onIrParaEquipe }: PropsDoImpedimento) {
  return (
    <Caixa tom="aviso" titulo="Isto ainda não vai funcionar:">
      <ul>
        <li>{motivo}</li>
      </ul>
      <p>Até lá, as Obrelas respondem aos clientes pelas ordens permanentes delas.</p>
      {onIrParaEquipe && (
        <button type="button" className="link" onClick={onIrParaEquipe}>
          Abrir {TELAS.equipe}
        </button>
      )}
    </Caixa>
  )
}

export function EnquantoVazio({ config }: { config: ConfigAtendimento }) {
  return (
    <Caixa tom="aviso" titulo="Enquanto o menu estiver vazio:">
      <ul>
        <li>toda mensagem que chegar é passada para uma pessoa na hora — ninguém recebe menu;</li>
        <li>
          cada conversa dessas fica reservada para vocês pelo prazo de{' '}
          {minutosEmTexto(config.minutosComHumano)} (as Obrelas param de responder esse contato) e você recebe
          um aviso por conversa;
        </li>
        {escolheuOHorario(config) && (
          <li>fora do horário de atendimento, o cliente recebe o seu texto de fora do horário.</li>
        )}
      </ul>
      <p className="nota">
        Para o menu atender os clientes, escreva pelo menos uma opção abaixo, ou desligue-o aqui em cima.
      </p>
    </Caixa>
  )
}

function rotuloDeQuemAtende(id: string, ants: Ant[]): string {
  if (id === NINGUEM) return 'Ninguém (o menu não responde)'
  const ant = ants.find((outra) => outra.id === id)
  if (!ant) return 'Uma Obrela que saiu da equipe'
  return ant.papel ? `${nomeDaObrela(ant)} · ${especialidadeDaObrela(ant)}` : nomeDaObrela(ant)
}
