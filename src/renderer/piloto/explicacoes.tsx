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
          nem pelas ordens permanentes, e nenhuma consulta de IA é gasta com ela. Isto é{' '}
          <strong>código</strong>, não um pedido escrito para a Obrela obedecer — e por isso ela não tem como
          esquecer no dia seguinte.
        </li>
        <li>
          <strong>Uma exceção, e é você:</strong> o número cadastrado em <strong>{CAMINHOS.gestor}</strong>{' '}
          sempre alcança as Obrelas e sempre pode ser respondido, mesmo fora da lista. Sem isso, ligar o
          piloto silenciava o seu próprio assistente — a sua conversa costuma chegar sem telefone (só com o
          identificador do WhatsApp), e não havia como colocá-la na lista.
        </li>
        <li>
          A lista é conferida <strong>quando a mensagem chega</strong>. Por isso ela vale da{' '}
          <strong>próxima mensagem</strong> em diante: tirar um número agora não interrompe uma tarefa que já
          estava em andamento com aquele contato. Para parar na hora o que já está acontecendo,{' '}
          <strong>assuma a conversa</strong> no {TELAS.obreleiro} (canal WhatsApp) — esse portão é conferido
          de novo no instante de responder.
        </li>
        <li>
          A lista é de <strong>números</strong>, e não de nomes, por um motivo simples: o nome que aparece no
          WhatsApp é escolhido por quem manda a mensagem — qualquer pessoa pode se apresentar como "Marta". O
          número é a única coisa que o WhatsApp confirma.
        </li>
        <li>
          As <strong>ordens permanentes</strong> de cada Obrela continuam valendo, do jeito que estão: este
          modo não escreve nada nelas. Ele decide <strong>quem chega</strong> até a Obrela; elas decidem{' '}
          <strong>o que ela faz</strong> com quem chegou.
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
          cada conversa de fora da lista é <strong>barrada</strong> e fica reservada para vocês por{' '}
          {minutosEmTexto(minutosComHumano)}, com aviso. Passado o prazo ela volta às Obrelas, mas a mensagem
          seguinte daquele número é barrada de novo — quem manda é a lista, não o prazo. Se o app não
          conseguir reservar a conversa, ela continua barrada: o bloqueio nunca depende da reserva;
        </li>
        <li>
          <strong>grupo não entra na lista</strong>: num grupo escrevem várias pessoas e nenhuma delas foi
          liberada por você. Com o piloto ligado, nenhuma Obrela recebe mensagem de grupo — inclusive o grupo
          monitorado;
        </li>
        <li>
          a lista vale nas <strong>duas direções</strong>: quem está fora não chega às Obrelas <em>e</em>{' '}
          nenhuma Obrela consegue escrever para ele — nem por ordem permanente, nem a pedido de uma colega,
          nem a seu pedido no {TELAS.obreleiro}. Se o app não conseguir conferir a lista, ele também não
          envia. Quem responde alguém de fora é você, pelo WhatsApp da empresa no seu celular;
        </li>
      </ul>
      <p className="nota">
        Desligar o modo aqui <strong>não devolve</strong> as conversas que já ficaram reservadas, e liberar um
        número <strong>não devolve</strong> a conversa dele: as duas voltam no prazo, ou na hora, com{' '}
        <strong>{CONTROLES.devolver}</strong>, na lista abaixo ou no {TELAS.obreleiro} (canal WhatsApp). "Fora
        da lista" e "com uma pessoa" são duas coisas diferentes que levam ao mesmo lugar.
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
      a lista está <strong>vazia</strong>, então <strong>toda</strong> conversa do WhatsApp vai para uma
      pessoa — nenhuma Obrela recebe nada. Libere pelo menos um número abaixo, ou desligue o modo aqui em
      cima.
    </>
  )
}
