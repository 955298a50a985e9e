import { expect, test, vi } from 'vitest'
import { conversaCom } from '#apoio/conversa'
import { pastaDeTeste } from '#apoio/pasta'
import { roteiroEscrito } from '#apoio/roteiro'
import { PAUSA_MS } from '#main/store/menu/menu'
import { Store } from '#main/store/store'
import { perguntaAlgo, type VereditoDoMenu } from '#shared/atendimento'

const MINUTO = 60_000
const HORA = 60 * MINUTO
const INICIO = new Date(2026, 2, 10, 12).getTime()
const ANA = conversaCom('5541999998888@c.us')
const PAUSAS = [5_000, 30_000, 5 * MINUTO, 20 * MINUTO, 4 * HORA, 24 * HORA, 72 * HORA]
const QUEREM = ['então me marca terça às 9', 'ele tá vomitando, o que eu faço?', 'pode sim', 'oi', '1', '2']
/** Só depois de uma pergunta querem algo. */
const ENTENDEU = ['ok', '👍']
/** Bastam para achar cada regra que falte; vinte mil levam uns vinte segundos. */
const CONVERSAS = Number(process.env.CONVERSAS ?? 2_000)

const em = pastaDeTeste(INICIO)

/** Sempre os mesmos: a conversa que falhar volta igual. */
function sorteio(semente: number) {
  let estado = semente
  return <Item>(itens: readonly Item[]): Item => {
    estado = (Math.imul(estado, 1_103_515_245) + 12_345) >>> 0
    return itens[(estado >>> 8) % itens.length] as Item
  }
}

test('quem quer algo lê uma palavra e fica com alguém, em qualquer ordem do que houve', () => {
  const store = new Store(em)
  vi.spyOn(store, 'gravarRemocao').mockReturnValue()
  const obrelaId = store.listAnts()[0]?.id ?? ''
  store.setHired(obrelaId, true)
  const sortear = sorteio(78)
  const falhas: string[] = []
  const passar = (ms: number) => vi.setSystemTime(Date.now() + ms)

  function conversar(): void {
    vi.setSystemTime(INICIO)
    Object.assign(store.state, { pontosDoMenu: {}, passesParaHumano: {}, logs: [], emAberto: [] })
    const houve: string[] = []
    let [ligado, aberto, escreveuEm] = [true, true, 0]
    /** O que ele leu por último. */
    let lido = { deAlguem: false, perguntou: false, registrou: false }
    const ler = (oQue: Partial<typeof lido>) => {
      lido = { deAlguem: false, perguntou: false, registrou: false, ...oQue }
    }
    const configurar = () =>
      store.setConfigAtendimento({
        roteiros: [{ ...roteiroEscrito(), ativo: ligado, obrelaId }],
        horarioHumano: { days: aberto ? [0, 1, 2, 3, 4, 5, 6] : [], start: '00:00', end: '00:00' },
      })
    const alguemEscreve = (fala: 'aviso' | 'equipe') => {
      store.lembrarFala(ANA, fala)
      ler({ deAlguem: true, perguntou: fala === 'equipe' })
    }
    const ficarComUmaPessoa = () => {
      store.passarParaHumano(ANA.chatId, { por: 'gestor', slot: 0 })
      passar(sortear(PAUSAS))
      store.devolverParaObrela(ANA.chatId, 'gestor')
      ler({ deAlguem: true, perguntou: true })
    }
    const acontecer = {
      pergunta: () => alguemEscreve('equipe'),
      aviso: () => alguemEscreve('aviso'),
      'assumir e devolver': ficarComUmaPessoa,
      'abrir ou fechar': () => {
        aberto = !aberto
        configurar()
      },
      'ligar ou desligar o menu': () => {
        ligado = !ligado
        configurar()
      },
    }

    function escrever(texto: string): void {
      const desdeAOutra = Date.now() - escreveuEm
      escreveuEm = Date.now()
      const escrita = { ...ANA, chegouEm: new Date().toISOString() }
      const avaliar = (acabou: boolean) => store.avaliarMensagemDoCliente(escrita, texto, Date.now(), acabou)
      let veredito = avaliar(false)
      if (veredito?.acao === 'esperar') {
        passar(PAUSA_MS)
        veredito = avaliar(true)
      }
      houve.push(`"${texto}" (${veredito?.acao ?? 'Obrelas'})`)
      if (!veredito) {
        alguemEscreve('aviso')
        return
      }
      const quer = QUEREM.includes(texto) || (ENTENDEU.includes(texto) && lido.perguntou)
      const seguiu = veredito.acao === 'seguir-opcao'
      const acabouDeLer = lido.registrou && desdeAOutra < 10 * MINUTO
      if (quer && !seguiu && !veredito.resposta && !acabouDeLer) falhas.push(`mudo: ${houve.join(', ')}`)
      if (quer && veredito.acao === 'despedir-se') falhas.push(`sem ninguém: ${houve.join(', ')}`)
      if (seguiu && lido.deAlguem) falhas.push(`não escolhia: ${houve.join(', ')}`)
      receber(veredito)
    }

    function receber(veredito: VereditoDoMenu): void {
      const { acao, opcao, resposta } = veredito
      if (acao === 'transferir') ficarComUmaPessoa()
      else if (opcao?.acao.tipo === 'responder') {
        const perguntou = perguntaAlgo(opcao.acao)
        store.lembrarFala(ANA, perguntou ? 'pergunta' : 'resposta')
        ler({ perguntou })
      } else if (resposta) {
        store.registrarMenuEnviado(ANA, veredito)
        const registrou = acao === 'para-a-equipe'
        ler({ perguntou: !registrou, registrou })
      }
    }

    configurar()
    for (let vez = 0; vez < 10; vez++) {
      const pausa = sortear(PAUSAS)
      passar(pausa)
      store.expirarContatos()
      houve.push(`${pausa / 1_000} s`)
      if (sortear([true, true, false])) escrever(sortear([...QUEREM, ...ENTENDEU, 'obrigada']))
      else {
        const evento = sortear(Object.keys(acontecer) as (keyof typeof acontecer)[])
        houve.push(evento)
        acontecer[evento]()
      }
    }
  }

  for (let uma = 0; uma < CONVERSAS; uma++) conversar()
  expect(falhas).toEqual([])
})
