import { descreverDias, FORMA_DA_HORA } from '#shared/expediente'
import type { Ant } from '#shared/obrelas'
import { diasNoExpediente, type RascunhoDeTarefa } from '#shared/tarefas'
import { CONTROLES, TELAS } from '#shared/telas'

type Props = { tarefa: Pick<RascunhoDeTarefa, 'dias' | 'hora'>; obrela: Ant }

export function PorQueNaoVaiRodar({ tarefa, obrela }: Props) {
  const fora = foraDoExpediente(tarefa, obrela)
  return (
    <>
      {fora && <p className="nota aviso">{fora}</p>}
      {obrela.status === 'pausada' && (
        <p className="nota aviso">
          Ela está pausada: não vai rodar até você clicar em "{CONTROLES.iniciarTrabalho}", em {TELAS.equipe}.
        </p>
      )}
    </>
  )
}

/** Não diz que ela não vai rodar: a que ele pôs para trabalhar fora do horário faz a tarefa. */
function foraDoExpediente(tarefa: Props['tarefa'], { schedule }: Ant): string {
  const { dias, hora } = tarefa
  const dentro = diasNoExpediente(tarefa, schedule)
  if (!FORMA_DA_HORA.test(hora) || dentro.length === dias.length) return ''
  const fora = dentro.length === 0 ? '' : ` (${descreverDias(dias.filter((dia) => !dentro.includes(dia)))})`
  return `Às ${hora} ela está fora do expediente${fora}. Para a tarefa rodar, mude o horário dela em ${TELAS.equipe} ou crie a tarefa em outra hora.`
}
