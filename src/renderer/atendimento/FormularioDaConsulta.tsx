import { type ConsultaDaOpcao, FERRAMENTAS_DA_OPCAO, TETO_CARACTERES_INSTRUCAO } from '#shared/atendimento'
import type { ConexaoNaTela } from '#shared/conexoes'
import type { Ant } from '#shared/obrelas'
import { Campo, Escolha } from '../pecas/Campo'
import { conferirAlvo, rotularAlvo } from './alvo'
import { DeQuemSaoAsLinhas } from './DeQuemSaoAsLinhas'
import { FERRAMENTAS } from './ferramentas'
import { mudarConsulta } from './linhas-de'
import { Notas } from './Notas'
import { notasDoAlvo } from './notas-do-alvo'
import { ParametrosDaConsulta } from './ParametrosDaConsulta'
import { TesteDaOpcao } from './TesteDaOpcao'
import { NENHUMA, useColunas } from './useColunas'
import './consulta.css'

/** O que uma opção precisa saber do resto da tela para consultar um sistema. */
export type ParaConsultar = {
  conexoes: ConexaoNaTela[]
  atendente: Ant | undefined
  onIrParaConexoes: () => void
}

type Props = ParaConsultar & {
  consulta: ConsultaDaOpcao
  numero: number
  onMudar: (consulta: ConsultaDaOpcao) => void
}

/** Nunca barra uma edição: avisa de cada caso em que a conversa acabaria com uma pessoa. */
export function FormularioDaConsulta(props: Props) {
  const { consulta, numero, conexoes, atendente, onMudar, onIrParaConexoes } = props
  const alvo = conferirAlvo(consulta, conexoes)
  const mudar = (campos: Partial<ConsultaDaOpcao>) => onMudar(mudarConsulta(consulta, campos))
  const lidas = useColunas(alvo)
  const ehPlanilha = alvo.ferramenta.tipo === 'planilha'
  const { escolhido } = alvo
  const { escrita, parametros = [] } = escolhido?.consulta ?? {}
  const procuraAlgo = parametros.every(({ nome }) => consulta.parametros.some((campo) => campo.nome === nome))
  const respondeComLinhas = escolhido && (ehPlanilha || (escrita === false && procuraAlgo))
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
        colunas={ehPlanilha ? lidas : NENHUMA}
        parametros={consulta.parametros}
        onMudar={(parametros) => mudar({ parametros })}
      />
      {respondeComLinhas && (
        <DeQuemSaoAsLinhas
          consulta={consulta}
          colunas={lidas.colunas}
          onMudar={(linhasDe) => mudar({ linhasDe })}
        />
      )}
      {respondeComLinhas && atendente && <TesteDaOpcao consulta={consulta} obrelaId={atendente.id} />}
    </fieldset>
  )
}
