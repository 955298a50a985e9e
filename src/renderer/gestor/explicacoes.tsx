import { numeroLegivel } from '#shared/numeros'
import { TELAS } from '#shared/telas'
import { Caixa } from '../pecas/Caixa'
import { Cartao } from '../pecas/Cartao'

export const RECONHECER = 'As Obrelas me reconhecem no WhatsApp'

export function OQueMudaLigado() {
  return (
    <p className="nota">
      Ligado, você dá ordens às Obrelas do seu celular: escreva para o WhatsApp da empresa começando pelo{' '}
      <strong>nome de uma delas</strong>. O que elas precisam perguntar a você também chega lá. O menu dos
      clientes não aparece para você.
    </p>
  )
}

type Reconhecimento = { ativo: boolean; chatId: string; formas: string[] }

export function ComoReconheco({ ativo, chatId, formas }: Reconhecimento) {
  const numeros = formas.map(numeroLegivel).join(' ou ')
  if (!chatId && formas.length === 0) {
    return (
      <p>
        As Obrelas ainda não sabem qual é o seu celular. O nome não basta: qualquer pessoa pode pôr o seu nome
        no WhatsApp dela.
      </p>
    )
  }
  if (!ativo) {
    return (
      <p>
        Guardei qual é o seu celular, mas <strong>as Obrelas ainda não te reconhecem por ele</strong>: ligue "
        {RECONHECER}", no alto deste cartão.
      </p>
    )
  }
  if (chatId.endsWith('@lid')) {
    return (
      <p>
        Reconheço você pela sua conversa no WhatsApp, que tem o código <strong>{chatId}</strong>. É o jeito
        mais seguro.
        {formas.length > 0 && ` Também reconheço o número ${numeros}.`}
      </p>
    )
  }
  return (
    <p>
      Vou reconhecer <strong>{numeros}</strong>
      {formas.length > 1 && ', que são o mesmo celular, com e sem o 9'}.{' '}
      {!chatId && (
        <>
          <strong>Confira acima se apareceu "é você ✓" na sua linha.</strong> Se não apareceu, o WhatsApp não
          mostra o seu número à empresa, o que é comum: clique em <em>Sou eu</em>.
        </>
      )}
    </p>
  )
}

export function ChatRecusado() {
  return (
    <Caixa tom="erro" titulo="Esse identificador não foi gravado.">
      Ele é feito de números e termina em @lid, @c.us ou @s.whatsapp.net. É mais fácil clicar em{' '}
      <em>Sou eu</em> na sua mensagem, ali em cima.
    </Caixa>
  )
}

export function NumeroRecusado({ reconhecido }: { reconhecido: boolean }) {
  return (
    <Caixa tom="erro" titulo="O número não foi gravado.">
      Escreva o número com o DDD.{' '}
      {reconhecido
        ? 'Continua valendo o cadastro de antes.'
        : 'Enquanto isso, as Obrelas atendem você como um cliente.'}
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
      As Obrelas respondem a você mesmo com o seu número fora da lista. Os clientes que estão fora dela
      continuam indo para uma pessoa.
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
        É para a sua segurança: com o seu celular perdido ou o chip clonado, outra pessoa escreveria do seu
        número.
      </p>
      <p className="nota">
        Quando ela consulta um sistema ou uma planilha da empresa para responder, a resposta não sai pelo
        WhatsApp, nem para você: ela fica no {TELAS.obreleiro}.
      </p>
    </Cartao>
  )
}
