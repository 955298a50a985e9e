import { CAMINHOS } from '#shared/telas'
import { NAO_LI_AS_SENHAS, type Senhas } from '../cofre/useSenhas'
import { Escolha } from '../pecas/Campo'
import { Lido } from '../pecas/Lido'

type Props = {
  senhas: Senhas
  /** Vazia quando não há nenhuma escolhida. */
  escolhida: string
  mudar: (id: string) => void
}

export function EscolhaDaSenha({ senhas, escolhida, mudar }: Props) {
  return (
    <Lido leitura={senhas} espera="Lendo..." falha={NAO_LI_AS_SENHAS}>
      {({ danificado, credenciais }) =>
        danificado ? (
          <p className="nota aviso">
            As senhas de site que estavam guardadas se danificaram. Cadastre-as de novo em{' '}
            {CAMINHOS.seguranca}, e escolha aqui a que esta automação digita.
          </p>
        ) : (
          <div title="Qual senha guardada esta automação digita">
            <Escolha
              rotulo="Senha que ela digita"
              emLinha
              valor={escolhida}
              opcoes={['', ...credenciais.map(({ id }) => id)]}
              rotular={(opcao) =>
                opcao
                  ? (credenciais.find(({ id }) => id === opcao)?.apelido ??
                    '(uma senha que se perdeu ou foi apagada)')
                  : '— escolha a senha guardada —'
              }
              mudar={mudar}
            />
          </div>
        )
      }
    </Lido>
  )
}
