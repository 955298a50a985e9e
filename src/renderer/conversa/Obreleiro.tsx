import type { ReactNode } from 'react'
import { numeroDoCanal } from '#shared/numeros'
import type { Ant } from '#shared/obrelas'
import { TELAS } from '#shared/telas'
import { SemConexao } from '../numeros/SemConexao'
import { ConviteAoBook } from '../pecas/ConviteAoBook'
import type { Casca } from '../pecas/casca'
import { Lido } from '../pecas/Lido'
import { useAEspera } from '../pecas/useAEspera'
import { useLeitura } from '../pecas/useLeitura'
import { usePasses } from '../pecas/usePasses'
import { CanalDoWhatsApp } from './CanalDoWhatsApp'
import { ConversaComObrela } from './ConversaComObrela'
import { ConversaEmGrupo } from './ConversaEmGrupo'
import { ListaDeCanais } from './ListaDeCanais'
import { ParaClientes } from './para-clientes'
import { useCanais } from './useCanais'
import { useCanalAberto } from './useCanalAberto'
import { useDitado } from './useDitado'
import { useNumeros } from './useNumeros'
import { abrirRascunho, type Guardado, useRascunho, useRascunhos } from './useRascunho'
import './obreleiro.css'

const NENHUM: readonly string[] = []

/** Onde o gestor fala com as Obrelas e acompanha os números da empresa. */
export function Obreleiro({ casca }: { casca: Casca }) {
  const guardado = useLeitura({
    ler: () => abrirRascunho(casca.onde),
    rastro: '[conversa] não consegui ler o rascunho',
  })
  const [primeira] = casca.contratadas
  if (primeira)
    return (
      <Lido leitura={guardado} espera="Abrindo..." falha="Não consegui abrir as conversas.">
        {(rascunho) => <Canais guardado={rascunho} casca={casca} primeira={primeira} />}
      </Lido>
    )
  return (
    <section className="tela">
      <h1>{TELAS.obreleiro}</h1>
      <ConviteAoBook casca={casca}>Contrate uma Obrela para começar a conversar. 🐜</ConviteAoBook>
    </section>
  )
}

type Props = { guardado: Guardado; casca: Casca; primeira: Ant }

function Canais({ guardado, casca: { contratadas: ants, recarregar }, primeira }: Props) {
  const { naoLidas, contar, grupos } = useCanais()
  const numeros = useNumeros()
  const rascunhos = useRascunhos(guardado)
  const { aberto: canal, abrir } = useCanalAberto(rascunhos, { primeira, ants, grupos, numeros })
  const ant = ants.find(({ id }) => id === canal)
  const rascunho = useRascunho(rascunhos, canal, ant?.anexosParaClientes)
  const passes = usePasses()
  const ditado = useDitado()
  const aEspera = useAEspera()

  function conversaAberta(): ReactNode {
    const slot = numeroDoCanal(canal)
    if (slot !== null) {
      return <CanalDoWhatsApp key={canal} slot={slot} passes={passes} numeros={numeros} contar={contar} />
    }
    const esperam = aEspera[canal] ?? NENHUM
    const doCanal = { canal, rascunho, ditado, contar, esperam, semConexao: <SemConexao {...numeros} /> }
    if (ant)
      return (
        <ParaClientes key={canal} value={ant.anexosParaClientes ?? NENHUM}>
          <ConversaComObrela ant={ant} recarregar={recarregar} {...doCanal} />
        </ParaClientes>
      )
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
        aEspera={aEspera}
        aberto={canal}
        abrir={abrir}
      />
      {conversaAberta()}
    </div>
  )
}
