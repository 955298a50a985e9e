import { audiosDoCatalogo, type ItemDoCatalogo } from '#main/agents/memoria/audios-do-gestor'
import { MARCA_DE_AUDIO_NA_MEMORIA } from '#main/agents/memoria/conversas'
import type { AudioDaTabela } from '#main/gestor/mandou/itens'

export type AudiosDoPedido = {
  tabela: Pick<AudioDaTabela, 'n'>[]
  /** Nas linhas desta conversa há um áudio dele que não ficou guardado. */
  audioSemNumeroNaConversa: boolean
  catalogo: ItemDoCatalogo[]
  /** `numeros` é `null` quando a conversa não deixa contar. */
  alcance?: { numeros: number[] | null; esseAudio: number | null; depoisDoPedido: number[] } | undefined
}

const TETO_DE_NUMEROS = 30

const SO_A_MARCA = 'As linhas "🎤 áudio nº N" da memória são só a marca de que o áudio existiu, sem o texto.'
const NA_INTEGRA =
  'Se ele pedir a transcrição, "o texto" ou "o que diz o áudio", entregue exatamente isso — o texto de cada áudio que ele pediu, na íntegra, um por bloco, na ordem em que aparecem — sem resumir, sem analisar, sem tópicos e sem pergunta no final.'

/** Onde está o texto de cada áudio do gestor, e quais deles um "transcreva" alcança. */
export function linhaDoPedidoLiteral(audios: AudiosDoPedido): string {
  const { tabela, audioSemNumeroNaConversa, catalogo, alcance } = audios
  const noPrompt = tabela.flatMap(({ n }) => n ?? [])
  const naLista = audiosDoCatalogo(catalogo)
  const deFora = naLista.filter((n) => !noPrompt.includes(n))
  const haNoPrompt = tabela.length > 0 || audioSemNumeroNaConversa
  if (!haNoPrompt && deFora.length === 0) return ''

  const daLista = (numeros?: number[] | null) => (numeros ?? []).filter((n) => naLista.includes(n))
  const alcancados = daLista(alcance?.numeros)
  const anterior = naLista.find((n) => n === alcance?.esseAudio)
  const frases = [
    '- Há áudio TRANSCRITO nesta conversa.',
    haNoPrompt ? estaoAqui(audios, noPrompt) : estaoGuardados(deFora),
    haNoPrompt && deFora.length > 0 && osOutros(deFora),
    SO_A_MARCA,
    esseAudio(daLista(alcance?.depoisDoPedido), anterior),
    alcancados.length > 0 ? transcreva(alcancados) : semAlcance(noPrompt, naLista.length > 0),
    NA_INTEGRA,
  ]
  return `${frases.filter(Boolean).join(' ')}\n`
}

function estaoAqui({ tabela, audioSemNumeroNaConversa }: AudiosDoPedido, noPrompt: number[]): string {
  const haSemNumero = audioSemNumeroNaConversa || noPrompt.length < tabela.length
  const quais = comE(
    noPrompt.length > 0 && numerados(noPrompt),
    haSemNumero && 'áudio sem nº (não ficou guardado: o texto só existe aqui)',
  )
  const onde = comE(
    tabela.length > 0 && 'na tabela "Texto dos áudios que ele te mandou pelo WhatsApp…"',
    audioSemNumeroNaConversa && `nas linhas marcadas "${MARCA_DE_AUDIO_NA_MEMORIA}" desta sessão`,
  )
  return `O TEXTO destes áudios está aqui no seu prompt: ${quais} — ${onde} (e, se a mensagem atual for áudio, também nas linhas "[áudio transcrito]" logo abaixo). Desses você TEM o conteúdo: não precisa de ferramenta nem do feed para entregá-los.`
}

const estaoGuardados = (deFora: number[]): string =>
  `Os áudios da sua lista (os itens 🎤 de "O que o gestor te mandou pelo WhatsApp", no começo do seu contexto): os textos estão GUARDADOS com você, mas os anteriores NÃO estão no prompt — abra pelo número com abrir_o_que_ele_mandou: ${osMaisNovos(deFora)}.`

const osOutros = (deFora: number[]): string =>
  `Os OUTROS áudios da sua lista NÃO estão no prompt — abra pelo número com abrir_o_que_ele_mandou: ${osMaisNovos(deFora)}.`

function esseAudio(depois: number[], anterior: number | undefined): string {
  if (depois.length === 0) {
    return `"Esse áudio" é o último áudio dele ANTES deste pedido${anterior ? ` (nº ${anterior})` : ''}.`
  }
  const antes = anterior ? `, e o último ANTES do pedido é o nº ${anterior}` : ''
  return `"Esse áudio", se ele não disse qual: veio áudio dele junto, logo DEPOIS deste pedido (${numerados(depois)})${antes} — se não estiver claro de qual ele fala, pergunte citando os nºs.`
}

const transcreva = (alcancados: number[]): string =>
  `"Transcreva" (ou "me manda o texto") sem dizer quais = os áudios dele depois da última mensagem que ele DIGITOU antes deste pedido: ${numerados(alcancados)} — todos esses, não só o último.`

function semAlcance(noPrompt: number[], haLista: boolean): string {
  const aqui = noPrompt.length > 0 ? `: os que estão aqui são ${numerados(noPrompt)}` : ''
  return `Não deu para contar, pela conversa, quais áudios um "transcreva" sem número alcança${aqui}. Se houver dúvida sobre QUAIS ele quer, pergunte antes${haLista ? ', citando os nºs' : ''}.`
}

function osMaisNovos(numeros: number[]): string {
  const antigos = numeros.length - TETO_DE_NUMEROS
  const resto = antigos > 0 ? ` (e mais ${antigos} antigo(s) da lista, também pelo número)` : ''
  return numerados(numeros.slice(-TETO_DE_NUMEROS)) + resto
}

const numerados = (numeros: number[]): string => `nº ${numeros.join(', ')}`

const comE = (...partes: (string | false)[]): string => partes.filter(Boolean).join(' e ')
