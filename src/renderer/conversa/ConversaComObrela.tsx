import { type Ant, nomeDaObrela } from '#shared/obrelas'
import { Avatar } from '../desenhos/Avatar'
import { Conversa, type DoCanal } from './Conversa'

type Props = DoCanal & { ant: Ant; recarregar: () => void }

export function ConversaComObrela({ ant, recarregar, ...doCanal }: Props) {
  const nome = nomeDaObrela(ant)
  const parada = ant.status !== 'trabalhando' && {
    como: ant.status === 'pausada' ? 'pausada' : 'fora do expediente',
    iniciar: () => talvim.ants.start(ant.id).then(recarregar),
  }
  return (
    <Conversa
      {...doCanal}
      nome={nome}
      membros={[ant.id]}
      quemTrabalha={nome}
      quemEntrega={nome}
      parada={parada}
      vazia={
        <>
          <Avatar obrela={ant} tamanho={88} />
          <p className="secundario">Nenhuma mensagem aqui ainda. Escreva abaixo o que você precisa.</p>
        </>
      }
    />
  )
}
