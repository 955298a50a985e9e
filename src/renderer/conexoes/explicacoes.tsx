import type { TesteDeConexao } from '#shared/conexoes'
import { CONTROLES, TELAS } from '#shared/telas'
import { Caixa } from '../pecas/Caixa'
import { Dobra } from '../pecas/Dobra'

type Props = { nasceAberta: boolean }

export function ComoFunciona({ nasceAberta }: Props) {
  return (
    <Dobra titulo="Como funciona, e o que vale nessa conversa" nasceAberta={nasceAberta}>
      <p className="nota">
        A Obrela testa a conexão e a cadastra, com as consultas de que o seu banco precisar. Depois, você
        confere e corrige aqui o que ela fez.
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
          <strong>ela não vê a sua senha</strong>: quando a conversa pede a senha, o Talvim a guarda sem
          mostrá-la à Obrela. Só vale na hora em que ela é pedida. Se você a escreveu em outra mensagem,
          troque a senha no seu sistema;
        </li>
        <li>
          <strong>só você cria e muda uma conexão</strong>, neste computador. Um pedido que chega pelo
          WhatsApp, ou por outra Obrela, é recusado;
        </li>
        <li>
          <strong>uma opção do menu alcança uma conexão só</strong>, a que você escolheu nela. Fora do menu, a
          Obrela usa as que você liberou em <strong>{CONTROLES.quemPodeUsar}</strong>, mas só conta a um
          cliente o que você disse que vale para todos. Para ela só usar uma delas a seu pedido, marque{' '}
          <strong>"Só quando eu pedir"</strong>
          {';'}
        </li>
        <li>
          <strong>você confere.</strong> O que ela cadastrar aparece aqui como "falta conferir", e já está
          valendo. Marcar "Conferi" só anota que você leu.
        </li>
      </ul>
    </Dobra>
  )
}

export function AceitaSqlNaHora() {
  return (
    <Caixa tom="aviso">
      Este banco aceita <strong>SQL escrito na hora</strong> pela Obrela. Isso vale{' '}
      <strong>só quando você pede</strong>, e não para um cliente do WhatsApp ou uma colega. Com isso ela lê o
      banco todo, e não só as consultas cadastradas.
    </Caixa>
  )
}

/** É a prova de que o sistema filtra: o que ignora um campo que não conhece responde com os dados de todos. */
export function OQueVeioParaNinguem({ respostas }: Required<Pick<TesteDeConexao, 'respostas'>>) {
  return (
    <Caixa tom="neutro" titulo="O que ele respondeu a um número que não é de ninguém:">
      <ul className="conexao-respostas">
        {respostas.map(({ campos, status, corpo }) => (
          <li key={campos.join()}>
            em <strong>{campos.join(' e ')}</strong>
            {campos.length > 1 && ' (juntos: um deles ainda pode estar sendo ignorado)'}:{' '}
            <code>{corpo || `nada (HTTP ${status})`}</code>
          </li>
        ))}
      </ul>
      <p>
        Precisa ser uma resposta vazia, ou um "não encontrei". <strong>Se vieram dados de alguém</strong>, o
        sistema ignora esse campo, e um cliente receberia os dos outros: clique em {CONTROLES.corrigirConexao}{' '}
        e escreva o nome do campo como o sistema escreve, com as mesmas maiúsculas.
      </p>
    </Caixa>
  )
}

export function SemConsultas() {
  return (
    <p className="nota">
      Nenhuma consulta cadastrada, e <strong>está tudo certo</strong>: no {TELAS.obreleiro}, é só pedir
      ("quantos atendimentos em julho?") e a Obrela consulta este banco. Uma consulta com nome só é necessária
      para responder a um cliente do WhatsApp com estes dados.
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
          Quem chama isto hoje: <strong>{quemChama}</strong>. Ao atender essa opção, a Obrela não usa nenhuma
          outra consulta sua.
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
        E ela está marcada <strong>"só quando eu pedir"</strong>: uma mensagem de cliente ou de outra Obrela
        não a usa, nem por uma opção do menu.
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
      {liberadas ? <strong>{liberadas}</strong> : 'ninguém (nenhuma Obrela está liberada nesta conexão)'}, e o
      que ela traz assim só chega a um cliente se valer para todos. Para ela só ser usada a seu pedido, marque
      abaixo.
    </>
  )
}
