import { normalizarParaComparar } from './comparar'
import { type Ant, nomeDaObrela, nomesDaObrela } from './obrelas'

type Chamavel = Pick<Ant, 'id' | 'name' | 'apelido' | 'hired'>
/** `nome` está na forma de comparar. */
type Chamado = { ant: Chamavel; nome: string; peloApelido: boolean }

export type ObrelaChamada =
  | { porque: 'chamada' | 'nao-contratada'; obrelaId: string; nome: string }
  /** `nomes` são os do catálogo, que distinguem as que têm este apelido. */
  | { porque: 'apelido-repetido'; obrelaId: ''; nome: string; nomes: string[] }

const PAUSA = /[,;:.!?\n–—-]/

/** Como se cumprimenta alguém antes de dizer o nome: "Oi, Lia", "bom diaa lia", "Ô Lia". O "o" sem acento é um artigo. */
const SAUDACAO =
  /^[^\p{L}\p{N}@]*(?:(?:o+i+[eê]*|ol[aá]+|opa+|al[oôó]+|e+i+|[ôó]+|oh+|hey+|e a[ií]+|fala+|bo+m+ di+a+|bo+a+ (?:tarde+|noite+)|t(?:u?do|d) (?:bem|bom|certo)|(?:minha )?querida|por favor)(?!\p{L})[^\p{L}\p{N}@]*)+/iu

/** Um apelido feito só destas palavras chamaria a Obrela em qualquer conversa: ele precisa de um "@". */
const ABREM_QUALQUER_CONVERSA = new Set(
  `a o e ai oi ola alo opa ei bom boa dia tarde noite tudo bem sim nao ok certo claro pode obrigado
  obrigada valeu por favor gente pessoal amor vida flor linda lindo querida querido amiga amigo
  moca moco meu minha senhora senhor chefe`.split(/\s+/),
)

/** Um dos nomes dela tem de abrir a mensagem; o mais longo primeiro, para "Ana Clara" não chamar a Ana. */
export function obrelaChamada(texto: string, ants: readonly Chamavel[]): ObrelaChamada | null {
  const mensagem = normalizarParaComparar(texto)
  const chamados = ants
    .flatMap(comoElasSeChamam)
    .filter(({ nome, peloApelido }) => abre(mensagem, nome) && (!peloApelido || apelidoChama(nome, texto)))
    .sort((a, b) => b.nome.length - a.nome.length || preferencia(a) - preferencia(b))
  const [chamado] = chamados
  if (!chamado) return null

  const { ant, nome, peloApelido } = chamado
  if (!ant.hired) return { porque: 'nao-contratada', obrelaId: '', nome: nomeDaObrela(ant) }
  const nomes = chamados
    .filter((outro) => outro.nome === nome && preferencia(outro) === preferencia(chamado))
    .map((outro) => outro.ant.name)
  return peloApelido && nomes.length > 1
    ? { porque: 'apelido-repetido', obrelaId: '', nome: nomeDaObrela(ant), nomes }
    : { porque: 'chamada', obrelaId: ant.id, nome: nomeDaObrela(ant) }
}

/** Na conversa direta do gestor. Em um grupo, "Bom dia, Ana" pode ser para uma pessoa. */
export const obrelaChamadaPeloGestor = (texto: string, ants: readonly Chamavel[]): ObrelaChamada | null =>
  obrelaChamada(texto, ants) ?? obrelaChamada(semSaudacao(texto), ants)

/** "Lia e Nina, quanto custa?" chama as duas; "Lia, a Nina já foi?" só fala da Nina. */
export function obrelasChamadas<UmaDelas extends Chamavel>(
  texto: string,
  ants: readonly UmaDelas[],
): UmaDelas[] {
  const chamadaPor = (trecho: string) => {
    const chamada = obrelaChamada(trecho, ants)
    return chamada?.porque === 'chamada' ? ants.find(({ id }) => id === chamada.obrelaId) : undefined
  }
  const chamadas = new Set([chamadaPor(texto)])
  for (const trecho of texto.split(PAUSA)) {
    const nomes = normalizarParaComparar(trecho).split(' e ')
    const delas = nomes.map((nome) => {
      const ant = chamadaPor(nome)
      return ant && normalizarParaComparar(comoElaFoiChamada(nome, ant)) === nome ? ant : undefined
    })
    if (delas.includes(undefined)) break
    for (const ant of delas) chamadas.add(ant)
  }
  return [...chamadas].filter((ant) => ant !== undefined)
}

/** O nome que abre uma mensagem para ela: o apelido, quando ele não é de outra nem uma palavra comum. */
export function comoChamar(ant: Chamavel, ants: readonly Chamavel[]): string {
  const nome = nomeDaObrela(ant)
  return obrelaChamada(nome, ants)?.obrelaId === ant.id ? nome : ant.name
}

/** Qual dos nomes dela abriu a mensagem. */
export function comoElaFoiChamada(texto: string, ant: Chamavel): string {
  const mensagens = [texto, semSaudacao(texto)].map(normalizarParaComparar)
  const abriu = (nome: string) => mensagens.some((mensagem) => abre(mensagem, normalizarParaComparar(nome)))
  return nomesDaObrela(ant).find(abriu) ?? nomeDaObrela(ant)
}

/** As que têm por apelido o nome que chamou outra: para elas, só vale o do catálogo. */
export function apelidadasComONomeDela(texto: string, chamada: Chamavel, ants: readonly Chamavel[]) {
  const nome = normalizarParaComparar(comoElaFoiChamada(texto, chamada))
  return ants.filter(
    ({ id, hired, apelido }) => hired && id !== chamada.id && normalizarParaComparar(apelido) === nome,
  )
}

const semSaudacao = (texto: string): string => texto.normalize('NFC').replace(SAUDACAO, '')

const comoElasSeChamam = (ant: Chamavel): Chamado[] => [
  { ant, nome: normalizarParaComparar(ant.name), peloApelido: false },
  { ant, nome: normalizarParaComparar(ant.apelido), peloApelido: true },
]

/** Os dois na forma de comparar. */
const abre = (mensagem: string, nome: string): boolean => nome !== '' && `${mensagem} `.startsWith(`${nome} `)

/** O nome próprio de uma contratada ganha do apelido de outra, e os dois, do de quem não está na equipe. */
const preferencia = ({ ant, peloApelido }: Chamado): number => (ant.hired ? 0 : 2) + Number(peloApelido)

function apelidoChama(apelido: string, texto: string): boolean {
  if (texto.trimStart().startsWith('@')) return true
  if (apelido.split(' ').every((palavra) => ABREM_QUALQUER_CONVERSA.has(palavra))) return false
  // "Vendas de ontem?" fala das vendas; "Vendas, quanto deu?" fala com ela. O "da" pode ser "dá uma olhada".
  const ateAPausa = normalizarParaComparar(texto.split(PAUSA, 1)[0])
  return !/^ d[eo]s? /.test(`${ateAPausa.slice(apelido.length)} `)
}
