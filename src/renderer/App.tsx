import { useCallback, useEffect, useState } from 'react'
import type { EstadoDaConta } from '#shared/contas'
import type { Ant } from '#shared/obrelas'
import { Entrada } from './entrada/Entrada'
import { Espera } from './entrada/Espera'
import { Lateral } from './navegacao/Lateral'
import { useTema } from './navegacao/temas'
import { useVersao } from './navegacao/versao'
import { useCarrinho } from './obrelas/useCarrinho'
import { Anteparo } from './pecas/Anteparo'
import type { Casca, IdDaTela, LeituraDasObrelas } from './pecas/casca'
import { NAV } from './telas'
import './app.css'

export function App() {
  const { tema, setTema } = useTema()
  const conta = useConta()
  const versao = useVersao()
  const obrelas = useObrelas()
  const selecao = useCarrinho(obrelas.ants)
  const [view, abrir] = useState<IdDaTela>('book')

  if (!conta.estado) return <Espera falhou={conta.falhou} tentarDeNovo={conta.conferir} />
  if (!conta.estado.ativa) {
    return <Entrada onPronto={({ cliente }) => conta.entrou({ ativa: true, cliente })} />
  }

  const contratadas = obrelas.ants.filter((ant) => ant.hired)
  const casca: Casca = { ...obrelas, ...selecao, contratadas, cliente: conta.estado.cliente, abrir }
  return (
    <div className="casca">
      <Lateral casca={casca} view={view} versao={versao} tema={tema} aoTrocarTema={setTema} />
      <main key={view} className="conteudo">
        <Anteparo>{NAV.find((tela) => tela.id === view)?.mostrar(casca)}</Anteparo>
      </main>
    </div>
  )
}

function useConta() {
  const [estado, entrou] = useState<EstadoDaConta>()
  const [falhou, setFalhou] = useState(false)
  const conferir = useCallback(() => {
    setFalhou(false)
    talvim.contas.estado().then(entrou, (erro) => {
      console.error('[conta] não consegui conferir a conta:', erro)
      setFalhou(true)
    })
  }, [])
  useEffect(conferir, [conferir])
  return { estado, entrou, falhou, conferir }
}

function useObrelas() {
  const [ants, setAnts] = useState<Ant[]>([])
  const [leitura, setLeitura] = useState<LeituraDasObrelas>('lendo')
  const recarregar = useCallback(() => {
    talvim.ants.list().then(
      (lidas) => {
        setAnts(lidas)
        setLeitura('lida')
      },
      (erro) => {
        console.error('[equipe] não consegui reler as Obrelas:', erro)
        setLeitura('falhou')
      },
    )
  }, [])
  useEffect(() => {
    recarregar()
    return talvim.on.antsChanged(recarregar)
  }, [recarregar])
  return { ants, leitura, recarregar }
}
