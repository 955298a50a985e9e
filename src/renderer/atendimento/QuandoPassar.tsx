import type { GatilhosDoRoteiro } from '#shared/atendimento'
import { TELAS } from '#shared/telas'
import { Caixa } from '../pecas/Caixa'
import { Escolha } from '../pecas/Campo'
import { Cartao } from '../pecas/Cartao'
import { CampoPalavras } from './CampoPalavras'
import type { DoRoteiro } from './roteiro'

const CONTAGENS = [1, 2, 3, 4, 5]
const SEM_CONTAR = 'nunca por contagem'

const depoisDe = (n: number): string => [SEM_CONTAR, 'na primeira'][n] ?? `depois de ${n}`
const vezes = (n: number): string => [SEM_CONTAR, '1 vez'][n] ?? `${n} vezes`

export function QuandoPassar({ roteiro: { gatilhos }, deQualNumero, mudar }: DoRoteiro) {
  const mudarGatilhos = (campos: Partial<GatilhosDoRoteiro>) =>
    mudar({ gatilhos: { ...gatilhos, ...campos } })
  return (
    <Cartao titulo="Quando passar para uma pessoa" etiqueta={deQualNumero}>
      <p className="nota">
        Quem decide isto é o app, contando, e não a Obrela achando que o cliente ficou satisfeito. Satisfação
        é avaliação dela — e este produto já viu o modelo inventar motivo quando uma ferramenta falhou.
      </p>
      <Escolha
        emLinha
        rotulo="Mensagens que não casaram com opção"
        valor={gatilhos.semCasar}
        opcoes={CONTAGENS}
        rotular={depoisDe}
        mudar={(semCasar) => mudarGatilhos({ semCasar })}
      />
      <Escolha
        emLinha
        rotulo="Mesma pergunta repetida"
        valor={gatilhos.repetida}
        opcoes={CONTAGENS}
        rotular={vezes}
        mudar={(repetida) => mudarGatilhos({ repetida })}
      />
      <div className="atendimento-grupo">
        <CampoPalavras palavras={gatilhos.palavras} onMudar={(palavras) => mudarGatilhos({ palavras })} />
        <p className="nota">
          O app compara sem acento, sem maiúscula e por palavra inteira: "pessoa" não casa dentro de
          "pessoal", e um número nunca casa uma palavra.
        </p>
      </div>
      <Caixa tom="neutro" titulo="Sempre vale, sem configuração:">
        <ul>
          <li>a opção do menu marcada como "passar para uma pessoa";</li>
          <li>o menu vazio: com o atendimento ligado e nenhuma opção, toda conversa vai para uma pessoa;</li>
          <li>
            conversa que já está com uma pessoa não volta sozinha para a Obrela antes do prazo — só você pode
            devolvê-la antes, no {`${TELAS.obreleiro};`}
          </li>
          <li>
            o que o app não conseguiu fazer (conexão fora do ar, arquivo sumido) não vira desculpa inventada:
            vai para uma pessoa e aparece no relatório.
          </li>
        </ul>
      </Caixa>
    </Cartao>
  )
}
