/*
 * Lists the saved queries of one database, with their warnings, SQL, reach and review buttons.
 * Consultas frames the list, Linhas decides which rows to show, and LinhaDeConsulta draws one row,
 * adding EmVigor when the query has no problem. Filter, open SQL panels and pending operations
 * live in the shared aba object, so the rows stay stateless. Review changes go out through
 * aba.revisar, naming the database by id and the query by name.
 */
import type { ConexaoNaTela, ConsultaNaTela } from '#shared/conexoes'
import { TELAS } from '#shared/telas'
import { nomesDasObrelas } from '../formatos/nomes'
import { Botao } from '../pecas/Botao'
import { Caixa } from '../pecas/Caixa'
import { Cartao } from '../pecas/Cartao'
import { DeQuemSaoAsLinhas } from '../pecas/DeQuemSaoAsLinhas'
import { Interruptor } from '../pecas/Interruptor'
import { descreverAutoria, faltaConferir } from './conferencia'
import { AlcanceDaConsulta, SemConsultas } from './explicacoes'
import { Marca } from './Marca'
import type { Aba } from './useAbaConexoes'

type DoBanco = { banco: ConexaoNaTela; aba: Aba }
type DaConsulta = DoBanco & { consulta: ConsultaNaTela }

/** As consultas salvas de um banco: quem as escreve é a Obrela, e aqui o gestor confere, fecha ou apaga. */
export function Consultas({ banco, aba }: DoBanco) {
  // Zero is falsy, so an empty list reads "nenhuma" instead of "0".
  const quantas = String(banco.consultas.length || 'nenhuma')
  return (
    <Cartao embutido nivel={3} titulo="Consultas deste banco" etiqueta={quantas}>
      <Linhas banco={banco} aba={aba} />
    </Cartao>
  )
}

function Linhas({ banco, aba }: DoBanco) {
  const { id, consultas } = banco
  // Must come before the pending check: some() on an empty array is false, so a database with no
  // queries would otherwise be announced as fully reviewed.
  if (consultas.length === 0) return <SemConsultas />
  // With the pending filter on and nothing left to review, a sentence takes the place of what
  // would be an empty list.
  if (aba.soPendentes && !consultas.some(faltaConferir)) {
    return (
      <p className="nota">
        {consultas.length === 1
          ? 'A consulta deste banco já foi conferida.'
          : `As ${consultas.length} consultas deste banco já foram conferidas.`}
      </p>
    )
  }
  return (
    <ul className="consultas">
      {consultas.map((consulta, posicao) => {
        // Skips inside map instead of filtering first, so posicao stays the index in the full
        // list. If the first of three queries is already reviewed, the second still gets position
        // 1 with the filter on or off, and its open SQL panel stays open.
        if (aba.soPendentes && !faltaConferir(consulta)) return null
        // Um arquivo editado à mão pode repetir um nome.
        const linha = `${id}|${posicao}|${consulta.nome}`
        // The same string serves as React key and as the entry in aba.comSqlAberto. Including the
        // position keeps rows with equal names apart, and the database id separates queries of
        // different databases.
        return <LinhaDeConsulta key={linha} {...{ linha, consulta, banco, aba }} />
      })}
    </ul>
  )
}

