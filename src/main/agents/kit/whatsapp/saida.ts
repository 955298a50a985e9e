import { criarCorrenteDeEntrega } from '#main/agents/fila/corrente'
import { barradoPeloPiloto, envioBarrado } from '#main/agents/guarda/envio'
import { type Ferrolho, ferrolhoLiberaPara, soLeuEste } from '#main/agents/origens/ferrolho'
import { chaveDaConversa } from '#main/base/conversa'
import { destinoDeEnvio } from '#main/base/destinatario'
import { mensagemDoErro } from '#main/base/erros'
import { gravacaoDoClienteTravada } from '#main/base/trava'
import { tipoDeArquivo } from '#main/caminhos/tipo-de-arquivo'
import { EnvioNaoConfirmado, sendWhatsApp, sendWhatsAppArquivo } from '#main/integrations/whatsapp'
import { store } from '#main/store/store'
import { ehAConversaDoGestor } from '#main/whatsapp/celular-dele'
import {
  type LinhaDoHistoricoDoGrupo,
  registrarNoHistoricoDoGrupo,
} from '#main/whatsapp/historico-grupo/linhas'
import type { RespondendoA } from '#main/whatsapp/passes'
import type { ComoSai } from './so-com-ele'

/** Quem escolheu o conteúdo, e por isso a que portões ele responde. */
export type Autoria =
  /** O modelo. `arquivoDoGestor` é a chave do arquivo, quando foi o próprio gestor que o mandou. */
  | {
      de: 'obrela'
      ferrolho: Ferrolho
      arquivoDoGestor?: string | undefined
      gestorTrocado: () => boolean
      /** O gestor pode mandar parar, ou tirar o acesso, enquanto o envio espera a vez dele. */
      porQueNaoPode: () => string | null
      /** A resposta que ela já escrevia a ele ainda sai, se foi uma colega que acabou de passá-lo a uma pessoa. */
      respondendo: RespondendoA | undefined
      como: ComoSai
      aoSair: (texto: string) => void
    }
  /** Ele leu tudo em um cartão e o soltou. */
  | { de: 'gestor' }
  /** O menu, a fila, o freio: nenhuma execução leu nada, e por isso não há ferrolho. */
  | { de: 'aplicativo' }
  /** O aviso de que uma pessoa vai continuar, que o passe recém-gravado barraria; o piloto ainda vale. */
  | { de: 'aviso-da-passagem' }

export type Envio = {
  para: string
  slot: number
  /** As Obrelas que o gestor ouve nele, quando é ele quem recebe; sem isto, é um aviso do aplicativo. */
  delas?: readonly string[]
} & Autoria

type ArquivoDeSaida = { nome: string; conteudo: Buffer; legenda?: string | undefined }

export type DestinoBarrado = {
  desfecho: 'barrado'
  por: 'gestor' | 'portao'
  /** A que o modelo lê. */
  frase: string
}

/** A frase do ferrolho depende da ferramenta, que a escreve. */
export type Barrado =
  DestinoBarrado | { desfecho: 'barrado'; por: 'gestor-trocado' } | { desfecho: 'barrado'; por: 'ferrolho' }

export type Saida =
  | { desfecho: 'enviado' }
  | Barrado
  | { desfecho: 'falhou'; erro: string }
  /** Pode ter chegado: ninguém repete este envio por conta própria. */
  | { desfecho: 'nao-confirmado'; erro: string }

const ordemDosEnvios = criarCorrenteDeEntrega((erro) => console.error('[whatsapp] falha ao enviar:', erro))

/** Nunca rejeita. */
export function enviarTexto(envio: Envio, texto: string): Promise<Saida> {
  return sair(envio, texto, (para) => sendWhatsApp(para, texto, envio.slot))
}

/** Nunca rejeita. Recebe o arquivo já lido: entre os portões e o envio não pode haver espera. */
export function enviarArquivo(envio: Envio, { nome, conteudo, legenda }: ArquivoDeSaida): Promise<Saida> {
  return sair(envio, [`[arquivo: ${nome}]`, legenda].filter(Boolean).join(' '), (para) =>
    sendWhatsAppArquivo({
      to: para,
      nome,
      mimetype: tipoDeArquivo(nome),
      base64: conteudo.toString('base64'),
      slot: envio.slot,
      ...(legenda && { legenda }),
    }),
  )
}

