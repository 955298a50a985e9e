import { ehGrupo } from '#main/base/chats'
import type { Conversa } from '#main/base/conversa'
import type { AudioDaTabela, ItemDoGestor } from '#main/gestor/mandou/itens'
import { podeResponderWhatsApp } from '#shared/acessos'
import { SLOT_PADRAO } from '#shared/numeros'
import { type Ant, temOrdens } from '#shared/obrelas'
import { type Ferrolho, type MarcasDeFora, marcasParaOGestor } from './ferrolho'
import type { ParteNoGrupo } from './pedido-ao-grupo'
import { contatoNaMarca } from './registro-de-origens'

/** Uma opção do menu de atendimento, fechada em código antes de haver agente. */
export type EscopoDaOpcao = {
  ferramenta: 'consultar_banco' | 'ler_planilha' | 'chamar_api'
  alvo: string
  /** O que o app preenche; vence o que o modelo mandar. */
  valores: Record<string, string>
  /** O que o cliente respondeu, inteiro, a cada campo que o app lhe perguntou. */
  respostas?: Record<string, string>
  /** O que o modelo tira do texto do cliente. */
  livres: string[]
  /** Depois desta mensagem, a opção não atende outra. */
  ultimaVez?: boolean
}

/**
 * A quem uma execução serve. Quem recebe o pedido o monta, e é por ele que se decide o que ela pode, lembra e diz:
 * o que só um pedido tem está no tipo dele, e nenhum outro consegue trazê-lo.
 */
export type Servido =
  /** No Talvim, na conversa com ela ou em um grupo do aplicativo. */
  | {
      tipo: 'gestor-na-tela'
      /** As palavras dele, sem o que o aplicativo escreve em volta para o modelo. */
      dito: string
      /** A conversa dele no WhatsApp, onde também pode ler a resposta; vazia, ou ausente, sem um celular cadastrado. */
      celular?: string
      /** A mensagem dele, quando ela ficou em um canal. */
      mensagem?: string | undefined
      /** A vez dele na conversa com ela: só dentro dela o aplicativo pede uma senha. */
      turno?: string | undefined
      /** Só quando ele falou a várias ao mesmo tempo, em um grupo do aplicativo. */
      parte?: ParteNoGrupo | undefined
    }
  | {
      tipo: 'gestor-no-celular'
      /** Sem o que ele encaminhou. */
      dito: string
      /** A mensagem traz palavras que podem ser de outra pessoa. */
      trouxeOutro: boolean
      chatId: string
      /** O número da empresa para o qual ele escreveu; a resposta sai sempre pelo principal. */
      slotDaChegada: number
      /** Com o autenticador ligado, ele confirma por código o que só ele decide. */
      comAutenticador: boolean
      mensagem?: string | undefined
      /** As que este pedido traz, como estão no feed. */
      noFeed?: string[]
      /** O arquivo que ele mandou com esta mesma mensagem. */
      arquivo?: string | undefined
      /** Os áudios dele cujo texto está no pedido, por número; vazio, o de um que não ganhou número. */
      audios?: number[] | undefined
      /** O que a entrada já leu do que ele mandou: o pedido e a memória falam das mesmas linhas. */
      mandou: { catalogo: ItemDoGestor[]; tabela: AudioDaTabela[] }
    }
  /** Ele não está na frente da tela. `chatDoGestor` recebe o resultado; vazio quer dizer nenhum. */
  | { tipo: 'tarefa-agendada'; dito: string; chatDoGestor: string }
  | { tipo: 'apresentacao' }
  /** Quem escreve para a empresa, atendido pelas ordens permanentes. */
  | ({
      tipo: 'contato'
      temAudio: boolean
      /** Só quando ela acompanha: os nomes de quem responde a ele. */
      quemResponde?: string | undefined
      /** Em um grupo, quem escreveu. */
      quem?: string
    } & Conversa)
  /** `releu`: o pedido traz o que ela já respondeu nesta opção, com dado da empresa. */
  | ({ tipo: 'opcao-do-menu'; escopo: EscopoDaOpcao; releu?: boolean } & Conversa)
  | ({ tipo: 'chamada-no-grupo'; temAudio: boolean; quem?: string } & Conversa)
  | ({ tipo: 'historico-do-grupo' } & Conversa)
  | {
      tipo: 'colega'
      /** O id e o nome de quem pergunta. */
      id: string
      quem: string
      /** A quem serve a execução de onde ela pergunta. */
      atendendo: Servido
      /** O que ela já leu lá. */
      trava: Ferrolho
      /** Os áudios do gestor que a pergunta pode repetir. */
      audios?: number[] | undefined
    }

export type ComServido = { servido: Servido }

/** Ele fala com ela agora, e só assim responde a um recado ou alcança o que mandou pelo WhatsApp. */
export type GestorFalando = Extract<Servido, { tipo: 'gestor-na-tela' | 'gestor-no-celular' }>
export const gestorEstaFalando = (servido: Servido): servido is GestorFalando =>
  servido.tipo === 'gestor-na-tela' || servido.tipo === 'gestor-no-celular'

