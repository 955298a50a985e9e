import type { PorQueParou } from '#main/whatsapp/por-que-parou'
import { podeResponderWhatsApp } from '#shared/acessos'
import { type Ant, temOrdens } from '#shared/obrelas'
import { oQueFaltaNoNumero } from './acesso'

/** O que uma Obrela respondeu sobre uma mensagem; sem motivo, ela a atendeu. */
export type Desfecho = { ant?: Ant | undefined; parou?: PorQueParou | undefined }

/** Como a equipe se divide diante de quem escreve a um número. */
export type Papeis = {
  respondem: Ant[]
  /** Leem, porque as ordens delas podem falar do caso; nada do que fazem muda o atendimento. */
  acompanham: Ant[]
  /** Por que as outras nem a recebem. */
  fora: Desfecho[]
}

export function papeisDaEquipe(ants: readonly Ant[], slot: number): Papeis {
  const contratadas = ants.filter(({ hired }) => hired)
  const recebem = contratadas.filter((ant) => !porQueNaoRecebe(ant, slot))
  const podem = recebem.filter((ant) => podeResponderWhatsApp(ant, slot))
  return {
    // Sem ninguém que responda, quem lê ainda pode passá-lo a uma pessoa.
    respondem: podem.length > 0 ? podem : recebem,
    acompanham: podem.length > 0 ? recebem.filter((ant) => !podem.includes(ant)) : [],
    fora: contratadas
      .filter((ant) => !recebem.includes(ant))
      .map((ant) => ({ ant, parou: porQueNaoRecebe(ant, slot) })),
  }
}

/** Basta ler o número: as ordens podem mandar só avisar o gestor. */
export function porQueNaoRecebe(ant: Ant | undefined, slot: number): PorQueParou | undefined {
  if (!ant?.hired) return 'nao-contratada'
  if (!temOrdens(ant)) return 'sem-ordens'
  return oQueFaltaNoNumero(ant, slot) === 'ler' ? 'sem-ler' : undefined
}
