import { useContext, useEffect, useLayoutEffect, useRef } from 'react'
import {
  aindaEspera,
  type Decisao,
  type DestinoDaDecisao,
  deOndeVeio,
  ESCREVEU_DE_NOVO,
  type EstadoDoDestino,
  type OQueEspera,
  quemEspera,
} from '#shared/decisoes'
import type { HillMessage } from '#shared/mensagens'
import { Mascote } from '../desenhos/Mascote'
import { quandoCurto } from '../formatos/tempo'
import { avisarFalha } from '../pecas/avisos'
import { Botao } from '../pecas/Botao'
import { iconeDoArquivo } from './arquivos'
import { NoTab } from './no-tab'
import './decisao.css'

export const NAO_RESPONDI = 'Não consegui fazer isso agora. Tente de novo.'

const COMO_ESTA: Record<EstadoDoDestino, string> = {
  saindo: 'mandando…',
  saiu: 'saiu',
  incerto: 'não sei se chegou: confira no celular da empresa',
  'nao-foi': 'não vai',
  'ja-cuidou': 'não vai: você já cuidou dessa conversa',
}

const EM_LISTA = new Intl.ListFormat('pt-BR')

export type AcoesDoCartao = {
  abrirArquivo?: (caminho: string) => void
  /** Acompanha se ele está à vista enquanto espera. */
  vigiarCartao?: (id: string, cartao: HTMLElement) => () => void
}

type Props = { mensagem: HillMessage; decisao: Decisao; acoes: AcoesDoCartao }

/** Enquanto está à vista, a faixa de cima não o leva até lá. */
export function useVigiado<Onde extends HTMLElement>(id: string, { vigiarCartao }: AcoesDoCartao) {
  const aqui = useRef<Onde>(null)
  useEffect(() => (aqui.current ? vigiarCartao?.(id, aqui.current) : undefined), [id, vigiarCartao])
  return aqui
}

/** O que só ele solta. Ocupa a coluna toda, com uma faixa e botões: nada que ela escreva chega a isto. */
export function CartaoDaDecisao(props: Props) {
  return aindaEspera(props.decisao) ? <Aberto {...props} /> : <Decidido {...props} />
}

function Aberto({ mensagem: { id, text, createdAt }, decisao, acoes }: Props) {
  const { oQue, destinos, escreveuEm, naoPerguntarMais } = decisao
  const vao = quemEspera(decisao)
  const porDecidir = destinos.filter(({ estado }) => !estado)
  const saindo = destinos.some(({ estado }) => estado === 'saindo')
  const cartao = useVigiado<HTMLElement>(id, acoes)
  useLayoutEffect(() => {
    const aqui = cartao.current
    return () => {
      // O botão apertado sai com a pergunta, e levaria o foco de quem usa o teclado.
      if (aqui?.contains(document.activeElement))
        aqui.closest<HTMLElement>('[data-mensagem]')?.focus({ preventScroll: true })
    }
  }, [])

  const fazer = (gesto: Promise<unknown>) => gesto.catch(avisarFalha(NAO_RESPONDI))
  const responder = (sim: boolean) => fazer(talvim.decisoes.responder(id, sim))
  const alternar = ({ para, slot, fora }: DestinoDaDecisao) =>
    fazer(talvim.decisoes.deixarDeFora(id, para, slot, !fora))

  return (
    <article ref={cartao} className="decisao" aria-label={`O Talvim pergunta: ${text}`}>
      <header className="decisao-faixa">
        <Mascote />
        <strong>O Talvim pergunta</strong>
        <time dateTime={createdAt}>{quandoCurto(createdAt)}</time>
      </header>
      <div className="decisao-corpo">
        <p className="decisao-titulo">{text}</p>
        <OQueE decisao={decisao} acoes={acoes} />
        {escreveuEm && <p className="aviso">{ESCREVEU_DE_NOVO}</p>}
        {destinos.length > 0 && (
          <fieldset>
            <legend>Para</legend>
            <ul>
              {destinos.map((destino) => (
                <Destino
                  key={`${destino.slot} ${destino.para}`}
                  destino={destino}
                  soEle={vao.length === 1 && vao[0] === destino}
                  alternar={porDecidir.length > 1 && !saindo ? () => alternar(destino) : undefined}
                />
              ))}
            </ul>
          </fieldset>
        )}
        {naoPerguntarMais !== undefined && (
          <label>
            <input
              type="checkbox"
              checked={naoPerguntarMais}
              disabled={saindo}
              onChange={() => fazer(talvim.decisoes.naoPerguntarMais(id, !naoPerguntarMais))}
            />
            <span>
              E, de agora em diante, ela avisa {EM_LISTA.format(vao.map(({ nome }) => nome))} sem perguntar a
              você, também por causa da mensagem de um cliente
            </span>
          </label>
        )}
        <div className="botoes decisao-botoes">
          <Botao className="botao primario" travado={saindo} fazer={() => responder(true)}>
            {oQue.tipo === 'ordem' ? 'Gravar' : saindo ? 'Mandando…' : mandarPara(vao, porDecidir)}
          </Botao>
          <Botao travado={saindo} fazer={() => responder(false)}>
            Não
          </Botao>
        </div>
      </div>
    </article>
  )
}

