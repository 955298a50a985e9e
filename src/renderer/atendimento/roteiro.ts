import { podeResponderWhatsApp } from '#shared/acessos'
import { type ConfigAtendimento, type Roteiro, roteiroDoNumero } from '#shared/atendimento'
import { type Ant, nomeDaObrela } from '#shared/obrelas'
import { caminhoDoPainel } from '#shared/telas'

/** O que recebe cada cartão do roteiro. */
export type DoRoteiro = {
  roteiro: Roteiro
  /** O nome do número em edição, quando a empresa tem mais de um. */
  deQualNumero: string | undefined
  mudar: (campos: Partial<Roteiro>) => void
}

/** O que recebe cada cartão que vale para todos os números. */
export type DaOperacao = { config: ConfigAtendimento; mudar: (campos: Partial<ConfigAtendimento>) => void }

/** O número que não tinha roteiro ganha o seu na primeira mudança. */
export function roteirosCom(config: ConfigAtendimento, slot: number, campos: Partial<Roteiro>): Roteiro[] {
  const outros = config.roteiros.filter((roteiro) => roteiro.slot !== slot)
  return [...outros, { ...roteiroDoNumero(config, slot), ...campos, slot }].sort((a, b) => a.slot - b.slot)
}

/** Por que um roteiro ligado não vai rodar. */
export function impedimentoDe(
  roteiro: Roteiro,
  atendente: Ant | undefined,
  numero: string,
): string | undefined {
  if (!roteiro.ativo) return undefined
  if (!roteiro.obrelaId.trim()) return 'Falta escolher, em "Quem atende", a Obrela que assina o menu.'
  if (!atendente) return 'A Obrela escolhida não está mais na sua equipe. Escolha outra.'
  if (podeResponderWhatsApp(atendente, roteiro.slot)) return undefined
  const nome = nomeDaObrela(atendente)
  return `${nome} não está liberada para ler e responder no número "${numero}". Sem isso ela não consegue mandar o menu desse número — libere em ${caminhoDoPainel(nome, 'acessos')}.`
}
