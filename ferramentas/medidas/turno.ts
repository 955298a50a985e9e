import type { Loja } from '#apoio/loja'
import type { Contato } from '../../servico-local/whatsapp/contato'
import { ate, PRAZO } from './medida'

/** A Lia atende o número principal pelas ordens permanentes; a Dora, o gestor, os grupos e o menu do outro. */
export const SLOT_DO_MENU = 1
export const FONE_DO_GESTOR = '5541999990000'
export const BANCOS = ['postgres', 'mysql']
export const SITES = ['moinho.com.br', 'laticinio.com.br', 'embalagens.com.br']
/** As opções do menu: a informação, uma consulta em cada banco e a pessoa. */
const [INFORMACAO, PESSOA] = ['1', '4']

const PDF = { nome: 'pix.pdf', tipo: 'application/pdf', conteudo: '%PDF-1.4 '.padEnd(200_000, 'pix ') }
const OLHADA = 50

const vezes = (quantas: number, fazer: (n: number) => Promise<unknown>) =>
  Promise.all(Array.from({ length: quantas }, (_, n) => fazer(n)))

/** 200 mensagens e 30 execuções, um pouco de tudo ao mesmo tempo, sempre com clientes e grupos que a loja nunca viu. */
export async function trabalharUmTurno(loja: Loja, grupoGuardado: string): Promise<void> {
  await Promise.all([
    vezes(12, (n) => clienteDasOrdens(loja, n)),
    vezes(32, (n) => clienteDoMenu(loja, n)),
    vezes(4, (n) => clienteQueConsulta(loja, n)),
    vezes(3, () => grupoNovo(loja)),
    conversaNoGrupo(loja, grupoGuardado, 8),
    gestorNoWhatsApp(loja),
    gestorNaJanela(loja),
  ])
  loja.whatsapp.relay.derrubar()
}

/** São mais que as vagas dela: os últimos esperam na fila. */
async function clienteDasOrdens(loja: Loja, n: number): Promise<void> {
  const cliente = loja.cliente('Rita')
  if (n % 4 === 0) cliente.mandarArquivo({ ...PDF, legenda: 'Segue o comprovante' })
  else if (n % 4 === 1) cliente.mandarAudio('Tem bolo de fubá hoje?')
  else cliente.escrever('Tem pão de queijo?')
  await ouvir(loja, cliente.chatId, 'Recebi a sua mensagem')
}

async function clienteDoMenu(loja: Loja, n: number): Promise<void> {
  const cliente = loja.cliente('Gil', SLOT_DO_MENU)
  for (const fala of ['oi', INFORMACAO, 'vocês entregam no centro?', n % 2 ? PESSOA : INFORMACAO])
    await conversar(loja, cliente, fala)
}

async function clienteQueConsulta(loja: Loja, n: number): Promise<void> {
  const cliente = loja.cliente('Hana', SLOT_DO_MENU)
  await conversar(loja, cliente, 'oi')
  cliente.escrever(String(2 + (n % BANCOS.length)))
  await ouvir(loja, cliente.chatId, 'no forno')
}

async function grupoNovo(loja: Loja): Promise<void> {
  const grupo = loja.whatsapp.criarGrupo('Bairro', SLOT_DO_MENU)
  await conversaNoGrupo(loja, grupo, 13)
  // Sem ordens permanentes, é só o gestor que ela atende em um grupo que não guarda.
  loja.whatsapp.contato(FONE_DO_GESTOR, 'Rosa', SLOT_DO_MENU).escrever('Dora, anote dez broas', { grupo })
  await ouvir(loja, grupo, 'dez broas')
}

async function conversaNoGrupo(loja: Loja, grupo: string, falas: number): Promise<void> {
  for (let n = 0; n < falas; n++) {
    const vizinho = loja.cliente('Elis', SLOT_DO_MENU)
    if (n % 4 === 0) vizinho.mandarArquivo(PDF, { grupo })
    else vizinho.escrever('A farinha chega na quinta de manhã', { grupo })
  }
}

async function gestorNoWhatsApp(loja: Loja): Promise<void> {
  const gestor = loja.whatsapp.contato(FONE_DO_GESTOR, 'Rosa')
  await conversar(loja, gestor, 'Lia, como está o movimento?')
  await conversar(loja, gestor, 'Lia, avise se faltar pão')
}

async function gestorNaJanela(loja: Loja): Promise<void> {
  // O navegador oculto também abre e fecha a cada turno.
  await loja.talvim.seguranca.pararNavegacao()
  for (const site of [...SITES, ...SITES.slice(0, 2)])
    await pedir(
      loja,
      'abrir_endereco',
      { url: `https://${site}/${loja.whatsapp.falas.length}` },
      'lida agora',
    )
  for (const banco of BANCOS)
    await pedir(loja, 'consultar_banco', { consulta: `vendas_${banco}` }, 'no forno')
  await pedir(loja, 'abrir_endereco', { url: 'https://fechou.com.br/' }, 'Não consegui')

  const pedido = `Faça o balanço ${loja.whatsapp.falas.length}.`
  const modelo = loja.servico.segurarModelo(pedido)
  await loja.talvim.chat.send('dora', pedido)
  await modelo.chegou
  await loja.talvim.ants.interrupt('dora')
  modelo.soltar()
}

/** O modelo do serviço local usa a ferramenta e responde com o que ela disse. */
async function pedir(loja: Loja, ferramenta: string, entrada: object, esperado: string): Promise<void> {
  const resposta = await loja.pagina.evaluate<string>(`new Promise((resolver) => {
    const parar = talvim.on.message(({ channelId, text }) => {
      if (channelId !== 'dora' || !text.startsWith('Usei a ferramenta')) return
      parar()
      resolver(text)
    })
    setTimeout(resolver, ${PRAZO}, 'nada')
    talvim.chat.send('dora', 'usar ${ferramenta} ${JSON.stringify(entrada)}')
  })`)
  if (!resposta.includes(esperado)) throw new Error(`${ferramenta} respondeu: ${resposta}`)
}

async function conversar(loja: Loja, contato: Contato, fala: string): Promise<void> {
  const antes = ditoA(loja, contato.chatId).length
  contato.escrever(fala)
  await ate(() => ditoA(loja, contato.chatId).length > antes, OLHADA)
}

const ouvir = (loja: Loja, chat: string, trecho: string): Promise<void> =>
  ate(() => ditoA(loja, chat).some(({ texto }) => texto.includes(trecho)), OLHADA)

const ditoA = ({ whatsapp }: Loja, chat: string) =>
  whatsapp.falas.filter((fala) => 'para' in fala && fala.para === chat)