function LinhaDeConsulta({ linha, consulta, banco, aba }: DaConsulta & { linha: string }) {
  const { nome, descricao, problema } = consulta
  // A query whose SQL is only whitespace becomes an empty string, and then neither the SQL button
  // nor the panel is drawn.
  const sql = consulta.sql.trim()
  // Whether the panel is open is decided by aba, which toggles this row's key through alternarSql.
  const sqlAberto = aba.comSqlAberto.includes(linha)
  const autoria = descreverAutoria(consulta, aba.catalogo)
  // This flag comes from the shared aba, so one review in progress locks the buttons of all the
  // rows, not just the one clicked.
  const { ocupado } = aba.revisao
  return (
    <li className="assunto" aria-label={nome}>
      <header>
        <h4>
          <code>{nome || '(sem nome)'}</code>
        </h4>
        <OQueElaFaz consulta={consulta} />
        {faltaConferir(consulta) && <Marca atencao>falta conferir</Marca>}
      </header>
      {descricao && <p>{descricao}</p>}
      {problema && (
        <Caixa tom="aviso">
          <strong className="aviso">O app não aceitou este cadastro:</strong> {problema} Enquanto estiver
          assim, nenhuma Obrela chama esta consulta. Peça a correção no {TELAS.obreleiro}, ou apague.
        </Caixa>
      )}
      {autoria && <p className="nota">{autoria}</p>}
      {sqlAberto && sql && (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: um SQL comprido rola, também pelo teclado.
        <pre tabIndex={0}>{sql}</pre>
      )}
      {!problema && <EmVigor {...{ consulta, banco, aba }} />}
      <div className="botoes">
        {sql && (
          <Botao
            className="botao pequeno"
            aria-expanded={sqlAberto}
            travado={ocupado}
            fazer={() => aba.alternarSql(linha)}
          >
            {sqlAberto ? 'Esconder o SQL' : 'Ver o SQL'}
          </Botao>
        )}
        {faltaConferir(consulta) && (
          <Botao
            className="botao primario pequeno"
            title="Guarda que você leu esta consulta. Não muda nada no que ela pode fazer."
            travado={ocupado}
            fazer={() => aba.revisar({ acao: 'conferir', conexaoId: banco.id, consulta: nome })}
          >
            Conferi
          </Botao>
        )}
        <Botao
          className="link perigo"
          title="Apagar esta consulta do cadastro"
          travado={ocupado}
          fazer={() => aba.apagarConsulta(banco, nome)}
        >
          Apagar
        </Botao>
      </div>
    </li>
  )
}

/**
 * A problem takes precedence over the other marks: saying "só lê" or "muda dados" about a query
 * that is not in force would mislead. Without a problem, the read or write mark is always present
 * and is highlighted for writes.
 */
function OQueElaFaz({ consulta: { problema, escrita, somenteGestor } }: Pick<DaConsulta, 'consulta'>) {
  if (problema) return <Marca atencao>não está valendo</Marca>
  return (
    <>
      <Marca atencao={escrita}>{escrita ? 'muda dados' : 'só lê'}</Marca>
      {somenteGestor && <Marca>só quando eu pedir</Marca>}
    </>
  )
}

/**
 * Rendered only for a query without a problem, since it describes who can call it and under what
 * limits. AlcanceDaConsulta gets the query's own restriction and the database's separately,
 * because either one can close the query to customers. The question about whose rows these are
 * appears only when the query reads and neither restriction is on; with banco.somenteGestor true,
 * for instance, it is left out even if the query itself is open. The switch sends its new value
 * through aba.revisar and shows the value that comes back in the props.
 */
function EmVigor({ consulta, banco, aba }: DaConsulta) {
  const { nome, parametros, somenteGestor, escrita } = consulta
  return (
    <>
      {parametros.length > 0 && (
        <p className="nota">
          Campos que ela pede: <code>{parametros.map((campo) => campo.nome).join(', ')}</code>. Todos são
          obrigatórios.
        </p>
      )}
      <AlcanceDaConsulta
        quemChama={aba.quemChama('banco', nome)}
        somenteGestor={somenteGestor}
        bancoFechado={banco.somenteGestor}
        liberadas={nomesDasObrelas(banco.obrelas, aba.catalogo)}
      />
      <Interruptor
        rotulo={
          <>
            Só quando <strong>eu</strong> pedir
          </>
        }
        ajuda="mensagem de cliente ou de colega não dispara esta consulta"
        ligado={somenteGestor}
        ocupado={aba.revisao.ocupado}
        mudar={(ligado) =>
          aba.revisar({ acao: 'somenteGestor', conexaoId: banco.id, consulta: nome, ligado })
        }
      />
      {!escrita && !somenteGestor && !banco.somenteGestor && (
        <DeQuemSaoAsLinhas conexao={banco} consulta={consulta} revisar={aba.revisar} />
      )}
    </>
  )
}
