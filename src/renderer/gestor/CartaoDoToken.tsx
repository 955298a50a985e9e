import { useRef } from 'react'
import { TELAS } from '#shared/telas'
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
    <Cartao titulo="Aprovação por token">
      <p className="nota">
        Ligada, você pode <strong>gravar ordem permanente pelo WhatsApp</strong>: a Obrela entende a regra, o
        app te pergunta o código de {DIGITOS} dígitos naquela conversa, e a ordem só é gravada depois de
        conferido — e aparece aqui no {TELAS.obreleiro}, com o texto exato do que foi gravado. Desligada,
        ordem permanente continua sendo só no computador.
      </p>
      <p className="nota">
        O código é o segundo fator: o número diz <em>quem</em> você é, e ele é identidade fraca (chip clonado,
        celular perdido). O token é <strong>algo que você tem</strong>, muda a cada {SEGUNDOS_DO_CODIGO}{' '}
        segundos e <strong>não vale duas vezes</strong> — isso importa porque ele passa por uma conversa de
        WhatsApp, que fica gravada nos dois aparelhos.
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
      falha="Não consegui ler se a aprovação por token está ligada neste computador."
    >
      {(estado) =>
        estado.ativo ? (
          <TokenLigado estado={estado} token={token} />
        ) : (
          <Botao className="botao primario" fazer={token.comecar}>
            Ligar aprovação por token
          </Botao>
        )
      }
    </Lido>
  )
}
