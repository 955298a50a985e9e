import { Fragment, useState } from 'react'
import { roteiroDoNumero } from '#shared/atendimento'
import type { ConexaoNaTela } from '#shared/conexoes'
import { type NumeroWhatsApp, SLOT_PADRAO } from '#shared/numeros'
import type { Ant } from '#shared/obrelas'
import { Cartao } from '../pecas/Cartao'
import { AtendimentoGuiado, EnquantoVazio, Impedimento, NumeroEmEdicao } from './AtendimentoGuiado'
import { FilaDeAtendimento } from './FilaDeAtendimento'
import type { ParaConsultar } from './FormularioDaConsulta'
import { HorarioDeQuemAtende, LembreteDoHorario } from './HorarioDeQuemAtende'
import { MenuDeOpcoes } from './MenuDeOpcoes'
import { contarNoMenu } from './menu'
import { PrazosDaConversa } from './PrazosDaConversa'
import { PrimeiraMensagem } from './PrimeiraMensagem'
import { QuandoPassar } from './QuandoPassar'
import { type DaOperacao, type DoRoteiro, impedimentoDe, roteirosCom } from './roteiro'
import type { Atendimento } from './useAtendimento'
import './atendimento.css'

type Props = {
  atendimento: Atendimento
  ants: Ant[]
  numeros: NumeroWhatsApp[]
  conexoes: ConexaoNaTela[]
  onIrParaEquipe: () => void
  onIrParaConexoes: () => void
  revisar: ParaConsultar['revisar']
}

/** O roteiro de cada número e, depois dele, o que vale para todos. */
export function AbaAtendimento(props: Props) {
  const { config, mudar, salvarAgora } = props.atendimento
  const operacao: DaOperacao = { config, mudar: (campos) => mudar(() => campos) }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: só ouve a saída dos campos que estão aqui dentro.
    <div className="atendimento" onBlur={salvarAgora}>
      <RoteiroDoNumero {...props} />
      {props.numeros.length > 1 && (
        <div className="atendimento-divisa">
          <h2>Daqui para baixo vale para todos os números</h2>
          <p className="nota">O horário da sua equipe, os prazos e a fila são os mesmos para todos.</p>
        </div>
      )}
      <HorarioDeQuemAtende {...operacao} />
      <PrazosDaConversa {...operacao} />
      <FilaDeAtendimento {...operacao} />
    </div>
  )
}

function RoteiroDoNumero(props: Props) {
  const { atendimento, ants, numeros, conexoes, onIrParaEquipe, onIrParaConexoes, revisar } = props
  const { config, opcoesNaoGravadas } = atendimento
  const [slot, setSlot] = useState(SLOT_PADRAO)
  const numero = numeros.find((outro) => outro.slot === slot)
  if (!numero && slot !== SLOT_PADRAO) setSlot(SLOT_PADRAO)

  const roteiro = roteiroDoNumero(config, slot)
  const atendente = ants.find(({ id }) => id === roteiro.obrelaId)
  const impedimento = impedimentoDe(roteiro, atendente, numero?.rotulo ?? 'WhatsApp')
  const roda = roteiro.ativo && !impedimento
  const varios = numeros.length > 1
  const doRoteiro: DoRoteiro = {
    roteiro,
    deQualNumero: varios ? numero?.rotulo : undefined,
    mudar: (campos) => atendimento.mudar((atual) => ({ roteiros: roteirosCom(atual, slot, campos) })),
  }

  return (
    <>
      <Cartao titulo="Atendimento guiado">
        {varios && <NumeroEmEdicao numeros={numeros} config={config} slot={slot} escolher={setSlot} />}
        <AtendimentoGuiado key={slot} {...doRoteiro} ants={ants} atendente={atendente} />
        {roteiro.ativo && <LembreteDoHorario config={config} />}
        {impedimento && (
          <Impedimento
            motivo={impedimento}
            // Quem só precisa escolher uma Obrela faz isso no campo logo acima.
            onIrParaEquipe={atendente || ants.length === 0 ? onIrParaEquipe : undefined}
          />
        )}
        {roda && contarNoMenu(roteiro.opcoes) === 0 && <EnquantoVazio config={config} />}
      </Cartao>
      {/* Campos novos para cada número: o Ctrl+Z de um não traz o texto do outro. */}
      <Fragment key={slot}>
        <PrimeiraMensagem {...doRoteiro} />
        <MenuDeOpcoes
          {...doRoteiro}
          roda={roda}
          opcoesNaoGravadas={opcoesNaoGravadas}
          paraConsultar={{ conexoes, atendente, onIrParaConexoes, revisar }}
        />
        <QuandoPassar {...doRoteiro} />
      </Fragment>
    </>
  )
}
