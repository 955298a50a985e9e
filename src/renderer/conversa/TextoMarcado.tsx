import { type ReactNode, useContext } from 'react'
import Markdown, { type Components } from 'react-markdown'
import remarkBreaks from 'remark-breaks'
import remarkGfm from 'remark-gfm'
import type { PluggableList } from 'unified'
import { NoTab } from './no-tab'
import { marcasDaCasa, soAsPalavras, valeMarcar } from './regras-do-texto'
import './texto-marcado.css'

const EXTENSOES: PluggableList = [[remarkGfm, { singleTilde: false }], marcasDaCasa, remarkBreaks]
const ELEMENTOS =
  'p br hr h1 h2 h3 h4 h5 h6 strong em del code pre blockquote ul ol li span table thead tbody tr th td'.split(
    ' ',
  )

// Um título de mensagem não é um título da página.
const Titulo: Components['h1'] = ({ children }) => <p className="texto-titulo">{children}</p>
const DESENHOS: Components = {
  h1: Titulo,
  h2: Titulo,
  h3: Titulo,
  h4: Titulo,
  h5: Titulo,
  h6: Titulo,
  table: Tabela,
  // Uma coluna sem título não tem o que anunciar.
  th: ({ children, style }) => (children ? <th style={style}>{children}</th> : <td />),
}

type Props = { texto: string; resumir?: (palavras: string) => string }

/** Nada do texto vira HTML, imagem ou link: ele pode repetir o que um estranho escreveu. */
export function TextoMarcado({ texto, resumir }: Props) {
  if (!valeMarcar(texto)) return resumir?.(texto) ?? texto
  if (resumir) return <Markdown remarkPlugins={[...EXTENSOES, [soAsPalavras, resumir]]}>{texto}</Markdown>
  return (
    <div className="texto-marcado">
      <Markdown remarkPlugins={EXTENSOES} allowedElements={ELEMENTOS} unwrapDisallowed components={DESENHOS}>
        {texto}
      </Markdown>
    </div>
  )
}

function Tabela({ children }: { children?: ReactNode }) {
  return (
    // A larga rola, e o teclado precisa alcançá-la.
    <div className="texto-tabela" tabIndex={useContext(NoTab) ? 0 : -1}>
      <table>{children}</table>
    </div>
  )
}
