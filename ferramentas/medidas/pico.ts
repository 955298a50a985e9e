import { setTimeout as esperar } from 'node:timers/promises'
import { TEXTOS_DA_FILA } from '#main/agents/fila/textos'
import type { OpcaoDoMenu } from '#shared/atendimento'
import type { WhatsApp } from '../../servico-local/whatsapp/whatsapp'

/** Quantas mensagens tiveram o destino certo e, delas, quantas foram respondidas. */
type Desfecho = { certas: number; respondidas: number }
type Cliente = { chatId: string; slot: number; falas: string[] }

export const SLOT_DO_MENU = 1
export const MENSAGENS_DO_PICO = 1_000

const CONTATOS = 200
/** Quantos escrevem ao mesmo tempo: as falas de um ficam a segundos umas das outras. */
const TURMA = 40
const DURACAO = 60_000
const QUEDAS = [250, 500, 750]
const PRAZO_DA_ULTIMA_RESPOSTA = 120_000

const RECADO = /^Registrei o seu recado\./
const [HORARIO, ORCAMENTO] = ['Abrimos às seis.', 'Me conte o que você precisa.']
/** As do menu de exemplo só valem depois que o gestor escreve as respostas dele. */
export const OPCOES_DO_MENU: OpcaoDoMenu[] = [HORARIO, ORCAMENTO].map((texto) => ({
  id: '',
  rotulo: texto,
  acao: { tipo: 'responder', texto },
}))
/** O que não escolhe nada fica sem resposta enquanto ele ainda lê o menu: aqui, cada fala tem a sua. */
const NO_MENU: [fala: string, resposta: RegExp][] = [
  ['oi', /guardo o que você escrever/],
  ['2', RegExp(`^${ORCAMENTO}`)],
  ['1', RegExp(`^${HORARIO}`)],
  ['2', RegExp(`^${ORCAMENTO}`)],
  // Não é uma opção: quem responde é a equipe, e ele fica sabendo.
  ['duas tortas para sábado', /a nossa equipe vai ler/],
]
const ERRADO: Desfecho = { certas: 0, respondidas: 0 }

/** O pior minuto de uma loja: metade dos clientes fala com a Obrela, metade com o menu, e o relay cai no meio. */
export async function simularPico(whatsapp: WhatsApp): Promise<Desfecho> {
  const clientes = Array.from({ length: CONTATOS }, (_, n) => novoCliente(n))
  const inicio = performance.now()
  for (const [n, { cliente, fala }] of naOrdemDeEnvio(clientes).entries()) {
    await esperar(inicio + (n * DURACAO) / MENSAGENS_DO_PICO - performance.now())
    whatsapp.contato(cliente.chatId, 'Cliente', cliente.slot).escrever(fala)
    if (QUEDAS.includes(n)) whatsapp.relay.derrubar()
  }

  const limite = Date.now() + PRAZO_DA_ULTIMA_RESPOSTA
  do await esperar(2_000)
  while (somar(whatsapp, clientes).certas < MENSAGENS_DO_PICO && Date.now() < limite)
  // Uma resposta repetida ainda estaria a caminho.
  await esperar(2_000)
  return somar(whatsapp, clientes)
}

function novoCliente(n: number): Cliente {
  const slot = n % 2 ? SLOT_DO_MENU : 0
  const falas = NO_MENU.map(([fala], vez) => (slot === SLOT_DO_MENU ? fala : `pedido-${n}-${vez}`))
  return { chatId: `5541${960_000_000 + n}@c.us`, slot, falas }
}

function naOrdemDeEnvio(clientes: Cliente[]): { cliente: Cliente; fala: string }[] {
  return clientes
    .flatMap((cliente, n) =>
      cliente.falas.map((fala, vez) => ({ cliente, fala, turma: Math.floor(n / TURMA), vez })),
    )
    .sort((uma, outra) => uma.turma - outra.turma || uma.vez - outra.vez)
}

function somar(whatsapp: WhatsApp, clientes: Cliente[]): Desfecho {
  const enviadas = whatsapp.enviadas()
  const soma = { ...ERRADO }
  for (const { chatId, slot, falas } of clientes) {
    const dele = enviadas.filter(({ para }) => para === chatId)
    if (dele.some((enviada) => enviada.slot !== slot)) continue
    const textos = dele.map(({ texto }) => texto)
    const { certas, respondidas } = slot === SLOT_DO_MENU ? peloMenu(textos) : pelasOrdens(textos, falas)
    soma.certas += certas
    soma.respondidas += respondidas
  }
  return soma
}

function peloMenu(textos: string[]): Desfecho {
  const certo =
    textos.length === NO_MENU.length && NO_MENU.every(([, resposta], vez) => resposta.test(textos[vez] ?? ''))
  return certo ? { certas: textos.length, respondidas: textos.length } : ERRADO
}

/** O modelo do serviço local repete, na resposta, cada mensagem que leu. */
function pelasOrdens(textos: string[], falas: string[]): Desfecho {
  const repetidas: string[] = textos.join('\n').match(/pedido-\d+-\d/g) ?? []
  const naOrdemEUmaVez = repetidas.join() === falas.filter((fala) => repetidas.includes(fala)).join()
  const recusadas = textos.filter((texto) => texto === TEXTOS_DA_FILA.saiuPorSilencio).length
  // Quem achou a fila cheia deixa um recado, e dali em diante a conversa é de uma pessoa.
  const foiAUmaPessoa =
    textos.includes(TEXTOS_DA_FILA.filaCheia) && textos.some((texto) => RECADO.test(texto))
  const certo = naOrdemEUmaVez && (foiAUmaPessoa || repetidas.length + recusadas === falas.length)
  return certo ? { certas: falas.length, respondidas: repetidas.length } : ERRADO
}
