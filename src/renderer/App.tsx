import { useCallback, useEffect, useState } from 'react'
import type { Ant } from '#shared/obrelas'
import type { IdDaTela, LugarNaTela } from '#shared/telas'
import { Entrada } from './entrada/Entrada'
import { Espera } from './entrada/Espera'
import { DecisoesAEspera } from './navegacao/DecisoesAEspera'
import { FaltaDizerDeQuem } from './navegacao/FaltaDizerDeQuem'
import { Lateral } from './navegacao/Lateral'
import { useTema } from './navegacao/temas'
import { useVersao } from './navegacao/versao'
import { useCarrinho } from './obrelas/useCarrinho'
import { Anteparo } from './pecas/Anteparo'
import type { Casca } from './pecas/casca'
import { aoPedirTela } from './pecas/ir-a-tela'
import { useLeitura } from './pecas/useLeitura'
import { NAV } from './telas'
import './app.css'

const NENHUMA: Ant[] = []

/** Ao lado de cada Obrela. */
const DIZEM_AS_DECISOES: IdDaTela[] = ['obreleiro', 'equipe']

/** `vez` muda quando ele é levado a outro lugar da tela que já estava aberta. */
type Aberta = LugarNaTela & { vez: number }

export function App() {
  const { tema, setTema } = useTema()
  const conta = useLeitura({ ler: talvim.contas.estado, rastro: '[conta] não consegui conferir a conta' })
  const versao = useVersao()
  const obrelas = useObrelas()
  const selecao = useCarrinho(obrelas.ants)
  const [{ tela: view, onde, vez }, setAberta] = useState<Aberta>({ tela: 'book', vez: 0 })
  const irA = useCallback(
    (lugar: LugarNaTela) => setAberta((antes) => ({ ...lugar, vez: antes.vez + (lugar.onde ? 1 : 0) })),
    [],
  )
  useEffect(() => aoPedirTela(irA), [irA])
  // Quem já está ali não perde o que está digitando.
  useEffect(() => talvim.on.tela((lugar) => document.getElementById(lugar.onde ?? '') || irA(lugar)), [irA])

  if (!conta.valor) return <Espera falhou={conta.falhou && !conta.lendo} tentarDeNovo={conta.reler} />
  if (!conta.valor.ativa) {
    const contaRecusada = conta.valor.erro === 'recusada'
    return (
      <Entrada
        contaRecusada={contaRecusada}
        onPronto={({ cliente }) => conta.trocar({ ativa: true, cliente })}
      />
    )
  }

  const abrir: Casca['abrir'] = (tela, onde) => irA({ tela, ...(onde && { onde }) })
  const contratadas = obrelas.ants.filter((ant) => ant.hired)
  const casca: Casca = { ...obrelas, ...selecao, contratadas, cliente: conta.valor.cliente, abrir, onde }
  return (
    <>
      <Lateral casca={casca} view={view} versao={versao} tema={tema} aoTrocarTema={setTema} />
      <main key={`${view} ${vez}`} className="conteudo">
        <Anteparo>{NAV[view].mostrar(casca)}</Anteparo>
      </main>
      {!DIZEM_AS_DECISOES.includes(view) && <DecisoesAEspera abrir={abrir} />}
      {/* Ali ele responde. */}
      {view !== 'configuracoes' && <FaltaDizerDeQuem abrir={abrir} />}
    </>
  )
}

function useObrelas() {
  const leitura = useLeitura({
    ler: talvim.ants.list,
    relerCom: talvim.on.antsChanged,
    rastro: '[equipe] não consegui reler as Obrelas',
  })
  return { ants: leitura.valor ?? NENHUMA, leitura, recarregar: leitura.reler }
}
