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

/** A que ele põe para trabalhar fora do horário faz a tarefa: por isso a ressalva. */
function foraDoExpediente(tarefa: Props['tarefa'], { schedule }: Ant): string {
  const { dias, hora } = tarefa
  const dentro = diasNoExpediente(tarefa, schedule)
  if (!FORMA_DA_HORA.test(hora) || dentro.length === dias.length) return ''
  if (dentro.length === 0)
    return `Fora do expediente dela: não vai rodar às ${hora}, a menos que você a deixe trabalhando.`
  const fora = descreverDias(dias.filter((dia) => !dentro.includes(dia)))
  return `Fora do expediente dela (${fora}): nesses dias não vai rodar às ${hora}, a menos que você a deixe trabalhando.`
}
