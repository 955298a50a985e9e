import { formatarDuracao, quandoCurto } from '#main/base/tempo'
import { gravacaoDoClienteTravada } from '#main/base/trava'
import { apagarDoGestor } from '#main/gestor/mandou/apagar'
import { abrirItem, itensDaObrela } from '#main/gestor/mandou/consultar'
import type { ItemNaLista } from '#main/gestor/mandou/itens'
import { diasValidos } from '#main/store/equipe/equipe'
import type { AlvoDoApagamento } from '#main/store/estado/estado'
import { store } from '#main/store/store'
import { confirmar } from '#main/tela/confirmacao'
import { notify } from '#main/tela/notificacoes'
import type { Atendentes } from '#shared/canais'
import type { ApagadoPelaTela, ItemNaTela, OQueEleMandou } from '#shared/do-gestor'
import { MEMORIA_DIAS_PADRAO } from '#shared/memoria'
import { nomeDaObrela } from '#shared/obrelas'
import { TELAS } from '#shared/telas'
import { esquecerAudiosDoGestorNaSessao } from './runtimes'

const NADA_APAGADO: ApagadoPelaTela = { ok: false, apagou: 0 }

const TENTO_DE_NOVO =
  'O disco não soltou um arquivo (antivírus ou documento aberto, normalmente). Vou tentar de novo sozinho.'

const O_QUE_SOME = `Some deste computador: o texto dos áudios e os documentos que só ela tinha. Ela deixa de alcançar isso na próxima tarefa. A conversa de vocês no ${TELAS.obreleiro} fica como está — inclusive o que ela já respondeu —, e nada é apagado no WhatsApp de ninguém.`

export const canaisDoQueEleMandou = {
  'ants:doGestor': listarParaTela,
  'ants:doGestorTexto': textoDoAudio,
  'ants:doGestorApagar': apagarPelaTela,
} satisfies Atendentes

/** Do disco, do feed e da memória de cada uma. `ok: false`: ninguém pode dizer a ele que saiu. */
export function apagarOQueEleMandou(alvo: AlvoDoApagamento = {}): ApagadoPelaTela {
  esquecerAudiosDoGestorNaSessao(alvo)
  const apagado = apagarDoGestor(alvo)
  if (!apagado.ok && !gravacaoDoClienteTravada())
    notify('Não consegui apagar tudo o que você mandou', TENTO_DE_NOVO)
  return apagado
}

function listarParaTela(id: string): OQueEleMandou {
  const ant = store.getAnt(id)
  if (!ant) return { ligado: false, dias: MEMORIA_DIAS_PADRAO, itens: [] }
  const itens = itensDaObrela(id, ant.memoriaDias)
  // Uma lista vazia diria a ele que não há nada a apagar.
  if (!itens) throw new Error('Não consegui ler o que você mandou pelo WhatsApp.')
  return {
    ligado: store.guardaWhatsAppDoGestor(id),
    dias: diasValidos(ant.memoriaDias),
    itens: itens.map(itemNaTela),
  }
}

function itemNaTela(item: ItemNaLista): ItemNaTela {
  const comum = { n: item.n, em: item.em, quando: quandoCurto(item.em, Date.now()) }
  if (item.tipo === 'audio') {
    const tempo = formatarDuracao(item.duracao)
    return { ...comum, tipo: 'audio', ...(tempo && { tempo }) }
  }
  const { nome, bytes } = item
  return { ...comum, tipo: 'documento', nome, ...(bytes !== undefined && { bytes }) }
}

function textoDoAudio(id: string, n: number): string | null {
  const ant = store.getAnt(id)
  const item = ant && itensDaObrela(id, ant.memoriaDias)?.find((um) => um.n === n)
  const aberto = item && abrirItem(item)
  return aberto?.tipo === 'audio' ? aberto.texto : null
}

/** Sem número, tudo o que é dela. */
async function apagarPelaTela(id: string, n: number | null): Promise<ApagadoPelaTela> {
  const ant = store.getAnt(id)
  if (!ant || (n !== null && n < 1) || !(await querApagar(nomeDaObrela(ant), n))) return NADA_APAGADO
  return apagarOQueEleMandou({ antId: id, n: n ?? undefined })
}

function querApagar(nome: string, n: number | null): Promise<boolean> {
  const tudo = n === null
  return confirmar(tudo ? 'Apagar tudo' : 'Apagar', {
    titulo: tudo ? 'Apagar o que você mandou' : 'Apagar este item',
    mensagem: tudo
      ? `Apagar tudo o que você mandou para ${nome} pelo WhatsApp?`
      : `Apagar o item nº ${n} do que você mandou para ${nome}?`,
    detalhe: O_QUE_SOME,
    tipo: 'aviso',
    cancelarVemAntes: true,
  })
}
