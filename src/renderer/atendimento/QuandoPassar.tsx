import type { GatilhosDoRoteiro } from '#shared/atendimento'
import { TELAS } from '#shared/telas'
import { Caixa } from '../pecas/Caixa'
import { Escolha } from '../pecas/Campo'
import { Cartao } from '../pecas/Cartao'
import { CampoPalavras } from './CampoPalavras'
import type { DoRoteiro } from './roteiro'

const CONTAGENS = [1, 2, 3, 4, 5]
const SEM_CONTAR = 'nunca'

const depoisDe = (n: number): string => [SEM_CONTAR, 'na primeira'][n] ?? `depois de ${n}`
const vezes = (n: number): string => [SEM_CONTAR, '1 vez'][n] ?? `${n} vezes`

export function QuandoPassar({ roteiro: { gatilhos }, deQualNumero, mudar }: DoRoteiro) {
  const mudarGatilhos = (campos: Partial<GatilhosDoRoteiro>) =>
    mudar({ gatilhos: { ...gatilhos, ...campos } })
  return (
    <Cartao titulo="Quando passar para uma pessoa" etiqueta={deQualNumero}>
      <p className="nota">
        Quando o menu não resolve, o cliente passa a falar com uma pessoa, pelo WhatsApp da empresa. O que ele
        escreve em pedaços conta uma vez, e um "obrigado" não conta. O que ele escreve depois de uma resposta,
        ou do que você lhe mandou, fica para você, em {TELAS.equipe}. Para voltar às opções, ele escreve
        "menu".
      </p>
      <Escolha
        emLinha
        rotulo="Escreveu algo que não é uma opção"
        valor={gatilhos.semCasar}
        opcoes={CONTAGENS}
        rotular={depoisDe}
        mudar={(semCasar) => mudarGatilhos({ semCasar })}
      />
      <Escolha
        emLinha
        rotulo="Repetiu a mesma pergunta"
        valor={gatilhos.repetida}
        opcoes={CONTAGENS}
        rotular={vezes}
        mudar={(repetida) => mudarGatilhos({ repetida })}
      />
      <div className="atendimento-grupo">
        <CampoPalavras palavras={gatilhos.palavras} onMudar={(palavras) => mudarGatilhos({ palavras })} />
        <p className="nota">
          Acentos e maiúsculas não fazem diferença. A palavra precisa estar inteira: "pessoal" não conta como
          "pessoa".
        </p>
      </div>
      <Caixa tom="neutro" titulo="Também vai para uma pessoa:">
        <ul>
          <li>quem escolhe uma opção marcada como "Passar para uma pessoa";</li>
          <li>toda conversa, se o menu estiver ligado e sem nenhuma opção;</li>
          <li>quem pediu algo que não deu para consultar. O motivo aparece em {TELAS.relatorios}.</li>
        </ul>
      </Caixa>
    </Cartao>
  )
}
