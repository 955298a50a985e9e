/*
 * Turns an HTML string into a PNG of the requested size and reports each outcome as a value: the
 * image, or a sentence saying why there is none. The page is handed over as bytes, every load it
 * asks permission for is denied and logged, and an error thrown by the renderer becomes a refusal
 * too.
 */
import { mensagemDoErro } from '#main/base/erros'
import { primeirosCaracteres } from '#main/base/texto'
import { fotografar } from '#main/plataforma/navegadores/impressora'

type ResultadoDaArte = { ok: true; png: Buffer } | { ok: false; motivo: string }

const PRAZO_DA_CARGA = 20_000
const ENDERECO_NO_CONSOLE = 80
const ENDERECO_DA_ARTE = 'file:///arte.html'

/** A página não carrega nada: as imagens dela já vêm embutidas. Quem grava é quem sabe marcar a origem. */
export async function htmlParaPng(html: string, largura: number, altura: number): Promise<ResultadoDaArte> {
  try {
    const foto = await fotografar({
      html: Buffer.from(html),
      endereco: ENDERECO_DA_ARTE,
      largura,
      altura,
      prazoDaCarga: PRAZO_DA_CARGA,
      podeCarregar: barrar,
    })
    if (!foto) return { ok: false, motivo: 'não consegui montar a arte (o HTML não abriu).' }
    // Text that was cut or covered refuses the whole art, and the sentence names it so the caller
    // can correct the layout.
    if ('perdido' in foto) return { ok: false, motivo: naoCoube(foto.perdido, largura, altura) }
    return foto.png.length > 0 ? { ok: true, png: foto.png } : { ok: false, motivo: 'a arte saiu vazia.' }
  } catch (erro) {
    return { ok: false, motivo: `falhei ao montar a arte: ${mensagemDoErro(erro)}` }
  }
}

const naoCoube = (perdido: string, largura: number, altura: number): string =>
  `o texto "${perdido}" não coube: ele sai cortado, ou embaixo de outra coisa. Em ${largura}×${altura} px, diminua as letras, dê mais espaço a ele ou tire o que está por cima, e monte de novo. Se ele é só enfeite, ponha aria-hidden="true" nele.`

async function barrar(endereco: string): Promise<false> {
  // Cut to 80 characters, so a very long address does not flood the console.
  const comeco = primeirosCaracteres(endereco, ENDERECO_NO_CONSOLE)
  console.warn('[arte] requisição bloqueada durante a renderização:', comeco)
  return false
}