type Poderes = {
  /** Quem pede é o gestor, no Talvim ou pelo número dele. */
  atendeOGestor: boolean
  /** Vale como o gestor no Talvim: configura a empresa, usa o que é só dele e manda a quem quiser. */
  comoGestor: boolean
  /** Ele está no Talvim, na frente da tela. */
  gestorPresente: boolean
  enviaNoWhatsApp: boolean
  /** O que o gestor deu a esta Obrela pode chegar a quem pede. */
  usaOQueEleDeu: boolean
}

const COM_ELE_LONGE: Poderes = {
  atendeOGestor: true,
  comoGestor: true,
  gestorPresente: false,
  enviaNoWhatsApp: true,
  usaOQueEleDeu: true,
}
const COM_UM_ESTRANHO: Poderes = {
  atendeOGestor: false,
  comoGestor: false,
  gestorPresente: false,
  enviaNoWhatsApp: true,
  usaOQueEleDeu: true,
}

// Um tipo novo não compila sem a sua linha.
const PODERES: Record<Servido['tipo'], Poderes> = {
  'gestor-na-tela': { ...COM_ELE_LONGE, gestorPresente: true },
  'gestor-no-celular': { ...COM_ELE_LONGE, comoGestor: false },
  'tarefa-agendada': COM_ELE_LONGE,
  apresentacao: COM_ELE_LONGE,
  contato: COM_UM_ESTRANHO,
  'opcao-do-menu': COM_UM_ESTRANHO,
  'chamada-no-grupo': COM_UM_ESTRANHO,
  'historico-do-grupo': COM_UM_ESTRANHO,
  colega: { ...COM_UM_ESTRANHO, enviaNoWhatsApp: false, usaOQueEleDeu: false },
}

export const poderesDa = ({ servido }: ComServido): Poderes => PODERES[servido.tipo]
export const atendeOGestor = (execucao: ComServido): boolean => poderesDa(execucao).atendeOGestor

/** Onde se lê a resposta de uma execução: o que ainda pode sair, e por onde, depende disso. */
export type Lugar =
  | 'obreleiro'
  /** Uma tarefa agendada: ao terminar, o aplicativo manda a ele o texto final. */
  | 'tarefa-para-o-celular'
  | 'celular-do-gestor'
  | 'contato'

export type LugarDoGestor = Exclude<Lugar, 'contato'>

/** Sem uma conversa do WhatsApp a responder, o `chatId` é vazio, e o que ela enviar sai pelo número principal. */
function ondeResponde(servido: Servido): Conversa & { lugar: Lugar } {
  switch (servido.tipo) {
    case 'contato':
    case 'opcao-do-menu':
    case 'chamada-no-grupo':
    case 'historico-do-grupo':
      return { lugar: 'contato', chatId: servido.chatId, slot: servido.slot }
    case 'gestor-no-celular':
      return { lugar: 'celular-do-gestor', chatId: servido.chatId, slot: SLOT_PADRAO }
    case 'tarefa-agendada': {
      const lugar = servido.chatDoGestor ? 'tarefa-para-o-celular' : 'obreleiro'
      return { lugar, chatId: servido.chatDoGestor, slot: SLOT_PADRAO }
    }
    case 'gestor-na-tela':
    case 'apresentacao':
    case 'colega':
      return { lugar: 'obreleiro', chatId: '', slot: SLOT_PADRAO }
  }
}

export const lugarDa = ({ servido }: ComServido): Lugar => ondeResponde(servido).lugar
export const chatDaExecucao = ({ servido }: ComServido): string => ondeResponde(servido).chatId
export const slotDaExecucao = ({ servido }: ComServido): number => ondeResponde(servido).slot

/** O número da empresa em que ela atende alguém de fora. */
export const slotDoContato = ({ servido }: ComServido): number | undefined =>
  lugarDa({ servido }) === 'contato' ? slotDaExecucao({ servido }) : undefined

/** A do estranho a quem a execução serve, mesmo por meio de uma colega. */
function conversaServida({ servido }: ComServido): Conversa | undefined {
  if (servido.tipo === 'colega') return conversaServida({ servido: servido.atendendo })
  const { lugar, ...conversa } = ondeResponde(servido)
  return lugar === 'contato' ? conversa : undefined
}

/** Ausente no que o gestor pediu: por qual número da empresa escreveu o estranho a quem a execução serve. */
export const slotServido = (execucao: ComServido): number | undefined => conversaServida(execucao)?.slot

/** O estranho: ela não vê a conversa de mais ninguém. */
export const contatoServido = (execucao: ComServido): string | undefined => conversaServida(execucao)?.chatId

