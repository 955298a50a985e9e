import type { ReactNode } from 'react'
import { Lido } from '../pecas/Lido'
import { ListaDeMensagens } from './ListaDeMensagens'
import type { Acoes } from './Mensagem'
import type { ConversaAberta } from './useConversa'

const NINGUEM: ReadonlySet<string> = new Set()

type Props = {
  conversa: ConversaAberta
  acoes: Acoes
  /** Os contatos que estão com o gestor. */
  comVoce?: ReadonlySet<string>
  /** O que se lê enquanto não há mensagem nenhuma. */
  vazia: ReactNode
  /** Depois da última mensagem. */
  children?: ReactNode
}

/** As mensagens de um canal, e o caminho de volta às mais novas. */
export function CorpoDaConversa({ conversa, acoes, comVoce = NINGUEM, vazia, children }: Props) {
  const { leitura, mensagens, visiveis, soFavoritas, faltamNovas, rolagem } = conversa

  function voltarAoFim(): void {
    // O botão some ao ser apertado.
    rolagem.focarLista()
    void conversa.voltarAoFim()
  }
  return (
    <>
      <Lido leitura={leitura} espera="Abrindo a conversa..." falha="Não consegui ler esta conversa.">
        {() => (
          <ListaDeMensagens
            moldura={rolagem.moldura}
            mensagens={visiveis}
            posicao={soFavoritas ? 0 : conversa.posicao}
            lerAnteriores={conversa.haAnteriores && !soFavoritas ? conversa.lerAnteriores : undefined}
            lerSeguintes={faltamNovas ? conversa.lerSeguintes : undefined}
            comVoce={comVoce}
            acoes={acoes}
          >
            {mensagens.length === 0 && vazia && <div className="conversa-vazia">{vazia}</div>}
            {soFavoritas && visiveis.length === 0 && (
              <p className="secundario">Nenhuma mensagem favoritada neste canal ainda.</p>
            )}
            {children}
          </ListaDeMensagens>
        )}
      </Lido>
      {leitura.valor && (faltamNovas || rolagem.longe) && (
        <div className="conversa-voltar">
          <button type="button" className="botao" onClick={voltarAoFim}>
            ↓ Voltar às mais novas
          </button>
        </div>
      )}
    </>
  )
}
