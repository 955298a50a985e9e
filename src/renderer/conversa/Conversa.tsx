import { type ReactNode, useCallback, useEffect, useMemo, useRef } from 'react'
import { flushSync } from 'react-dom'
import type { NaoLidas } from '#shared/chat'
import { AntLoader } from '../desenhos/AntLoader'
import { avisarFalha } from '../pecas/avisos'
import { AEspera, useCartoesAVista } from './AEspera'
import { BarraDaSenha } from './BarraDaSenha'
import { BarraDeEscrever } from './BarraDeEscrever'
import { CorpoDaConversa } from './CorpoDaConversa'
import { Fixadas } from './Fixadas'
import { Gaveta } from './Gaveta'
import type { Acoes } from './Mensagem'
import { TopoDaConversa } from './TopoDaConversa'
import { useAcoes } from './useAcoes'
import { useConversa } from './useConversa'
import type { Ditado } from './useDitado'
import { useEntregas } from './useEntregas'
import type { Rascunho } from './useRascunho'
import { useSenhaPedida } from './useSenhaPedida'
import './conversa.css'

const NAO_ACHEI = 'Não consegui abrir essa altura da conversa. Tente de novo.'
const NAO_PAREI = 'Não consegui parar o trabalho. Tente de novo.'

/** O que não muda com quem responde. */
export type DoCanal = {
  canal: string
  rascunho: Rascunho
  ditado: Ditado
  contar: (naoLidas: NaoLidas) => void
  semConexao: ReactNode
  /** O que só ele decide aqui. */
  esperam: readonly string[]
}

type Props = DoCanal & {
  nome: string
  /** As Obrelas que respondem aqui. */
  membros: string[]
  emGrupo?: boolean
  /** Em "Lia está pensando..." e em "O que Lia entregou". */
  quemTrabalha: string
  quemEntrega: string
  vazia: ReactNode
  /** Quando quem responde aqui não está trabalhando. */
  parada?: false | { como: string; iniciar: () => Promise<unknown> }
}

/** Onde o gestor escreve, e uma ou mais Obrelas respondem. */
export function Conversa(props: Props) {
  const { canal, nome, membros, emGrupo = false, quemTrabalha, quemEntrega, vazia, parada } = props
  const { rascunho, ditado, contar, esperam, semConexao } = props
  const conversa = useConversa(canal, contar)
  const { fazendo, rolagem } = conversa
  const entregas = useEntregas(canal)
  const { abrirArquivo } = entregas
  const senha = useSenhaPedida(canal, conversa.enviada)
  const caixa = useRef<HTMLTextAreaElement>(null)
  const escreve = !senha
  useEffect(() => {
    if (escreve) caixa.current?.focus()
  }, [escreve])

  const { focarLista } = rolagem
  const voltarAEscrever = useCallback(() => {
    if (caixa.current) caixa.current.focus()
    else focarLista()
  }, [focarLista])
  const daConversa = useAcoes(conversa, voltarAEscrever)
  const { aVista, vigiarCartao } = useCartoesAVista()
  const acoes = useMemo(
    (): Acoes => ({ ...daConversa, abrirArquivo, vigiarCartao }),
    [daConversa, abrirArquivo, vigiarCartao],
  )

  function enviar(): void {
    caixa.current?.focus()
    void rascunho.enviar(conversa.enviada, parada ? parada.iniciar : undefined)
  }
  function parar(): void {
    caixa.current?.focus()
    const paradas = membros.map((id) => talvim.ants.interrupt(id))
    Promise.all(paradas).then(conversa.conferirSeParou, avisarFalha(NAO_PAREI))
  }
  async function irParaMensagem(id: string): Promise<void> {
    await conversa.alcancar(id).catch(avisarFalha(NAO_ACHEI))
    flushSync(() => {
      entregas.fechar()
      conversa.setSoFavoritas(false)
    })
    rolagem.mostrarMensagem(id)
  }

  return (
    <section className="conversa" aria-label={nome}>
      <Fixadas fixadas={conversa.fixadas} desafixar={acoes.fixar} />
      <TopoDaConversa conversa={conversa} entregas={entregas} />
      {entregas.aberta && <Gaveta entregas={entregas} quem={quemEntrega} irParaMensagem={irParaMensagem} />}
      <CorpoDaConversa conversa={conversa} acoes={acoes} vazia={fazendo === undefined && vazia}>
        {fazendo !== undefined && !conversa.faltamNovas && (
          <AntLoader
            label={`${quemTrabalha} está ${senha && !senha.encerrada ? 'esperando a senha' : fazendo}...`}
          />
        )}
      </CorpoDaConversa>
      <AEspera {...{ esperam, aVista, acoes }} cartoes={conversa.aEspera} ir={irParaMensagem} />
      {senha ? (
        <BarraDaSenha senha={senha} parar={parar} />
      ) : (
        <BarraDeEscrever
          caixa={caixa}
          nome={nome}
          emGrupo={emGrupo}
          rascunho={rascunho}
          ditado={ditado}
          trabalhando={fazendo !== undefined}
          enviar={enviar}
          parada={Boolean(parada)}
          parar={parar}
        >
          {semConexao}
          {parada && (
            <p className="nota" role="status">
              {nome} está {parada.como}. O que você escrever espera aqui até ela trabalhar.
            </p>
          )}
        </BarraDeEscrever>
      )}
    </section>
  )
}
