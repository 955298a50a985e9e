import { type AlvoDoPasso, nomeDaEscolha } from '#shared/receitas'
import { avisarFalha } from '../pecas/avisos'
import { Escolha } from '../pecas/Campo'

type Props = {
  /** Contado de zero; sem um, o dado que espera o nome. */
  passo: number | null
  alvo: AlvoDoPasso | undefined
}

/** A linha, ou o dia, que ele quer da próxima vez. Fora de uma lista e de um calendário não há o que escolher. */
export function EscolhaDoQual({ passo, alvo }: Props) {
  const { qual, opcoes = [] } = alvo ?? {}
  if (!qual || opcoes.length === 0) return null
  const nomes = opcoes.map(nomeDaEscolha)
  const mudar = (nome: string) =>
    talvim.receitas
      .escolherQual(passo, nomes.indexOf(nome))
      .catch(avisarFalha('Não consegui mudar a escolha.'))
  return (
    <Escolha
      rotulo={'dia' in qual ? 'Que dia?' : 'Que linha?'}
      emLinha
      valor={nomeDaEscolha(qual)}
      opcoes={nomes}
      rotular={(nome) => nome}
      mudar={mudar}
    />
  )
}
