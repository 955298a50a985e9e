import type { CredencialNaTela } from '#shared/cofre'
import { Escolha } from '../pecas/Campo'

type Props = {
  credenciais: CredencialNaTela[]
  /** Vazia quando não há nenhuma escolhida. */
  escolhida: string
  mudar: (id: string) => void
}

export function EscolhaDaSenha({ credenciais, escolhida, mudar }: Props) {
  const rotular = (opcao: string) =>
    opcao
      ? (credenciais.find(({ id }) => id === opcao)?.apelido ?? '(uma senha que foi apagada)')
      : '— escolha a senha guardada —'
  return (
    <div title="Qual senha guardada esta automação digita">
      <Escolha
        rotulo="Senha que ela digita"
        emLinha
        valor={escolhida}
        opcoes={['', ...credenciais.map(({ id }) => id)]}
        {...{ rotular, mudar }}
      />
    </div>
  )
}
