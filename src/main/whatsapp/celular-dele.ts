import { chatDoNumero } from '#main/base/chats'
import { store } from '#main/store/store'
import type { FaltaNoCelular } from '#shared/gestor'
import { canalDoNumero, SLOT_PADRAO } from '#shared/numeros'
import { CAMINHOS } from '#shared/telas'
import { estaNoWhatsApp } from './saidas'

/** O mesmo para a tela, antes de ele contar com isso, para a Obrela, antes de prometer, e para o que não chegou. */
export function faltaNoCelular(): FaltaNoCelular | null {
  if (!store.chatDoGestor())
    return {
      porque: `o seu celular pessoal não está cadastrado e ligado em ${CAMINHOS.gestor}.`,
      gesto: 'Cadastrar o celular',
      vai: { tela: 'configuracoes', onde: 'gestor' },
    }
  if (!estaNoWhatsApp(SLOT_PADRAO))
    return {
      porque: 'o WhatsApp principal da empresa não está conectado.',
      gesto: 'Conectar o WhatsApp',
      vai: { tela: 'obreleiro', onde: canalDoNumero(SLOT_PADRAO) },
    }
  return null
}

/** `destino` como o modelo o escreveu. Na dúvida, não é ele: a resposta decide o que entra na conversa dele. */
export function ehAConversaDoGestor(destino: string): boolean {
  try {
    return store.ehONumeroDoGestor(destino.includes('@') ? destino : chatDoNumero(destino))
  } catch {
    return false
  }
}
