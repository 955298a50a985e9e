import { CONTROLES, TELAS } from '#shared/telas'
import { Caixa } from '../pecas/Caixa'
import { Dobra } from '../pecas/Dobra'

type Props = { nasceAberta: boolean }

export function ComoFunciona({ nasceAberta }: Props) {
  return (
    <Dobra titulo="Como funciona, e o que vale nessa conversa" nasceAberta={nasceAberta}>
      <p className="nota">
        O jeito de criar uma conexão é conversar: abra o {TELAS.obreleiro} e diga o que você quer ligar. A
        Obrela pergunta o que falta, testa, e cadastra — inclusive as consultas que ela descobrir no seu
        banco. Depois é aqui que você confere e corrige o que ela fez.
      </p>
      <Caixa tom="neutro" titulo="Para pedir, escreva algo assim:">
        <ul>
          <li>"quero ligar o Talvim no banco de dados da clínica";</li>
          <li>"olha o banco da clínica e me traz as tabelas e o tamanho de cada uma";</li>
          <li>"a consulta de pedidos está trazendo pedido cancelado — arruma".</li>
        </ul>
      </Caixa>
    </Dobra>
  )
}

export function Garantias({ nasceAberta }: Props) {
  return (
    <Dobra
      titulo="As garantias desta conversa (senha, quem pode criar, o que sai para fora)"
      nasceAberta={nasceAberta}
    >
      <ul className="nota">
        <li>
          <strong>a senha é colhida pelo app</strong>, não por ela: quando a credencial é pedida, quem lê a
          sua próxima mensagem é o app, e aquele texto não entra no que a Obrela lê nem na memória dela.
          Guardada, não volta para tela nenhuma — aqui aparece <strong>•••• configurada</strong> e um botão de
          trocar. Senha colada <em>fora</em> dessa pergunta é texto comum da conversa: se foi o caso, troque a
          senha no seu sistema;
        </li>
        <li>
          <strong>criar e alterar acontece só no seu canal.</strong> Pedido que chega pelo WhatsApp, ou por
          outra Obrela, é recusado — é o mesmo portão das <strong>ordens permanentes</strong>, que também só
          aceita você;
        </li>
        <li>
          <strong>o que chega a um contato passa pelas opções do menu.</strong> Na execução de uma opção, a
          Obrela recebe só a conexão que aquela opção declara: as outras não existem ali. Isto <em>não</em> é
          uma promessa sobre tudo o que ela faz — fora do menu ela trabalha com o que você liberou em{' '}
          <strong>{CONTROLES.quemPodeUsar}</strong>, e o portão por consulta é o{' '}
          <strong>"só quando eu pedir"</strong>
          {';'}
        </li>
        <li>
          <strong>conferir é seu.</strong> Tudo que ela cadastrar aparece aqui marcado como "falta conferir",
          com quem criou e quando. Marcar conferido é a sua anotação de que você leu —{' '}
          <strong>não muda</strong> o que ela pode fazer.
        </li>
      </ul>
    </Dobra>
  )
}

export function AceitaSqlNaHora() {
  return (
    <Caixa tom="aviso">
      Este banco aceita <strong>SQL escrito na hora</strong> pela Obrela. Isso vale{' '}
      <strong>só quando você pede</strong> — em atendimento que começou por mensagem de WhatsApp, ou a pedido
      de uma colega, o app não entrega essa ferramenta. Mesmo assim é a permissão mais larga que existe aqui:
      com ela, o que ela pode ler do banco não está limitado às consultas cadastradas.
    </Caixa>
  )
}

export function SemConsultas() {
  return (
    <p className="nota">
      Nenhuma consulta cadastrada, e <strong>está tudo certo</strong>: no seu canal do {TELAS.obreleiro} a
      Obrela lê este banco e monta a consulta sozinha — é só pedir ("veja as tabelas e me traga um resumo",
      "quantos atendimentos em julho"). Consulta com nome serve para <strong>outra coisa</strong>: liberar
      este banco a uma opção do menu do WhatsApp, onde quem pergunta é um cliente e o alcance tem de ser
      exato. Enquanto não houver nenhuma, nenhuma opção do menu chega aqui.
    </p>
  )
}

/** `liberadas`: os nomes das Obrelas do banco, ou vazio. */
type Alcance = { quemChama: string; somenteGestor: boolean; bancoFechado: boolean; liberadas: string }

export function AlcanceDaConsulta({ quemChama, ...alcance }: Alcance) {
  return (
    <p className="nota">
      {quemChama ? (
        <>
          Quem chama isto hoje: <strong>{quemChama}</strong>. Na execução de uma opção do menu a Obrela recebe
          só a conexão daquela opção — nenhuma outra consulta sua entra ali.
        </>
      ) : (
        <>
          <strong>Nenhuma opção do menu</strong> chama esta consulta.
        </>
      )}{' '}
      <QuemAlcanca {...alcance} />
    </p>
  )
}

function QuemAlcanca({ somenteGestor, bancoFechado, liberadas }: Omit<Alcance, 'quemChama'>) {
  if (somenteGestor) {
    return (
      <>
        E ela está marcada <strong>"só quando eu pedir"</strong>: o app não a entrega em execução que começou
        por mensagem de WhatsApp nem por outra Obrela — por isso ela também não funciona numa opção do menu.
      </>
    )
  }
  if (bancoFechado) {
    return (
      <>
        E o banco dela está marcado <strong>"só quando eu pedir"</strong>, o que fecha todas as consultas
        dele: para ela funcionar no WhatsApp ou numa opção do menu, clique em{' '}
        <strong>{CONTROLES.corrigirConexao}</strong> e tire a marca do banco.
      </>
    )
  }
  return (
    <>
      Fora do menu, ela continua ao alcance de{' '}
      {liberadas ? <strong>{liberadas}</strong> : 'ninguém (nenhuma Obrela está liberada nesta conexão)'},
      inclusive num atendimento que começou com mensagem de WhatsApp pelas ordens permanentes dela. Se só{' '}
      <strong>você</strong> pode disparar isto, marque abaixo.
    </>
  )
}
