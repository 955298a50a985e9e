import { lembrarEnvio, type MarcasDoEnvio } from '#main/agents/memoria/conversas'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import type { Conversa } from '#main/base/conversa'

/** Na memória curta dela, e na de quem pode atender a mesma pessoa depois. */
export function lembrarDoEnvio(
  { ant, conversas, colonia, descartado }: AntRuntime,
  conversa: Conversa,
  texto: string,
  marcas: MarcasDoEnvio = {},
): void {
  lembrarEnvio(conversas, conversa, texto, marcas)
  // Depois de uma limpeza do WhatsApp, as colegas já recomeçaram sem nada dele.
  if (!descartado) colonia.contarEnvioAEquipe(conversa, texto, { ...marcas, de: ant })
}