/** O do começo de uma execução. A colega parte do que já tinha lido quem pergunta a ela. */
export function ferrolhoDa(execucao: ComServido): Ferrolho {
  const { servido } = execucao
  if (servido.tipo === 'colega') return { ...servido.trava }
  const contato = contatoServido(execucao)
  const chat = servido.tipo === 'gestor-na-tela' ? (servido.celular ?? '') : chatDaExecucao(execucao)
  return {
    // Quem escolheu uma opção do menu ouve a resposta por outro caminho.
    chat: escopoDa(execucao) ? '' : chat,
    recebe: oQueRecebe(execucao),
    leituras: contato === undefined ? [] : [{ especie: 'lembranca', de: contatoNaMarca(contato) }],
  }
}

function oQueRecebe(execucao: ComServido): Ferrolho['recebe'] {
  // Quem escolheu o celular foi ele, no computador, e não o modelo.
  if (execucao.servido.tipo === 'tarefa-agendada') return 'so-o-agendado'
  return conversaDoProprioGestorNa(execucao) ? 'com-autenticador' : 'aqui'
}

/** Quem tiver resposta por outro caminho já não espera pelo gestor. */
export function marcasDoRecado(ferrolho: Ferrolho | undefined, execucao: ComServido): MarcasDeFora {
  const sobre = contatoServido(execucao)
  return { ...marcasParaOGestor(ferrolho), ...(sobre && { sobre }) }
}

/**
 * O gestor conta tudo a quem não atende clientes, e não pensa neles ao contar: sem poder responder no número em que
 * o estranho escreveu, ou sem ordens, ela não leva a ele nada da conversa dos dois.
 */
export function calaOQueOGestorDisse(
  ant: Pick<Ant, 'permissoes' | 'acessoCliente' | 'instrucoes'>,
  execucao: ComServido,
): boolean {
  const conversa = conversaServida(execucao)
  return conversa !== undefined && !(temOrdens(ant) && podeResponderWhatsApp(ant, conversa.slot))
}

/** Os ids das colegas que esperam esta resposta: a que perguntou, a que tinha perguntado a ela, até a primeira. */
export function colegasEsperando({ servido }: ComServido): string[] {
  return servido.tipo === 'colega' ? [servido.id, ...colegasEsperando({ servido: servido.atendendo })] : []
}

/** Ela serve a um pedido que o gestor fez pelo WhatsApp, mesmo por meio de uma colega. */
export function pelaLinhaDoGestor({ servido }: ComServido): boolean {
  if (servido.tipo === 'colega') return pelaLinhaDoGestor({ servido: servido.atendendo })
  return servido.tipo === 'gestor-no-celular'
}

/** Ela só acompanha esta conversa: quem responde a ela, ou vazio. */
export const quemRespondeNoLugarDela = ({ servido }: ComServido): string =>
  servido.tipo === 'contato' ? (servido.quemResponde ?? '') : ''

/** Quem ela atende, a sós: em um grupo, a resposta a um seria de todos. */
export const pessoaAtendida = ({ servido }: ComServido): string | undefined =>
  servido.tipo === 'contato' && !ehGrupo(servido.chatId) ? servido.chatId : undefined

/** A conversa em que ele confirma por código o que só ele decide; vazia fora dela. */
export const conversaDoProprioGestorNa = ({ servido }: ComServido): string =>
  servido.tipo === 'gestor-no-celular' && servido.comAutenticador ? servido.chatId : ''

/** Ele pediu isto no Talvim, mesmo por meio de uma colega, e lê ali o que lhe perguntam. */
export function gestorNaTela({ servido }: ComServido): boolean {
  if (servido.tipo === 'colega') return gestorNaTela({ servido: servido.atendendo })
  return servido.tipo === 'gestor-na-tela'
}

/** O que ele mesmo digitou ou disse para pedir isto, também o que ela leu dele enquanto o fazia. */
export const palavrasDoPedido = ({ servido }: ComServido): string => ('dito' in servido ? servido.dito : '')

/** As mensagens dele que este pedido traz, mesmo por meio de uma colega. */
export function mensagensDoPedido({ servido }: ComServido): readonly string[] {
  if (servido.tipo === 'colega') return mensagensDoPedido({ servido: servido.atendendo })
  if (servido.tipo === 'gestor-no-celular') return servido.noFeed ?? []
  return servido.tipo === 'gestor-na-tela' && servido.mensagem ? [servido.mensagem] : []
}

export const parteNoGrupo = ({ servido }: ComServido): ParteNoGrupo | undefined =>
  servido.tipo === 'gestor-na-tela' ? servido.parte : undefined

/** O que a opção do menu deixa alcançar; ausente em qualquer outra execução. */
export const escopoDa = ({ servido }: ComServido): EscopoDaOpcao | undefined =>
  servido.tipo === 'opcao-do-menu' ? servido.escopo : undefined

/** O arquivo que o gestor mandou com o próprio pedido, pelo WhatsApp; vazio quando não veio nenhum. */
export const arquivoQueChegou = ({ servido }: ComServido): string =>
  servido.tipo === 'gestor-no-celular' ? (servido.arquivo ?? '') : ''
