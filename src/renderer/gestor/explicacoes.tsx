import { TELAS } from '#shared/telas'
import { Caixa } from '../pecas/Caixa'
import { Cartao } from '../pecas/Cartao'

export function OQueMudaLigado() {
  return (
    <p className="nota">
      Ligado, a sua mensagem no WhatsApp da empresa <strong>não passa pelo atendimento</strong>: sem saudação,
      sem "digite 1" e sem passar a sua conversa para um atendente humano — que seria você. Ela vai para a
      Obrela que você <strong>chamar pelo nome</strong>, <strong>sem depender de ordem permanente</strong>.
    </p>
  )
}

export function ComoReconheco({ chatId, formas }: { chatId: string; formas: string[] }) {
  if (chatId) {
    return (
      <p>
        Reconheço você por <strong>{chatId}</strong> — o identificador que o WhatsApp usa na sua conversa. É o
        caminho forte: não passou por digitação nenhuma.
        {formas.length > 0 && ` E também pelo número ${formas.join(' ou ')}, como reserva.`}
      </p>
    )
  }
  if (formas.length === 0) {
    return (
      <p>
        Sem identificar você, nada muda: as Obrelas não têm o que reconhecer. O nome <strong>não</strong>{' '}
        serve para isso — qualquer pessoa se chama "Olmiro" no WhatsApp em dez segundos.
      </p>
    )
  }
  return (
    <p>
      Vou comparar <strong>{formas.join(' e ')}</strong>
      {formas.length > 1 ? (
        <>
          {' '}
          — são as <strong>duas formas do mesmo celular</strong>: o WhatsApp usa a de nove dígitos e também a
          antiga, sem o 9, para a mesma linha.
        </>
      ) : (
        ', inteiro — nunca por final.'
      )}{' '}
      <strong>Confira acima se apareceu "é você ✓" na sua linha.</strong> Se não apareceu, a sua conversa
      chega <strong>sem telefone</strong> (é o caso mais comum hoje) — clique em <em>Sou eu</em>, que é o que
      resolve.
    </p>
  )
}

export function ChatRecusado() {
  return (
    <Caixa tom="erro" titulo="Esse identificador não foi gravado.">
      Ele precisa ter a forma que o WhatsApp usa — números, depois @lid, @c.us ou @s.whatsapp.net. O jeito
      seguro continua sendo o botão Sou eu na sua mensagem, ali em cima.
    </Caixa>
  )
}

export function NumeroRecusado({ reconhecido }: { reconhecido: boolean }) {
  return (
    <Caixa tom="erro" titulo="O número não foi gravado.">
      Falta o DDD, ou o formato não dá para comparar.{' '}
      {reconhecido
        ? 'Continua valendo o cadastro de antes.'
        : 'Enquanto isso as Obrelas não te reconhecem: a sua mensagem no WhatsApp entra como a de qualquer contato.'}
    </Caixa>
  )
}

export function GravadoDaEmpresa() {
  return (
    <Caixa tom="aviso" titulo="Este cadastro é um WhatsApp da própria empresa.">
      Enquanto ele estiver conectado ao Talvim, as Obrelas não te reconhecem por ele: um cliente poderia falar
      com elas como se fosse você. Escreva para a empresa <strong>do seu celular pessoal</strong> e clique em{' '}
      <em>Sou eu</em>, ali em cima.
    </Caixa>
  )
}

export function RecusadoDaEmpresa() {
  return (
    <Caixa tom="erro" titulo="Não gravei: esse é um WhatsApp da própria empresa.">
      Por ele, um cliente poderia falar com as Obrelas como se fosse você. Use o número do{' '}
      <strong>seu celular pessoal</strong>.
    </Caixa>
  )
}

export function VocePassaPeloPiloto() {
  return (
    <Caixa tom="neutro" titulo="O modo piloto está ligado, e você passa por ele.">
      Este cadastro é a <strong>única exceção</strong> do piloto: a sua mensagem chega às Obrelas e elas
      respondem a você normalmente, mesmo com o seu número fora da lista. Ela vale porque a identidade é esta,
      cadastrada por você aqui — e, com a aprovação por token ligada, trocá-la pede o código do autenticador.
      O piloto continua segurando <strong>todo o resto</strong>: cliente fora da lista vai para atendimento
      humano, como antes.
    </Caixa>
  )
}

export function OQueNaoFaz() {
  return (
    <Cartao titulo="O que este cadastro não faz">
      <p className="nota">
        Pelo WhatsApp, <strong>mesmo sendo você</strong>, há três coisas que o app recusa:{' '}
        <strong>gravar ordem permanente</strong> sem o código do autenticador,{' '}
        <strong>cadastrar conexão</strong> e <strong>receber senha</strong>. Isso continua sendo no{' '}
        {TELAS.obreleiro}, neste computador.
      </p>
      <p className="nota">
        O motivo é simples e vale a pena saber: <strong>número é identidade fraca</strong>. Um chip clonado,
        um celular perdido ou um SIM swap fazem uma mensagem chegar do "seu" número sem ser você — e este
        cadastro é um texto gravado neste computador, não uma prova. Ele serve para você <em>ser atendido</em>{' '}
        como dono; não para <em>mandar</em> no que é irreversível.
      </p>
      <p className="nota">
        Se ela ler um sistema da empresa (banco, API, planilha) durante uma tarefa, o envio pelo WhatsApp
        fecha <strong>naquela tarefa</strong> — inclusive para você. É a trava que impede um documento com
        instrução escondida de virar vazamento, e ela não abre exceção para o seu número: regra com exceção é
        regra que alguém contorna. Nesse caso a resposta fica no {TELAS.obreleiro}.
      </p>
    </Cartao>
  )
}
