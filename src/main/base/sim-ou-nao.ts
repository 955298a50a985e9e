import { conjuntoDePalavras, palavrasDe } from './texto'

/** O que ele responde a uma pergunta de sim ou não; `resto` é o que mais ele pede na mesma mensagem. */
export type RespostaDele = { sim: boolean; resto: string }
export type AssuntoDaPergunta = keyof typeof SO_SOBRE

/** `outras` são as palavras que não respondem: só quem perguntou sabe se dizem qual. */
type PalavrasDaResposta = {
  /** "Ok" também se diz a quem só contou algo. */
  resposta: 'sim' | 'ok' | 'nao' | undefined
  outras: string[]
}

const SIM = conjuntoDePalavras(`
  sim s ss pode podes podem isso certeza confirmo confirmado confirma confirme autorizo autorizado aprovo aprovado
  libera liberado quero`)
const OK = conjuntoDePalavras(`
  ok okay okey claro certo certinho correto exato exatamente beleza blz perfeito positivo fechado combinado joia
  uhum aham`)
const NAO = conjuntoDePalavras('nao n nem nunca negativo deixa esquece cancela cancele')
/** Acompanham os dois: "sim, por favor", "isso mesmo", "não precisa". */
const SEM_PESO = conjuntoDePalavras(`
  a o as os e eh de da do das dos com para pra pro ao aos por favor pf pfv que essa esse esta este desse ela ele elas
  eles mesmo assim jeito ai la ja agora entao tambem ta viu ne eu precisa quieto obrigado obrigada valeu vlw`)

/** "Pode mandar" não grava uma ordem, e "pode gravar" não manda uma mensagem. */
const SO_SOBRE = {
  ordem: {
    sim: conjuntoDePalavras(`
      grava grave gravar anota anote anotar registra registre registrar salva salve salvar guarda guarde guardar`),
    semPeso: conjuntoDePalavras('ordem regra permanente tudo deixar'),
  },
  envio: {
    sim: conjuntoDePalavras(`
      manda mande mandar envia envie enviar responde responda responder fala fale falar diz diga dizer avisar`),
    semPeso: conjuntoDePalavras('mensagem resposta cliente texto final numero'),
  },
}

/** Depois do "pode" a uma mensagem, outros verbos ainda podem mudá-la: "marca pra sexta", "diz que é 20". */
const NAO_MUDA_A_MENSAGEM = conjuntoDePalavras(`
  grava grave anota anote registra registre salva salve guarda guarde me prepara prepare ve veja olha olhe abre abra leia
  procura procure pesquisa pesquise quanto quantos quantas quem quando onde como cade`)
const LIGA_OUTRO_PEDIDO = conjuntoDePalavras('e agora depois aproveita tambem ja ai por favor')
/** Um pedido que não muda a própria ordem; "troca o preço" e "só de manhã" mudam. */
const OUTRO_PEDIDO = conjuntoDePalavras(`
  avisa avise manda mande diz diga fala fale conta conte pergunta pergunte responde responda envia envie chama chame me
  liga ligue marca marque agenda agende prepara prepare ve veja olha olhe abre abra leia procura procure pesquisa pesquise
  quanto quantos quantas qual quais quem quando onde como cade`)
const PODE_COMECAR_OUTRO = /[.!,;\n]+\s*|\s+(?=(?:e|depois|aproveita)\s)/giu

/** O que só responde como está: "tudo" e "para", sozinhos, dizem outra coisa. */
const INTEIROS: [RegExp, string][] = [
  [/(?<=^|[,.!;\n])\s*(?:oi+|ol[aá]|opa|bom dia|boa tarde|boa noite)(?!\p{L})/giu, ' '],
  [/(?<!\p{L})(?:manda ver|pode ir|pode seguir|vai em frente|bora)(?!\p{L})/giu, ' sim '],
  [/[👍👌✅🆗]\p{Emoji_Modifier}?/gu, ' ok. '],
  [/[👎❌🚫]\p{Emoji_Modifier}?/gu, ' não. '],
  [/(?<!\p{L})(?:tudo|td|t[aá]|est[aá]) (?:bem|bom|certo|ok)(?!\p{L})/giu, ' ok '],
  [/(?<!\p{L})par[ae] com isso(?!\p{L})/giu, ' não '],
]

/** Nada, quando ele não diz só isso: "sim, mas troca o preço" e "não, espera" são para quem perguntou. */
export function lerSimOuNao(
  texto: string,
  assunto: AssuntoDaPergunta,
  nomesDela: readonly string[],
): RespostaDele | undefined {
  const dela = nomesDela.flatMap(palavrasDe)
  const ler = (trecho: string) => lerPalavras(palavrasDe(trecho), assunto, dela)
  const dito = sinaisEmPalavras(texto)
  const { resposta, outras } = ler(dito)
  if (resposta && outras.length === 0 && !dito.includes('?')) return { sim: resposta !== 'nao', resto: '' }

  for (const { index, 0: corte } of dito.matchAll(PODE_COMECAR_OUTRO)) {
    const antes = ler(dito.slice(0, index))
    if (antes.outras.length > 0 || antes.resposta === 'nao' || dito.slice(0, index).includes('?'))
      return undefined
    const resto = dito.slice(index + corte.length).trim()
    if (antes.resposta && comecaOutroPedido(resto, assunto, dela)) return { sim: true, resto }
  }
  return undefined
}

export function comecaOutroPedido(
  texto: string,
  assunto: AssuntoDaPergunta,
  nomes: readonly string[],
): boolean {
  const [primeira = ''] = palavrasDe(texto).filter(
    (uma) => !LIGA_OUTRO_PEDIDO.has(uma) && !nomes.includes(uma),
  )
  return (assunto === 'ordem' ? OUTRO_PEDIDO : NAO_MUDA_A_MENSAGEM).has(primeira)
}

/** `nomes` são palavras que também não pesam: o nome dela, ou o de quem espera. */
export function lerPalavras(
  palavras: readonly string[],
  assunto: AssuntoDaPergunta,
  nomes: readonly string[],
): PalavrasDaResposta {
  const so = SO_SOBRE[assunto]
  const tem = (...listas: ReadonlySet<string>[]) =>
    palavras.some((palavra) => listas.some((lista) => lista.has(palavra)))
  const conhecidas = [SIM, OK, NAO, SEM_PESO, so.sim, so.semPeso, new Set(nomes)]
  return {
    resposta: tem(NAO) ? 'nao' : tem(SIM, so.sim) ? 'sim' : tem(OK) ? 'ok' : undefined,
    outras: palavras.filter((palavra) => !conhecidas.some((lista) => lista.has(palavra))),
  }
}

export const sinaisEmPalavras = (texto: string): string =>
  INTEIROS.reduce((dito, [sinal, palavra]) => dito.replace(sinal, palavra), texto)
