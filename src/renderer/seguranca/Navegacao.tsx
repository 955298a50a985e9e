import { CONTROLES } from '#shared/telas'
import { Botao } from '../pecas/Botao'
import { Cartao } from '../pecas/Cartao'
import { Interruptor } from '../pecas/Interruptor'
import { Lido } from '../pecas/Lido'
import { useNavegacao } from './useNavegacao'

/** O freio fica à mão mesmo quando a chave não se deixa ler; desligá-la já fecha o que estava aberto. */
export function Navegacao() {
  const { leitura, ocupado, parou, ligar, parar } = useNavegacao()
  return (
    <Cartao titulo="Navegação na internet">
      <Lido
        leitura={leitura}
        espera="Lendo a configuração..."
        falha="Não consegui ler se a navegação está ligada."
      >
        {(ligada) => (
          <Interruptor
            rotulo={CONTROLES.navegar}
            ajuda="para pesquisar e ler páginas, e responder dizendo de onde tiraram"
            ligado={ligada}
            ocupado={ocupado}
            mudar={ligar}
          />
        )}
      </Lido>
      <p className="nota">
        Sem isto, elas só veem o resumo que a busca mostra, e às vezes não acham nada. Com isto, elas abrem a
        página.
      </p>
      <p className="nota">
        <strong>Só você pede uma pesquisa</strong>: um cliente no WhatsApp não consegue. E elas nunca entram
        nos aparelhos da sua rede, como a impressora.
      </p>
      <p className="nota">
        Elas usam <strong>este computador</strong> e a sua internet. Alguns sites não deixam um programa
        entrar; nesse caso ela avisa e para.
      </p>
      <div className="botoes">
        <Botao travado={ocupado || leitura.valor === false} fazer={parar}>
          Parar a navegação agora
        </Botao>
        <span className="sucesso" role="status">
          {parou && 'Janelas de navegação encerradas.'}
        </span>
      </div>
    </Cartao>
  )
}
