/*
 * Shows the first message of the menu as the client would read it, along with the reasons why it
 * may not go out or may lack an option. The text is not put together here: it is requested through
 * talvim after a short pause in the edits. When no option makes it into the menu, a notice takes
 * the place of the message and nothing is requested.
 */
import { useEffect, useId } from 'react'
import type { Roteiro } from '#shared/atendimento'
import { TELAS } from '#shared/telas'
import { irATela } from '../pecas/ir-a-tela'
import { Lido } from '../pecas/Lido'
import { useLeitura } from '../pecas/useLeitura'
import { contarIncompletas, contarNoMenu } from './menu'
import { TextoDoWhatsApp } from './TextoDoWhatsApp'
import './previa-do-menu.css'

const SEM_RODAR = 'O menu não está atendendo: por enquanto, ninguém recebe esta mensagem.'
const SEM_ATENDENTE =
  'Ninguém recebe esta mensagem ainda: falta escolher, em "Quem atende", a Obrela que se apresenta nela.'

type Props = { roteiro: Roteiro; roda: boolean }

export function PreviaDoMenu({ roteiro, roda }: Props) {
  // Ties the heading to the balloon further down, which uses it as its accessible name.
  const titulo = useId()
  // Shown only beside a preview. If no option is complete, the notice about the empty menu appears
  // instead and this count is not used.
  const incompletas = contarIncompletas(roteiro.opcoes)
  return (
    <div className="previa">
      <h3 id={titulo}>Prévia — é isto que o cliente lê</h3>
      {contarNoMenu(roteiro.opcoes) === 0 ? (
        <p className="nota aviso">
          {roda
            ? 'Menu vazio: ninguém recebe menu, e toda mensagem que chegar é passada para uma pessoa.'
            : 'O menu está vazio e não está atendendo: nada muda no seu WhatsApp.'}
        </p>
      ) : (
        <>
          <PrimeiraMensagemDoMenu roteiro={roteiro} titulo={titulo} />
          <SemNomeDaEmpresa saudacao={roteiro.saudacao} />
          <p className="nota">
            {!roda && `${roteiro.obrelaId ? SEM_RODAR : SEM_ATENDENTE} `}
            Quando o menu volta na mesma conversa, vai sem a saudação e sem o aviso.
          </p>
          {incompletas > 0 && <p className="nota aviso">{foraDoMenu(incompletas)}</p>}
        </>
      )}
    </div>
  )
}

/**
 * In milliseconds, counted from the last change.
 */
const PAUSA_ANTES_DA_PREVIA = 200

/** O texto vem de quem o envia: a saudação padrão, os nomes e os cortes são os de verdade. */
function PrimeiraMensagemDoMenu({ roteiro, titulo }: { roteiro: Roteiro; titulo: string }) {
  const leitura = useLeitura({
    ler: () => talvim.atendimento.previa(roteiro),
    rastro: '[atendimento] não consegui montar a prévia do menu',
    soAPedido: true,
  })
  // Taken out of leitura so that the effect depends on this function and not on the whole object.
  const { reler } = leitura
  // A cada tecla, o pedido atrasaria a pintura, e o React larga a 51ª mudança que não espera por ela.
  useEffect(() => {
    // Each change of roteiro clears the timer before it and starts another. With edits at 0, 100
    // and 250 ms, the first two timers are cancelled and a single request leaves at 450 ms.
    const pausa = setTimeout(reler, PAUSA_ANTES_DA_PREVIA)
    return () => clearTimeout(pausa)
  }, [roteiro, reler])
  return (
    <Lido leitura={leitura} espera="Montando a prévia..." falha="Não consegui montar a prévia.">
      {(texto) => (
        <section className="previa-balao" aria-labelledby={titulo}>
          <p>
            <TextoDoWhatsApp texto={texto} />
          </p>
        </section>
      )}
    </Lido>
  )
}

/** A saudação vazia também o diz: o cliente recebe a padrão. */
function SemNomeDaEmpresa({ saudacao }: Pick<Roteiro, 'saudacao'>) {
  const { valor: empresa } = useLeitura({
    ler: talvim.empresa.obter,
    rastro: '[atendimento] não consegui ler o nome da empresa',
  })
  // True for a greeting of blanks only, as well as for one that contains {empresa}. A greeting
  // that leaves the name out does not need the warning.
  const citada = !saudacao.trim() || saudacao.includes('{empresa}')
  // undefined means there is no reading to go by, so nothing is said. null gets past that test and
  // counts as a missing name, just like a name made of blanks, and both bring up the warning.
  if (!citada || empresa === undefined || empresa?.nome.trim()) return null
  return (
    <p className="nota aviso">
      O cliente lê "nossa empresa" porque falta o nome da sua. Escreva-o em{' '}
      <button type="button" className="link" onClick={() => irATela({ tela: 'empresa' })}>
        {TELAS.empresa}
      </button>
      .
    </p>
  )
}

/**
 * Called only with a count above zero; one option gets its own sentence because the verbs and
 * pronouns change too.
 */
const foraDoMenu = (quantas: number): string =>
  quantas === 1
    ? 'Uma opção ficou fora do menu: falta a resposta, ou falta escolher o que ela consulta. Ela fica guardada aqui, e o cliente não a vê.'
    : `${quantas} opções ficaram fora do menu: falta a resposta, ou falta escolher o que elas consultam. Elas ficam guardadas aqui, e o cliente não as vê.`
