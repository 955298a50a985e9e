import type { Completo } from '#shared/campos'
import { MAX_NAO_QUERO, type MarcaDaEmpresa, type MemoriaEmpresa } from '#shared/empresa'
import { CARACTERES_POR_TOKEN } from '#shared/memoria'

/** O que cada cartão da ficha recebe. */
export type DaFicha = { ficha: MemoriaEmpresa; mudar: (campos: Partial<MemoriaEmpresa>) => void }

export const FICHA_VAZIA: MemoriaEmpresa = {
  nome: '',
  oQueFaz: '',
  tomDeVoz: '',
  naoQuero: [],
  pessoas: [],
  regras: [],
  atualizadoEm: '',
}

const TOKENS_DE_ROTULO = 6

const CADASTRAIS = ['cnpj', 'fundadaEm', 'fundador', 'missao', 'valores', 'proposito', 'site'] as const
export type CampoCadastral = (typeof CADASTRAIS)[number]

/** A ficha como vai ser salva: sem os espaços das pontas e sem as linhas que ficaram em branco. */
export function limpar(ficha: MemoriaEmpresa): Completo<MemoriaEmpresa> {
  return {
    nome: ficha.nome.trim(),
    oQueFaz: ficha.oQueFaz.trim(),
    tomDeVoz: ficha.tomDeVoz.trim(),
    naoQuero: semVazios(ficha.naoQuero).slice(0, MAX_NAO_QUERO),
    pessoas: ficha.pessoas
      .map(({ nome, quemE, chatId }) => ({
        nome: nome.trim(),
        quemE: quemE.trim(),
        chatId: limparTexto(chatId),
      }))
      .filter(({ nome, quemE }) => nome || quemE),
    regras: semVazios(ficha.regras),
    ...cadastraisLimpos(ficha),
    marca: marcaComConteudo(ficha.marca),
    atualizadoEm: ficha.atualizadoEm,
  }
}

export const assinatura = (ficha: MemoriaEmpresa): string =>
  JSON.stringify({ ...limpar(ficha), atualizadoEm: '' })

export const coresDoTexto = (texto: string): string[] => semVazios(texto.split(','))

/** Quanto do pedido de uma execução ela ocupa. A identidade visual fica fora da conta. */
export function tokensDaFicha(ficha: MemoriaEmpresa): number {
  const pessoas = ficha.pessoas.map(({ nome, quemE, chatId = '' }) => `${nome} ${quemE} ${chatId}`)
  const cadastrais = CADASTRAIS.map((campo) => ficha[campo] ?? '')
  const textos = [ficha.nome, ficha.oQueFaz, ficha.tomDeVoz, ...ficha.naoQuero, ...pessoas, ...ficha.regras]
  return semVazios([...textos, ...cadastrais]).reduce(
    (soma, texto) => soma + Math.ceil(texto.length / CARACTERES_POR_TOKEN) + TOKENS_DE_ROTULO,
    0,
  )
}

const cadastraisLimpos = (ficha: MemoriaEmpresa) =>
  Object.fromEntries(CADASTRAIS.map((campo) => [campo, limparTexto(ficha[campo])])) as Record<
    CampoCadastral,
    string | undefined
  >

function marcaComConteudo({
  logo,
  cores = [],
  fonte,
  estilo,
}: MarcaDaEmpresa = {}): MarcaDaEmpresa | undefined {
  const preenchidas = semVazios(cores)
  const marca = {
    logo: limparTexto(logo),
    cores: preenchidas.length > 0 ? preenchidas : undefined,
    fonte: limparTexto(fonte),
    estilo: limparTexto(estilo),
  }
  return Object.values(marca).some(Boolean) ? marca : undefined
}

const limparTexto = (texto?: string): string | undefined => texto?.trim() || undefined

const semVazios = (textos: string[]): string[] => textos.map((texto) => texto.trim()).filter(Boolean)
