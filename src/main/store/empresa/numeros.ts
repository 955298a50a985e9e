import { primeirosCaracteres, umaLinha } from '#main/base/texto'
import { consertarCom, simOuNaoOuNada, texto } from '#main/store/estado/conserto'
import type { State } from '#main/store/estado/estado'
import { chaveDoPonto } from '#main/store/pontos/pontos'
import {
  canalDoNumero,
  type NumeroWhatsApp,
  SLOT_PADRAO,
  TETO_DO_ROTULO,
  TETO_NUMEROS_WHATSAPP,
} from '#shared/numeros'
import type { NumeroLiberado } from '#shared/obrelas'

export function listarNumeros(extras: NumeroWhatsApp[]): NumeroWhatsApp[] {
  const validos = extras.filter(({ slot }) => slot > SLOT_PADRAO)
  const principal = { slot: SLOT_PADRAO, rotulo: validos.length > 0 ? 'Empresa' : 'WhatsApp', criadoEm: '' }
  return [principal, ...validos.sort((a, b) => a.slot - b.slot)]
}

/**
 * O menor slot livre é reaproveitado: a sessão do número no serviço leva o nome do slot.
 * `null` quer dizer que os oito estão tomados.
 */
export function slotLivre(extras: NumeroWhatsApp[]): number | null {
  const tomados = new Set(extras.map((numero) => numero.slot))
  for (let slot = SLOT_PADRAO + 1; slot < TETO_NUMEROS_WHATSAPP; slot++) if (!tomados.has(slot)) return slot
  return null
}

export function novoNumero(
  extras: NumeroWhatsApp[],
  rotulo: unknown,
  criadoEm: string,
): NumeroWhatsApp | null {
  const slot = slotLivre(extras)
  return slot === null ? null : { slot, rotulo: rotuloDoNumero(rotulo) || `Número ${slot + 1}`, criadoEm }
}

export function rotuloDoNumero(bruto: unknown): string {
  return primeirosCaracteres(umaLinha(bruto), TETO_DO_ROTULO)
}

/** Tira tudo o que o app guardou com o slot: quem o ocupar depois começa do zero. */
export function tirarNumero(state: State, slot: number): void {
  const canal = canalDoNumero(slot)
  state.numerosWhatsApp = state.numerosWhatsApp.filter((numero) => numero.slot !== slot)
  state.messages = state.messages.filter((mensagem) => mensagem.channelId !== canal)
  delete state.vistoEm[canal]
  for (const ant of state.ants) {
    const { acessoCliente, avisados } = ant
    if (avisados) ant.avisados = avisados.filter((avisado) => avisado.slot !== slot)
    delete ant.gruposCitados
    // A lista fica, mesmo vazia: sem ela, a Obrela ganharia o número principal.
    if (acessoCliente?.numeros) {
      acessoCliente.numeros = acessoCliente.numeros.filter((liberado) => slotDe(liberado) !== slot)
    }
  }
  if (state.atendimento) {
    state.atendimento.roteiros = state.atendimento.roteiros.filter((roteiro) => roteiro.slot !== slot)
  }
  if (state.piloto) state.piloto.ligadoEm = state.piloto.ligadoEm.filter((ligado) => ligado !== slot)
  for (const [chat, passe] of Object.entries(state.passesParaHumano)) {
    if (passe.slot === slot) delete state.passesParaHumano[chat]
  }
  for (const { chatId } of Object.values(state.pontosDoMenu))
    delete state.pontosDoMenu[chaveDoPonto({ chatId, slot })]
  state.emAberto = state.emAberto.filter((uma) => uma.slot !== slot)
  const { celularDoGestor } = state
  celularDoGestor.guardadas = celularDoGestor.guardadas.filter((guardada) => guardada.slot !== slot)
}

export const numeroDoDisco = consertarCom<NumeroWhatsApp>({
  // O slot 0 nunca é gravado: o número sem slot legível some das listas.
  slot: (valor) => (Number.isInteger(valor) ? Number(valor) : SLOT_PADRAO),
  rotulo: texto,
  criadoEm: texto,
  vinculado: simOuNaoOuNada,
})

const slotDe = (liberado: NumeroLiberado): number => (typeof liberado === 'number' ? liberado : liberado.slot)
