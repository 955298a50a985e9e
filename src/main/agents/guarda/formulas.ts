import { contatoServido } from '#main/agents/origens/servido'
import { extensaoReal } from '#main/caminhos/escrita'
import type { ExecucaoGuardada } from './execucao-guardada'

type Quem = Pick<ExecucaoGuardada, 'servido' | 'colonia'>

/** O Excel daqui separa por ponto e vírgula, e outros programas, por vírgula: vale o começo que qualquer um veria. */
const CELULA_DE_SINAL = /(^|[;,|\t\r\n])([ \u00a0\uFEFF"]*)([=+\-@＝＋－＠][^;,|\t\r\n]*)/g
/** "-150,00" e "+55 41 98800-0203" não chamam nada de fora. */
const SO_NUMERO = /^[+-] *(?:R\$)?[\d ().%/:-]*"?$/

export const abreComoPlanilha = (arquivo: string): boolean =>
  ['csv', 'tsv', 'tab'].includes(extensaoReal(arquivo))

/** Uma fórmula pode levar as outras células para a internet: a que alguém de fora escreveu fica como texto. */
export function semFormulaDeFora(antes: string, depois: string, quem: Quem): string {
  const jaEstavam = new Set([...antes.matchAll(CELULA_DE_SINAL)].map(([, , , celula]) => celula))
  const deFora = escritaDeFora(quem)
  return depois.replace(CELULA_DE_SINAL, (tudo: string, fim: string, vao: string, celula: string) =>
    jaEstavam.has(celula) || SO_NUMERO.test(celula) || !deFora(celula.trim())
      ? tudo
      : `${fim}${vao}'${celula}`,
  )
}

/** A pedido do gestor, só a que um contato escreveu igual: as fórmulas que ele pediu continuam a ser fórmulas. */
function escritaDeFora({ servido, colonia }: Quem): (celula: string) => boolean {
  if (contatoServido({ servido }) !== undefined) return () => true
  const textos = colonia.textosDosContatos().map(semAspas)
  return (celula) => textos.some((texto) => texto.includes(semAspas(celula)))
}

/** Dentro de uma célula elas são dobradas. */
const semAspas = (texto: string): string => texto.replaceAll('"', '')
