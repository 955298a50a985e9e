/*
 * Edits the query of one menu option: where to look, the order for the Obrela and the parameters
 * to search by. The query comes in through props and each edit sends a whole new one up through
 * onMudar, so what is on screen is what the parent holds. On each render conferirAlvo matches the
 * query against the registered connections, and its result feeds the target list, the notes and
 * the parameters. The parts about whose rows these are, and the test, need a target that was found
 * and that answers with rows.
 */
import {
  type ConsultaDaOpcao,
  FERRAMENTAS_DA_OPCAO,
  TETO_CARACTERES_INSTRUCAO,
  usaDadoDoCliente,
} from '#shared/atendimento'
import type { ConexaoNaTela, PedidoDeRevisao } from '#shared/conexoes'
import type { Ant } from '#shared/obrelas'
import { Campo, Escolha } from '../pecas/Campo'
import { DeQuemSaoAsLinhas } from '../pecas/DeQuemSaoAsLinhas'
import { useColunas } from '../pecas/useColunas'
import { conferirAlvo, rotularAlvo } from './alvo'
import { FERRAMENTAS } from './ferramentas'
import { Notas } from './Notas'
import { aviso } from './nota'
import { notasDoAlvo } from './notas-do-alvo'
import { ParametrosDaConsulta } from './ParametrosDaConsulta'
import { TesteDaOpcao } from './TesteDaOpcao'
import './consulta.css'

/**
 * Appears only when the rows are marked as belonging to a person and nothing in the query ties it
 * to the client.
 */
const PARA_QUEM =
  'Aí há dados de cada cliente, e esta opção não diz de qual: quem a escolher vai para uma pessoa. Diga acima por qual dado dele procurar.'

/** O que uma opção precisa saber do resto da tela para consultar um sistema. */
export type ParaConsultar = {
  conexoes: ConexaoNaTela[]
  atendente: Ant | undefined
  onIrParaConexoes: () => void
  /** Muda o cadastro na hora, e não esta opção. */
  revisar: (pedido: PedidoDeRevisao) => Promise<unknown>
}

type Props = ParaConsultar & {
  consulta: ConsultaDaOpcao
  numero: number
  onMudar: (consulta: ConsultaDaOpcao) => void
}

/** Nunca barra uma edição: avisa de cada caso em que a conversa acabaria com uma pessoa. */
export function FormularioDaConsulta(props: Props) {
  const { consulta, numero, conexoes, atendente, onMudar, onIrParaConexoes, revisar } = props
  const alvo = conferirAlvo(consulta, conexoes)
  // Merges into the query of this render, so two calls in the same event would start from the same
  // copy and the second would undo the first. Fields that change together go in one call, as when
  // a new tool also clears alvo.
  const mudar = (campos: Partial<ConsultaDaOpcao>) => onMudar({ ...consulta, ...campos })
  const { escolhido } = alvo
  const ehPlanilha = alvo.ferramenta.tipo === 'planilha'
  // A hook cannot be called conditionally, so for any other tool it gets undefined instead of
  // being skipped.
  const lidas = useColunas(ehPlanilha ? escolhido : undefined)
  // The fallback is between whole objects: when there is a consulta, its linhasDe counts even if
  // undefined, and the one in conexao is not looked at. With no target found, the empty object
  // leaves it undefined.
  const { linhasDe } = escolhido?.consulta ?? escolhido?.conexao ?? {}
  // Compares with false on purpose: a target with no consulta, or with escrita left undefined,
  // does not count as one that only reads. A spreadsheet needs no such check.
  const respondeComLinhas = escolhido && (ehPlanilha || escolhido.consulta?.escrita === false)
  return (
    <fieldset className="formulario-da-consulta" aria-label={`Consulta da opção ${numero}`}>
      <div className="consulta-alvo">
        <Escolha
          rotulo="Onde consultar"
          valor={consulta.ferramenta}
          opcoes={FERRAMENTAS_DA_OPCAO}
          rotular={(ferramenta) => FERRAMENTAS[ferramenta].rotulo}
          mudar={(ferramenta) => mudar({ ferramenta, alvo: '' })}
        />
        <Escolha
          key={consulta.ferramenta}
          rotulo={`Qual ${alvo.ferramenta.alvo}`}
          valor={alvo.escolhido?.nome ?? alvo.nome}
          opcoes={['', ...new Set(alvo.cadastrados.map(({ nome }) => nome))]}
          rotular={(nome) => rotularAlvo(nome, alvo)}
          mudar={(nome) => mudar({ alvo: nome })}
        />
      </div>
      <Campo
        rotulo="Ordem para a Obrela"
        placeholder="O que buscar (ex.: os próximos horários livres desta semana)"
        // Sempre à vista: o que some enquanto ele digita tira os botões de baixo do lugar.
        dica="Sem ordem, ela decide sozinha o que contar do que achar."
        maxLength={TETO_CARACTERES_INSTRUCAO}
        valor={consulta.instrucao}
        mudar={(instrucao) => mudar({ instrucao })}
      />
      <Notas notas={notasDoAlvo(alvo, atendente)} onIrParaConexoes={onIrParaConexoes} />
      <ParametrosDaConsulta
        alvo={alvo}
        colunas={lidas}
        parametros={consulta.parametros}
        onMudar={(parametros) => mudar({ parametros })}
      />
      {respondeComLinhas && (
        <DeQuemSaoAsLinhas
          key={escolhido.nome}
          conexao={escolhido.conexao}
          consulta={escolhido.consulta}
          colunas={lidas.colunas}
          revisar={revisar}
        />
      )}
      {respondeComLinhas && linhasDe?.de === 'pessoa' && !usaDadoDoCliente(consulta) && (
        <Notas notas={[aviso(PARA_QUEM)]} />
      )}
      {respondeComLinhas && atendente && (
        <TesteDaOpcao consulta={consulta} obrelaId={atendente.id} linhasDe={linhasDe} />
      )}
    </fieldset>
  )
}
