import { z } from 'zod'
import { serveA } from '#main/agents/guarda/arquivos-dos-contatos'
import { armarPelaOrigem, origemDoLugar } from '#main/agents/guarda/leitura-marcada'
import { type FrasesSemCodigo, porQueOGestorNaoAprovou } from '#main/agents/kit/codigo-do-gestor'
import { enviaNoWhatsApp } from '#main/agents/kit/condicoes'
import { type ExecucaoDasFerramentas, ferramenta, lembrancaDaExecucao } from '#main/agents/kit/ferramenta'
import { PODERES } from '#main/agents/origens/origem-da-execucao'
import { destinoConfirmado } from '#main/base/destinatario'
import { semFalhar } from '#main/base/erros'
import { nomeDoArquivo } from '#main/caminhos/caminhos'
import { gravacaoQueExecuta } from '#main/caminhos/escrita'
import { numeroTemWhatsApp } from '#main/integrations/whatsapp'
import { conferirArquivoQueSai, lerArquivoQueSai } from './arquivo-que-sai'
import { destinatarioDe } from './quem-recebe'
import { arquivoPresoNoFerrolho } from './recusas-do-ferrolho'
import {
  anotarSemConfirmacao,
  envioDaExecucao,
  estaEntre,
  porQueNaoRepetir,
  recusarBarrado,
  recusarDestino,
  recusarEnvio,
  recusarPreso,
  semDestino,
  type Tentativa,
  tentarEnvio,
} from './registro-do-envio'
import { enviarArquivo, porQueNaoRecebe, porQueNaoSai } from './saida'

type Pedido = { para: string; caminho: string; legenda?: string | undefined }

const NAO_MANDO_PROGRAMA =
  'Não enviei esse arquivo: eu não mando pelo WhatsApp arquivo que o Windows executa. Quem recebe é um contato da empresa, e um arquivo desses chegando pelo WhatsApp de vocês faz a empresa parecer que está distribuindo programa. Mande em .pdf, .md, .txt, .csv, .xlsx ou imagem.'
const NAO_TENTO_DE_NOVO =
  'NÃO tento de novo: você já aprovou este envio com o código e o WhatsApp recusou o número. Repetir com outro formato do mesmo número só gastaria outra aprovação. Diga ao gestor, com franqueza, que o número não foi encontrado e pergunte qual é o certo (no Brasil quase sempre é o nono dígito depois do DDD).'
const NAO_A_PARTIR_DO_WHATSAPP =
  'NÃO envio arquivo para outro contato a partir de uma conversa de WhatsApp: aqui eu só respondo com arquivo para quem está falando comigo. Não existe variação que funcione — nem outro formato do número, nem outra pasta, nem pedir a uma colega. Se o arquivo precisa chegar a outra pessoa, use avisar_gestor e diga qual arquivo é e para quem ele deve ir.'

const SEM_CODIGO: FrasesSemCodigo = {
  falhou:
    'Não consegui pedir a confirmação por token agora, então NÃO enviei o arquivo. Diga isso ao gestor com avisar_gestor.',
  'ja-em-andamento':
    'NÃO enviei, e o gestor NÃO foi perguntado: já existe uma confirmação esperando resposta dele neste momento. Diga exatamente isso — não diga que ele deixou de confirmar — e peça que ele repita o pedido depois de resolver a outra.',
  recusado:
    'O arquivo NÃO foi enviado: o código do autenticador não foi confirmado. Diga isso com franqueza e não tente de novo por conta própria.',
}

const aprovadosQueFalharam = lembrancaDaExecucao((): Tentativa[] => [])

export const whatsappEnviarArquivo = ferramenta({
  nome: 'whatsapp_enviar_arquivo',
  quando: enviaNoWhatsApp,
  descricao:
    'Envia um ARQUIVO pelo WhatsApp da empresa (documento, planilha, imagem, PDF). Só arquivos da sua pasta de entrega, dos anexos que o gestor mandou, o arquivo que ele acabou de mandar nesta conversa, ou um documento da lista "O que o gestor te mandou pelo WhatsApp" (abra pelo número com abrir_o_que_ele_mandou para ter o caminho).',
  campos: {
    para: z.string().describe('chatId exato do feed (…@c.us / …@lid / …@g.us) ou o número 5541999990000'),
    caminho: z.string().describe('Caminho completo do arquivo na sua pasta de entrega ou na pasta de anexos'),
    legenda: z.string().optional().describe('Texto curto que vai junto do arquivo (opcional)'),
  },
  usar: conferirEEnviar,
})

