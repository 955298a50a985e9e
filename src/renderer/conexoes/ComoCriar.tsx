/*
 * Draws the panel for adding connections: a status summary, the spreadsheet button, the list of
 * who may create connections, guidance on whom to ask, and the manual form. ComoCriar derives
 * counts and flags from the loaded data and hands them down, and the Nova buttons start a blank
 * draft through editar. Two conditions steer most of the layout: whether the connections data
 * could be read and whether there is an Obrela to ask.
 */
import { useState } from 'react'
import type { TipoDeConexao } from '#shared/conexoes'
import { nomeDaObrela } from '#shared/obrelas'
import { TELAS } from '#shared/telas'
import { Botao } from '../pecas/Botao'
import { Cartao } from '../pecas/Cartao'
import { Criadoras } from './Criadoras'
import { ComoFunciona, Garantias } from './explicacoes'
import { NOME_DO_TIPO, rascunhoNovo } from './rascunho'
import type { Aba, DadosDaAba } from './useAbaConexoes'

/**
 * Used as the tooltip of each Nova button; the Record type requires a text for every connection
 * type.
 */
const AJUDA_DO_TIPO: Record<TipoDeConexao, string> = {
  banco: 'consulta direta no banco da empresa',
  api: 'endereço do sistema, com credencial',
  planilha: 'arquivo dentro de uma pasta liberada',
}

/** Os dois caminhos para uma conexão nova: pedir a uma Obrela ou preencher à mão. Uma planilha, só à mão. */
export function ComoCriar({ conexoes, ants, roteiros, editar }: DadosDaAba & Pick<Aba, 'editar'>) {
  // A connection counts as stopped when it carries a problema, and the rest count as working. With
  // 5 connections, 2 of them with a problem, paradas is 2 and ligadas is 3.
  const paradas = conexoes.conexoes.filter(({ problema }) => problema).length
  const ligadas = conexoes.conexoes.length - paradas
  // Null means the list could not be read, which is different from an empty list, where nobody is
  // authorised yet.
  const ilegivel = conexoes.criadoras === null
  // An unreadable list must not pass for "no connections yet": the explanations stay closed and
  // the summary is hidden, instead of telling the user that nothing is registered.
  const nenhuma = conexoes.conexoes.length === 0 && !ilegivel
  const atendente = ants.find(({ id }) => roteiros.some(({ obrelaId }) => obrelaId === id))
  // Prefers the first Obrela that has a roteiro and otherwise takes the first one in the list. It
  // is undefined only when ants is empty, and then the form becomes the sole path. The reminder to
  // mark her name compares includes with === false on purpose: with criadoras null the optional
  // chain gives undefined, and no reminder appears.
  const paraPedir = atendente ?? ants[0]
  return (
    <Cartao titulo="Conexões com seus sistemas">
      {!ilegivel && <Resumo ligadas={ligadas} paradas={paradas} temAQuemPedir={paraPedir !== undefined} />}
      <div className="botoes">
        <Nova tipo="planilha" editar={editar} />
        <span className="nota">Uma planilha é você quem liga, escolhendo o arquivo dela.</span>
      </div>
      <ComoFunciona nasceAberta={nenhuma} />
      <Criadoras conexoes={conexoes} ants={ants} />
      <div className="assunto embutido">
        {paraPedir ? (
          <p>
            Abra o {TELAS.obreleiro} (menu à esquerda) e fale com <strong>{nomeDaObrela(paraPedir)}</strong>.
            Pode ser qualquer Obrela sua.
            {conexoes.criadoras?.includes(paraPedir.id) === false && (
              <>
                {' '}
                <strong>Antes, marque o nome dela aqui em cima</strong>: sem isso ela não cadastra nada.
              </>
            )}
          </p>
        ) : (
          <p className="aviso">
            Você não tem Obrela contratada, então não há a quem pedir: por enquanto, só o formulário abaixo.
          </p>
        )}
        <Garantias nasceAberta={nenhuma} />
      </div>
      <Formulario unicoCaminho={!paraPedir} editar={editar} />
    </Cartao>
  )
}

/**
 * Passes the type to rascunhoNovo, so the editor opens with a fresh draft of that type and nothing
 * is saved by the click itself.
 */
const Nova = ({ tipo, editar }: { tipo: TipoDeConexao } & Pick<Aba, 'editar'>) => (
  <Botao title={AJUDA_DO_TIPO[tipo]} fazer={() => editar(rascunhoNovo(tipo))}>
    + {NOME_DO_TIPO[tipo]}
  </Botao>
)

type DoResumo = { ligadas: number; paradas: number; temAQuemPedir: boolean }

function Resumo({ ligadas, paradas, temAQuemPedir }: DoResumo) {
  // The two counts add up to the total, so a sum of zero means there are no connections. The
  // invitation to ask an Obrela is added only if there is one.
  if (ligadas + paradas === 0) {
    return (
      <p>
        Você não precisa de uma para começar.
        {temAQuemPedir && (
          <>
            {' '}
            Para ligar um sistema seu,{' '}
            <strong>marque uma Obrela abaixo e peça a ela no {TELAS.obreleiro}</strong>: ela pergunta o que
            falta.
          </>
        )}
      </p>
    )
  }
  // Each sentence appears only for a count above zero, with its own singular form. For ligadas 1
  // and paradas 2, the text opens with "1 conexão ligada." and goes on to "2 conexões ainda não
  // estão valendo".
  return (
    <p>
      {ligadas > 0 && (
        <strong>{ligadas === 1 ? '1 conexão ligada. ' : `${ligadas} conexões ligadas. `}</strong>
      )}
      {paradas > 0 && (
        <strong className="aviso">
          {paradas === 1
            ? '1 conexão ainda não está valendo: o que falta está escrito nela, aqui em cima. '
            : `${paradas} conexões ainda não estão valendo: o que falta está escrito em cada uma, aqui em cima. `}
        </strong>
      )}
      Para ligar outra, ou corrigir uma, peça no {TELAS.obreleiro}: esta tela é onde você{' '}
      <strong>confere</strong>.
    </p>
  )
}

/**
 * When there is nobody to ask, the form is shown regardless of the toggle and the toggle itself is
 * left out, so the user can't hide the only way forward. Otherwise it starts collapsed.
 */
function Formulario({ unicoCaminho, editar }: { unicoCaminho: boolean } & Pick<Aba, 'editar'>) {
  const [manual, setManual] = useState(false)
  return (
    <div className="assunto embutido">
      {!unicoCaminho && (
        <Botao className="link" aria-expanded={manual} fazer={() => setManual(!manual)}>
          {manual ? 'Esconder o formulário' : 'Prefiro preencher à mão'}
        </Botao>
      )}
      {manual || unicoCaminho ? (
        <>
          <div className="botoes">
            <Nova tipo="banco" editar={editar} />
            <Nova tipo="api" editar={editar} />
          </div>
          <p className="nota">
            Uma conexão nova só <strong>lê</strong> os seus dados: para ela mudar algo, você precisa
            confirmar. As consultas de um banco quem escreve é a Obrela: peça a ela.
          </p>
        </>
      ) : (
        <p className="nota">Para um banco ou uma API, se você tem em mãos os dados técnicos.</p>
      )}
    </div>
  )
}
