/*
 * Asks the app to collect a connection's password and turns the outcome into a registered notice
 * plus an instruction for the model. The path is fixed: identify who is asking, wait for the
 * collection, report it with avisarCadastro, then pick the sentence by state. The password itself
 * does not pass through here, only the state and, in some states, a motive.
 */
import { avisarCadastro } from '#main/agents/kit/conexoes/uso-de-conexao'
import type { ExecucaoDasFerramentas } from '#main/agents/kit/ferramenta'
import { registroDeCadastro } from '#main/conexoes/cadastro/cadastro'
import type { DesfechoDaColeta } from '#main/conexoes/senha/coleta'
import { CAMINHOS } from '#shared/telas'

type Frase = (conexao: string, motivo: string) => string

/**
 * The Record type ties this table to the states of the collection: a state added to
 * DesfechoDaColeta will not compile until it has a sentence here. The sentences are instructions
 * to the model, so changing one changes what it does next.
 */
const FRASE_DO_DESFECHO: Record<DesfechoDaColeta['estado'], Frase> = {
  // The only state recorded below without a refusal. The text stops the model from testing or
  // exploring unasked, since the gestor has already read the test result.
  guardada: (conexao) =>
    `O app pediu a senha ao gestor, guardou e TESTOU a conexão — eu não vi o valor e não preciso ver; o resultado do teste ele já leu na conversa.

Se ele já disse o que quer dessa conexão, siga com isso agora e não pergunte de novo: se ela é de um banco, explorar_banco já a alcança. Se não disse, **encerre em uma ou duas frases**: diga que a conexão "${conexao}" está gravada e pergunte o que ele precisa de lá, sem explorar o banco, listar tabelas nem gravar consulta. E não diga que testou alguma consulta: as desta conexão só entram nas minhas ferramentas na PRÓXIMA tarefa, porque elas são montadas no começo de cada uma.`,
  cancelada: (conexao) =>
    `O gestor não digitou a senha agora, então a conexão "${conexao}" está cadastrada e SEM SENHA — nesse estado ela não funciona. Não é erro. Não peça a senha aqui na conversa e não tente adivinhar: quando ele quiser, chame pedir_senha_da_conexao("${conexao}") e o app pergunta de novo.`,
  expirada: (conexao) =>
    `O app perguntou a senha e o gestor não respondeu no prazo, então a conexão "${conexao}" ficou cadastrada e SEM SENHA (não funciona assim). Diga isso a ele em uma linha e, se ele estiver pronto, chame pedir_senha_da_conexao("${conexao}") — nunca peça a senha escrita na conversa.`,
  // Nothing was asked about this connection, so the model is told to finish the pending request
  // before calling again.
  ocupada: (conexao) =>
    `Já havia outra senha sendo pedida ao gestor, então esta não foi perguntada: a conexão "${conexao}" está cadastrada e SEM SENHA. Termine a outra e depois chame pedir_senha_da_conexao("${conexao}").`,
  'nao-autorizada': (conexao) =>
    `O app NÃO pediu senha nenhuma: esta tarefa não é um turno do gestor no canal individual dele comigo, e senha só é colhida ali. A conexão "${conexao}" está cadastrada e SEM SENHA, e assim não funciona. **Não pergunte a senha no texto da conversa em nenhuma hipótese**: nenhuma senha pode passar por mim. Se o assunto veio de fora, use avisar_gestor dizendo que é ele quem precisa terminar o cadastro. Se ele mesmo pediu em um grupo, peça que fale comigo no canal individual dele.`,
  'sem-tela': (conexao) =>
    `Não consegui pedir a senha porque não havia janela do Talvim aberta para perguntar. A conexão "${conexao}" está cadastrada e SEM SENHA. Quando o gestor estiver com o app aberto, chame pedir_senha_da_conexao("${conexao}").`,
  'sem-cadastro': (_conexao, motivo) =>
    `O app NÃO perguntou nada ao gestor e nada foi alterado: ${motivo}

Diga isso a ele em uma linha, com as suas palavras, e **não peça a senha aqui na conversa**. Se a senha precisa ser trocada, quem faz isso é ele em ${CAMINHOS.conexoes} — eu não troco senha que já existe.`,
  // Unlike a cancelled request, here a value was typed and not stored. The gestor has already seen
  // the motive, hence the order not to repeat it.
  falhou: (conexao, motivo) =>
    `O gestor digitou a senha e o app NÃO conseguiu guardá-la (${motivo}). A conexão "${conexao}" continua sem senha e não funciona. Ele já leu isso na conversa, com o motivo e o que fazer: não repita, nem com avisar_gestor. Não tente de novo agora e não peça a senha aqui: encerre em uma linha.`,
}

/** Ao modelo só volta o desfecho. O `destino` é perguntado no fim: com a senha, a conexão passa a valer. */
export async function pedirSenhaAoApp(
  conexao: string,
  destino: () => string,
  execucao: ExecucaoDasFerramentas,
): Promise<string> {
  const { colonia, obterAnt, fatos } = execucao
  // Only a run served on the gestor's own screen carries a turn. Any other kind, or a screen run
  // without one, sends an empty turno, and the collection still gets the request: this function
  // does not refuse by itself, it goes by the state that comes back.
  const turno = fatos.servido.tipo === 'gestor-na-tela' ? (fatos.servido.turno ?? '') : ''
  const pedido = { obrelaId: obterAnt().id, conexao, turno }
  // This waits for a person. A rejection here is not caught, so in that case no notice is given
  // and the caller receives the error.
  const desfecho = await colonia.coletarSegredoDeConexao(pedido)

  // The spread comes first so that the destino read now replaces whatever registroDeCadastro put
  // there.
  const registro = { ...registroDeCadastro('guardar-senha', conexao), destino: destino() }
  const guardou = desfecho.estado === 'guardada'
  // Every state other than guardada is recorded alike: expirada, for instance, becomes recusado
  // with motive sem-credencial. The finer difference reaches only the model, through the sentence.
  avisarCadastro(
    guardou ? registro : { ...registro, desfecho: 'recusado', motivo: 'sem-credencial' },
    execucao,
  )
  // Only some states carry a motivo, and the check also narrows the type. The others pass an empty
  // text, which their sentences do not use.
  return FRASE_DO_DESFECHO[desfecho.estado](conexao, 'motivo' in desfecho ? desfecho.motivo : '')
}
