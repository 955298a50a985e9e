import { Botao } from '../pecas/Botao'
import { Cartao } from '../pecas/Cartao'
import { Interruptor } from '../pecas/Interruptor'
import { Lido } from '../pecas/Lido'
import { useNavegacao } from './useNavegacao'

/** O freio fica à mão mesmo quando a chave não se deixa ler. */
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
            rotulo="Permitir que as Obrelas naveguem na internet"
            ajuda="pesquisar e LER páginas, para responder com fonte e hora em vez de adivinhar"
            ligado={ligada}
            ocupado={ocupado}
            mudar={ligar}
          />
        )}
      </Lido>
      <p className="nota">
        Sem isto, elas só têm uma busca por API, que traz uma lista de trechos e nunca abre a página — por
        isso uma pesquisa simples às vezes não acha nada. Com isto, elas abrem a página de verdade, inclusive
        o que só aparece depois que os scripts dela rodam.
      </p>
      <p className="nota">
        <strong>Só você pede pesquisa.</strong> Cliente no WhatsApp não consegue — a ferramenta não existe no
        atendimento. E a Obrela nunca escreve um endereço: ela escolhe de uma lista que o app monta, para um
        endereço não poder levar dado da sua empresa dentro dele. Rede interna (impressora, servidor da sua
        rede) é sempre recusada.
      </p>
      <p className="nota">
        A navegação acontece <strong>neste computador</strong>, com a sua internet, e consome memória enquanto
        roda. Site com captcha ou que bloqueia automação vai barrar — nesses casos ela avisa e para, sem
        contornar proteção nenhuma.
      </p>
      <div className="botoes">
        <Botao travado={ocupado} fazer={parar}>
          Parar tudo agora
        </Botao>
        <span className="sucesso" role="status">
          {parou && 'Janelas de navegação encerradas.'}
        </span>
      </div>
    </Cartao>
  )
}
