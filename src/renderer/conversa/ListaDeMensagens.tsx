import {
  Fragment,
  type KeyboardEvent,
  memo,
  type ReactNode,
  type Ref,
  startTransition,
  useCallback,
  useEffect,
  useState,
} from 'react'
import type { HillMessage } from '#shared/mensagens'
import { diaPorExtenso } from '../formatos/tempo'
import { chaveDoChat } from './contato'
import { type Acoes, Mensagem } from './Mensagem'

const BLOCO = 25
const PERTO = '1500px 0px'
const UM_MINUTO = 60_000

type Props = {
  moldura: Ref<HTMLDivElement>
  mensagens: HillMessage[]
  posicao: number
  /** Ausente quando a primeira mensagem da lista é a primeira de todas. */
  lerAnteriores: (() => void) | undefined
  /** Ausente quando a última da lista é a mais nova. */
  lerSeguintes: (() => void) | undefined
  comVoce: ReadonlySet<string>
  acoes: Acoes
  children: ReactNode
}

type PropsDasMensagens = Omit<Props, 'moldura' | 'children'>
type PropsDoBloco = Pick<Props, 'mensagens' | 'comVoce' | 'acoes'> & {
  dias: ReadonlyMap<string, string>
  explicadas: ReadonlySet<string>
  ateOFim: number
}

/** As setas andam de mensagem em mensagem, e Tab entra no que se faz com a que está em foco. */
export function ListaDeMensagens({ moldura, children, ...mensagens }: Props) {
  return (
    <div
      ref={moldura}
      className="mensagens"
      role="log"
      aria-live="off"
      aria-label="Mensagens"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: quem usa só o teclado rola e escolhe mensagens por aqui.
      tabIndex={0}
      onKeyDown={andar}
    >
      <div>
        <Mensagens {...mensagens} />
        {children}
      </div>
    </div>
  )
}

/** Em blocos, o navegador só monta o que está perto da vista, por mais longa que seja a conversa. */
const Mensagens = memo(function Mensagens(props: PropsDasMensagens) {
  const { mensagens, posicao, lerAnteriores, lerSeguintes, comVoce, acoes } = props
  // A conversa abre já no fim, e o resto do que foi lido entra em seguida.
  const [inteira, setInteira] = useState(false)
  useEffect(() => startTransition(() => setInteira(true)), [])
  useViradaDoDia()
  const dias = diasAbertos(mensagens)
  const explicadas = jaExplicadas(mensagens)
  const blocos = [...Map.groupBy(mensagens, (_, ordem) => Math.floor((posicao + ordem) / BLOCO))]
  const aMostrar = inteira ? blocos : blocos.slice(-2)
  return (
    <>
      {inteira && lerAnteriores && (
        <Vizinhas key={mensagens[0]?.id} ler={lerAnteriores}>
          Mensagens anteriores
        </Vizinhas>
      )}
      {aMostrar.map(([chave, bloco], ordem) => (
        <Bloco
          key={chave}
          mensagens={bloco}
          dias={dias}
          explicadas={explicadas}
          ateOFim={aMostrar.length - 1 - ordem}
          comVoce={comVoce}
          acoes={acoes}
        />
      ))}
      {lerSeguintes && (
        <Vizinhas key={mensagens.at(-1)?.id} ler={lerSeguintes}>
          Mensagens seguintes
        </Vizinhas>
      )}
    </>
  )
})

/**
 * Chegar perto já as lê; o botão serve a quem usa um leitor de tela, e ao que falhou.
 * Fora do Tab: passar por ele levaria à ponta da conversa, e cada leitura traria outro.
 */
function Vizinhas({ ler, children }: { ler: () => void; children: string }) {
  const vigiar = useCallback(
    (botao: HTMLButtonElement) => {
      const vigia = new IntersectionObserver(([vista]) => vista?.isIntersecting && ler(), {
        root: botao.closest('.mensagens'),
        rootMargin: PERTO,
      })
      vigia.observe(botao)
      return () => vigia.disconnect()
    },
    [ler],
  )
  return (
    <button
      ref={vigiar}
      type="button"
      className="link mensagens-vizinhas"
      tabIndex={-1}
      onClick={() => ler()}
    >
      {children}
    </button>
  )
}

