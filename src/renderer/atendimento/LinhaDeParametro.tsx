/*
 * Edits one parameter of a query: its name and where its value comes from. The name is picked from
 * the columns when there are any and typed otherwise, and the source decides whether a second
 * field appears, for a fixed value or for a question. Changes go up as partial parameters, and the
 * notes arrive ready from the parent, which can compare this parameter with its siblings.
 */
import {
  type OrigemDoParametro,
  type ParametroDaOpcao,
  TETO_CARACTERES_FRASE,
  TETO_CARACTERES_VALOR,
  TETO_NOME_PARAMETRO,
} from '#shared/atendimento'
import { Botao } from '../pecas/Botao'
import { Campo, Escolha } from '../pecas/Campo'
import { colunaDeNome } from '../pecas/useColunas'
import type { Ferramenta } from './ferramentas'
import { Notas } from './Notas'
import type { Nota } from './nota'

type De = OrigemDoParametro['de']

/**
 * Gives each source its label and its blank starting value, in the order the picker shows.
 * Changing the source replaces origem whole, so a question already written is lost on moving to a
 * fixed value. These blanks are shared by all rows and must not be mutated; the fields below copy
 * origem before changing it.
 */
const ORIGENS: Record<De, { rotulo: string; nova: OrigemDoParametro }> = {
  contato: { rotulo: 'o número de quem escreveu', nova: { de: 'contato' } },
  fixo: { rotulo: 'um valor fixo, meu', nova: { de: 'fixo', valor: '' } },
  resposta: { rotulo: 'o app pergunta ao cliente', nova: { de: 'resposta', pergunta: '' } },
  'texto-livre': { rotulo: 'a Obrela tira da frase do cliente', nova: { de: 'texto-livre' } },
}

type Props = {
  parametro: ParametroDaOpcao
  numero: number
  ferramenta: Ferramenta
  /** As da planilha, para ele escolher em vez de escrever; nenhuma, se não for uma ou se ela não abrir. */
  colunas: string[]
  /**
   * Shown under the fields and never used to block an edit.
   */
  notas: Nota[]
  onMudar: (campos: Partial<ParametroDaOpcao>) => void
  onRemover: () => void
}

export function LinhaDeParametro({
  parametro,
  numero,
  ferramenta,
  colunas,
  notas,
  onMudar,
  onRemover,
}: Props) {
  const { nome, origem } = parametro
  const palavras = ferramenta.parametro
  // Ends the labels of the name, source, value and question fields, so that a screen reader can
  // tell rows apart: in the second row, all of them end in 2.
  const deQual = `${palavras.doNome} ${numero}`
  // With columns at hand, the Set drops repeated headers and the empty entry lets the name go back
  // to unchosen. The value tries the match from colunaDeNome first and then the name as stored, so
  // a name that matches no column is not rewritten just by being drawn.
  return (
    <li className="parametro">
      <div className="parametro-topo">
        {colunas.length > 0 ? (
          <Escolha
            rotulo={`Nome ${deQual}`}
            rotuloOculto
            valor={colunaDeNome(nome, colunas) ?? nome}
            opcoes={['', ...new Set(colunas)]}
            rotular={(coluna) => coluna || 'Escolha a coluna...'}
            mudar={(nome) => onMudar({ nome })}
          />
        ) : (
          <Campo
            className="parametro-nome"
            rotulo={`Nome ${deQual}`}
            rotuloOculto
            placeholder={`${palavras.nome} (ex.: ${palavras.exemplo})`}
            title={`Até ${TETO_NOME_PARAMETRO} caracteres`}
            spellCheck={false}
            maxLength={TETO_NOME_PARAMETRO}
            valor={nome}
            mudar={(nome) => onMudar({ nome })}
          />
        )}
        <Escolha
          rotulo={`Origem ${deQual}`}
          rotuloOculto
          valor={origem.de}
          opcoes={Object.values(ORIGENS).map(({ nova }) => nova.de)}
          rotular={(de) => ORIGENS[de].rotulo}
          mudar={(de) => onMudar({ origem: ORIGENS[de].nova })}
        />
        <Botao
          className="link perigo"
          title="Tirar este parâmetro da opção"
          aria-label={`Remover ${palavras.nome} ${numero}`}
          fazer={onRemover}
        >
          Remover
        </Botao>
      </div>
      {origem.de === 'fixo' && (
        <Campo
          rotulo={`Valor ${deQual}`}
          rotuloOculto
          placeholder="o valor, exatamente como o cadastro espera"
          maxLength={TETO_CARACTERES_VALOR}
          valor={origem.valor}
          mudar={(valor) => onMudar({ origem: { ...origem, valor } })}
        />
      )}
      {origem.de === 'resposta' && (
        <Campo
          rotulo={`Pergunta ${deQual}`}
          rotuloOculto
          placeholder="A pergunta que o app manda (ex.: Qual é o seu CPF?)"
          maxLength={TETO_CARACTERES_FRASE}
          valor={origem.pergunta}
          mudar={(pergunta) => onMudar({ origem: { ...origem, pergunta } })}
        />
      )}
      <Notas notas={notas} />
    </li>
  )
}
