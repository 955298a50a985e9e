import type { ParteNoGrupo } from '#main/agents/origens/pedido-ao-grupo'
import { citarFalaDeColega, citarMensagemDoGestor } from '#main/agents/terceiros/citacao'
import { emLista } from '#main/base/texto'
import { COMO_ELA_LE, formatoFechado } from '#shared/formatos-fechados'
import { TELAS } from '#shared/telas'

export function pedidoComAnexos(texto: string, anexos: readonly string[]): string {
  const fechados = anexos.filter(formatoFechado)
  const abertos = anexos.filter((caminho) => !fechados.includes(caminho))
  return [
    texto,
    ...(abertos.length > 0 ? [anexosParaLer(abertos)] : []),
    ...(fechados.length > 0 ? [anexosFechados(fechados)] : []),
  ].join('\n\n')
}

const anexosParaLer = (caminhos: string[]): string =>
  `O gestor anexou estes arquivos e o CAMINHO COMPLETO de cada um está abaixo. Abra direto com a ferramenta Read, um por um. NÃO procure estes arquivos em pasta nenhuma e não use procurar_arquivo: o caminho já está aqui, e procurar gasta passos da execução que você vai precisar para analisar o conteúdo. ${SEM_O_NUMERO}
${listaDeCaminhos(caminhos)}`

const anexosFechados = (caminhos: string[]): string =>
  `O gestor anexou arquivos que você NÃO consegue abrir, nem com Read. Não invente o que há neles. Se o pedido depende de você os ler, diga a ele que ${COMO_ELA_LE} ${SEM_O_NUMERO}
${listaDeCaminhos(caminhos)}`

const SEM_O_NUMERO = 'Ao falar de um deles, use o nome sem o número da frente, que é do app.'

const listaDeCaminhos = (caminhos: string[]): string => caminhos.map((caminho) => `- ${caminho}`).join('\n')

export const pedidoDoGestorNoGrupo = (mensagem: string, parte?: ParteNoGrupo): string =>
  `O gestor está falando com você no grupo do ${TELAS.obreleiro}: "${mensagem}".
Responda de forma direta e útil.${parte ? `\n${comQuemEhOPedido(parte)}` : ''}`

function comQuemEhOPedido(parte: ParteNoGrupo): string {
  const colegas = parte.colegas().map(({ membro }) => membro)
  const foiTambem = `A mesma mensagem foi também a ${colegas.map(({ nome }) => nome).join(' e ')}.`
  if (parte.membro.chamada) return `${foiTambem} Ele chamou você pelo nome: o que ele pediu é com você.`
  const chamada = colegas.find((colega) => colega.chamada)
  return chamada
    ? `${foiTambem} Ele chamou ${chamada.nome} pelo nome: o que ele pediu é com ela. Faça só a parte que ele pediu também a você; se não há nenhuma, responda em uma linha.`
    : `${foiTambem} O que ele pediu se faz uma vez só, e não é preciso combinar com elas: faça o que estiver ao seu alcance. Se uma delas já tiver feito, a ferramenta diz, e você conta a ele quem foi. O que você não consegue, elas também leram: diga só isso, em uma linha, sem mandar que ele peça de novo.`
}

export const pedidoDaColega = (quem: string, mensagem: string): string =>
  `Sua colega ${quem} está falando com você pelo chat interno da empresa:
${citarFalaDeColega(mensagem)}
Responda a ela de forma direta e útil. Se precisar de uma resposta do gestor, use pedir_aprovacao.`

export const pedidoDeContinuacao = (pedido: string, jaFeito: readonly string[]): string =>
  `Você começou esta tarefa e parou por ter dado muitos passos. Continue de onde parou e
TERMINE agora — esta é a última parte, então entregue a resposta ao gestor no fim.

O pedido dele, na íntegra:
${pedido}

O que você JÁ FEZ (não refaça o que foi entregue — arquivo gravado e mensagem enviada
continuam valendo):
${emLista(jaFeito)}

Esta é uma execução nova: você NÃO tem o conteúdo do que leu antes, só o registro do que entregou. Se precisar dos dados de novo, busque em BLOCO: várias tabelas em uma só chamada de explorar_banco, vários arquivos lidos antes de gravar. Não gaste passos redescobrindo pedaço por pedaço, ou você para de novo.`

type HoraDaTarefa = {
  marcadaPara: string
  agora: string
  atrasada: boolean
  faltouInternet: boolean
  aPedido: boolean
}

type EntregaDaTarefa = {
  /** Vazio quando o resultado fica só no aplicativo. */
  chatDoGestor: string
  /** Sem isto ela não manda arquivo. */
  envia: boolean
}

export const pedidoDaTarefaAgendada = (
  pedido: string,
  hora: HoraDaTarefa,
  { chatDoGestor, envia }: EntregaDaTarefa,
): string =>
  [
    `TAREFA AGENDADA — ${porQueAgora(hora)}`,
    'Ninguém vai responder a você no meio: faça o que ele pediu e entregue o resultado. Não pergunte se ele quer, não ofereça alternativa e não termine com uma pergunta. Se ele só quer saber em certos dias, ou se algo acontecer, e não é o caso agora, chame nada_a_contar.',
    `O que ele pediu:\n${citarMensagemDoGestor(pedido)}`,
    DOCUMENTO_EM_PDF,
    ...(chatDoGestor ? [soOTextoVai(chatDoGestor, envia)] : []),
    'Dado da internet leva a fonte (o endereço) e a hora da leitura. Se a página não abrir (site fora do ar, captcha, login), diga o que impediu: nunca invente um número nem repita o valor de uma execução anterior.',
  ].join('\n\n')

const DOCUMENTO_EM_PDF =
  'Relatório ou documento se entrega em PDF: grave o HTML na pasta de entrega e converta com gerar_pdf. Nunca mande o arquivo HTML no lugar dele.'

const soOTextoVai = (chat: string, envia: boolean): string =>
  `Quando você terminar, o app manda ao gestor, no WhatsApp dele, SÓ o texto da sua resposta final, e arquivo nenhum: ponha nela o resultado inteiro, sem caminho de pasta.${envia ? ` Se o pedido é um arquivo, mande-o antes com whatsapp_enviar_arquivo, para="${chat}", com o seu nome e o que ele precisa ler na legenda: depois de um envio seu a ele, o app não manda mais nada.` : ''}`

function porQueAgora({ marcadaPara, agora, atrasada, faltouInternet, aPedido }: HoraDaTarefa): string {
  if (aPedido)
    return `o gestor mandou fazer este trabalho agora, às ${agora}. O horário marcado, ${marcadaPara}, não conta desta vez.`
  if (!atrasada) return `o gestor combinou este trabalho para ${marcadaPara}, e é a hora.`
  const oQueHouve = faltouInternet
    ? 'o computador dele estava sem internet'
    : 'o computador dele estava desligado ou o Talvim estava fechado'
  return `o gestor combinou este trabalho para ${marcadaPara}, e ele está começando com atraso.

ATENÇÃO: são ${agora} e a tarefa era das ${marcadaPara} — no horário, ${oQueHouve}. Diga isso na primeira linha da resposta, com a hora real da leitura: os dados são de agora, e não das ${marcadaPara}.`
}