/** Desenhar as marcas de milhares de mensagens levaria segundos: cada bloco espera chegar perto da vista. */
function Bloco({ mensagens, dias, explicadas, ateOFim, comVoce, acoes }: PropsDoBloco) {
  const [visto, setVisto] = useState(false)
  if (!visto && ateOFim < 2) setVisto(true)
  const vigiar = useCallback((bloco: HTMLOListElement | null) => {
    bloco?.addEventListener('contentvisibilityautostatechange', (mudanca) => {
      if (!(mudanca as ContentVisibilityAutoStateChangeEvent).skipped) setVisto(true)
    })
  }, [])
  return (
    // O leitor de tela só anuncia o que entra no fim, nunca o histórico.
    <ol ref={vigiar} aria-live={ateOFim === 0 ? 'polite' : 'off'}>
      {mensagens.map((mensagem) => (
        <Fragment key={mensagem.id}>
          {dias.has(mensagem.id) && (
            <li className="mensagens-dia" tabIndex={-1}>
              {dias.get(mensagem.id)}
            </li>
          )}
          <Mensagem
            mensagem={mensagem}
            comMarcas={visto}
            jaExplicada={explicadas.has(mensagem.id)}
            comVoce={comVoce.has(chaveDoChat(mensagem.from.id))}
            acoes={acoes}
          />
        </Fragment>
      ))}
    </ol>
  )
}

/** O nome de cada dia, pela mensagem que o abre. */
function diasAbertos(mensagens: HillMessage[]): Map<string, string> {
  const abertos = new Map<string, string>()
  let aberto = ''
  for (const { id, createdAt } of mensagens) {
    const dia = new Date(createdAt).toDateString()
    const nome = dia === aberto ? '' : diaPorExtenso(createdAt)
    // Uma data ilegível não abre um dia.
    if (!nome) continue
    abertos.set(id, nome)
    aberto = dia
  }
  return abertos
}

/** As que ficaram sem resposta pelo mesmo motivo de uma mais nova: a conversa abre no fim, e é lá que ele o lê. */
function jaExplicadas(mensagens: HillMessage[]): Set<string> {
  const semResposta = mensagens.filter((mensagem) => mensagem.semResposta)
  const ultimas = new Map(semResposta.map((mensagem) => [mensagem.semResposta, mensagem]))
  return new Set(semResposta.filter((uma) => ultimas.get(uma.semResposta) !== uma).map(({ id }) => id))
}

/** O "Hoje" de uma janela que fica aberta vira "Ontem". De minuto em minuto: um prazo longo para com o computador suspenso. */
function useViradaDoDia(): void {
  const [, setHoje] = useState(() => new Date().toDateString())
  useEffect(() => {
    const relogio = setInterval(() => setHoje(new Date().toDateString()), UM_MINUTO)
    return () => clearInterval(relogio)
  }, [])
}

function andar(tecla: KeyboardEvent<HTMLElement>): void {
  if (tecla.key !== 'ArrowUp' && tecla.key !== 'ArrowDown') return
  const lista = tecla.currentTarget
  const paradas = [
    ...lista.querySelectorAll<HTMLElement>('.mensagens-dia, [data-mensagem], .mensagens-vizinhas'),
  ]
  const atual = paradas.findIndex((parada) => parada.contains(document.activeElement))
  const passo = tecla.key === 'ArrowUp' ? -1 : 1
  const fim = lista.getBoundingClientRect().bottom
  // Vindo de fora, começa pela última que está à vista.
  const proxima =
    atual < 0
      ? paradas.findLast((parada) => parada.getBoundingClientRect().top < fim)
      : paradas[atual + passo]
  if (!proxima) return
  tecla.preventDefault()
  proxima.focus()
}
