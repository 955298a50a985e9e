import { useEffect, useEffectEvent, useState } from 'react'
import type { CanalDeGrupo } from '#shared/chat'
import { numeroDoCanal } from '#shared/numeros'
import { type Ant, nomeDaObrela } from '#shared/obrelas'
import type { Numeros } from './useNumeros'
import type { Rascunhos } from './useRascunho'

type ComNome = { id: string; nome: string }
type Existentes = { primeira: Ant; ants: Ant[]; grupos: CanalDeGrupo[]; numeros: Numeros }

/** A conversa em que ele estava, também depois de ver outra tela ou de reabrir o aplicativo. */
export function useCanalAberto(
  { valor: { canal }, mudar }: Rascunhos,
  { primeira, ants, grupos, numeros }: Existentes,
) {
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
  const atual = canal && canalDe(canal) ? canal : inicial
  const aberto = canalDe(atual)
  const outroId = aberto !== atual.id && aberto
  // O que ele escrevia a ela vai junto.
  const levar = useEffectEvent((id: string) => {
    mudar(({ escritos: { [atual.id]: escrito, ...outros } }) => ({
      canal: { ...atual, id },
      escritos: escrito ? { ...outros, [id]: escrito } : outros,
    }))
  })
  useEffect(() => {
    if (outroId) levar(outroId)
  }, [outroId])

  return {
    aberto: aberto ?? primeira.id,
    abrir: (id: string) =>
      mudar(() => ({ canal: { id, nome: canais.find((um) => um.id === id)?.nome ?? '' } })),
  }
}

const comoCanal = (ant: Ant): ComNome => ({ id: ant.id, nome: nomeDaObrela(ant) })
