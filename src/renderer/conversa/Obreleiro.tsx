import { type ReactNode, useState } from 'react'
import { numeroDoCanal } from '#shared/numeros'
import { type Ant, nomeDaObrela } from '#shared/obrelas'
import { TELAS } from '#shared/telas'
import { ConviteAoBook } from '../pecas/ConviteAoBook'
import type { Casca } from '../pecas/casca'
import { usePasses } from '../pecas/usePasses'
import { CanalDoWhatsApp } from './CanalDoWhatsApp'
import { ConversaComObrela } from './ConversaComObrela'
import { ConversaEmGrupo } from './ConversaEmGrupo'
import { ListaDeCanais } from './ListaDeCanais'
import { useCanais } from './useCanais'
import { useDitado } from './useDitado'
import { useNumeros } from './useNumeros'
import { useRascunho } from './useRascunho'
import './obreleiro.css'

/** Onde o gestor fala com as Obrelas e acompanha os números da empresa. */
export function Obreleiro({ casca }: { casca: Casca }) {
  const [primeira] = casca.contratadas
  if (primeira) return <Canais ants={casca.contratadas} primeiro={primeira.id} />
  return (
    <section className="tela">
      <h1>{TELAS.obreleiro}</h1>
      <ConviteAoBook casca={casca}>Contrate uma Obrela para começar a conversar. 🐜</ConviteAoBook>
    </section>
  )
}

/** `primeiro` só vale ao abrir a tela: depois, o canal só muda por escolha do gestor. */
function Canais({ ants, primeiro }: { ants: Ant[]; primeiro: string }) {
  const { naoLidas, contar, grupos } = useCanais()
  const { canal, abrir } = useCanalAberto(primeiro, [...ants.map(comoCanal), ...grupos])
  const numeros = useNumeros()
  const passes = usePasses()
  const rascunho = useRascunho()
  const ditado = useDitado()

  function conversaAberta(): ReactNode {
    const slot = numeroDoCanal(canal)
    if (slot !== null) {
      return <CanalDoWhatsApp key={canal} slot={slot} passes={passes} numeros={numeros} contar={contar} />
    }
    const doCanal = { canal, rascunho, ditado, contar }
    const ant = ants.find(({ id }) => id === canal)
    if (ant) return <ConversaComObrela key={canal} ant={ant} {...doCanal} />
    return <ConversaEmGrupo key={canal} grupo={grupos.find(({ id }) => id === canal)} {...doCanal} />
  }
  return (
    <div className="obreleiro">
      <h1 className="so-para-leitores">{TELAS.obreleiro}</h1>
      <ListaDeCanais
        ants={ants}
        grupos={grupos}
        numeros={numeros}
        passes={passes.passes}
        naoLidas={naoLidas}
        aberto={canal}
        abrir={abrir}
      />
      {conversaAberta()}
    </div>
  )
}

type ComNome = { id: string; nome: string }

const comoCanal = (ant: Ant): ComNome => ({ id: ant.id, nome: nomeDaObrela(ant) })

/** O catálogo pode trocar o id de uma Obrela com a conversa dela aberta: o nome diz onde ela continua. */
function useCanalAberto(primeiro: string, canais: ComNome[]) {
  const comNome = (id: string) => ({ id, nome: canais.find((canal) => canal.id === id)?.nome })
  const [aberto, setAberto] = useState(() => comNome(primeiro))
  const existe = canais.some(({ id }) => id === aberto.id)
  const canal = existe ? aberto.id : (canais.find(({ nome }) => nome === aberto.nome)?.id ?? aberto.id)
  return { canal, abrir: (id: string) => setAberto(comNome(id)) }
}
