import { postar } from '#main/agents/entradas/postar'
import {
  emNomeDela,
  enviarArquivoNoWhatsApp,
  mandarSemLembrar,
  porQueNaoSaiu,
} from '#main/agents/entradas/whatsapp/envio'
import {
  falaNaConversaDoGestor,
  registrarFalaDelaNaConversaDoGestor,
} from '#main/agents/execucao/conversa-do-gestor'
import { conferirAfirmacaoDaAgenda } from '#main/agents/execucao/relato'
import { enviarTexto } from '#main/agents/kit/whatsapp/saida'
import { lembrarEnvio } from '#main/agents/memoria/conversas'
import {
  contatoDoQueLeu,
  ferrolhoLiberaPara,
  leuDaEmpresa,
  marcasDeFora,
  marcasParaOGestor,
} from '#main/agents/origens/ferrolho'
import type { Execucao } from '#main/agents/runtime/contratos'
import { mandaramParar } from '#main/agents/runtime/interrupcoes'
import type { AntRuntime, Fala } from '#main/agents/runtime/runtime'
import type { Conversa } from '#main/base/conversa'
import { emLista, primeirosCaracteres } from '#main/base/texto'
import { aplicativoFechando } from '#main/plataforma/ciclo/ciclo'
import { notify } from '#main/tela/notificacoes'
import { ehAConversaDoGestor } from '#main/whatsapp/celular-dele'
import type { ArquivoEntregue, SobreQuem } from '#shared/mensagens'
import { nomeDaObrela } from '#shared/obrelas'
import { CAMINHOS, TELAS } from '#shared/telas'

const TAMANHO_NO_REGISTRO = 120
const TETO_DE_ARQUIVOS = 3

const SO_NO_COMPUTADOR = `A minha resposta envolve dado dos sistemas da empresa e não sai por aqui — está no ${TELAS.obreleiro}, no computador.`
const SO_COM_AUTENTICADOR = `A minha resposta está no ${TELAS.obreleiro}, no computador: ela usa um arquivo que só chega aqui com o autenticador, que você liga em ${CAMINHOS.gestor}.`

/** Ele está longe do computador: a resposta que ela terminou sem enviar, o aplicativo entrega. */
export async function garantirAResposta(
  runtime: AntRuntime,
  conversa: Conversa,
  execucao: Execucao,
): Promise<void> {
  const { ok, texto, travaDeSaida, respondeuAoChat, enviouNoWhatsApp } = execucao
  const { conteudoDeAudio, arquivos = [] } = execucao
  if (!ok) return contarAFalha(runtime, conversa, execucao)
  if (!ehAConversaDoGestor(conversa.chatId)) return deixarNoObreleiro(runtime, execucao)
  if (travaDeSaida && !ferrolhoLiberaPara(travaDeSaida, conversa.chatId))
    return avisarQueNaoSai(runtime, conversa, execucao)
  if (respondeuAoChat)
    return runtime.log(
      'tarefa-com-o-gestor',
      sobreQuem(execucao),
      `Respondeu a você no WhatsApp: ${trechoDe(execucao)}`,
    )

  if (enviouNoWhatsApp) {
    runtime.log(
      'erro',
      'ninguem',
      'Mandei mensagem no WhatsApp nesta tarefa, mas NÃO para você — foi para outro contato. O app está te entregando a resposta aqui.',
    )
  }
  if (!enviouNoWhatsApp) await entregarArquivos(runtime, conversa, arquivos)

  const conferida = conferirAfirmacaoDaAgenda(runtime, execucao)
  const { naAgenda } = conferida
  const fala = { ...marcasParaOGestor(travaDeSaida), conteudoDeAudio, arquivos, naAgenda }
  const desfecho = await falarNaConversaDoGestor(runtime, conversa, texto, fala)
  registrarEntrega(runtime, desfecho !== 'falhou', execucao)
  if (desfecho !== 'gravado') responderNoObreleiro(runtime, conferida)
}

/** Sem a marca da conversa dele, a resposta voltaria como memória na execução de um cliente. */
const responderNoObreleiro = (runtime: AntRuntime, execucao: Execucao): void =>
  postar(runtime, { ...execucao, leuDeSistema: true })

/** O que ela lhe diz pode ser o que um cliente escreveu. */
const sobreQuem = ({ travaDeSaida }: Execucao): SobreQuem =>
  travaDeSaida && contatoDoQueLeu(travaDeSaida) ? 'contato' : 'ninguem'

/** O relatório dura mais do que um áudio, e ninguém o apaga junto. */
const trechoDe = ({ texto, conteudoDeAudio }: Execucao): string =>
  conteudoDeAudio
    ? '(a resposta usa o texto de um áudio seu, que não fica no relatório)'
    : primeirosCaracteres(texto, TAMANHO_NO_REGISTRO)

