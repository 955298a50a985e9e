import {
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
import { chaveDoChat } from './contato'
import { type Acoes, Mensagem } from './Mensagem'

const BLOCO = 25

type Props = {
  moldura: Ref<HTMLDivElement>
  mensagens: HillMessage[]
  comVoce: ReadonlySet<string>
  acoes: Acoes
  children: ReactNode
}

type PropsDasMensagens = Omit<Props, 'moldura' | 'children'>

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
const Mensagens = memo(function Mensagens({ mensagens, comVoce, acoes }: PropsDasMensagens) {
  // Uma conversa longa abre já no fim, e o começo dela entra em seguida.
  const [inteira, setInteira] = useState(false)
  useEffect(() => startTransition(() => setInteira(true)), [])
  const blocos = emBlocos(mensagens)
  const ultimo = blocos.length - 1
  const primeiro = inteira ? 0 : Math.max(0, ultimo - 1)
  return blocos
    .slice(primeiro)
    .map((bloco, ordem) => (
      <Bloco
        key={primeiro + ordem}
        mensagens={bloco}
        ateOFim={ultimo - primeiro - ordem}
        comVoce={comVoce}
        acoes={acoes}
      />
    ))
})

/** Desenhar as marcas de milhares de mensagens levaria segundos: cada bloco espera chegar perto da vista. */
function Bloco({ mensagens, ateOFim, comVoce, acoes }: PropsDasMensagens & { ateOFim: number }) {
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
        <Mensagem
          key={mensagem.id}
          mensagem={mensagem}
          comMarcas={visto}
          comVoce={comVoce.has(chaveDoChat(mensagem.from.id))}
          acoes={acoes}
        />
      ))}
    </ol>
  )
}

function emBlocos(mensagens: HillMessage[]): HillMessage[][] {
  const quantos = Math.ceil(mensagens.length / BLOCO)
  return Array.from({ length: quantos }, (_, ordem) => mensagens.slice(ordem * BLOCO, (ordem + 1) * BLOCO))
}

function andar(tecla: KeyboardEvent<HTMLElement>): void {
  if (tecla.key !== 'ArrowUp' && tecla.key !== 'ArrowDown') return
  const mensagens = [...tecla.currentTarget.querySelectorAll<HTMLElement>('[data-mensagem]')]
  const atual = mensagens.findIndex((mensagem) => mensagem.contains(document.activeElement))
  const passo = tecla.key === 'ArrowUp' ? -1 : 1
  // Vindo de fora, a primeira é a mais nova.
  const proxima = atual < 0 ? mensagens.at(-1) : mensagens[atual + passo]
  if (!proxima) return
  tecla.preventDefault()
  proxima.focus()
}
