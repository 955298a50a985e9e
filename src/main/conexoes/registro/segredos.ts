import { apara, ehRegistro, registroDe } from '#main/base/texto'
import { ABRIR_O_COFRE, abrirSelo, selar } from '#main/plataforma/cofre'
import { CAMINHOS } from '#shared/telas'
import { aceito, type Interpretado, linhasDe, rejeitado } from './campos'

// No arquivo, `segredo` é `{ selado }`, ou o texto puro de quem o editou à mão. Vazio: falta a senha.

export const SELO_FECHADO = `a senha guardada não abre no cofre deste computador. ${ABRIR_O_COFRE}, ou digite a senha de novo em ${CAMINHOS.conexoes}.`

export const temSegredo = (guardado: unknown): boolean => apara(guardado) !== '' || seloDe(guardado) !== ''

export function abrirSegredo(guardado: unknown): Interpretado<string> {
  const segredo = typeof guardado === 'string' ? guardado : abrirSelo(seloDe(guardado))
  return segredo === null ? rejeitado(SELO_FECHADO) : aceito(segredo)
}

export const segredosEmClaro = (linhas: unknown[]): string[] =>
  credenciaisEmClaro(linhas).map(({ segredo }) => segredo)

/** Sela ali mesmo. Sem o chaveiro do sistema, cada um fica como estava. */
export function selarSegredos(linhas: unknown[]): void {
  for (const credencial of credenciaisEmClaro(linhas)) {
    const selado = selar(credencial.segredo)
    if (selado) Object.assign(credencial, { segredo: { selado } })
  }
}

/** Abre ali mesmo, para levá-los a outro computador. Responde quantos não abriram, e ficaram selados. */
export function abrirSegredos(linhas: unknown[]): number {
  let fechados = 0
  for (const { credencial } of linhasDe(linhas)) {
    if (!ehRegistro(credencial) || !seloDe(credencial.segredo)) continue
    const segredo = abrirSelo(seloDe(credencial.segredo))
    if (segredo === null) fechados++
    else credencial.segredo = segredo
  }
  return fechados
}

/** Responde quantas conexões voltaram a esperar a senha. */
export function largarSegredosEmClaro(linhas: unknown[]): number {
  const credenciais = credenciaisEmClaro(linhas)
  for (const credencial of credenciais) credencial.segredo = ''
  return credenciais.length
}

const seloDe = (guardado: unknown): string => apara(registroDe(guardado).selado)

const credenciaisEmClaro = (linhas: unknown[]): { segredo: string }[] =>
  linhasDe(linhas)
    .map((linha) => linha.credencial)
    .filter(estaEmClaro)

const estaEmClaro = (credencial: unknown): credencial is { segredo: string } =>
  ehRegistro(credencial) && apara(credencial.segredo) !== ''
