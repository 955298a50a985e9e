/*
 * Shows one registered connection as a card: its warnings, a summary line, the part specific to
 * its type, and the actions at the bottom. The connection arrives ready as a prop, while tests,
 * reviews, editing and removal go through the shared aba object, so the card has no state of its
 * own. A problem reported on the connection changes what is drawn, hiding the blocks that only
 * make sense while it is in force.
 */
import { useId } from 'react'
import type { ConexaoNaTela } from '#shared/conexoes'
import type { Ant } from '#shared/obrelas'
import { CONTROLES } from '#shared/telas'
import { nomesDasObrelas } from '../formatos/nomes'
import { Botao } from '../pecas/Botao'
import { Caixa } from '../pecas/Caixa'
import { DeQuemSaoAsLinhas } from '../pecas/DeQuemSaoAsLinhas'
import { Consultas } from './Consultas'
import { descreverAutoria, faltaConferir } from './conferencia'
import { destinoDe } from './destino'
import { AceitaSqlNaHora, OQueVeioParaNinguem } from './explicacoes'
import { Marca } from './Marca'
import { NOME_DO_TIPO, rascunhoDe } from './rascunho'
import type { Aba } from './useAbaConexoes'

type Props = { conexao: ConexaoNaTela; aba: Aba }

export function CartaoDaConexao({ conexao, aba }: Props) {
  // Links the article to its heading for screen readers; useId keeps the ids distinct when several
  // cards are on the page.
  const titulo = useId()
  const { nome, tipo, descricao, sqlLivre, problema, pastaALiberar } = conexao
  // False for a database, because there the callers are looked up per query, inside Consultas. For
  // the other types the lookup is by type and connection name.
  const quemChama = tipo !== 'banco' && aba.quemChama(tipo, nome)
  // A database with no stored credential is flagged unconditionally, but other types only when
  // their api block declares a credential. An API registered without one, or a connection with no
  // api block, therefore gets no "sem senha" mark.
  const semSenha = !conexao.temCredencial && (tipo === 'banco' || !!conexao.api?.credencial)
  return (
    <article className="assunto cartao conexao" aria-labelledby={titulo}>
      <header>
        <h2 id={titulo}>
          <code>{nome || '(sem nome)'}</code>
        </h2>
        <Marca>{NOME_DO_TIPO[tipo]}</Marca>
        {conexao.modo === 'leitura-escrita' && <Marca atencao>ela pode ESCREVER</Marca>}
        {sqlLivre && <Marca atencao>aceita SQL na hora</Marca>}
        {!conexao.somenteGestor && !problema && <Marca atencao>vale em atendimento</Marca>}
        {semSenha && <Marca atencao>sem senha</Marca>}
        {faltaConferir(conexao) && <Marca atencao>falta conferir</Marca>}
      </header>
      <div className="conexao-ficha">
        {descricao && <p>{descricao}</p>}
        <code className="secundario">{destinoDe(conexao)}</code>
        <p className="nota">{resumoDe(conexao, aba.catalogo)}</p>
      </div>
      {sqlLivre && <AceitaSqlNaHora />}
      {quemChama && (
        <p className="nota">
          Quem chama isto hoje: <strong>{quemChama}</strong>.
        </p>
      )}
      {problema && (
        <Caixa tom="aviso">
          <p>
            <strong className="aviso">Não está valendo:</strong> {problema}
          </p>
          {pastaALiberar && aba.quemUsa(conexao).length > 0 && (
            <div className="botoes">
              <Botao className="botao primario" fazer={() => aba.liberarPasta(conexao, pastaALiberar)}>
                Liberar a pasta...
              </Botao>
            </div>
          )}
        </Caixa>
      )}
      {tipo === 'planilha' && !problema && !conexao.somenteGestor && (
        <DeQuemSaoAsLinhas conexao={conexao} revisar={aba.revisar} />
      )}
      {tipo === 'banco' && <Consultas banco={conexao} aba={aba} />}
      <Acoes conexao={conexao} aba={aba} />
    </article>
  )
}

/**
 * Builds the one-line summary from parts that are either text or a falsy value, in a fixed order.
 * The catalogue is what turns the ids in obrelas into names.
 */
function resumoDe(conexao: ConexaoNaTela, ants: Ant[]): string {
  const { obrelas, temCredencial, somenteGestor, modo } = conexao
  const partes = [
    obrelas.length === 0 ? 'Ninguém liberado' : `Para ${nomesDasObrelas(obrelas, ants)}`,
    temCredencial && 'senha guardada',
    somenteGestor && 'só no seu chat',
    modo !== 'leitura-escrita' && 'somente leitura',
    descreverAutoria(conexao, ants),
  ]
  // Drops the conditions that came out false, so no stray separators appear. With nobody allowed,
  // no credential, somenteGestor off, read-only mode and no authorship text, the line is "Ninguém
  // liberado · somente leitura".
  return partes.filter(Boolean).join(' · ')
}

function Acoes({ conexao, aba }: Props) {
  // The test state is held by aba and looked up by connection, so this component only reads it and
  // asks for a new run.
  const teste = aba.testes.testeDe(conexao)
  const resultado = teste?.resultado
  // An entry without a result means the test is still running. That locks the button and changes
  // its label; with no entry at all, or once the result arrives, the button is free again.
  const testando = teste && !resultado
  return (
    <div>
      <div role="status" className="conexao-teste">
        {resultado && <Caixa tom={resultado.ok ? 'sucesso' : 'erro'}>{resultado.mensagem}</Caixa>}
        {resultado?.respostas && <OQueVeioParaNinguem respostas={resultado.respostas} />}
      </div>
      <div className="botoes">
        <Botao travado={testando} fazer={() => aba.testes.testar(conexao)}>
          {testando ? 'Testando...' : CONTROLES.testarConexao}
        </Botao>
        {faltaConferir(conexao) && (
          <Botao
            className="botao primario"
            title="Guarda que você leu este cadastro. Não muda nada no que a Obrela pode fazer."
            travado={aba.revisao.ocupado}
            fazer={() => aba.revisar({ acao: 'conferir', conexaoId: conexao.id })}
          >
            Conferi
          </Botao>
        )}
        <Botao fazer={() => aba.editar(rascunhoDe(conexao))}>{CONTROLES.corrigirConexao}</Botao>
        <Botao className="link perigo" fazer={() => aba.remover(conexao)}>
          Remover
        </Botao>
      </div>
    </div>
  )
}
