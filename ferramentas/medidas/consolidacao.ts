import { computadorDeTeste } from '#apoio/computador'
import { usarConta } from '#apoio/conta'
import { rodadaDaTrilha } from '#main/agents/consolidacao/consolidacao'
import { TRILHA_DO_WHATSAPP, TRILHA_GERAL } from '#main/agents/consolidacao/trilhas'
import { abrirStore } from '#main/store/store'
import type { ServicoLocal } from '../../servico-local/servico'
import { contraOTeto, type Medida, maiorPausa, numero } from './medida'
import { encher, MENSAGENS } from './store'

const TETO_MS = 50
const UM_ANO_MS = 365 * 86_400_000

/** O pior caso: um ano de conversa de uma Obrela só, nunca resumido, com as duas trilhas juntas. */
export async function medirConsolidacao(servico: ServicoLocal): Promise<Medida[]> {
  const { log } = console
  console.log = () => {}
  const computador = computadorDeTeste()
  try {
    usarConta(servico.endereco, servico.criarConta())
    const store = abrirStore()
    encher(store)
    const id = store.listAnts().at(-1)?.id ?? ''
    store.state.messages = store.listMessages().map((mensagem, n) => ({
      ...mensagem,
      channelId: id,
      createdAt: new Date(Date.now() - UM_ANO_MS * (1 - n / MENSAGENS)).toISOString(),
      ...(n % 4 === 0 && { via: { canal: 'whatsapp', slot: 0 } }),
    }))
    store.gravarAgora()
    // A gravação do estado tem a medida dela, e o aplicativo chega aqui com o `fetch` já carregado.
    store.save = () => {}
    await fetch(`${servico.endereco}/downloads/versao.json`).then((resposta) => resposta.text())

    const trilhas = [TRILHA_GERAL, TRILHA_DO_WHATSAPP]
    const pausa = await maiorPausa(() => Promise.all(trilhas.map((trilha) => rodadaDaTrilha(trilha)())))
    if (!trilhas.every((trilha) => trilha.resumoAtual(id))) throw new Error('A rodada não fez os resumos.')
    const nome = `A maior parada ao resumir ${numero(MENSAGENS, 0)} mensagens, fora a gravação do estado`
    return [contraOTeto(nome, pausa, TETO_MS)]
  } finally {
    console.log = log
    computador.apagar()
  }
}
