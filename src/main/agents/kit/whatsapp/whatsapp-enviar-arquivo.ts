import { z } from 'zod'
import { anotarEntrega } from '#main/agents/guarda/leitura-marcada'
import { type FrasesSemCodigo, porQueOGestorNaoAprovou } from '#main/agents/kit/codigo-do-gestor'
import { enviaNoWhatsApp } from '#main/agents/kit/condicoes'
import { type ExecucaoDasFerramentas, ferramenta, lembrancaDaExecucao } from '#main/agents/kit/ferramenta'
import { SO_DO_GESTOR } from '#main/agents/origens/contato-do-conteudo'
import { ferrolhoLiberaPara } from '#main/agents/origens/ferrolho'
import { fechaAosContatos, type Origem } from '#main/agents/origens/origens'
import { chatDaExecucao, contatoServido, lugarDa, poderesDa } from '#main/agents/origens/servido'
import { quemE } from '#main/agents/terceiros/quem-e'
import { destinoConfirmado } from '#main/base/destinatario'
import { semFalhar } from '#main/base/erros'
import { retratoDoConteudo } from '#main/base/retrato'
import { gravacaoQueExecuta } from '#main/caminhos/escrita'
import { numeroTemWhatsApp } from '#main/integrations/whatsapp'
import { TELAS } from '#shared/telas'
import {
  type ArquivoQueSai,
  conferirArquivoQueSai,
  lerArquivoQueSai,
  origemDoQueSai,
} from './arquivo-que-sai'
import { A_QUAL_RESPONDE, type Destinatario, destinatarioDe } from './quem-recebe'
import { arquivoEsperaPorEle, arquivoPresoNoFerrolho } from './recusas-do-ferrolho'
import {
  anotarSemConfirmacao,
  deixarParaEle,
  envioDaExecucao,
  estaEntre,
  podeSerCartao,
  porQueNaoRepetir,
  recusarBarrado,
  recusarDestino,
  recusarEnvio,
  recusarPorqueNaoSaiu,
  recusarPreso,
  type Tentativa,
  tentarEnvio,
} from './registro-do-envio'
import { enviarArquivo, porQueNaoRecebe, porQueNaoSai } from './saida'
import { comoSaiOArquivo, NA_HORA } from './so-com-ele'

type Pedido = {
  para: string
  caminho: string
  legenda?: string | undefined
  responde?: string | undefined
}

const NAO_MANDO_PROGRAMA =
  'Não enviei esse arquivo: eu não mando pelo WhatsApp arquivo que o Windows executa. Quem recebe é um contato da empresa, e um arquivo desses chegando pelo WhatsApp de vocês faz a empresa parecer que está distribuindo programa. Mande em .pdf, .md, .txt, .csv, .xlsx ou imagem.'
const NAO_TENTO_DE_NOVO =
  'NÃO tento de novo: você já aprovou este envio com o código e o WhatsApp recusou o número. Repetir com outro formato do mesmo número só gastaria outra aprovação. Diga ao gestor, com franqueza, que o número não foi encontrado e pergunte qual é o certo (no Brasil quase sempre é o nono dígito depois do DDD).'
const ATENDENDO_UM_CONTATO = `NÃO envio arquivo nesta tarefa, nem para quem escreveu: ela começou com a mensagem de um contato, e arquivo a um contato só sai quando o gestor pede. Não existe variação que funcione — nem outro formato do número, nem outra pasta, nem pedir a uma colega. Se a pessoa precisa do arquivo, use pedir_aprovacao e diga qual é, para quem ele deve ir, e que o gestor pode pedir o envio a você no ${TELAS.obreleiro}.`
const PRESO = 'trava de saída, arquivo'

const SEM_CODIGO: FrasesSemCodigo = {
  falhou:
    'Não consegui pedir o código do autenticador agora, então NÃO enviei o arquivo. Diga isso a ele, nesta conversa.',
  'ja-em-andamento':
    'NÃO enviei, e o gestor NÃO foi perguntado: já existe uma confirmação esperando resposta dele neste momento. Diga exatamente isso — não diga que ele deixou de confirmar — e peça que ele repita o pedido depois de resolver a outra.',
  recusado:
    'O arquivo NÃO foi enviado: o código do autenticador não foi confirmado. Diga isso com franqueza e não tente de novo por conta própria.',
}

const DESCRICAO =
  'Envia um ARQUIVO pelo WhatsApp da empresa (documento, planilha, imagem, PDF). Só arquivos da sua pasta de entrega, dos anexos que o gestor mandou'
