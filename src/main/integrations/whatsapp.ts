import { apara, listaDe, registroDe } from '#main/base/texto'
import { cabecalhosApi, getApiUrl } from '#main/conta/configuracao'

export type GrupoNoServico = { id: string; nome: string }

/** Os grupos de um número da empresa; nenhum quando o serviço não responde. */
export async function listarGrupos(slot: number): Promise<GrupoNoServico[]> {
  try {
    const resposta = await fetch(`${getApiUrl()}/whatsapp/grupos${sufixoDeSlot(slot)}`, {
      headers: cabecalhosApi(),
    })
    if (!resposta.ok) throw new Error(`o serviço respondeu ${resposta.status}`)
    return listaDe(registroDe(await resposta.json()).grupos)
      .map(registroDe)
      .flatMap(({ id, nome }) => (typeof nome === 'string' ? [{ id: apara(id), nome }] : []))
  } catch (erro) {
    console.error('[whatsapp] não consegui listar os grupos:', erro)
    return []
  }
}

const sufixoDeSlot = (slot: number): string => (slot > 0 ? `?slot=${slot}` : '')