/** Para desistir antes de um trabalho caro; a saída pergunta de novo na hora de enviar. */
export function porQueNaoSai(envio: Envio): Barrado | null {
  const naoRecebe = porQueNaoRecebe(envio)
  if (naoRecebe) return naoRecebe
  if (envio.de === 'obrela' && envio.gestorTrocado()) return { desfecho: 'barrado', por: 'gestor-trocado' }
  return semClique(envio) && ferrolhoDeixa(envio) ? null : { desfecho: 'barrado', por: 'ferrolho' }
}

/** O que depende só de quem recebe, e não do que vai na mensagem. */
export function porQueNaoRecebe(envio: Envio): DestinoBarrado | null {
  const { para, slot } = envio
  const dela = envio.de === 'obrela' ? envio : undefined
  const doGestor = dela?.porQueNaoPode() ?? null
  if (doGestor !== null) return { desfecho: 'barrado', por: 'gestor', frase: doGestor }
  const frase =
    envio.de === 'aviso-da-passagem'
      ? barradoPeloPiloto(para, slot)
      : envioBarrado(para, slot, dela?.respondendo)
  return frase === null ? null : { desfecho: 'barrado', por: 'portao', frase }
}

/** Um envio de cada vez em cada conversa: a resposta não passa na frente do aviso que saiu antes dela. */
function sair(pedido: Envio, texto: string, mandar: (para: string) => Promise<void>): Promise<Saida> {
  const envio = { ...pedido, para: destinoDeEnvio(pedido.para) }
  const conversa = chaveDaConversa({ chatId: envio.para, slot: envio.slot })
  return ordemDosEnvios.encadear(conversa, () => sairAgora(envio, texto, () => mandar(envio.para)))
}

/** A única saída para o WhatsApp de quem está fora da empresa. */
async function sairAgora(envio: Envio, texto: string, mandar: () => Promise<void>): Promise<Saida> {
  // A chave já é a da outra conta: a mensagem sairia pelo número de outra empresa.
  if (gravacaoDoClienteTravada()) return { desfecho: 'falhou', erro: 'a conta foi fechada neste computador' }
  const barrado = porQueNaoSai(envio)
  if (barrado) return barrado
  // Os portões não têm o que conferir em um destino vazio, e o deixariam passar.
  if (!envio.para) return { desfecho: 'falhou', erro: 'o destino não é um chat nem um telefone' }
  const naoChegou = envio.de === 'obrela' ? envio.como.contar?.() : undefined
  // Antes de sair: a resposta dele pode chegar primeiro que a confirmação.
  if (envio.delas && ehAConversaDoGestor(envio.para)) store.contarQueFalaram(envio.delas)
  try {
    await mandar()
    if (envio.de === 'obrela') envio.aoSair(texto)
    registrarNoHistoricoDoGrupo(envio.para, { ...quemFala(envio), texto })
    return { desfecho: 'enviado' }
  } catch (erro) {
    if (erro instanceof EnvioNaoConfirmado) return { desfecho: 'nao-confirmado', erro: mensagemDoErro(erro) }
    naoChegou?.()
    return { desfecho: 'falhou', erro: mensagemDoErro(erro) }
  }
}

/** Como quem ler o histórico do grupo saberá de quem são as palavras. */
function quemFala(envio: Envio): Omit<LinhaDoHistoricoDoGrupo, 'at' | 'texto'> {
  if (envio.de === 'gestor') return { quem: store.getContatoDoGestor().nome || 'Gestor', doPatrao: true }
  const nome = store.nomeDe(envio.delas?.[0] ?? '', 'Talvim')
  return ehAviso(envio) ? { quem: `${nome}, em um aviso automático` } : { quem: nome, dela: true }
}

const ehAviso = (envio: Envio): boolean => envio.de === 'obrela' && envio.como.aviso !== ''
const semClique = (envio: Envio): boolean => envio.de !== 'obrela' || envio.como.semClique()

function ferrolhoDeixa(envio: Envio): boolean {
  switch (envio.de) {
    case 'gestor':
    case 'aplicativo':
    case 'aviso-da-passagem':
      return true
    case 'obrela': {
      const { ferrolho, arquivoDoGestor, para } = envio
      // Abrir o arquivo que ele mandou repassar não pode ser o que impede de repassá-lo.
      return (!!arquivoDoGestor && soLeuEste(ferrolho, arquivoDoGestor)) || ferrolhoLiberaPara(ferrolho, para)
    }
  }
}
