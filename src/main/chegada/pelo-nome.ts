import { palavrasDoNome, podeSerNome } from '#main/agents/terceiros/nomes'
import { comecaOutroPedido, lerPalavras, sinaisEmPalavras } from '#main/base/sim-ou-nao'
import { conjuntoDePalavras } from '#main/base/texto'
import { ehOQueSeManda, respondeAsOutras } from '#main/colonia/resposta-dele'

/** Uma pessoa por quem uma Obrela perguntou ao gestor, com o nome que ela mostrava. */
type PorAlguem = { ant: { id: string }; nome: string }

/** Um pedaço do que ele disse, e quem perguntou pela pessoa de quem ele fala ali; ninguém, no começo sem nome. */
export type Parte<Pergunta> = { texto: string; quais: Pergunta[]; deTodas: boolean }

const ENTRE_TRECHOS = /(?<=[,.;:!?\n])(?=\s)|(?=\s(?:e|mas)\s)/iu
const FIM_DA_FRASE = /[.!?\n]\s*$/
const ABRE_COM_E = /^\s+e\s/iu
const DE_MAIS_DE_UMA = /(?<!\p{L})(?:[ao]s (?:duas|dois|tr[eê]s|quatro)|tod[ao]s|amb[ao]s)(?!\p{L})/iu
/** O nome do perfil pode ser qualquer palavra: fora do primeiro nome, só conta onde cabe uma pessoa. */
const ANTES_DE_UM_NOME = conjuntoDePalavras(
  'a o as os e da do das dos na no pra pro para com ao aos pela pelo dona seu sr sra',
)
const NUNCA_E_ALGUEM = conjuntoDePalavras(
  'oi ola bom boa dia tarde noite ontem semana mes clientes pedido pedidos',
)

/**
 * "A neusa só por 260, e o márcio pode": o nome diz a quem vai cada pedaço, diga ele o que disser. Nada, quando a
 * mensagem não fala de ninguém por quem lhe perguntaram.
 */
export function partesPorPessoa<Pergunta extends PorAlguem>(
  texto: string,
  perguntas: Pergunta[],
): Parte<Pergunta>[] {
  const partes: Parte<Pergunta>[] = []
  const citados = new Set(
    emTrechos(texto).flatMap((trecho) => deQuemFala(trecho, perguntas).map(({ nome }) => nome)),
  )
  for (const trecho of emTrechos(texto)) {
    const asOutras = respondeAsOutras(trecho)
    const quais = asOutras
      ? perguntas.filter(({ nome }) => !citados.has(nome))
      : deQuemFala(trecho, perguntas)
    const deTodas = asOutras || DE_MAIS_DE_UMA.test(trecho)
    const atual = partes.at(-1)
    if (!atual || (asOutras && quais.length > 0) || comecaOutraParte(atual, trecho, quais))
      partes.push({ texto: trecho, quais, deTodas })
    else {
      atual.texto += trecho
      const comuns = dasMesmas(atual.quais, quais)
      if (atual.quais.length === 0) Object.assign(atual, { quais, deTodas })
      else if (comuns.length > 0 && !atual.deTodas) atual.quais = comuns
    }
  }
  return partes.some(({ quais }) => quais.length > 0) ? partes : []
}

/** Cada sinal e cada "e" fica no trecho dele: juntos, eles são o texto inteiro. */
export const emTrechos = (texto: string): string[] => texto.split(ENTRE_TRECHOS)

function comecaOutraParte<Pergunta extends PorAlguem>(
  atual: Parte<Pergunta>,
  trecho: string,
  quais: Pergunta[],
): boolean {
  if (quais.length === 0) return false
  const pedeOutraCoisa = comecaOutroPedido(trecho, 'ordem', [])
  const acabou = FIM_DA_FRASE.test(atual.texto)
  // "Pode. Avisa a Neusa que…", "quinta. e a Neusa é 5%": o começo é de outra pergunta; "não, a Neusa é 5%" fala dela.
  if (atual.quais.length === 0) {
    const abreComE = ABRE_COM_E.test(trecho)
    const { resposta, outras } = lerPalavras(palavrasDoNome(sinaisEmPalavras(atual.texto)), 'envio', [])
    return resposta ? abreComE || (acabou && pedeOutraCoisa) : acabou && abreComE && outras.length > 0
  }
  // "Avisa a Neusa e o Márcio que fechamos" é um pedido só.
  const continua = !acabou && !pedeOutraCoisa && comecaOutroPedido(atual.texto, 'ordem', [])
  return !continua && (atual.deTodas || dasMesmas(atual.quais, quais).length === 0)
}

const dasMesmas = <Pergunta extends PorAlguem>(umas: Pergunta[], outras: Pergunta[]): Pergunta[] =>
  umas.filter(({ ant }) => outras.some((outra) => outra.ant.id === ant.id))

export const falaDe = (texto: string, nome: string): boolean =>
  emTrechos(texto).some((trecho) => palavrasDitasDoNome(palavrasDoNome(trecho), nome) > 0)

/** De "Irene Salão" e "Irene Souza", "a Irene do salão" é a primeira; só "a Irene", as duas. */
function deQuemFala<Pergunta extends PorAlguem>(trecho: string, perguntas: Pergunta[]): Pergunta[] {
  const ditas = palavrasDoNome(trecho)
  const quantas = perguntas.map(({ nome }) => palavrasDitasDoNome(ditas, nome))
  const maisDitas = Math.max(...quantas, 0)
  return maisDitas > 0 ? perguntas.filter((_, i) => quantas[i] === maisDitas) : []
}

function palavrasDitasDoNome(ditas: string[], nome: string): number {
  const [primeira, ...outras] = palavrasDoNome(nome).filter(ehDeAlguem)
  if (!primeira) return 0
  const conta = (palavra: string, i: number) =>
    !ehOQueSeManda(ditas, i) &&
    (mesmoSom(palavra, primeira) ||
      (ANTES_DE_UM_NOME.has(ditas[i - 1] ?? '') && outras.some((outra) => mesmoSom(palavra, outra))))
  return new Set(ditas.filter(conta)).size
}

function ehDeAlguem(palavra: string): boolean {
  const respondeAlgo = lerPalavras([palavra], 'envio', []).outras.length === 0
  return podeSerNome(palavra) && !respondeAlgo && !NUNCA_E_ALGUEM.has(palavra) && !/[0-9]/.test(palavra)
}

/** "Neuza" e "Neusa", "Taty" e "Tati": quem transcreve um áudio escreve o que ouviu. */
const mesmoSom = (uma: string, outra: string): boolean => comoSeOuve(uma) === comoSeOuve(outra)

const comoSeOuve = (palavra: string): string =>
  palavra
    .replaceAll('ph', 'f')
    .replaceAll('y', 'i')
    .replaceAll('z', 's')
    .replaceAll('w', 'v')
    .replaceAll('k', 'c')
    .replaceAll('h', '')
    .replace(/(.)\1/g, '$1')
