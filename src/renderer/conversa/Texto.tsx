import { Anteparo } from '../pecas/Anteparo'

let marcado: typeof import('./TextoMarcado') | undefined

/** A biblioteca de Markdown só vem com a primeira conversa, para não pesar na abertura. Sem ela, o texto sai cru. */
export async function prepararTexto(): Promise<void> {
  marcado ??= await import('./TextoMarcado').catch((erro) => {
    console.error('[conversa] não consegui carregar o Markdown:', erro)
    return undefined
  })
}

/** O texto de uma Obrela; com `resumir`, só as palavras dele, em uma linha. */
export function Texto({ texto, resumir }: { texto: string; resumir?: (palavras: string) => string }) {
  const cru = resumir?.(texto) ?? texto
  if (!marcado) return cru
  return (
    <Anteparo noLugar={cru}>
      <marcado.TextoMarcado texto={texto} resumir={resumir} />
    </Anteparo>
  )
}