const O_QUE_ELE_MANDOU =
  'o arquivo que ele acabou de mandar nesta conversa, ou um documento da lista "O que o gestor te mandou pelo WhatsApp" (abra pelo número com abrir_o_que_ele_mandou para ter o caminho).'
const RECUSA_TUDO =
  'Nesta tarefa ela recusa todo envio: arquivo a um contato só sai quando o gestor pede. Se a pessoa precisa de um, use pedir_aprovacao dizendo qual é e para quem.'

const aprovadosQueFalharam = lembrancaDaExecucao((): Tentativa[] => [])

export const whatsappEnviarArquivo = ferramenta({
  nome: 'whatsapp_enviar_arquivo',
  tentativa: 'mandar um arquivo pelo WhatsApp',
  quando: enviaNoWhatsApp,
  descricao({ fatos }) {
    if (contatoServido(fatos) !== undefined) return RECUSA_TUDO
    return fatos.oQueEleMandou ? `${DESCRICAO}, ${O_QUE_ELE_MANDOU}` : `${DESCRICAO}.`
  },
  campos: {
    para: z.string().describe('chatId exato do feed (…@c.us / …@lid / …@g.us) ou o número 5541999990000'),
    caminho: z.string().describe('Caminho completo do arquivo na sua pasta de entrega ou na pasta de anexos'),
    legenda: z.string().optional().describe('Texto curto que vai junto do arquivo (opcional)'),
    responde: z.string().optional().describe(A_QUAL_RESPONDE),
  },
  usar: conferirEEnviar,
})

async function conferirEEnviar(
  { para: escrito, caminho, legenda, responde }: Pedido,
  execucao: ExecucaoDasFerramentas,
): Promise<string> {
  const { fatos, ferrolho } = execucao
  // Antes de olhar quem recebe: qualquer outra recusa contaria algo dele a um estranho.
  if (lugarDa(fatos) === 'contato')
    return ferrolhoLiberaPara(ferrolho, chatDaExecucao(fatos))
      ? ATENDENDO_UM_CONTATO
      : recusarPreso(escrito, PRESO, ATENDENDO_UM_CONTATO, execucao)

  const achado = await destinatarioDe(escrito, execucao, responde)
  if (typeof achado === 'string') return achado
  const { para } = achado
  const naoRecebe = porQueNaoRecebe(envioDaExecucao(achado, NA_HORA, execucao))
  if (naoRecebe) return recusarDestino(naoRecebe, execucao)

  const arquivo = await conferirArquivoQueSai(caminho, execucao)
  if (!arquivo.ok) return arquivo.recusa
  const { abs, chave, nome, doGestor } = arquivo
  if (gravacaoQueExecuta([abs, chave])) return NAO_MANDO_PROGRAMA
  const tentativa = { para, conteudo: nome }
  const insiste = porQueNaoInsistir(tentativa, execucao)
  if (insiste) return insiste

  let origem = await armarPeloArquivo(chave, execucao)
  const naTela = poderesDa(fatos).comoGestor
  const como = await comoSaiOArquivo(para, arquivo, () => origem, execucao)
  const envio = envioDaExecucao(achado, como, execucao, doGestor && !naTela ? chave : undefined)
  const preso = () => {
    if (podeSerCartao(para, execucao))
      return deixarOArquivo({ ...achado, legenda }, arquivo, origem, execucao)
    return recusarPreso(para, PRESO, arquivoPresoNoFerrolho(ferrolho), execucao)
  }
  const barrado = porQueNaoSai(envio)
  if (barrado) return recusarBarrado(barrado, preso, execucao)
  if (!naTela && !destinoConfirmado(chatDaExecucao(fatos), para)) {
    const semConta = await porQueNaoTemConta(achado, execucao)
    if (semConta) return semConta
    if (!fatos.ordemComToken) return preso()
    const semCodigo = await porQueNaoAprovou(para, nome, execucao)
    if (semCodigo) return semCodigo
  }

  const lido = await lerArquivoQueSai(abs)
  if (!lido.ok) return lido.recusa

  // Durante a espera outra tarefa pode ter reescrito o arquivo; o resto é perguntado de novo na saída.
  origem = await armarPeloArquivo(chave, execucao)
  const { conteudo } = lido
  const saida = await tentarEnvio(
    tentativa,
    () => enviarArquivo(envio, { nome, conteudo, legenda }),
    execucao,
  )
  switch (saida.desfecho) {
    case 'barrado':
      return recusarBarrado(saida, preso, execucao)
    case 'falhou':
      return anotarFalha(tentativa, saida.erro, execucao)
    case 'nao-confirmado':
      return anotarSemConfirmacao(tentativa, execucao)
    case 'enviado':
      return anotarEnviado({ ...achado, nome, legenda }, execucao)
  }
}

