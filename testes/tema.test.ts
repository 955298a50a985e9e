import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'

const CONTRASTE_DE_TEXTO = 4.5
const CONTRASTE_DE_CONTORNO = 3
const FUNDOS = ['fundo', 'superficie', 'elevada']
const LETRAS = ['texto', 'secundario', 'marca', 'sucesso', 'erro', 'aviso']

const css = readFileSync(new URL('../src/renderer/tema.css', import.meta.url), 'utf8')
const violeta = coresDe(':root')
const temas = {
  violeta,
  noite: { ...violeta, ...coresDe('[data-tema="noite"]') },
  dia: coresDe('[data-tema="dia"]'),
}

for (const [tema, cores] of Object.entries(temas)) {
  test(`tudo se lê no tema ${tema}`, () => {
    const pares = FUNDOS.flatMap((fundo) =>
      LETRAS.map((letra) => [letra, fundo, CONTRASTE_DE_TEXTO] as const),
    )
    const ilegiveis = [
      ...pares,
      ['sobre-acao', 'acao', CONTRASTE_DE_TEXTO] as const,
      ['sobre-acao', 'acao-forte', CONTRASTE_DE_TEXTO] as const,
      ['contorno', 'superficie', CONTRASTE_DE_CONTORNO] as const,
      ['contorno', 'fundo', CONTRASTE_DE_CONTORNO] as const,
    ].filter(([frente, fundo, minimo]) => !(contraste(cores[frente], cores[fundo]) >= minimo))
    expect(ilegiveis).toEqual([])
  })
}

function coresDe(seletor: string): Record<string, string> {
  const bloco = css.slice(css.indexOf(`${seletor} {`)).split('}')[0] ?? ''
  return Object.fromEntries(
    [...bloco.matchAll(/--([\w-]+): (#[0-9a-f]{6});/g)].map(([, nome, cor]) => [nome, cor]),
  )
}

function contraste(uma = '', outra = ''): number {
  const [escura = 0, clara = 0] = [luminancia(uma), luminancia(outra)].sort((a, b) => a - b)
  return (clara + 0.05) / (escura + 0.05)
}

function luminancia(cor: string): number {
  const [r = 0, g = 0, b = 0] = [1, 3, 5].map((i) => {
    const canal = Number.parseInt(cor.slice(i, i + 2), 16) / 255
    return canal <= 0.04045 ? canal / 12.92 : ((canal + 0.055) / 1.055) ** 2.4
  })
  return 0.2126 * r + 0.7152 * g + 0.0722 * b
}
