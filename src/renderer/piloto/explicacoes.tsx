import { CAMINHOS, CONTROLES, TELAS } from '#shared/telas'
import { minutosEmTexto } from '../formatos/tempo'
import { Caixa } from '../pecas/Caixa'
import { Dobra } from '../pecas/Dobra'

/** Dobrado: aberto, empurraria a lista e o menu de atendimento para fora da tela. */
export function ComoFunciona() {
  return (
    <Dobra titulo="Como o modo piloto funciona">
      <ul className="nota">
        <li>
          Ligado, mensagem de número fora da lista <strong>não chega a Obrela nenhuma</strong>: nem pelo menu,
          nem pelas ordens permanentes.
        </li>
        <li>
          <strong>Uma exceção, e é você:</strong> o número cadastrado em <strong>{CAMINHOS.gestor}</strong>{' '}
          sempre é atendido, mesmo fora da lista.
        </li>
        <li>
          Tirar um número da lista vale da <strong>próxima mensagem</strong> em diante. Para parar na hora uma
          resposta que já começou, <strong>assuma a conversa</strong> no {TELAS.obreleiro} (canal WhatsApp).
        </li>
        <li>
          A lista é de <strong>números</strong>, e não de nomes: no WhatsApp, cada um escolhe o nome que
          quiser.
        </li>
        <li>
          As <strong>ordens permanentes</strong> de cada Obrela continuam valendo para quem está na lista.
        </li>
      </ul>
    </Dobra>
  )
}

export function EnquantoLigado({
  liberados,
  minutosComHumano,
}: {
  liberados: number
  minutosComHumano: number
}) {
  return (
    <Caixa tom="aviso" titulo="Enquanto o piloto estiver ligado:">
      <ul>
        <li>
          <QuemChega liberados={liberados} />
        </li>
        <li>
          cada conversa de fora da lista fica reservada para vocês por {minutosEmTexto(minutosComHumano)}, com
          aviso. Depois do prazo, se a pessoa escrever de novo, a conversa é reservada outra vez;
        </li>
        <li>
          mensagem de <strong>grupo</strong> não chega a Obrela nenhuma, a não ser a de um grupo cujo
          histórico uma delas guarda: nele, elas continuam respondendo;
        </li>
        <li>
          nenhuma Obrela escreve para quem está fora da lista, nem a seu pedido. Quem responde é você, pelo
          WhatsApp da empresa no seu celular.
        </li>
      </ul>
      <p className="nota">
        Desligar o modo aqui <strong>não devolve</strong> as conversas que já ficaram reservadas, e liberar um
        número <strong>não devolve</strong> a conversa dele: as duas voltam no prazo, ou na hora, com{' '}
        <strong>{CONTROLES.devolver}</strong>, na lista abaixo ou no {TELAS.obreleiro} (canal WhatsApp).
      </p>
    </Caixa>
  )
}

function QuemChega({ liberados }: { liberados: number }) {
  if (liberados === 1) return 'só este número chega às Obrelas; todo o resto do WhatsApp vai para uma pessoa;'
  if (liberados > 1)
    return `só estes ${liberados} números chegam às Obrelas; todo o resto do WhatsApp vai para uma pessoa;`
  return (
    <>
      a lista está <strong>vazia</strong>, então <strong>todo</strong> contato do WhatsApp vai para uma
      pessoa. Libere pelo menos um número abaixo, ou desligue o modo aqui em cima.
    </>
  )
}
