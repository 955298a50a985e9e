/*
 * Adds the company profile and its WhatsApp numbers to the store, on top of the state and the
 * saving methods it inherits. The rules live in the imported functions; the methods here hand them
 * the current state, put the result back and choose how to save it. Removing a number may leave
 * its slot in slotsPorDesconectar, where it stays until marcarSlotDesconectado clears it.
 */
import { StoreDaEquipe } from '#main/store/equipe/store-equipe'
import type { MemoriaEmpresa } from '#shared/empresa'
import { type NumeroWhatsApp, SLOT_PADRAO } from '#shared/numeros'
import { normalizarEmpresa, saiuAlguem } from './empresa'
import * as numeros from './numeros'
import { lembrarVinculado } from './vinculados'

/** O cadastro da empresa, do perfil aos números de WhatsApp. */
export class StoreDaEmpresa extends StoreDaEquipe {
  getEmpresa(): MemoriaEmpresa | null {
    return this.state.empresa
  }

  setEmpresa(dados: unknown): MemoriaEmpresa {
    // Read before the state is replaced: compared with itself, the new profile would never show
    // that someone had left.
    const antes = this.state.empresa
    const empresa = normalizarEmpresa(dados, new Date().toISOString())
    this.state.empresa = empresa
    if (saiuAlguem(antes, empresa)) this.gravarRemocao()
    else this.salvarLogo()
    return empresa
  }

  numerosDeWhatsApp(): NumeroWhatsApp[] {
    return numeros.listarNumeros(this.state.numerosWhatsApp)
  }

  adicionarNumeroWhatsApp(rotulo: unknown): NumeroWhatsApp | null {
    const numero = numeros.novoNumero(this.state.numerosWhatsApp, rotulo, new Date().toISOString())
    if (!numero) return null
    this.state.numerosWhatsApp.push(numero)
    this.salvarLogo()
    return numero
  }

  renomearNumeroWhatsApp(slot: number, rotulo: unknown): boolean {
    const numero = this.numeroExtra(slot)
    if (!numero) return false
    // A label that comes out blank keeps the current one, and the call still returns true.
    numero.rotulo = numeros.rotuloDoNumero(rotulo) || numero.rotulo
    this.save()
    return true
  }

  marcarNumeroVinculado(slot: number, vinculado: boolean): void {
    const numero = this.numeroExtra(slot)
    // A number that was never marked counts as not linked, so marking it false changes nothing and
    // saves nothing.
    if (!numero || !!numero.vinculado === vinculado) return
    numero.vinculado = vinculado
    this.save()
  }

  numeroEstavaVinculado(slot: number): boolean {
    return this.numeroExtra(slot)?.vinculado === true
  }

  removerNumeroWhatsApp(slot: number, aindaVinculado = false): boolean {
    if (!this.numeroExtra(slot)) return false
    numeros.tirarNumero(this.state, slot)
    lembrarVinculado(slot, null)
    if (aindaVinculado) this.state.slotsPorDesconectar.push(slot)
    this.gravarRemocao()
    return true
  }

  /** O slot que o próximo número vai ocupar, quando o serviço ainda o liga ao celular do que saiu. */
  proximoSlotSeAindaVinculado(): number | null {
    const livre = numeros.slotLivre(this.state.numerosWhatsApp)
    // With slot 1 taken and slot 2 pending, the next free slot is 2 and the answer is 2. If slot 1
    // were free as well, the answer would be null, since the next number would go there.
    return this.state.slotsPorDesconectar.find((slot) => slot === livre) ?? null
  }

  marcarSlotDesconectado(slot: number): void {
    this.state.slotsPorDesconectar = this.state.slotsPorDesconectar.filter((outro) => outro !== slot)
    this.save()
  }

  private numeroExtra(slot: number): NumeroWhatsApp | undefined {
    // The main number has no stored entry of its own, so asking for its slot finds nothing. That
    // is why it can't be renamed, marked or removed through the methods above.
    return this.state.numerosWhatsApp.find((numero) => slot !== SLOT_PADRAO && numero.slot === slot)
  }
}
