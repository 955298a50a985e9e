import { type ConsultaDaOpcao, type LinhasDe, usaDadoDoCliente } from '#shared/atendimento'
import { cortar } from '../formatos/cortar'
import { Botao } from '../pecas/Botao'
import { Escolha } from '../pecas/Campo'
import { colunasQueSeparam, comoTexto, doTexto, rotularLinhasDe, sugerir } from './linhas-de'
import { colunaDeNome } from './useColunas'

type Props = {
  consulta: ConsultaDaOpcao
  /** Nenhuma, enquanto a planilha ou o banco não responde. */
  colunas: string[]
  onMudar: (linhasDe: LinhasDe) => void
}

/** Um cliente nunca recebe a linha de outro, e só o gestor sabe o que separa os dois. */
export function DeQuemSaoAsLinhas({ consulta, colunas, onMudar }: Props) {
  const { linhasDe } = consulta
  if (!usaDadoDoCliente(consulta)) return linhasDe.de === 'a-dizer' && <ATodos onMudar={onMudar} />

  const opcoes = colunasQueSeparam(colunas, consulta)
  const falta = linhasDe.de === 'a-dizer'
  const mostrada = falta ? sugerir(opcoes) : linhasDe
  const sumiu =
    !falta && linhasDe.de === 'pessoa' && colunas.length > 0 && !colunaDeNome(linhasDe.coluna, colunas)
  return (
    <div className="consulta-de-quem">
      <Escolha
        key={opcoes.join()}
        rotulo="O que separa um cliente do outro"
        valor={comoTexto(mostrada)}
        opcoes={[
          ...(mostrada.de === 'a-dizer' ? ['a-dizer'] : []),
          ...new Set(opcoes.map((coluna) => comoTexto({ de: 'pessoa', coluna }))),
          'todos',
        ]}
        rotular={(texto) => rotularLinhasDe(doTexto(texto))}
        mudar={(texto) => onMudar(doTexto(texto))}
        dica={oQueAcontece(mostrada)}
      />
      {falta && (
        <p className="nota aviso">
          {mostrada.de === 'pessoa' ? 'Confirme, ou escolha outra coluna.' : 'Escolha uma coluna.'} Até lá,
          quem tiver mais de uma linha vai para uma pessoa.
        </p>
      )}
      {falta && mostrada.de === 'pessoa' && <Botao fazer={() => onMudar(mostrada)}>Confirmar</Botao>}
      {sumiu && (
        <p className="nota aviso">
          A coluna {cortar(linhasDe.coluna, 44)} não está mais lá: quem escolher esta opção vai para uma
          pessoa. Escolha outra.
        </p>
      )}
    </div>
  )
}

function ATodos({ onMudar }: Pick<Props, 'onMudar'>) {
  return (
    <div className="consulta-de-quem">
      <p className="nota aviso">
        Todos os clientes recebem as mesmas linhas, como em uma lista de preços. É isso mesmo? Até você
        confirmar, quem escolher esta opção vai para uma pessoa.
      </p>
      <Botao fazer={() => onMudar({ de: 'todos' })}>É isso mesmo</Botao>
    </div>
  )
}

function oQueAcontece(linhasDe: LinhasDe): string {
  if (linhasDe.de === 'todos')
    return 'Serve para preços e horários. Para o que é de um cliente só, escolha a coluna que diz de quem é.'
  if (linhasDe.de === 'a-dizer') return ''
  return `Escolha o que muda de um cliente para o outro, como o nome. Se as linhas achadas tiverem ${cortar(linhasDe.coluna, 44)} diferente, são de várias pessoas, e a conversa vai para alguém da equipe.`
}
