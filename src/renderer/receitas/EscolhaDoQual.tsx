import { type AlvoDoPasso, nomeDaEscolha } from '#shared/receitas'
import { Escolha } from '../pecas/Campo'

type Props = { alvo: AlvoDoPasso | undefined; mudar: (opcao: number) => void }

/** A linha, ou o dia, que ele quer da próxima vez. Fora de uma lista e de um calendário não há o que escolher. */
export function EscolhaDoQual({ alvo, mudar }: Props) {
  const { qual, opcoes = [] } = alvo ?? {}
  if (!qual || opcoes.length === 0) return null
  const nomes = opcoes.map(nomeDaEscolha)
  return (
    <Escolha
      rotulo={'dia' in qual ? 'Que dia?' : 'Que linha?'}
      emLinha
      valor={nomeDaEscolha(qual)}
      opcoes={nomes}
      rotular={(nome) => nome}
      mudar={(nome) => mudar(nomes.indexOf(nome))}
    />
  )
}
