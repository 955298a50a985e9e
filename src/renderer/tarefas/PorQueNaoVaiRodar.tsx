import { descreverExpediente } from '#shared/expediente'
import type { Ant } from '#shared/obrelas'
import { diasNoExpediente, type RascunhoDeTarefa } from '#shared/tarefas'
import { CONTROLES, TELAS } from '#shared/telas'
import { irATela } from '../pecas/ir-a-tela'

type Props = { tarefa: Pick<RascunhoDeTarefa, 'dias' | 'hora'>; obrela: Ant }

export function PorQueNaoVaiRodar({ tarefa, obrela: { id, schedule, status } }: Props) {
  return (
    <>
      {diasNoExpediente(tarefa, schedule).length < tarefa.dias.length && (
        <p className="nota aviso">
          O expediente dela é {descreverExpediente(schedule)}, e fora dele a tarefa não roda.{' '}
          <button type="button" className="link" onClick={() => irATela({ tela: 'equipe', onde: id })}>
            Mudar o expediente
          </button>
        </p>
      )}
      {status === 'pausada' && (
        <p className="nota aviso">
          Ela está pausada: não vai rodar até você clicar em "{CONTROLES.iniciarTrabalho}", em {TELAS.equipe}.
        </p>
      )}
    </>
  )
}
