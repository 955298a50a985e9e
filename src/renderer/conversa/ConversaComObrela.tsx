import { type Ant, nomeDaObrela } from '#shared/obrelas'
import { CONTROLES, TELAS } from '#shared/telas'
import { Avatar } from '../desenhos/Avatar'
import { Conversa, type DoCanal } from './Conversa'

export function ConversaComObrela({ ant, ...doCanal }: DoCanal & { ant: Ant }) {
  const nome = nomeDaObrela(ant)
  return (
    <Conversa
      {...doCanal}
      nome={nome}
      membros={[ant.id]}
      quemTrabalha={nome}
      quemEntrega={nome}
      vazia={
        <>
          <Avatar obrela={ant} tamanho={88} />
          <p className="secundario">
            Nenhuma mensagem aqui ainda.{' '}
            {ant.status === 'trabalhando' ? 'Escreva abaixo o que você precisa.' : elaNaoEsta(ant)}
          </p>
        </>
      }
    />
  )
}

const elaNaoEsta = ({ status }: Ant): string =>
  `Ela está ${status === 'pausada' ? 'pausada' : 'fora do expediente'}. Para ela responder agora, clique em "${CONTROLES.iniciarTrabalho}" em "${TELAS.equipe}".`
