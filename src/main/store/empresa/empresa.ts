/*
 * Brings the company profile into its stored form along two separate paths. Data being saved goes
 * through normalizarEmpresa, which trims text, drops blanks, merges people who share a name and
 * checks the brand before building a new object. A profile read from disk goes through
 * empresaDoDisco, which mends the field types and keeps keys it doesn't know, without merging
 * people or checking colours. saiuAlguem compares two profiles, so that a caller can tell when a
 * person's name or contact has gone.
 */
import { apara, ehRegistro, listaDe, registroDe } from '#main/base/texto'
import {
  consertarCom,
  ehTexto,
  listaCom,
  registroOuNada,
  texto,
  textoOuNada,
} from '#main/store/estado/conserto'
import type { Completo } from '#shared/campos'
import {
  MAX_NAO_QUERO,
  type MarcaDaEmpresa,
  type MemoriaEmpresa,
  type PessoaDaEmpresa,
} from '#shared/empresa'

const TETO_CORES = 6
const COR_HEX = /^#(?:[0-9a-f]{3}|[0-9a-f]{6}|[0-9a-f]{8})$/i

export function normalizarEmpresa(bruto: unknown, atualizadoEm: string): Completo<MemoriaEmpresa> {
  const dados = registroDe(bruto)
  // The result is built key by key, so a field the screen adds on its own, such as 'rascunho', is
  // left behind.
  return {
    nome: apara(dados.nome),
    oQueFaz: apara(dados.oQueFaz),
    tomDeVoz: apara(dados.tomDeVoz),
    naoQuero: textos(dados.naoQuero).slice(0, MAX_NAO_QUERO),
    pessoas: normalizarPessoas(dados.pessoas),
    regras: textos(dados.regras),
    cnpj: textoEscrito(dados.cnpj),
    fundadaEm: textoEscrito(dados.fundadaEm),
    fundador: textoEscrito(dados.fundador),
    missao: textoEscrito(dados.missao),
    valores: textoEscrito(dados.valores),
    proposito: textoEscrito(dados.proposito),
    site: textoEscrito(dados.site),
    marca: marcaNormalizada(dados.marca),
    atualizadoEm,
  }
}

export function marcaNormalizada(bruta: unknown): MarcaDaEmpresa | undefined {
  const { logo, cores, fonte, estilo } = registroDe(bruta)
  const validas = coresValidas(cores)
  // An empty array counts as true in the check below, so a palette with no valid colour has to
  // become undefined. Otherwise a brand with nothing in it would still be kept.
  const marca: Completo<MarcaDaEmpresa> = {
    logo: textoEscrito(logo),
    cores: validas.length > 0 ? validas : undefined,
    fonte: textoEscrito(fonte),
    estilo: textoEscrito(estilo),
  }
  return Object.values(marca).some(Boolean) ? marca : undefined
}

/** Trocar o nome de alguém, ou o contato, também tira um dado de pessoa do perfil. */
export function saiuAlguem(antes: MemoriaEmpresa | null, depois: MemoriaEmpresa): boolean {
  const ficaram = new Set(dadosDasPessoas(depois))
  return antes !== null && dadosDasPessoas(antes).some((dado) => !ficaram.has(dado))
}

function normalizarPessoas(bruto: unknown): PessoaDaEmpresa[] {
  const pessoas = new Map<string, PessoaDaEmpresa>()
  for (const item of listaDe(bruto)) {
    const pessoa = registroDe(item)
    const nome = apara(pessoa.nome)
    if (!nome) continue
    const conhecida: Completo<PessoaDaEmpresa> = {
      nome,
      quemE: apara(pessoa.quemE),
      chatId: textoEscrito(pessoa.chatId),
    }
    // The key ignores case, so a later 'ana' replaces an earlier 'Ana' whole, yet stays in the
    // earlier one's place in the list.
    pessoas.set(nome.toLowerCase(), conhecida)
  }
  return [...pessoas.values()]
}

function dadosDasPessoas({ pessoas }: MemoriaEmpresa): string[] {
  return pessoas.flatMap(({ nome, chatId = '' }) => {
    const contato = chatId.trim().toLowerCase()
    // The prefixes stop a name from matching a contact with the same text. A blank contact adds no
    // entry, so filling one in later doesn't count as a loss.
    return [`nome:${nome.trim().toLowerCase()}`, ...(contato ? [`chat:${contato}`] : [])]
  })
}

function coresValidas(brutas: unknown): string[] {
  // Upper case comes before the Set, so '#fff' and 'FFF' become one colour. The cut to six comes
  // last and so counts distinct valid colours.
  const cores = textos(brutas).map((cor) => (cor.startsWith('#') ? cor : `#${cor}`).toUpperCase())
  return [...new Set(cores.filter((cor) => COR_HEX.test(cor)))].slice(0, TETO_CORES)
}

function textos(bruto: unknown): string[] {
  return listaDe(bruto).map(apara).filter(Boolean)
}

const textoEscrito = (bruto: unknown): string | undefined => apara(bruto) || undefined

const pessoaDoDisco = consertarCom<PessoaDaEmpresa>({ nome: texto, quemE: texto, chatId: textoOuNada })

const marcaDoDisco = consertarCom<MarcaDaEmpresa>({
  logo: textoOuNada,
  // An absent palette stays absent, whereas a missing naoQuero or regras is read as an empty list.
  cores: (valor) => (valor === undefined ? undefined : listaCom(valor, ehTexto)),
  fonte: textoOuNada,
  estilo: textoOuNada,
})

/** Só o que faria quem lê tropeçar; a limpeza do perfil é da próxima vez que o gestor salvar. */
export const empresaDoDisco = consertarCom<MemoriaEmpresa>({
  nome: texto,
  oQueFaz: texto,
  tomDeVoz: texto,
  naoQuero: (valor) => listaCom(valor, ehTexto),
  pessoas: (valor) => listaDe(valor).filter(ehRegistro).map(pessoaDoDisco),
  regras: (valor) => listaCom(valor, ehTexto),
  cnpj: textoOuNada,
  fundadaEm: textoOuNada,
  fundador: textoOuNada,
  missao: textoOuNada,
  valores: textoOuNada,
  proposito: textoOuNada,
  site: textoOuNada,
  marca: registroOuNada(marcaDoDisco),
  atualizadoEm: texto,
})
