import { realpath } from 'node:fs/promises'
import { dirname } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { mensagemDoErro } from '#main/base/erros'
import { primeirosCaracteres } from '#main/base/texto'
import { chaveTexto } from '#main/caminhos/caminhos'
import { type Bases, criarBases } from '#main/caminhos/caminhos-da-ferramenta'
import { irAoDisco } from '#main/caminhos/disco'
import { lerArquivoAteOTeto } from '#main/caminhos/leitura'
import { imprimir, TETO_DA_FOLHA } from '#main/plataforma/navegadores/impressora'
import { TETO_ARQUIVO_WHATSAPP } from '#shared/numeros'

/** `carregados` são os caminhos de verdade de tudo o que pode ter entrado no PDF, a começar pelo HTML. */
type ResultadoDoPdf =
  { ok: true; pdf: Buffer; escala: number; carregados: string[] } | { ok: false; motivo: string }

/** Uma por impressão: duas Obrelas ao mesmo tempo não alcançam a pasta uma da outra. */
type Politica = { html: string; pastas: readonly string[]; bases: Bases; carregados: Set<string> }

const PRAZO_DA_CARGA = 25_000
const ENDERECO_NO_CONSOLE = 80

const NAO_ABRIU: ResultadoDoPdf = { ok: false, motivo: 'não consegui abrir o HTML para imprimir.' }

/** A página só carrega o que está nas pastas de entrega. Quem grava é quem sabe marcar a origem. */
export async function htmlParaPdf(html: string, pastasDeEntrega: readonly string[]): Promise<ResultadoDoPdf> {
  const real = await resolvido(html)
  if (!real) return NAO_ABRIU
  const lido = await lerArquivoAteOTeto(real, TETO_DA_FOLHA)
  if (!lido.ok) return lido.motivo === 'erro' ? falhou(lido.erro) : NAO_ABRIU

  const politica: Politica = {
    html: chaveTexto(real),
    pastas: pastasDeEntrega,
    bases: criarBases(dirname(real)),
    carregados: new Set([real]),
  }
  try {
    const folha = {
      html: lido.valor,
      endereco: pathToFileURL(real).href,
      largura: 1024,
      altura: 1400,
      prazoDaCarga: PRAZO_DA_CARGA,
      podeCarregar: (endereco: string) => podeCarregar(endereco, politica),
    }
    const impresso = await imprimir(folha, TETO_ARQUIVO_WHATSAPP)
    if (!impresso) return NAO_ABRIU
    if ('perdido' in impresso) return { ok: false, motivo: naoCoube(impresso.perdido) }
    if (impresso.pdf.length === 0) return { ok: false, motivo: 'a impressão saiu vazia.' }
    // Só agora: a imagem que só aparece no papel é carregada durante a impressão.
    return { ok: true, ...impresso, carregados: [...politica.carregados] }
  } catch (erro) {
    return falhou(erro)
  }
}

const naoCoube = (perdido: string): string =>
  `o texto "${perdido}" não coube: ele sai cortado, ou embaixo de outra coisa. Tire o position (absolute ou fixed) ou a margem negativa do que está por cima, ou dê espaço a ele, e converta de novo. Se ele é só enfeite, ponha aria-hidden="true" nele.`

async function podeCarregar(endereco: string, { html, pastas, bases, carregados }: Politica) {
  if (!endereco.startsWith('file:')) {
    const comeco = primeirosCaracteres(endereco, ENDERECO_NO_CONSOLE)
    console.warn('[pdf] requisição bloqueada durante a impressão:', comeco)
    return false
  }
  const real = await resolvido(fileURLToPath(endereco))
  if (!real || !(chaveTexto(real) === html || (await bases.contem(chaveTexto(real), pastas)))) {
    console.warn('[pdf] arquivo fora da pasta de entrega bloqueado durante a impressão')
    return false
  }
  carregados.add(real)
  return true
}

async function resolvido(caminho: string): Promise<string | null> {
  const real = await irAoDisco(caminho, () => realpath(caminho))
  return real.ok ? real.valor : null
}

const falhou = (erro: unknown): ResultadoDoPdf => ({
  ok: false,
  motivo: `falhei ao imprimir: ${mensagemDoErro(erro)}`,
})
