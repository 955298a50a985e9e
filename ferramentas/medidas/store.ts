import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { conversaCom } from '#apoio/conversa'
import { lerArquivo } from '#main/base/arquivos-do-cliente'
import { roteiroDeExemplo } from '#main/store/atendimento/atendimento'
import { redigirIdentificadores } from '#main/store/retencao/redacao'
import { Store } from '#main/store/store'
import { emMs, type Medida, mediana } from './medida'

export const MENSAGENS = 20_000
const CONVERSAS_NO_MENU = 300
const TAMANHO_DO_TEXTO = 100_000

export async function medirStore(): Promise<Medida[]> {
  const pasta = mkdtempSync(join(tmpdir(), 'medir-store-'))
  const em = (nome: string) => join(pasta, nome)
  try {
    const store = new Store(em)
    encher(store)
    store.gravarAgora()
    const medidas = [medirLeitura(em), ...medirGravacao(store, em), medirVarredura(store), medirMenu(store)]
    // Cancela a gravação em lote, que refaria a pasta depois de apagada.
    store.gravarAgora()
    return [...medidas, medirPadroes()]
  } finally {
    rmSync(pasta, { recursive: true, force: true })
  }
}

/** A abertura com todos os consertos; a varredura tem a linha dela, e a cópia de segurança não é leitura. */
class StoreQueSoLe extends Store {
  override podarFeedWhatsApp(): number {
    return 0
  }

  override limparCopiasDoEstado(): void {}
}

function medirLeitura(em: (nome: string) => string): Medida {
  const [bruta, leitura] = medianas(
    () => lerArquivo(em('talvim-state.json')),
    () => new StoreQueSoLe(em),
  )
  return {
    nome: `Ler e consertar o estado com ${MENSAGENS.toLocaleString('pt-BR')} mensagens`,
    valor: emMs(leitura),
    referencia: `${emMs(bruta)} só para ler o mesmo JSON`,
    razao: leitura / bruta,
    meta: 1.3,
  }
}

function medirGravacao(store: Store, em: (nome: string) => string): Medida[] {
  let maior = 0
  const cronometrar = (gravar: () => void) => () => {
    const inicio = performance.now()
    gravar()
    maior = Math.max(maior, performance.now() - inicio)
  }
  const [bruta, gravacao] = medianas(
    () => writeFileSync(em('bruto.json'), JSON.stringify(store.state, null, 2)),
    cronometrar(() => store.gravarAgora()),
    // Quando sai dado de terceiros, a cópia de segurança também é refeita.
    cronometrar(() => store.gravarRemocao()),
  )
  const referencia = `${emMs(bruta)} só para escrever o mesmo JSON`
  return [
    { nome: 'Gravar o mesmo estado', valor: emMs(gravacao), referencia, razao: gravacao / bruta, meta: 1.3 },
    {
      nome: 'O maior tempo que uma gravação segurou o app',
      valor: emMs(maior),
      referencia,
      razao: maior / bruta,
    },
  ]
}

function medirVarredura(store: Store): Medida {
  const amanha = Date.now() + 25 * 60 * 60_000
  const inicio = performance.now()
  store.podarFeedWhatsApp(amanha)
  const primeira = performance.now() - inicio
  const [seguinte] = medianas(() => store.podarFeedWhatsApp(amanha))
  return {
    nome: 'Varredura de retenção, a cada minuto',
    valor: emMs(seguinte),
    referencia: `${emMs(primeira)} na primeira vez, que lê tudo`,
    razao: seguinte / primeira,
  }
}

function medirMenu(store: Store): Medida {
  store.setConfigAtendimento({ roteiros: [{ ...roteiroDeExemplo(), ativo: true, obrelaId: 'ziva' }] })
  for (let n = 0; n < CONVERSAS_NO_MENU; n++) {
    const veredito = store.avaliarMensagemDoCliente(conversaCom(chat(n)), 'oi')
    // Sem a confirmação, a decisão pararia em mostrar o menu de novo.
    if (veredito) store.registrarMenuEnviado(conversaCom(chat(n)), veredito)
  }
  let n = 0
  const [decisao] = medianas(() =>
    store.avaliarMensagemDoCliente(conversaCom(chat(n++ % CONVERSAS_NO_MENU)), `dúvida ${n}`),
  )
  return {
    nome: `Decidir no menu com ${CONVERSAS_NO_MENU} conversas abertas`,
    valor: emMs(decisao),
    referencia: '1 ms',
    razao: decisao,
    meta: 1,
  }
}

function medirPadroes(): Medida {
  const pedacos = ['a', '9', '9 ', '(', '@', 'a@', 'a.', '-', '9-', ' ', '\n', '55419', 'é', '.9@a.']
  const tempos = pedacos.map((pedaco) => {
    const texto = pedaco.repeat(TAMANHO_DO_TEXTO / pedaco.length)
    return medianas(() => redigirIdentificadores(texto))[0]
  })
  const pior = Math.max(...tempos)
  return {
    nome: 'Tirar os contatos do pior texto de 100.000 caracteres',
    valor: emMs(pior),
    referencia: '50 ms',
    razao: pior / 50,
    meta: 1,
  }
}

export function encher(store: Store): void {
  const canais = store.listAnts().map((ant) => ant.id)
  for (const id of canais) store.setHired(id, true)
  for (let n = 0; n < MENSAGENS; n++) {
    const id = canais[n % canais.length] ?? ''
    store.appendMessage({
      id: crypto.randomUUID(),
      channelId: id,
      from: n % 2 ? { kind: 'ant', id, name: id } : { kind: 'gestor', id: 'gestor', name: 'Você' },
      text: `Recado ${n}: a nota do fornecedor chegou e o pagamento ficou para a semana que vem. `.repeat(2),
      createdAt: new Date().toISOString(),
    })
  }
}

const chat = (n: number): string => `5541${990_000_000 + n}@c.us`

/** Intercaladas: um engasgo da máquina pesa igual nos dois lados da comparação. */
function medianas<T extends (() => unknown)[]>(...operacoes: T): { [K in keyof T]: number } {
  const tempos = operacoes.map((): number[] => [])
  for (let vez = 0; vez < 31; vez++) {
    operacoes.forEach((operacao, qual) => {
      const inicio = performance.now()
      operacao()
      tempos[qual]?.push(performance.now() - inicio)
    })
  }
  return tempos.map(mediana) as { [K in keyof T]: number }
}
