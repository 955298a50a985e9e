import { chaveNaoAceita } from '#shared/contas'

type Props = { semConexao: boolean; chaveRecusada: boolean }

/** No alto da equipe e onde ele escreve a elas: é ali que ele estranharia o silêncio. */
export function SemConexao({ semConexao, chaveRecusada }: Props) {
  if (!semConexao) return null
  return (
    <p className="sem-resposta" role="status">
      O Talvim está sem conexão com o serviço dele, e nenhum cliente é atendido.{' '}
      {chaveRecusada ? chaveNaoAceita(CONTATO_DO_SUPORTE) : 'Confira a internet do computador.'}
    </p>
  )
}
