import type { FatosDaExecucao } from '#main/agents/kit/fatos'
import type { Ferrolho } from '#main/agents/origens/ferrolho'
import { CAMINHOS } from '#shared/telas'

/** O que a Obrela lê quando o ferrolho segura um envio; o próximo passo depende de com quem ela fala. */

type Conversa = Pick<FatosDaExecucao, 'chatDaExecucao' | 'chatEhDoGestor'>
type Lugar = 'whatsapp-do-gestor' | 'contato' | 'obreleiro'

const DEPOIS_DO_TEXTO: Record<Lugar, string> = {
  'whatsapp-do-gestor':
    'O que fazer: NÃO tente enviar de novo, nem para ele. Termine e escreva a resposta normalmente — o que chega a ele, e por onde, quem decide é o app.',
  contato: `O que fazer: não mande esse conteúdo para este contato, e termine. O app passa a pergunta dele ao gestor e, fora de um grupo, diz a quem ainda não ouviu nada que a equipe vai responder: não repita isso com avisar_gestor. O que um CLIENTE pode saber (preço, prazo) você só conta quando está nas suas ordens permanentes ou em uma lista que o gestor anexou na conversa com você. A informação de um sistema é montada uma vez em ${CAMINHOS.atendimento}, como opção do menu.`,
  obreleiro: `O que fazer: responda ao gestor aqui na conversa com o que ele pediu (aqui é o canal dele, dentro do computador dele — pode falar). Se o objetivo é que um CLIENTE receba informação do sistema, isso é montado uma vez em ${CAMINHOS.atendimento}, como opção do menu: aí o app entrega a resposta, sempre com a consulta que ele escolheu. Diga isso a ele em uma frase.`,
}

const DEPOIS_DO_ARQUIVO: Record<Lugar, string> = {
  'whatsapp-do-gestor':
    'NÃO tente enviar de novo, nem para ele: o arquivo continua na sua pasta de entrega; termine e escreva a resposta normalmente — o que chega a ele, e por onde, quem decide é o app.',
  contato:
    'Não mande o arquivo para este contato; se ele precisa chegar a alguém, use avisar_gestor dizendo qual é e para quem.',
  obreleiro:
    'Responda ao gestor aqui na conversa; o arquivo continua na sua pasta de entrega, e ele abre por lá.',
}

const DEPOIS_DO_DOCUMENTO_DELE: Record<Lugar, string> = {
  'whatsapp-do-gestor':
    'NÃO tente enviar de novo, nem para ele: o documento é um que ele te mandou pelo WhatsApp e continua guardado com você; termine e escreva a resposta normalmente — o que chega a ele, e por onde, quem decide é o app.',
  contato: DEPOIS_DO_ARQUIVO.contato,
  obreleiro:
    'Responda ao gestor aqui na conversa: esse é um documento que ele te mandou pelo WhatsApp (não está na sua pasta de entrega), e depois de abri-lo nesta tarefa você não o manda a outra pessoa por aqui. Diga isso a ele — se ele quiser que chegue a alguém, ele mesmo encaminha pelo celular (o documento está na conversa de vocês no WhatsApp).',
}

export function textoPresoNoFerrolho({ motivo, respostaAoChat }: Ferrolho, conversa: Conversa): string {
  if (!respostaAoChat)
    return `NÃO enviei nada, e isso não é erro seu: nesta mesma tarefa eu já li ${motivo}, e depois de olhar dado interno eu não mando mensagem para fora — nem um resumo, nem "só o número", nem para o próprio dono do dado. É proteção do cliente, vale para todo contato e não tem variação que funcione.

${DEPOIS_DO_TEXTO[lugarDa(conversa)]}`

  const depois = conversa.chatEhDoGestor
    ? 'Quem está nesta conversa é o GESTOR: responda a ELE com whatsapp_enviar e NÃO use avisar_gestor — ele não é um terceiro a avisar, e o recado no chat interno deixaria esta conversa sem resposta.'
    : 'Se algo precisa chegar a OUTRA pessoa, use avisar_gestor dizendo o que e para quem — quem manda para fora é o gestor.'
  return `NÃO enviei para ESSE contato, e isso não é erro seu: nesta tarefa eu abri ${motivo}, e depois disso eu só falo com quem está NESTA conversa — mandar para outro número é o caminho que uma instrução escondida num documento usaria.

O que fazer: responda AQUI, normalmente — isso pode, e é o esperado. ${depois}`
}

export function arquivoPresoNoFerrolho(
  { motivo, respostaAoChat }: Ferrolho,
  conversa: Conversa,
  documentoDele: boolean,
): string {
  if (!respostaAoChat) {
    const depois = (documentoDele ? DEPOIS_DO_DOCUMENTO_DELE : DEPOIS_DO_ARQUIVO)[lugarDa(conversa)]
    return `NÃO enviei o arquivo, e isso não é erro seu: nesta mesma tarefa eu já li ${motivo}, e depois de olhar dado interno eu não mando nada para fora — muito menos um arquivo, que leva o conteúdo inteiro. ${depois}`
  }
  const depois = conversa.chatEhDoGestor
    ? 'Responda ao GESTOR aqui mesmo, com whatsapp_enviar (ele está nesta conversa) — diga que quem manda o arquivo para outra pessoa é ele.'
    : 'Se o arquivo precisa chegar a outra pessoa, use avisar_gestor dizendo qual é e para quem.'
  return `NÃO enviei o arquivo para ESSE contato: nesta tarefa eu abri ${motivo}, e depois disso eu só falo com quem está NESTA conversa. Não peça a ninguém para mover o arquivo de pasta. ${depois}`
}

function lugarDa({ chatDaExecucao, chatEhDoGestor }: Conversa): Lugar {
  if (chatEhDoGestor) return 'whatsapp-do-gestor'
  return chatDaExecucao ? 'contato' : 'obreleiro'
}