async function conferirEEnviar(
  { para: escrito, caminho, legenda }: Pedido,
  execucao: ExecucaoDasFerramentas,
): Promise<string> {
  const { fatos } = execucao
  const destinatario = await destinatarioDe(escrito, execucao)
  if (!destinatario) return semDestino(escrito)
  const { para } = destinatario
  const naoRecebe = porQueNaoRecebe(envioDaExecucao(destinatario, execucao))
  if (naoRecebe) return recusarDestino(naoRecebe, execucao)

  const arquivo = await conferirArquivoQueSai(caminho, execucao)
  if (!arquivo.ok) return arquivo.recusa
  const { abs, chave } = arquivo

  // Antes de armar: o ferrolho não se fecha por um arquivo que ela nem chega a abrir.
  if (!serveA(fatos.contatoServido, (await origemDoLugar(chave)).origem)) return NAO_A_PARTIR_DO_WHATSAPP
  await armarPeloArquivo(chave, execucao)
  const envio = envioDaExecucao(
    destinatario,
    execucao,
    arquivo.doGestor && fatos.chatEhDoGestor ? chave : undefined,
  )
  const barrado = porQueNaoSai(envio)
  const preso = () => {
    const frase = arquivoPresoNoFerrolho(execucao.ferrolho, fatos, arquivo.doGestor)
    return recusarPreso(para, 'trava de saída, arquivo', frase, execucao)
  }
  if (barrado) return recusarBarrado(barrado, preso, execucao)
  if (gravacaoQueExecuta([abs, chave])) return NAO_MANDO_PROGRAMA

  const nome = nomeDoArquivo(abs)
  const tentativa = { para, conteudo: nome }
  const recusa = porQueNaoInsistir(tentativa, execucao) ?? (await porQueNaoMandaArquivo(para, nome, execucao))
  if (recusa) return recusa

  const lido = await lerArquivoQueSai(abs)
  if (!lido.ok) return lido.recusa

  // Durante a espera outra tarefa pode ter reescrito o arquivo; o resto é perguntado de novo na saída.
  await armarPeloArquivo(chave, execucao)
  const { conteudo } = lido
  const saida = await tentarEnvio(() => enviarArquivo(envio, { nome, conteudo, legenda }), execucao)
  switch (saida.desfecho) {
    case 'barrado':
      return recusarBarrado(saida, preso, execucao)
    case 'falhou':
      return anotarFalha(tentativa, saida.erro, execucao)
    case 'nao-confirmado':
      return anotarSemConfirmacao(tentativa, execucao)
    case 'enviado':
      return anotarEnviado(para, nome, execucao)
  }
}

/** Enviar um arquivo vale por lê-lo: a origem dele aperta o ferrolho. */
async function armarPeloArquivo(chave: string, { fatos, ferrolho, bases }: ExecucaoDasFerramentas) {
  if (await bases.contem(chave, fatos.acesso.pastasEntrega))
    armarPelaOrigem(await origemDoLugar(chave), { ...fatos, ferrolho })
}

function porQueNaoInsistir(tentativa: Tentativa, execucao: ExecucaoDasFerramentas): string | null {
  return estaEntre(tentativa, aprovadosQueFalharam(execucao))
    ? recusarEnvio('envio já aprovado falhou antes nesta tarefa', NAO_TENTO_DE_NOVO, execucao)
    : porQueNaoRepetir(tentativa, execucao)
}

/** Do Obreleiro o gestor manda para quem quiser; do WhatsApp dele, para outro contato só com o código. */
async function porQueNaoMandaArquivo(
  para: string,
  nome: string,
  execucao: ExecucaoDasFerramentas,
): Promise<string | null> {
  const { origem, chatEhDoGestor, chatDaExecucao, slotDaExecucao, ordemComToken } = execucao.fatos
  if (PODERES[origem].comoGestor || (chatEhDoGestor && destinoConfirmado(chatDaExecucao, para))) return null

  // Antes da consulta: um estranho saberia por ela quais números têm WhatsApp.
  if (!chatEhDoGestor) return NAO_A_PARTIR_DO_WHATSAPP
  const numero = await numeroTemWhatsApp(para, slotDaExecucao)
  if (numero?.existe === false) return recusarSemConta(numero.motivo, execucao)
  if (!ordemComToken) return NAO_A_PARTIR_DO_WHATSAPP
  return porQueOGestorNaoAprovou(
    {
      oQue: { acao: 'arquivo', arquivo: nome, destino: para },
      frases: SEM_CODIGO,
      etiquetaDaFalha: '[token] falha ao pedir o código para enviar arquivo:',
    },
    execucao,
  )
}

function recusarSemConta(motivo: string | undefined, execucao: ExecucaoDasFerramentas): string {
  const porque = motivo ?? 'esse número não tem conta de WhatsApp.'
  const frase = `NÃO enviei e NÃO incomodei o gestor com o código: ${porque} Diga isso a ele com franqueza e pergunte qual é o número certo — não tente outros formatos por conta própria.`
  return recusarEnvio('número sem conta de WhatsApp', frase, execucao)
}

function anotarFalha(tentativa: Tentativa, erro: string, execucao: ExecucaoDasFerramentas): string {
  aprovadosQueFalharam(execucao).push(tentativa)
  const frase = `Não consegui enviar o arquivo: ${erro}

NÃO tente outro formato do mesmo número: se o gestor já aprovou com o código, repetir gastaria outra aprovação dele por nada. Conte a ele o que aconteceu e pergunte qual é o número certo.`
  return recusarEnvio('o WhatsApp recusou o envio do arquivo', frase, execucao)
}

function anotarEnviado(para: string, nome: string, { ganchos, ferrolho }: ExecucaoDasFerramentas): string {
  const falha = '[whatsapp] não consegui registrar o envio do arquivo:'
  semFalhar(() => ganchos.aoEnviarWhatsApp?.(para, `[arquivo enviado: ${nome}]`, ferrolho), falha)
  semFalhar(() => ganchos.aoEnviarArquivoNoWhatsApp?.(para, nome), falha)
  return `Arquivo ${nome} enviado para ${para}.`
}
