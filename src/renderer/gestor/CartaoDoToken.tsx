import { useRef } from 'react'
import { DIGITOS, SEGUNDOS_DO_CODIGO } from '#shared/token'
import { Botao } from '../pecas/Botao'
import { Caixa } from '../pecas/Caixa'
import { Cartao } from '../pecas/Cartao'
import { Lido } from '../pecas/Lido'
import { ChaveGuardada, ChaveNova, CodigosDeRecuperacao } from './SegredosDoToken'
import { TokenLigado } from './TokenLigado'
import { type TokenNaTela, useToken } from './useToken'

/** Liga, mostra e desliga a aprovação pelo código do autenticador. */
export function CartaoDoToken() {
  const lugar = useRef<HTMLDivElement>(null)
  const token = useToken(() => lugar.current?.focus())
  return (
    <Cartao titulo="Aprovação pelo autenticador">
      <p className="nota">
        Ligada, você também muda as <strong>ordens permanentes pelo WhatsApp</strong>. O Talvim pede, na mesma
        conversa, o código de {DIGITOS} dígitos que um aplicativo autenticador mostra no seu celular, e só
        depois grava a ordem. Desligada, as ordens só mudam neste computador.
      </p>
      <p className="nota">
        Assim, quem clonar o seu chip não muda as ordens. O código troca a cada {SEGUNDOS_DO_CODIGO} segundos
        e só vale uma vez.
      </p>
      <div ref={lugar} tabIndex={-1} className="assunto pouso">
        {token.erro && (
          <Caixa aVista tom="erro">
            {token.erro}
          </Caixa>
        )}
        <PassoAberto token={token} />
      </div>
    </Cartao>
  )
}

function PassoAberto({ token }: { token: TokenNaTela }) {
  const { passo } = token
  if (passo.tipo === 'recuperacao') return <CodigosDeRecuperacao codigos={passo.codigos} token={token} />
  if (passo.tipo === 'chave-nova') return <ChaveNova chave={passo.chave} token={token} />
  if (passo.tipo === 'chave-guardada') return <ChaveGuardada chave={passo.chave} token={token} />
  return (
    <Lido
      leitura={token.leitura}
      espera="Lendo..."
      falha="Não consegui ler se a aprovação pelo autenticador está ligada neste computador."
    >
      {(estado) =>
        estado.ativo && !estado.danificado ? (
          <TokenLigado estado={estado} token={token} />
        ) : (
          <>
            {estado.danificado && <Danificado />}
            <Botao className="botao primario" fazer={token.comecar}>
              Ligar aprovação pelo autenticador
            </Botao>
          </>
        )
      }
    </Lido>
  )
}

const Danificado = () => (
  <Caixa tom="erro" titulo="O cadastro do seu autenticador está danificado, e precisa ser refeito.">
    Até lá, nada que pede o código é feito, nem a troca do seu número. Ligue de novo e cadastre a chave nova
    no celular: a antiga e os códigos de recuperação dela não valem mais.
  </Caixa>
)
