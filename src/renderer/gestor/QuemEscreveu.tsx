import { type RefObject, useRef } from 'react'
import type { CandidatoAGestor } from '#shared/gestor'
import { numeroLegivel } from '#shared/numeros'
import { TELAS } from '#shared/telas'
import { AntLoader } from '../desenhos/AntLoader'
import { quandoCurto } from '../formatos/tempo'
import { Botao } from '../pecas/Botao'
import { Cartao } from '../pecas/Cartao'
import { useLeitura } from '../pecas/useLeitura'

/** Com o reconhecimento desligado, `reconhecendo` é falso: a linha dele ainda precisa do clique que o liga. */
type Props = { reconhecendo: boolean; souEu: (quem: CandidatoAGestor) => void; naoSouEu: () => void }

export function QuemEscreveu(props: Props) {
  const lista = useRef<HTMLUListElement>(null)
  const mostradas = useRef<CandidatoAGestor[]>([])
  const { valor, lendo, falhou, reler } = useLeitura({
    ler: async () => {
      const lidas = await talvim.gestor.chatsDoFeed()
      const comOMouse = lista.current?.matches(':hover')
      mostradas.current = comOMouse ? semMudarDeLugar(lidas, mostradas.current) : lidas
      return mostradas.current
    },
    relerCom: (ouvinte) => {
      // Todo cadastro gravado avisa por aqui, e com ele muda quem "é você".
      const pararDeOuvir = talvim.on.antsChanged(ouvinte)
      const pararDeEsperar = talvim.on.message(
        () => mostradas.current.some(({ ehVoce }) => ehVoce) || ouvinte(),
      )
      return () => {
        pararDeOuvir()
        pararDeEsperar()
      }
    },
    rastro: '[gestor] não consegui ler quem escreveu no WhatsApp',
  })
  const atualizar = (
    <Botao className="link" travado={lendo} fazer={reler}>
      {lendo ? 'lendo...' : 'atualizar'}
    </Botao>
  )
  return (
    <Cartao embutido nivel={3} titulo="Quem escreveu no WhatsApp" acao={atualizar}>
      <p className="nota">
        Escreva do seu celular para o WhatsApp da empresa e clique em "Sou eu" na sua mensagem.
      </p>
      {falhou ? (
        <p className="aviso" role="alert">
          Não consegui ler quem escreveu agora. Você ainda pode digitar o número abaixo.
        </p>
      ) : (
        <Linhas lista={lista} linhas={valor} {...props} />
      )}
    </Cartao>
  )
}

/** "Sou eu" em um cliente faria dele o gestor: com o mouse na lista, quem chega entra no fim. */
function semMudarDeLugar(lidas: CandidatoAGestor[], antes: CandidatoAGestor[]): CandidatoAGestor[] {
  const lugar = ({ chatId }: CandidatoAGestor) => {
    const posicao = antes.findIndex((quem) => quem.chatId === chatId)
    return posicao < 0 ? antes.length : posicao
  }
  return lidas.toSorted((a, b) => lugar(a) - lugar(b))
}

type DasLinhas = Props & { lista: RefObject<HTMLUListElement | null>; linhas: CandidatoAGestor[] | undefined }

function Linhas({ lista, linhas, ...props }: DasLinhas) {
  if (!linhas) return <AntLoader label="Lendo quem escreveu..." />
  if (linhas.length === 0) {
    return (
      <p className="vazio">
        Ninguém escreveu no WhatsApp da empresa há pouco. <strong>Mande uma mensagem</strong> do seu celular
        para o número da empresa, e a sua linha aparece aqui. Se esse número ainda não está conectado, comece
        pelo canal WhatsApp do {TELAS.obreleiro}.
      </p>
    )
  }
  return (
    <ul ref={lista} className="painel-linhas" aria-label="Quem escreveu no WhatsApp">
      {linhas.map((quem) => (
        <Linha key={quem.chatId} quem={quem} {...props} />
      ))}
    </ul>
  )
}

function Linha({ quem, reconhecendo, souEu, naoSouEu }: Props & { quem: CandidatoAGestor }) {
  const linha = useRef<HTMLLIElement>(null)
  const nome = quem.nome || 'sem nome'
  const telefone = quem.numero ? numeroLegivel(quem.numero) : 'sem telefone visível'
  const reconhecido = quem.ehVoce && reconhecendo

  // O botão apertado dá lugar ao outro, e levaria o foco junto.
  const naLinha = (fazer: () => void) => () => {
    linha.current?.focus()
    fazer()
  }
  return (
    <li ref={linha} tabIndex={-1} className="pouso">
      <span className="painel-item">
        <strong>
          <bdi>{nome}</bdi>
        </strong>{' '}
        · {telefone} — escreveu {quandoCurto(quem.quando)}{' '}
        {quem.escreveu && <q className="nota">{quem.escreveu}</q>}
      </span>
      {reconhecido && (
        <>
          <span className="sucesso">é você ✓</span>
          <Botao className="link" aria-label={`Não sou eu: ${nome}, ${telefone}`} fazer={naLinha(naoSouEu)}>
            Não sou eu
          </Botao>
        </>
      )}
      {quem.ehDaEmpresa && <span className="nota">número da empresa</span>}
      {!reconhecido && !quem.ehDaEmpresa && (
        <Botao aria-label={`Sou eu: ${nome}, ${telefone}`} fazer={naLinha(() => souEu(quem))}>
          Sou eu
        </Botao>
      )}
    </li>
  )
}