/** O cartão mostra este conteúdo: mudado depois, ele não sai sem o gestor abri-lo de novo. */
async function deixarOArquivo(
  { legenda, ...destino }: Destinatario & Pick<Pedido, 'legenda'>,
  { abs, nome }: ArquivoQueSai,
  origem: Origem | undefined,
  execucao: ExecucaoDasFerramentas,
): Promise<string> {
  const lido = await lerArquivoQueSai(abs)
  if (!lido.ok) return lido.recusa
  const { classe = 'limpo', contato = SO_DO_GESTOR } = origem ?? {}
  deixarParaEle(
    destino,
    {
      tipo: 'arquivo',
      caminho: abs,
      nome,
      retrato: retratoDoConteudo(lido.conteudo),
      ...(legenda && { legenda }),
      ...(fechaAosContatos(classe) && { comDadoDaEmpresa: true }),
      ...(contato !== SO_DO_GESTOR && { deUmCliente: true }),
    },
    execucao,
  )
  return arquivoEsperaPorEle(execucao.fatos)
}

async function armarPeloArquivo(
  chave: string,
  execucao: ExecucaoDasFerramentas,
): Promise<Origem | undefined> {
  const lugar = await origemDoQueSai(chave, execucao)
  if (lugar) anotarEntrega(lugar, execucao.ferrolho)
  return lugar?.origem
}

function porQueNaoInsistir(tentativa: Tentativa, execucao: ExecucaoDasFerramentas): string | null {
  return estaEntre(tentativa, aprovadosQueFalharam(execucao))
    ? recusarEnvio('envio já aprovado falhou antes nesta tarefa', NAO_TENTO_DE_NOVO, execucao)
    : porQueNaoRepetir(tentativa, execucao)
}

async function porQueNaoTemConta(
  { para, slot }: Destinatario,
  execucao: ExecucaoDasFerramentas,
): Promise<string | null> {
  const numero = await numeroTemWhatsApp(para, slot)
  if (numero?.existe !== false) return null
  const porque = numero.motivo ?? 'esse número não tem conta de WhatsApp.'
  const frase = `NÃO enviei e NÃO incomodei o gestor com o código: ${porque} Diga isso a ele com franqueza e pergunte qual é o número certo — não tente outros formatos por conta própria.`
  return recusarEnvio('número sem conta de WhatsApp', frase, execucao)
}

const porQueNaoAprovou = (
  para: string,
  nome: string,
  execucao: ExecucaoDasFerramentas,
): Promise<string | null> =>
  porQueOGestorNaoAprovou(
    {
      oQue: { acao: 'arquivo', arquivo: nome, destino: quemE(para, execucao.colonia.contatosConhecidos()) },
      frases: SEM_CODIGO,
      etiquetaDaFalha: '[token] falha ao pedir o código para enviar arquivo:',
    },
    execucao,
  )

function anotarFalha(tentativa: Tentativa, erro: string, execucao: ExecucaoDasFerramentas): string {
  aprovadosQueFalharam(execucao).push(tentativa)
  const frase = `Não consegui enviar o arquivo: ${erro}

NÃO tente outro formato do mesmo número: se o gestor já aprovou com o código, repetir gastaria outra aprovação dele por nada. Conte a ele o que aconteceu e pergunte qual é o número certo.`
  return recusarPorqueNaoSaiu(erro, frase, execucao)
}

function anotarEnviado(
  { para, slot, responde, nome, legenda = '' }: Destinatario & Pick<Pedido, 'legenda'> & { nome: string },
  { ganchos }: ExecucaoDasFerramentas,
): string {
  const falha = '[whatsapp] não consegui registrar o envio do arquivo:'
  // É à legenda que a pessoa responde.
  const texto = `[arquivo enviado: ${nome}] ${legenda}`.trim()
  semFalhar(() => ganchos.aoEnviarWhatsApp(para, texto, slot, { responde }), falha)
  semFalhar(() => ganchos.aoEnviarArquivoNoWhatsApp(para, nome), falha)
  return `Arquivo ${nome} enviado para ${para}.`
}