/** Ao celular só volta que ela parou: o que falhou foi dito pela metade, ou nem isso. */
async function contarAFalha(runtime: AntRuntime, conversa: Conversa, execucao: Execucao): Promise<void> {
  const mandaram = mandaramParar(execucao.parou)
  if (!mandaram)
    runtime.log(
      'falha',
      sobreQuem(execucao),
      `Não consegui responder a você no WhatsApp: ${trechoDe(execucao)}`,
    )
  // A limpeza e a saída já deixam o seu próprio recado no canal dela.
  if (runtime.descartado || aplicativoFechando()) return
  const abertura = mandaram ? '' : 'Não consegui fazer o que você me pediu pelo WhatsApp.\n\n'
  runtime.say(abertura + execucao.texto, marcasDeFora(execucao.travaDeSaida, true))
  if (mandaram) return
  const nome = nomeDaObrela(runtime.ant)
  notify(
    `${nome} não conseguiu atender o seu pedido`,
    `Você pediu pelo WhatsApp, e ela parou no meio. O motivo está na conversa com ela, no ${TELAS.obreleiro}.`,
  )
  const aviso = `${nome} parou no meio do que você pediu. O motivo está no ${TELAS.obreleiro}, no computador.`
  if (ehAConversaDoGestor(conversa.chatId)) await mandarSemLembrar(runtime, conversa, aviso)
}

/** Quem troca de número no meio de uma tarefa pode ter perdido o celular. */
function deixarNoObreleiro(runtime: AntRuntime, execucao: Execucao): void {
  runtime.log(
    'erro',
    'ninguem',
    `O número que fez o pedido deixou de ser o seu no meio da tarefa — a resposta ficou no ${TELAS.obreleiro}.`,
  )
  responderNoObreleiro(runtime, execucao)
}

async function avisarQueNaoSai(runtime: AntRuntime, conversa: Conversa, execucao: Execucao): Promise<void> {
  const { travaDeSaida, respondeuAoChat, conteudoDeAudio, jaFeito = [] } = execucao
  const deSistema = travaDeSaida && leuDaEmpresa(travaDeSaida)
  const comAutenticador =
    travaDeSaida && ferrolhoLiberaPara({ ...travaDeSaida, recebe: 'com-autenticador' }, conversa.chatId)
  const aviso = comAutenticador ? SO_COM_AUTENTICADOR : SO_NO_COMPUTADOR
  const oQueHouve = respondeuAoChat
    ? 'Mandei uma mensagem a você antes, mas a resposta final tem'
    : 'NÃO enviei nada a você no WhatsApp. A resposta tem'
  runtime.log(
    'erro',
    'ninguem',
    `${oQueHouve} ${deSistema ? 'dado de sistema' : 'conteúdo que não pode sair por aqui'}, então ela ficou no ${TELAS.obreleiro} e pelo WhatsApp foi só o aviso.`,
  )
  responderNoObreleiro(runtime, execucao)
  // O aviso é do aplicativo, e só guarda o lugar da resposta; o que ela fez pode ter o nome que outra pessoa ditou.
  const rastro = {
    deFora: true,
    semMemoria: deSistema,
    conteudoDeAudio: deSistema && conteudoDeAudio,
  } as const
  // Quem pediu algo, e não lê a resposta, o daria por feito.
  const oQueFiz = jaFeito.length > 0 ? `O que eu fiz:\n${emLista(jaFeito)}` : 'Só li, e não mudei nada.'
  await falarNaConversaDoGestor(runtime, conversa, `${aviso}\n\n${oQueFiz}`, rastro)
}

async function entregarArquivos(
  runtime: AntRuntime,
  conversa: Conversa,
  arquivos: ArquivoEntregue[],
): Promise<void> {
  for (const { caminho, nome } of arquivos.slice(0, TETO_DE_ARQUIVOS)) {
    if (await enviarArquivoNoWhatsApp(runtime, conversa, caminho))
      runtime.log('whatsapp-enviado', 'ninguem', `O app te entregou o arquivo no WhatsApp: ${nome}`)
    else
      runtime.log(
        'falha',
        'ninguem',
        `Produzi ${nome} e NÃO consegui te mandar pelo WhatsApp — está na pasta de entrega.`,
      )
  }
}

/** "so-enviado": saiu, mas ela não guarda a conversa dele no canal. */
async function falarNaConversaDoGestor(
  runtime: AntRuntime,
  { chatId, slot }: Conversa,
  texto: string,
  marcas: Fala,
): Promise<'gravado' | 'so-enviado' | 'falhou'> {
  if (!texto.trim() || runtime.descartado) return 'falhou'
  const comAAgenda = [texto, ...(marcas.naAgenda || [])].join('\n\n')
  const saida = await enviarTexto({ ...emNomeDela(runtime), para: chatId, slot }, comAAgenda)
  if (saida.desfecho !== 'enviado') {
    runtime.log(
      'falha',
      'ninguem',
      `Não consegui mandar a mensagem a você no WhatsApp: ${porQueNaoSaiu(saida)}`,
    )
    return 'falhou'
  }
  const fala = falaNaConversaDoGestor(runtime, 'obrela', texto, { ...marcas, slot })
  if (registrarFalaDelaNaConversaDoGestor(runtime, fala)) return 'gravado'
  const { deContato, deFora } = fala
  lembrarEnvio(runtime.conversas, { chatId, slot }, texto, { deContato, deFora, fala })
  return 'so-enviado'
}

function registrarEntrega(runtime: AntRuntime, saiu: boolean, execucao: Execucao): void {
  if (saiu) {
    runtime.log(
      'whatsapp-enviado',
      sobreQuem(execucao),
      `Respondeu a você no WhatsApp: ${trechoDe(execucao)}`,
      'Ela terminou sem usar a ferramenta de envio, e o app entregou a resposta.',
    )
  } else {
    runtime.log(
      'erro',
      'ninguem',
      `NÃO consegui te responder no WhatsApp — a resposta ficou no ${TELAS.obreleiro}. Costuma ser o WhatsApp fora do ar ou o número recusado.`,
    )
  }
}
