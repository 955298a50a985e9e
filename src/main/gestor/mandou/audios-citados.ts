import { normalizarParaComparar } from '#shared/comparar'
import type { ItemDoGestor } from './itens'

/** Cinco palavras iguais em seguida são coincidência. */
const PALAVRAS_SEGUIDAS_DE_AUDIO = 6
const MINIMO_DE_PALAVRAS_DO_AUDIO = 3

/** Normalizar um mês de áudios leva dezenas de milissegundos, e toda fala dela passa por aqui. */
const comparaveis = new WeakMap<object, string>()

/** Os áudios que o texto reproduz: de uma fala assim a memória guarda só o rastro. */
export function audiosCitados(texto: string, itens: ItemDoGestor[]): number[] {
  const audios = itens.filter((item) => item.tipo === 'audio')
  if (audios.length === 0) return []
  const frase = ` ${normalizarParaComparar(texto)} `
  const vocabulario = new Set(frase.split(' '))

  const reproduz = (palavras: string[]): boolean => {
    if (palavras.length < MINIMO_DE_PALAVRAS_DO_AUDIO) return false
    const janela = Math.min(PALAVRAS_SEGUIDAS_DE_AUDIO, palavras.length)
    // Um mês de áudios tem dezenas de milhares de trechos: só se procura o que é todo de palavras ditas.
    let seguidas = 0
    return palavras.some((palavra, fim) => {
      seguidas = vocabulario.has(palavra) ? seguidas + 1 : 0
      return seguidas >= janela && frase.includes(` ${palavras.slice(fim + 1 - janela, fim + 1).join(' ')} `)
    })
  }
  return audios.filter((audio) => reproduz(palavrasComparaveis(audio))).map(({ n }) => n)
}

function palavrasComparaveis(audio: { texto: string }): string[] {
  const comparavel = comparaveis.get(audio) ?? normalizarParaComparar(audio.texto)
  comparaveis.set(audio, comparavel)
  return comparavel.split(' ')
}