const mandarPara = (vao: DestinoDaDecisao[], porDecidir: DestinoDaDecisao[]): string =>
  vao.length === porDecidir.length ? 'Mandar' : `Mandar para ${vao.length}`

type PropsDoDestino = {
  destino: DestinoDaDecisao
  /** Sem ele, não iria a ninguém: é o que faz o "Não". */
  soEle: boolean
  /** Ausente quando não há quem deixar de fora. */
  alternar: (() => void) | undefined
}

function Destino({ destino: { nome, fora, estado, falha }, soEle, alternar }: PropsDoDestino) {
  return (
    <li>
      {alternar && !estado ? (
        <label>
          <input type="checkbox" checked={!fora} disabled={soEle} onChange={alternar} />
          <span>{nome}</span>
        </label>
      ) : (
        nome
      )}
      {estado && <span className="secundario"> · {COMO_ESTA[estado]}</span>}
      {falha && (
        <p className="erro" role="alert">
          Não saiu: {falha}
        </p>
      )}
    </li>
  )
}

function Decidido({ decisao, acoes }: Props) {
  const tabIndex = useContext(NoTab) ? 0 : -1
  return (
    <div className="decisao-quieta">
      <p>{decisao.desfecho}</p>
      <details>
        <summary tabIndex={tabIndex}>Ver o que era</summary>
        <OQueE decisao={decisao} acoes={acoes} />
      </details>
    </div>
  )
}

export function OQueE({ decisao, acoes }: Omit<Props, 'mensagem'>) {
  return (
    <>
      {decisao.porCausaDe && <p>{deOndeVeio(decisao)}</p>}
      <Conteudo oQue={decisao.oQue} acoes={acoes} />
    </>
  )
}

/** Letra por letra, sem marcas: é assim que sai. */
function Conteudo({ oQue, acoes }: { oQue: OQueEspera; acoes: AcoesDoCartao }) {
  if (oQue.tipo !== 'arquivo')
    return <p className="decisao-texto">{oQue.tipo === 'texto' ? oQue.texto : oQue.ordem}</p>
  const { nome, caminho, legenda, comDadoDaEmpresa, deUmCliente } = oQue
  return (
    <>
      <button
        type="button"
        className="mensagem-arquivo"
        title={`Abrir ${nome}`}
        onClick={() => acoes.abrirArquivo?.(caminho)}
      >
        <span aria-hidden="true">{iconeDoArquivo(nome)}</span>
        <span>{nome}</span>
        <small>Abrir</small>
      </button>
      {legenda && <p className="decisao-texto">{legenda}</p>}
      {comDadoDaEmpresa && <p className="aviso">Ele tem dados da empresa. Abra-o antes de mandar.</p>}
      {deUmCliente && (
        <p className="aviso">Ele pode trazer o que um cliente escreveu. Abra-o antes de mandar.</p>
      )}
    </>
  )
}
