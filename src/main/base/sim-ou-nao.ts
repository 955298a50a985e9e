import { normalizarParaComparar } from '#shared/comparar'

/** O que ele responde a uma pergunta de sim ou não; `resto` é o que mais ele pede na mesma mensagem. */
export type RespostaDele = { sim: boolean; resto: string }

const SIM = lista(`
  sim s ss ok okay okey claro certo certinho certeza correto isso exato exatamente confirmo confirmado confirma confirme
  pode podes grave grava gravar anote anota anotar registre registra registrar salve salva salvar guarde guarda guardar
  bom bem beleza blz perfeito positivo fechado combinado joia uhum aham aprovo aprovado autorizo autorizado quero`)
const NAO = lista('nao n nem nunca negativo deixa esquece cancela cancele')
/** Acompanham os dois: "sim, por favor", "isso, pode gravar essa ordem", "não precisa". */
const SEM_PESO = lista(`
  por favor pf pfv mesmo assim ai ja a o as os e eh essa esse esta este ela ele ordem regra permanente agora ta tudo com
  entao la pra quieto viu ne obrigado obrigada valeu vlw precisa eu mandar enviar avisar deixar`)
const LIGA_OUTRO_PEDIDO = lista('e agora depois aproveita tambem ja ai por favor')
/** Um pedido que não muda a própria ordem; "troca o preço" e "só de manhã" mudam. */
const OUTRO_PEDIDO = lista(`
  avisa avise manda mande diz diga fala fale conta conte pergunta pergunte responde responda envia envie chama chame me
  liga ligue marca marque agenda agende prepara prepare ve veja olha olhe abre abra leia procura procure pesquisa pesquise
  quanto quantos quantas qual quais quem quando onde como cade`)

const SINAL_DE_SIM = /[👍👌✅🆗]\p{Emoji_Modifier}?/gu
const SINAL_DE_NAO = /[👎❌🚫]\p{Emoji_Modifier}?/gu
const PODE_COMECAR_OUTRO = /[.!,;\n]+\s*|\s+(?=(?:e|depois|aproveita)\s)/giu

/** Nada, quando ele não diz só isso: "sim, mas troca o preço" e "não, espera" são para quem perguntou. */
export function lerSimOuNao(texto: string, nomesDela: readonly string[]): RespostaDele | undefined {
  const dela = new Set(nomesDela.flatMap(palavras))
  const emPalavras = texto.replace(SINAL_DE_SIM, ' sim. ').replace(SINAL_DE_NAO, ' não. ')
  const sim = soResponde(emPalavras, dela)
  if (sim !== undefined) return { sim, resto: '' }

  for (const { index, 0: corte } of emPalavras.matchAll(PODE_COMECAR_OUTRO)) {
    const resto = emPalavras.slice(index + corte.length).trim()
    const [primeira = ''] = palavras(resto).filter((uma) => !LIGA_OUTRO_PEDIDO.has(uma) && !dela.has(uma))
    if (OUTRO_PEDIDO.has(primeira) && soResponde(emPalavras.slice(0, index), dela))
      return { sim: true, resto }
  }
  return undefined
}

function soResponde(texto: string, dela: ReadonlySet<string>): boolean | undefined {
  const ditas = palavras(texto)
  const tem = (lista: ReadonlySet<string>) => ditas.some((palavra) => lista.has(palavra))
  const conhecida = (palavra: string) => [SIM, NAO, SEM_PESO, dela].some((lista) => lista.has(palavra))
  if (texto.includes('?') || !ditas.every(conhecida)) return undefined
  return tem(NAO) ? false : tem(SIM) || undefined
}

const palavras = (texto: string): string[] => normalizarParaComparar(texto).split(' ').filter(Boolean)

function lista(escritas: string): ReadonlySet<string> {
  return new Set(escritas.trim().split(/\s+/))
}
