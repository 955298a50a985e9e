import { formatarDuracao, quandoCurto } from '#main/base/tempo'
import { oQueOGestorMandou, tudoOQueOGestorMandou } from '#main/gestor/mandou/consultar'
import type { ItemDoGestor } from '#main/gestor/mandou/itens'
import { diasValidos } from '#main/store/equipe/equipe'
import { store } from '#main/store/store'
import { confirmar } from '#main/tela/confirmacao'
import type { Atendentes } from '#shared/canais'
import type { ApagadoPelaTela, ItemNaTela, OQueEleMandou } from '#shared/do-gestor'
import { MEMORIA_DIAS_PADRAO } from '#shared/memoria'
import { nomeDaObrela } from '#shared/obrelas'
import { TELAS } from '#shared/telas'
import { apagarOQueEleMandouAEla, apagarUmItemQueEleMandou } from './apagar-do-gestor'

const NADA_APAGADO: ApagadoPelaTela = { ok: false, apagou: 0 }

const O_QUE_SOME = `Some deste computador: o texto dos áudios e os documentos que só ela tinha. Ela deixa de alcançar isso na próxima tarefa. A conversa de vocês no ${TELAS.obreleiro} fica como está — inclusive o que ela já respondeu —, e nada é apagado no WhatsApp de ninguém.`

export const canaisDoQueEleMandou = {
  'ants:doGestor': listarParaTela,
  'ants:doGestorTexto': textoDoAudio,
  'ants:doGestorApagar': apagarPelaTela,
} satisfies Atendentes

async function listarParaTela(id: string): Promise<OQueEleMandou> {
  const ant = store.getAnt(id)
  if (!ant) return { ligado: false, dias: MEMORIA_DIAS_PADRAO, itens: [] }
  const dias = diasValidos(ant.memoriaDias)
  const itens = await tudoOQueOGestorMandou(id, dias)
  // Uma lista vazia diria a ele que não há nada a apagar.
  if (!itens) throw new Error('Não consegui ler o que você mandou pelo WhatsApp.')
  return { ligado: store.guardaWhatsAppDoGestor(id), dias, itens: itens.map(itemNaTela) }
}

function itemNaTela(item: ItemDoGestor): ItemNaTela {
  const comum = { n: item.n, em: item.em, quando: quandoCurto(item.em, Date.now()) }
  if (item.tipo === 'audio') {
    const tempo = formatarDuracao(item.duracao)
    return { ...comum, tipo: 'audio', ...(tempo && { tempo }) }
  }
  const { nome, bytes } = item
  return { ...comum, tipo: 'documento', nome, ...(bytes !== undefined && { bytes }) }
}

async function textoDoAudio(id: string, n: number): Promise<string | null> {
  const ant = store.getAnt(id)
  const itens = ant ? await oQueOGestorMandou(id, diasValidos(ant.memoriaDias)) : []
  const item = itens.find((um) => um.n === n)
  return item?.tipo === 'audio' ? item.texto : null
}

/** Sem número, tudo o que é dela. */
async function apagarPelaTela(id: string, n: number | null): Promise<ApagadoPelaTela> {
  const ant = store.getAnt(id)
  if (!ant || (n !== null && n < 1) || !(await querApagar(nomeDaObrela(ant), n))) return NADA_APAGADO
  if (n !== null) {
    const { mudou, sobrou } = await apagarUmItemQueEleMandou(id, n)
    const apagou = mudou && !sobrou
    return { ok: apagou, apagou: Number(apagou) }
  }
  const { transcricoes, documentos, sobrou } = await apagarOQueEleMandouAEla(id)
  return { ok: !sobrou, apagou: transcricoes + documentos }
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
