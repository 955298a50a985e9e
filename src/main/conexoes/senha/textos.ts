import { CAMINHOS, TELAS } from '#shared/telas'
import type { DescricaoDaVaga, Impedimento } from './vaga'

type Pedida = DescricaoDaVaga & { conexao: string }

/** Na voz da Obrela, que é quem conta ao gestor. */
export const POR_QUE_NAO_PEDI: Record<Impedimento, (conexao: string) => string> = {
  'nao-existe': (conexao) =>
    `não existe conexão chamada "${conexao}" no cadastro deste computador (confira o nome em ${CAMINHOS.conexoes}).`,
  'sem-espaco': (conexao) =>
    `a conexão "${conexao}" foi cadastrada sem espaço para senha. Se ela precisa de uma, o gestor configura a autenticação dela em ${CAMINHOS.conexoes}.`,
  'ja-tem': (conexao) =>
    `a conexão "${conexao}" JÁ tem senha guardada, e eu não troco senha que já existe por conversa — se ela mudou, quem troca é o gestor em ${CAMINHOS.conexoes}.`,
  'de-outra': () =>
    `esta conexão não está liberada para mim (quem escolhe é o gestor, em ${CAMINHOS.conexoes}), então não é a mim que a senha dela deve ser dada.`,
}

export const pergunta = ({ conexao, destino, rotulo }: Pedida, obrela: string, segundos: number): string =>
  `
A conexão **${conexao}** já está cadastrada e falta a senha. ${destino ? paraOnde(destino) : SEM_DESTINO}

Agora **a sua próxima mensagem neste canal é ${rotulo}**: eu guardo direto no cofre deste computador e **ela não passa pela ${obrela}** — nem no que ela lê agora, nem na memória, nem em log. Aqui na conversa fica só a marca de que você respondeu.

Se preferir deixar para depois, escreva **cancelar**. Sem resposta em ${segundos}s eu paro de esperar sozinho.`.trim()

const paraOnde = (destino: string): string => `Ela vai ser usada **só** para falar com **${destino}**.`

const SEM_DESTINO = `Não consegui ler o endereço gravado nesse cadastro, então **confira em ${CAMINHOS.conexoes} para onde ela aponta** antes de me mandar a senha.`

export const descartei = ({ rotulo }: Pedida, porque: string): string =>
  `Isso ${porque}, então **descartei** (não guardei e não mostrei a ninguém). Mande só ${rotulo} numa linha, ou escreva **cancelar** para desistir.`

export const guardei = ({ conexao }: Pedida, obrela: string, teste: string): string =>
  `
Guardei a senha no cofre deste computador e a conexão **${conexao}** está completa.${teste && `\n\n**Teste agora:** ${teste}`}

A senha não aparece nesta conversa, não entra na memória da ${obrela} e não vai para log nenhum; ela também não volta para a tela. Você pode conferir, testar de novo e mudar quem usa em **${CAMINHOS.conexoes}**.`.trim()

export const guardeiNoRelatorio = ({ destino }: Pedida): string =>
  `Destino: ${destino || '(o app não conseguiu ler o destino do cadastro)'}. A senha foi digitada pelo gestor no ${TELAS.obreleiro} e guardada pelo app no cofre deste computador (integracoes.json). Ela não passou pelo modelo, não está nesta conversa e não está em log nenhum.`

export const naoGuardei = ({ conexao }: Pedida, falha: string): string =>
  `
${falha}

A senha que você digitou foi descartada aqui e **não ficou nesta conversa**. A conexão **${conexao}** continua cadastrada e sem senha — nesse estado nenhuma Obrela consegue usá-la. Quando estiver resolvido, é só me pedir a senha dela de novo.`.trim()

export const cancelei = ({ conexao }: Pedida, motivo: string): string =>
  `${motivo} Não guardei senha nenhuma, e a conexão **${conexao}** continua cadastrada e **sem senha** — nesse estado nenhuma Obrela consegue usá-la. Quando quiser, é só me pedir a senha dela de novo na conversa.`

export const passouOPrazo = (segundos: number): string =>
  `Passou ${segundos}s sem a senha, então parei de esperar (assim a sua próxima mensagem volta a ser uma mensagem normal).`

export const A_TAREFA_TERMINOU =
  'A tarefa em que eu ia guardar essa senha terminou antes de você responder, então parei de esperar — a sua próxima mensagem volta a ser uma mensagem normal. Se ainda quiser cadastrar a senha, é só pedir de novo.'

export const oAppFechou = ({ conexao, rotulo }: Pedida): string =>
  `O app fechou antes de você informar ${rotulo} de "${conexao}", então parei de esperar — nada foi guardado e a conexão continua **sem senha**. Não colei senha em lugar nenhum: se mandar uma agora, ela vira mensagem normal. Peça a senha de novo quando quiser.`
