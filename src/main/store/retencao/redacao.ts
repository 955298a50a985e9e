import { CONTATO_DO_SUPORTE } from '#main/base/ajustes'
import { normalizarParaComparar } from '#shared/comparar'
import { CHAT, EMAIL, NUMERO } from '#shared/identificadores'
import { MINIMO_RESUMO_UTIL, TITULO_DO_RESUMO } from '#shared/memoria'

export const MARCA_CONTATO_REMOVIDO = '[contato removido — dado de terceiro]'

const MAIOR_CHAT = 32

/** Troca chats, e-mails, telefones e CPFs pela marca, menos os que ficam; redigir de novo não acha mais nada. */
export function redigirIdentificadores(
  texto: unknown,
  fica: (achado: string) => boolean = () => false,
): { texto: string; achados: number } {
  if (typeof texto !== 'string') return { texto: '', achados: 0 }
  let achados = 0
  const marcar = (achado: string) => {
    if (ehDoSuporte(achado) || fica(achado)) return achado
    achados++
    return MARCA_CONTATO_REMOVIDO
  }
  let redigido = texto
  // O chat vem antes: o padrão do e-mail levaria quase todos eles.
  if (texto.includes('@')) {
    redigido = redigido
      .replace(CHAT, (trecho, id: string, dominio?: string) =>
        dominio ? id.slice(0, -MAIOR_CHAT) + marcar(id.slice(-MAIOR_CHAT) + dominio) : trecho,
      )
      .replace(EMAIL, (trecho, dominio?: string) => (dominio ? marcar(trecho) : trecho))
  }
  return { texto: redigido.replace(NUMERO, (achado) => marcar(achado)), achados }
}

/** As frases do aplicativo mandam escrever para lá; o padrão do e-mail leva junto o ponto final. */
const ehDoSuporte = (achado: string): boolean => achado.replace(/[._-]+$/, '') === CONTATO_DO_SUPORTE

type ResumoLimpo = { texto: string; pessoasRemovidas: number; contatosRemovidos: number }

/** Das pessoas do resumo ficam as da empresa; de tudo, saem os identificadores. */
export function higienizarResumo(texto: string, nomesDoCliente: Set<string>): ResumoLimpo {
  const blocos = blocosDoResumo(texto)
  let pessoasRemovidas = 0
  for (const bloco of blocos) {
    if (!/^PESSOAS/i.test(bloco.titulo)) continue
    const conhecidas = bloco.itens.filter((item) => ehDaEmpresa(item, nomesDoCliente))
    pessoasRemovidas += bloco.itens.length - conhecidas.length
    bloco.itens = conhecidas
  }
  const remontado = blocos
    .filter(({ itens }) => itens.length > 0)
    .map(({ titulo, itens }) => (titulo ? [titulo, ...itens] : itens).join('\n'))
  const { texto: redigido, achados } = redigirIdentificadores(remontado.join('\n\n'))
  return { texto: redigido.trim(), pessoasRemovidas, contatosRemovidos: achados }
}

export const aindaServe = ({ texto }: ResumoLimpo): boolean => texto.length >= MINIMO_RESUMO_UTIL

export function tokensDeNome(nome: string): string[] {
  return normalizarParaComparar(nome)
    .split(' ')
    .filter((token) => token.length >= 2)
}

type Bloco = { titulo: string; itens: string[] }

export function blocosDoResumo(texto: string): Bloco[] {
  const blocos: Bloco[] = [{ titulo: '', itens: [] }]
  for (const linha of texto.split('\n')) {
    const aparada = linha.trim()
    const [titulo] = TITULO_DO_RESUMO.exec(aparada) ?? []
    const item = titulo ? aparada.slice(titulo.length).trim() : linha.trimEnd()
    if (titulo) blocos.push({ titulo, itens: [] })
    if (item) blocos.at(-1)?.itens.push(item)
  }
  return blocos
}

/** O assunto do item é o que vem antes dos dois-pontos: "- Marina: pediu desconto". */
function ehDaEmpresa(item: string, nomesDoCliente: Set<string>): boolean {
  const [assunto = ''] = item.replace(/^[-–—•*\s]+/, '').split(':', 1)
  return tokensDeNome(assunto).some((token) => nomesDoCliente.has(token))
}
