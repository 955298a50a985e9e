import { frasesInteiras, SAUDACOES } from '#main/agents/origens/ditado'
import { conjuntoDePalavras, palavrasDe } from '#main/base/texto'
import { normalizarParaComparar } from '#shared/comparar'

/** O que ele diz a ela antes da regra. */
const ANTES_DA_REGRA = conjuntoDePalavras(`
  ${SAUDACOES} por favor ai isso isto entao ok tambem que
  anota anote anotar grava grave gravar registra registre registrar guarda guarde guardar salva salve salvar`)
/** "Pudim 12" e "Pudim: R$ 12,00" são o mesmo preço. */
const ENFEITES = conjuntoDePalavras('r rs real reais 00 a o as os e de da do das dos por custa custam')

/** "Muda o banho pra 80, subiu" diz que o banho é 80. */
const MUDAM = conjuntoDePalavras(`
  muda mude mudar troca troque trocar altera altere alterar atualiza atualize atualizar sobe suba subir baixa baixe baixar
  aumenta aumente aumentar corrige corrija corrigir ajusta ajuste ajustar passa passe coloca coloque poe bota deixa deixe`)
const EM_UM_PRECO = conjuntoDePalavras(
  'preco valor agora passa passou ser custar para pra subiu aumentou baixou',
)
const PORQUE_MUDOU = /[\s,;]+(?:porque |pq |pois |que )?(?:subi|aument|baix|ca[ií])(?:u|ou|ram)(?!\p{L}).*$/iu

/** Antes dos dois-pontos, dá nome a uma lista dele; sem uma destas, pode vir o que outra pessoa escreveu. */
const ANUNCIA =
  /\b(?:anot[ae]r?|grav[ae]r?|registr[ae]r?|guard[ae]r?|salv[ae]r?|segue|tabelas?|listas?|precos?|valor(?:es)?|ordens?|ordem|regras?|horarios?)\b/
const DE_OUTRA_PESSOA =
  /\b(?:d(?:iz|isse|isseram)|fal(?:a|ou)|escrev(?:e|eu)|mand(?:a|ou)|ped(?:e|iu)|pergunt(?:a|ou)|respondeu|clientes?|el[ea]s?|receb(?:i|emos)|chegou|ve(?:ja)?|olh[ae])\b/
/** Muda o que vem depois: sem ela, a regra seria outra. */
const RESSALVA = /\b(?:nao|nunca|jamais|nem|sem|so|somente|apenas|se|quando|menos|exceto|ate)\b/

const FIM_DA_FRASE = /[.!?;](?=\s|$)|\n/
const CITACAO = /["“”«»]/
/** "Pudim: 12" não anuncia nada. */
const DOIS_PONTOS = /:(?!\s*(?:R\$\s*)?\d)/i

/** A ordem é feita só de frases inteiras e seguidas dele. */
export function ordemDitada(ordem: string, falas: readonly string[], nomesDela: readonly string[]): boolean {
  const antesDaRegra = new Set([...ANTES_DA_REGRA, ...nomesDela.flatMap(palavrasDe)])
  const limpar = (frase: string): string[] => {
    const ditas = palavrasDe(semOMotivo(frase))
    const comeco = ditas.findIndex((palavra) => !antesDaRegra.has(palavra))
    return comeco < 0 ? [] : comoFica(ditas.slice(comeco)).filter((palavra) => !ENFEITES.has(palavra))
  }
  return falas.some((fala) => {
    const ditas = frasesDele(fala).flatMap((frase) =>
      limpar(frase).map((palavra, i) => ({ palavra, abreFrase: i === 0 })),
    )
    return [ordem, semTitulo(ordem, fala)].some(
      (escrita) => frasesInteiras(frasesDe(escrita).flatMap(limpar), ditas).length > 0,
    )
  })
}

/** O motivo não muda a regra; "subiu só para os novos", sim. */
const semOMotivo = (frase: string): string =>
  frase.replace(PORQUE_MUDOU, (motivo) =>
    RESSALVA.test(normalizarParaComparar(motivo)) || /[0-9]/.test(motivo) ? motivo : '',
  )

/** O que vale depois de mudar um preço: "muda pra 80 o banho" e "o banho agora é 80" são o mesmo. */
function comoFica(ditas: string[]): string[] {
  const ehNumero = (palavra = '') => /^[0-9]/.test(palavra)
  if (!ditas.some(ehNumero)) return ditas
  const muda = MUDAM.has(ditas[0] ?? '') && ditas.some((palavra) => palavra === 'pra' || palavra === 'para')
  const palavras = (muda ? ditas.slice(1) : ditas).filter(
    (palavra) => !EM_UM_PRECO.has(palavra) && !ENFEITES.has(palavra),
  )
  const depoisDoPreco = palavras.findIndex((palavra) => !ehNumero(palavra))
  return muda ? [...palavras.slice(depoisDoPreco), ...palavras.slice(0, depoisDoPreco)] : palavras
}

/** Até onde ele pode ter colado o que outra pessoa escreveu. */
function frasesDele(fala: string): string[] {
  const frases: string[] = []
  for (const frase of frasesDe(fala)) {
    const [anuncio = '', ...resto] = frase.split(DOIS_PONTOS)
    const dito = normalizarParaComparar(anuncio)
    const anuncia = resto.length === 0 || (ANUNCIA.test(dito) && !DE_OUTRA_PESSOA.test(dito))
    if (CITACAO.test(frase) || !anuncia) break
    frases.push(resto.length === 0 || RESSALVA.test(dito) ? frase : resto.join(':'))
  }
  return frases
}

/** O que vem depois dos dois-pontos continua a frase, também na linha de baixo. */
const frasesDe = (texto: string): string[] => texto.replace(/:\s+/g, ': ').split(FIM_DA_FRASE)

/** O nome que ela deu à lista, se só tem palavras dele. */
function semTitulo(ordem: string, fala: string): string {
  const [titulo = '', ...resto] = ordem.split(DOIS_PONTOS)
  const dele = new Set(palavrasDe(fala))
  const soDele = palavrasDe(titulo).every(
    (palavra) => dele.has(palavra) || ENFEITES.has(palavra) || ANUNCIA.test(palavra),
  )
  return resto.length > 0 && soDele && !RESSALVA.test(normalizarParaComparar(titulo))
    ? resto.join(':')
    : ordem
}
