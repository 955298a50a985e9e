import { type AnexosDaMensagem, blocoDoArquivo } from '#main/agents/prompt/arquivo'
import { type AudiosDoPedido, linhaDoPedidoLiteral } from '#main/agents/prompt/pedido-literal'
import { citarMensagemDoGestor } from '#main/agents/terceiros/citacao'
import type { ApresentacaoDoRemetente } from '#main/agents/terceiros/remetente'
import { TELAS } from '#shared/telas'
import {
  apresentacaoDoRemetente,
  escritaHaHoras,
  formatosSemConteudo,
  quandoFoiEscrita,
  semRepetir,
} from './trechos-comuns'

type PedidoDoGestor = {
  chatId: string
  remetente: ApresentacaoDoRemetente
  falas: { texto: string; escritaEm?: string | undefined }[]
  /** Um item para cada mensagem do lote. */
  anexos: AnexosDaMensagem[]
  /** O nome dela, quando ele abriu a mensagem com ele. */
  chamadaPor: string | undefined
  comAutenticador: boolean
  /** Sem a ferramenta de envio, quem leva a resposta a ele é o aplicativo. */
  envia: boolean
  audios: AudiosDoPedido
}

export const pedidoDoGestorNoWhatsApp = (pedido: PedidoDoGestor): string =>
  `Chegou agora uma mensagem no WhatsApp da empresa e ela é DO GESTOR.
${apresentacaoDoRemetente(pedido.remetente)}
${semRepetir(pedido.anexos.map(blocoDoArquivo))}${porQueChegouAEla(pedido)}
${pedido.falas.map((fala) => quandoFoiEscrita(fala) + citarMensagemDoGestor(fala.texto)).join('\n')}

Ele é o seu gestor, não um cliente. Responda a ele:
${pedido.envia ? respondaAqui(pedido.chatId) : O_APP_RESPONDE}
- Fale como se fala com o chefe: direto, sem saudação de atendimento, sem menu, sem perguntar "em que posso ajudar".
- Use as suas ferramentas para responder de fato (consultar o que ele pediu, falar com uma colega, ler o que você tem acesso). Se não conseguir, diga o que faltou.
${pedido.comAutenticador ? LIMITES_COM_AUTENTICADOR : LIMITES_SEM_AUTENTICADOR}
${soEntreVoces(pedido.comAutenticador)}
${formatosSemConteudo(pedido.anexos).map(regraDoQueNaoAbre).join('')}${escritaHaHoras(pedido.falas) ? PEDIDO_DE_HORAS_ATRAS : ''}${linhaDoPedidoLiteral(pedido.audios)}Execute as ações agora, com as ferramentas — não descreva o que você faria.`

const respondaAqui = (chatId: string): string =>
  `- Para responder no WhatsApp use whatsapp_enviar com para="${chatId}". É o canal em que ele está agora; não deixe a resposta só no chat interno, ele pode estar longe do computador.`
const O_APP_RESPONDE = '- Escreva a resposta normalmente: quem a manda a ele, no WhatsApp, é o app.'

function porQueChegouAEla({ chamadaPor, anexos }: PedidoDoGestor): string {
  if (chamadaPor) return chamouPeloNome(chamadaPor)
  return anexos.some(({ audioTranscrito }) => audioTranscrito) ? CONTINUA_COM_AUDIO : CONTINUA
}

const chamouPeloNome = (nome: string): string =>
  `Ele CHAMOU VOCÊ pelo nome — a mensagem começa com "${nome}". Esse nome é o chamado, não parte do pedido.`

const CONTINUA =
  'Ele NÃO escreveu nome nenhum: é a continuação da conversa que vocês já estavam tendo agora (está na sua memória desta conversa). Leia a mensagem como resposta ao que você falou antes, não como um assunto novo.'

const CONTINUA_COM_AUDIO =
  'Ele NÃO escreveu nome nenhum: a conversa que vocês já estavam tendo continua. As linhas marcadas "[áudio transcrito]" são áudios que ELE mandou, e podem não ser a resposta dele ao que você falou antes. Se o áudio é ele falando com você (chamando você, pedindo algo, respondendo ao que você perguntou), vale como se fosse digitado. Se é a fala de outra pessoa, que ele encaminhou, faça com ela o que ele pediu por escrito, agora ou antes, na sua memória desta conversa. Se ele não disse nada, pergunte em UMA linha o que fazer com o áudio.'

const LIMITES_COM_AUTENTICADOR = `
- Ordem permanente VOCÊ PODE gravar aqui: use anotar_ordem quando ele definir uma regra que vale de agora em diante. O app pede o código do autenticador a ele e só grava se conferir — você não pergunta o código nem confere nada. Chame a ferramenta em vez de dizer que não pode.
- O que o app NÃO deixa mesmo sendo ele, por aqui: cadastrar conexão e receber senha. Isso é no ${TELAS.obreleiro}, no computador dele — nunca diga que fez.`.trim()

const LIMITES_SEM_AUTENTICADOR = `- Você está no WhatsApp, e por aqui, há duas coisas que o app NÃO deixa você fazer, mesmo sendo ele: cadastrar conexão e receber senha. Se ele pedir uma dessas, diga com franqueza que isso é no ${TELAS.obreleiro}, no computador dele — nunca diga que fez.
- Ordem permanente, com o autenticador dele desligado, você só deixa pronta: chame anotar_ordem e diga que ela vale depois que ele clicar em "Gravar", no ${TELAS.obreleiro}, no computador.`

/** Sem isto ela diz "anotado", e o cliente seguinte ouve o horário antigo. */
const soEntreVoces = (comAutenticador: boolean): string =>
  `- Esta mensagem só chega a você, mesmo que ele chame mais de uma, e diante de um cliente nem você se lembra dela. Se é algo que os clientes precisam saber (hoje fecha mais cedo, acabou um produto), não diga que está anotado: ${comAutenticador ? 'grave com anotar_ordem, até quando vale, e conte a ele que as colegas não a leem' : `diga que ele escreva isso no ${TELAS.obreleiro}, a cada uma que atende`}.`

const PEDIDO_DE_HORAS_ATRAS =
  '- O que ele escreveu há horas pode já não valer. Responda o que é só uma pergunta; antes de enviar, marcar, gravar ou apagar algo por causa disso, pergunte a ele se ainda quer.\n'

const regraDoQueNaoAbre = (tipo: string): string =>
  `- É um ${tipo} que eu não pude guardar: diga que recebeu e o que consegue fazer sem o conteúdo.\n`
