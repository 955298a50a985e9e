import { useEffect, useState } from 'react'
import type { Ant } from '#shared/obrelas'
import type { IdDaTela } from '#shared/telas'
import { Entrada } from './entrada/Entrada'
import { Espera } from './entrada/Espera'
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

type Aberta = { view: IdDaTela; onde?: string | undefined }

export function App() {
  const { tema, setTema } = useTema()
  const conta = useLeitura({ ler: talvim.contas.estado, rastro: '[conta] não consegui conferir a conta' })
  const versao = useVersao()
  const obrelas = useObrelas()
  const selecao = useCarrinho(obrelas.ants)
  const [{ view, onde }, setAberta] = useState<Aberta>({ view: 'book' })
  useEffect(() => aoPedirTela((tela) => setAberta({ view: tela })), [])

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

  const abrir: Casca['abrir'] = (tela, onde) => setAberta({ view: tela, onde })
  const contratadas = obrelas.ants.filter((ant) => ant.hired)
  const casca: Casca = { ...obrelas, ...selecao, contratadas, cliente: conta.valor.cliente, abrir, onde }
  return (
    <>
      <Lateral casca={casca} view={view} versao={versao} tema={tema} aoTrocarTema={setTema} />
      <main key={view} className="conteudo">
        <Anteparo>{NAV[view].mostrar(casca)}</Anteparo>
      </main>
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
