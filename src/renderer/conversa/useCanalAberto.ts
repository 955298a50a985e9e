import { useState } from 'react'
import type { CanalDeGrupo } from '#shared/chat'
import { numeroDoCanal } from '#shared/numeros'
import { type Ant, nomeDaObrela } from '#shared/obrelas'
import { chaveNaConta, useGuardado } from '../pecas/guardado-da-conta'
import type { Numeros } from './useNumeros'

type ComNome = { id: string; nome: string }
type Existentes = { primeira: Ant; ants: Ant[]; grupos: CanalDeGrupo[]; numeros: Numeros }

const CANAL = {
  ler: ({ id, nome }: Record<string, unknown>): ComNome =>
    typeof id === 'string' && typeof nome === 'string' ? { id, nome } : { id: '', nome: '' },
  vazio: ({ id }: ComNome) => !id,
}

/** A conversa em que ele estava, também depois de ver outra tela ou de reabrir o aplicativo. */
export function useCanalAberto(contaId: string, { primeira, ants, grupos, numeros }: Existentes) {
  const [escolhido, escolher] = useGuardado(chaveNaConta('talvim:canal-aberto', contaId), CANAL)
  // Uma Obrela nova na frente da lista não tira ninguém da conversa em que está.
  const [inicial] = useState(() => comoCanal(primeira))
  const canais: ComNome[] = [...ants.map(comoCanal), ...grupos]

  function canalDe({ id, nome }: ComNome): string | undefined {
    if (canais.some((canal) => canal.id === id)) return id
    const slot = numeroDoCanal(id)
    if (slot !== null)
      return !numeros.sabemos || numeros.numeros.some((numero) => numero.slot === slot) ? id : undefined
    // O catálogo pode trocar o id de uma Obrela com a conversa dela aberta: o nome diz onde ela continua.
    const comEsteNome = canais.find((canal) => canal.nome === nome)
    // A lista dos grupos chega depois da tela.
    return comEsteNome?.id ?? (id.startsWith('grupo:') ? id : undefined)
  }
  return {
    canal: canalDe(escolhido) ?? canalDe(inicial) ?? primeira.id,
    abrir: (id: string) =>
      escolher(() => ({ id, nome: canais.find((canal) => canal.id === id)?.nome ?? '' })),
  }
}

const comoCanal = (ant: Ant): ComNome => ({ id: ant.id, nome: nomeDaObrela(ant) })
