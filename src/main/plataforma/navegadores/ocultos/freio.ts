import { aoEncerrar } from '#main/plataforma/ciclo/ciclo'

type Freavel = { fechar(): Promise<void> }

const marcados = new Set<Freavel>()

aoEncerrar(fecharOsMarcados)

/** Tudo o que navega ou desenha para as Obrelas leva esta marca, e a janela do gestor nunca. Responde como tirá-la. */
export function marcarParaOFreio(aberto: Freavel): () => void {
  marcados.add(aberto)
  return () => marcados.delete(aberto)
}

/** Todos começam a fechar nesta mesma volta; um que falha não segura os outros. */
export async function fecharOsMarcados(): Promise<void> {
  await Promise.allSettled([...marcados].map(async (aberto) => aberto.fechar()))
}
