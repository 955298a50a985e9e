import { avisoEspacado } from '#main/base/aviso-espacado'
import { digitosDoContato } from '#main/base/chats'
import { store } from '#main/store/store'
import { notify } from '#main/tela/notificacoes'
import { SLOT_PADRAO } from '#shared/numeros'
import type { ConfigPiloto } from '#shared/piloto'

const deVezEmQuando = avisoEspacado()

/** `null` quer dizer que não deu para saber, e quem pergunta não envia. Nunca cria um passe. */
export function pilotoBarraEnvio(para: string, slot = SLOT_PADRAO): boolean | null {
  try {
    const config = store.getConfigPiloto()
    if (!store.pilotoLigadoEm(slot, config)) return false
    const destino = para.trim().toLowerCase()
    const digitos = digitosDoContato(destino)
    if (!destino.includes('@') && !digitos) return true
    const chat = destino.includes('@') ? destino : `${digitos}@c.us`
    return store.porQueOPilotoLibera(chat, slot, config) === null
  } catch (erro) {
    console.error('[piloto] não consegui conferir a lista antes de um envio:', erro)
    return null
  }
}

/** `null` quer dizer que não deu para ler, e então o feed não é mostrado a nenhuma Obrela. */
export function lerPilotoDoFeed(): ConfigPiloto | null {
  try {
    return store.getConfigPiloto()
  } catch (erro) {
    console.error('[piloto] não consegui ler a lista para filtrar o feed:', erro)
    deVezEmQuando(avisarPilotoSemLeitura)
    return null
  }
}

export function escondidoPeloPiloto(config: ConfigPiloto, chatId: string, slot: number): boolean {
  try {
    return store.porQueOPilotoLibera(chatId, slot, config) === null
  } catch (erro) {
    console.error('[piloto] falha ao comparar um número do feed:', erro)
    return true
  }
}

function avisarPilotoSemLeitura(): void {
  notify(
    'Não consegui ler a lista do modo piloto',
    'Enquanto isso, nenhuma mensagem do WhatsApp é entregue às Obrelas — ninguém pode atender um número que eu não sei se você liberou. Abra Configurações › Atendimento WhatsApp e me chame se este aviso não sumir.',
  )
}
