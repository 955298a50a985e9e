import { avisoEspacado } from '#main/base/aviso-espacado'
import { store } from '#main/store/store'
import { notify } from '#main/tela/notificacoes'
import { roteiroDoNumero } from '#shared/atendimento'
import { type Ant, nomeDaObrela } from '#shared/obrelas'
import { ACESSOS, caminhoDoPainel } from '#shared/telas'
import { oQueFaltaNoNumero } from './acesso'
import { porQueNaoRecebe } from './papeis'

const PELAS_ORDENS = 'Enquanto isso, as mensagens seguem pelas ordens permanentes das Obrelas.'
const NINGUEM_ATENDE =
  'Enquanto isso, ninguém responde: nenhuma Obrela que lê esse número tem ordens permanentes.'

const deVezEmQuando = avisoEspacado()

/** A Obrela escolhida para o menu deste número, se está contratada e pode ler e responder nele. */
export function atendenteDoMenu(slot: number): Ant | null {
  const roteiro = roteiroDoNumero(store.getConfigAtendimento(), slot)
  const ant = store.atendentePorMenu(roteiro)
  const falta = ant && oQueFaltaNoNumero(ant, slot)
  if (!falta) return ant
  // O menu que o gestor desligou não está parado.
  if (roteiro.ativo) {
    avisarAtendimentoParado(
      `${nomeDaObrela(ant)} atende o menu do número "${rotuloDoNumero(slot)}", mas está com "${ACESSOS[falta]}" desmarcado nesse número, em ${caminhoDoPainel(nomeDaObrela(ant), 'acessos')}.`,
      slot,
    )
  }
  return null
}

/** Ligado, mas a Obrela dele saiu da equipe, ou nunca foi escolhida. */
export function menuSemQuemAssine(slot: number): boolean {
  const roteiro = roteiroDoNumero(store.getConfigAtendimento(), slot)
  return roteiro.ativo && !store.atendentePorMenu(roteiro)
}

function avisarAtendimentoParado(motivo: string, slot: number): void {
  deVezEmQuando(() => {
    const alguemAtende = store.listAnts().some((ant) => !porQueNaoRecebe(ant, slot))
    console.warn(`[atendimento] menu ligado mas parado: ${motivo}`)
    notify('O atendimento por menu está parado', `${motivo} ${alguemAtende ? PELAS_ORDENS : NINGUEM_ATENDE}`)
  })
}

export const rotuloDoNumero = (slot: number): string =>
  store.numerosDeWhatsApp().find((numero) => numero.slot === slot)?.rotulo || `nº ${slot}`
