import type { ConexaoNaTela } from '#shared/conexoes'
import { TELAS } from '#shared/telas'
import { Caixa } from '../pecas/Caixa'
import { Cartao } from '../pecas/Cartao'
import { Agenda } from './Agenda'
import { CartaoDaConexao } from './CartaoDaConexao'
import { ComoCriar } from './ComoCriar'
import { contarPendentes } from './conferencia'
import { EditorDeConexao } from './EditorDeConexao'
import { type Aba, type DadosDaAba, useAbaConexoes } from './useAbaConexoes'
import './conexoes.css'

/** Os sistemas da empresa: nascem na conversa com uma Obrela, e aqui o gestor os confere e corrige. */
export function AbaConexoes(dados: DadosDaAba) {
  const { conexoes, problemas, criadoras, trocar } = dados.conexoes
  const aba = useAbaConexoes(dados)
  const { emEdicao, remocao, revisao } = aba
  const ilegivel = criadoras === null
  return (
    <div className="conexoes">
      <Agenda ants={dados.ants} />
      {/* Sem ler o arquivo, ninguém sabe se há conexões: o motivo vem antes, e a aba não diz que não há. */}
      {ilegivel && <Problemas problemas={problemas} />}
      <ParaConferir pendentes={contarPendentes(conexoes)} aba={aba} />
      {!ilegivel && <Problemas problemas={problemas} titulo="Estas conexões não estão valendo:" />}
      {remocao.erro && (
        <Caixa aVista tom="erro" titulo="Não deu:">
          {remocao.erro}
        </Caixa>
      )}
      {revisao.erro && (
        <Caixa aVista tom="erro" titulo="A última mudança pode não ter sido gravada.">
          {revisao.erro}
        </Caixa>
      )}
      {!ilegivel && <Lista conexoes={conexoes} aba={aba} />}
      <ComoCriar {...dados} editar={aba.editar} />
      {emEdicao && (
        <EditorDeConexao
          inicial={emEdicao}
          ants={aba.ants}
          catalogo={aba.catalogo}
          trocar={trocar}
          aoSalvar={() => aba.aoSalvar(emEdicao)}
          aoFechar={() => aba.editar(undefined)}
        />
      )}
    </div>
  )
}

/** Com o filtro ligado ele fica, mesmo sem nada a conferir: é por ele que o resto volta. */
function ParaConferir({ pendentes, aba: { soPendentes, filtrar } }: { pendentes: number; aba: Aba }) {
  if (pendentes === 0 && !soPendentes) return null
  const titulo =
    pendentes === 1 ? 'Uma coisa nova para você conferir.' : `${pendentes} coisas novas para você conferir.`
  return (
    <div className="conexoes-conferir">
      {pendentes > 0 && (
        <Caixa tom="aviso" titulo={titulo}>
          É o que as Obrelas cadastraram e você ainda não leu — conexão e consulta. Elas{' '}
          <strong>já estão valendo</strong>: o que estiver errado, corrija ou apague.
        </Caixa>
      )}
      <button type="button" className="botao" data-ativo={soPendentes} onClick={() => filtrar(!soPendentes)}>
        {soPendentes ? 'Mostrar tudo' : 'Ver só o que falta conferir'}
        {pendentes > 0 && <span className="contagem">{pendentes}</span>}
      </button>
    </div>
  )
}

function Problemas({ problemas, titulo }: { problemas: string[]; titulo?: string }) {
  if (problemas.length === 0) return null
  return (
    <Cartao titulo="O app não conseguiu usar">
      <Caixa tom="aviso" titulo={titulo}>
        <ul>
          {[...new Set(problemas)].map((problema) => (
            <li key={problema}>{problema}</li>
          ))}
        </ul>
      </Caixa>
    </Cartao>
  )
}

function Lista({ conexoes, aba }: { conexoes: ConexaoNaTela[]; aba: Aba }) {
  if (conexoes.length === 0) {
    return (
      <p className="vazio">
        Nenhuma conexão cadastrada. As Obrelas respondem com o que você escreveu para elas.{' '}
        {aba.ants.length > 0 && `Peça a primeira no ${TELAS.obreleiro}.`}
      </p>
    )
  }
  const mostradas = conexoes.filter((conexao) => !aba.soPendentes || contarPendentes([conexao]) > 0)
  if (mostradas.length === 0) {
    return <p className="vazio">Nada esperando conferência. Clique em "Mostrar tudo" para ver o resto.</p>
  }
  return mostradas.map((conexao) => <CartaoDaConexao key={conexao.id} conexao={conexao} aba={aba} />)
}
