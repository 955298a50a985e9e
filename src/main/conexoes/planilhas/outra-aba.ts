import type { PlanilhaPublica } from '#main/conexoes/publicas'
import { emMinusculas, lerLinhasDe, linhasDe } from '#main/conexoes/registro/campos'
import { mudarPeloGestor } from '#main/conexoes/registro/gravacao'
import { avisarTela } from '#main/tela/janela-principal'

/**
 * O que ele disse ser de todos é a aba que ele viu: outra que venha no lugar dela pode ser a dos clientes. Então ele é
 * perguntado de novo, e até lá ninguém de fora a lê.
 */
export function eDeOutraAba({ nome, linhasDe: deQuem }: PlanilhaPublica, abaLida: string): boolean {
  if (deQuem.de !== 'todos' || (deQuem.aba ?? '') === abaLida) return false
  const falha = mudarPeloGestor(({ conexoes }) => {
    const linha = linhasDe(conexoes).find((uma) => emMinusculas(uma.nome) === nome)
    const atual = lerLinhasDe(linha?.linhasDe)
    // Ele pode ter acabado de responder.
    if (linha && atual.de === 'todos' && atual.aba === deQuem.aba)
      linha.linhasDe = { ...atual, de: 'a-dizer' }
    return null
  })
  if (falha) console.error(`[conexoes] não guardei que a aba de "${nome}" é outra: ${falha}`)
  avisarTela('talvim:antsChanged')
  return true
}
