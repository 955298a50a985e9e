import { useRef } from 'react'
import { MINUTOS_DO_FEED } from '#shared/numeros'
import { type CandidatoAoPiloto, type ContatoDoPiloto, TETO_CONTATOS_PILOTO } from '#shared/piloto'
import { quandoCurto } from '../formatos/tempo'
import { Botao } from '../pecas/Botao'
import { useLeitura } from '../pecas/useLeitura'
import type { Passes } from '../pecas/usePasses'
import { Devolver } from './Devolver'
import { type Endereco, identidade, identidadeNaTela } from './liberados'

type Props = {
  contatos: ContatoDoPiloto[]
  cheia: boolean
  ocupado: boolean
  passes: Passes
  liberar: (quem: Endereco) => void
}

export function QuemEscreveu(props: Props) {
  const { contatos } = props
  const { valor, lendo, falhou, reler } = useLeitura({
    ler: async () => ({ escreveram: await talvim.piloto.numerosDoFeed(), liberados: contatos }),
    soAPedido: true,
    rastro: '[piloto] não consegui ler quem escreveu',
  })
  // Esta lista só é relida a pedido: sozinha, ela acompanha quem entrou na dos liberados ou saiu dela.
  const agora = contatos.map(identidade)
  const saiuAlguem = valor?.liberados.some((contato) => !agora.includes(identidade(contato)))
  const estaLiberado = (quem: CandidatoAoPiloto) =>
    (quem.liberado && !saiuAlguem) ||
    agora.includes(identidade(quem)) ||
    contatos.some(({ chatId }) => chatId === quem.chatId)
  const convite = valor || falhou ? 'Atualizar a lista' : 'Ver quem escreveu agora'
  return (
    <div className="assunto embutido">
      <div className="botoes">
        <Botao travado={lendo} fazer={reler}>
          {lendo ? 'Buscando...' : convite}
        </Botao>
        <p className="nota">
          É o jeito mais fácil: a pessoa escreve para a empresa, e você a libera aqui. Mostra quem escreveu
          nos últimos {MINUTOS_DO_FEED} minutos.
        </p>
      </div>
      {falhou && !lendo && (
        <p className="aviso" role="alert">
          Não consegui ler quem escreveu agora. Você ainda pode liberar digitando o número.
        </p>
      )}
      {!falhou && valor?.escreveram.length === 0 && (
        <p className="vazio" role="status">
          Ninguém escreveu nos últimos {MINUTOS_DO_FEED} minutos (ou só chegou mensagem de grupo, que não pode
          ser liberada). Peça para a pessoa do teste mandar um "oi" e clique em Atualizar.
        </p>
      )}
      {!falhou && valor && valor.escreveram.length > 0 && (
        <>
          <ul className="painel-linhas" aria-label="Quem escreveu agora">
            {valor.escreveram.map((quem) => (
              <Candidato key={quem.chatId} quem={quem} liberado={estaLiberado(quem)} {...props} />
            ))}
          </ul>
          <p className="nota">
            O nome é o que a pessoa escolheu no WhatsApp dela: confira o número antes de liberar.
          </p>
          <p className="nota">
            Na sua lista fica só o número, com o apelido que você escrever no campo acima.
          </p>
        </>
      )}
    </div>
  )
}

type DoCandidato = Omit<Props, 'contatos'> & { quem: CandidatoAoPiloto; liberado: boolean }

function Candidato({ quem, liberado, passes, cheia, ocupado, liberar }: DoCandidato) {
  const linha = useRef<HTMLLIElement>(null)
  const dica = cheia
    ? `A lista já tem ${TETO_CONTATOS_PILOTO} números.`
    : 'Liberar este número para as Obrelas atenderem'
  return (
    <li ref={linha} tabIndex={-1} className="pouso">
      <code>{identidadeNaTela(quem)}</code>
      <span className="nota painel-item">
        <bdi>{quem.nome || 'sem nome no WhatsApp'}</bdi> · escreveu {quandoCurto(quem.quando)}
      </span>
      {liberado ? (
        <>
          <span className="etiqueta">já liberado</span>
          <Devolver quem={quem} passes={passes} focarLinha={() => linha.current?.focus()} />
        </>
      ) : (
        <Botao
          aria-label={`Liberar ${identidadeNaTela(quem)}`}
          title={dica}
          travado={ocupado || cheia}
          fazer={() => {
            linha.current?.focus()
            liberar(quem)
          }}
        >
          Liberar
        </Botao>
      )}
    </li>
  )
}
