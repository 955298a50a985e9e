import { lerSeparadoPorTexto } from './csv'
import { TETO_LINHAS_LIDAS } from './grade'
import { separadorDoTexto } from './separador'

/** As de antes e as novas, prontas para ficarem uma embaixo da outra sem que uma célula engula a linha seguinte. */
export async function fecharLinhas(antes: string, novas: string): Promise<[antes: string, novas: string]> {
  const separador = separadorDoTexto(antes.trim() ? antes : novas)
  // A célula que já estava aberta devolve também as linhas que engoliu.
  const inteiro = (await terminaAberto(antes)) ? fecharAspas(antes, separador) : antes
  return [inteiro, fecharAspas(novas, separador)]
}

/** Para a mudança no meio: o arquivo com outro jeito de usar aspas fica como o programa dele o escreveu. */
export function aspasComoAntes(antes: string, depois: string): string {
  const separador = separadorDoTexto(antes.trim() ? antes : depois)
  return fecharAspas(antes, separador) === antes ? fecharAspas(depois, separador) : depois
}

/** A aspa que começa uma célula e não a fecha passa a ser uma letra dela. */
function fecharAspas(texto: string, separador: string): string {
  const fim = `${separador}\\r\\n`
  const celulas = new RegExp(`("[^"]*(?:""[^"]*)*")(?=[${fim}]|$)|[^${fim}]+`, 'g')
  return texto.replace(celulas, (celula: string, fechada?: string) =>
    fechada || !celula.startsWith('"') ? celula : `"${celula.replaceAll('"', '""')}"`,
  )
}

async function terminaAberto(texto: string): Promise<boolean> {
  const relido = await lerSeparadoPorTexto(Buffer.from(`${texto}\n.`), false)
  return relido.ok && relido.linhas.length < TETO_LINHAS_LIDAS && relido.linhas.at(-1)?.join() !== '.'
}
