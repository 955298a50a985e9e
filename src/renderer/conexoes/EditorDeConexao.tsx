/*
 * Runs the dialog that creates or corrects a connection. The draft is copied into state, the field
 * components send partial changes back through mudar, and saving converts the draft and passes the
 * call through gravar. Validation is recomputed from the draft on each render and controls the
 * save button. Leaving by the dialog's own close or by Cancelar goes through the same fechar,
 * which protects unsaved input.
 */
import { useId, useRef, useState } from 'react'
import type { TipoDeConexao } from '#shared/conexoes'
import type { Ant } from '#shared/obrelas'
import { Botao } from '../pecas/Botao'
import { Caixa } from '../pecas/Caixa'
import { Campo, CampoLongo } from '../pecas/Campo'
import { Modal } from '../pecas/Modal'
import { CamposDaApi } from './CamposDaApi'
import { CamposDaPlanilha } from './CamposDaPlanilha'
import { CamposDoBanco } from './CamposDoBanco'
import { descreverAutoria } from './conferencia'
import { OQuePodeFazer, QuemPodeUsar } from './Permissoes'
import {
  type EmEdicao,
  entradaDoRascunho,
  faltaNoRascunho,
  NOME_DO_TIPO,
  nomeDaConexao,
  type RascunhoDeConexao,
} from './rascunho'
import { Segredo } from './Segredo'
import type { Conexoes } from './useConexoes'
import { useGravacao } from './useGravacao'
import './editor.css'

/**
 * ants feeds the switches of who may use the connection, while catalogo is used only to describe
 * its authorship.
 */
type Props = Pick<Conexoes, 'trocar'> & {
  inicial: RascunhoDeConexao
  ants: Ant[]
  catalogo: Ant[]
  aoSalvar: () => void
  aoFechar: () => void
}

/** O rascunho mora aqui: a senha digitada sobrevive a uma recusa e some com o diálogo. */
export function EditorDeConexao({ inicial, ants, catalogo, trocar, aoSalvar, aoFechar }: Props) {
  // inicial is read only on the first render. Later it serves as the reference for detecting
  // changes, so the parent must not swap it while the dialog is open and expect the fields to
  // follow.
  const [rascunho, setRascunho] = useState(inicial)
  const { ocupado: salvando, erro, gravar } = useGravacao('salvar', trocar)
  // A ref, not state, so that a second close request sees the new value at once, without waiting
  // for a render, and doesn't open a second confirmation.
  const perguntando = useRef(false)
  const idDaFalta = useId()

  // The updater form merges into the latest draft, so two changes made before the next render both
  // survive.
  const mudar = (mudanca: Partial<RascunhoDeConexao>) => setRascunho((antes) => ({ ...antes, ...mudanca }))
  // Takes just the first missing item; undefined means the draft is complete and can be saved.
  const [falta] = faltaNoRascunho(rascunho)
  const nomeGravado = nomeDaConexao(rascunho.nome)
  const autoria = descreverAutoria(rascunho, catalogo)

  async function salvar(): Promise<void> {
    // aoSalvar runs only when gravar reports success. On failure the dialog stays open with the
    // draft intact and erro filled in.
    if (await gravar(talvim.conexoes.salvar(entradaDoRascunho(rascunho)))) aoSalvar()
  }

  async function fechar(): Promise<void> {
    // O que já saiu para ser salvo não dá mais para descartar.
    if (salvando || perguntando.current) return
    // Compares contents, not references: typing a letter and deleting it again yields a new object
    // with the same JSON, and the dialog closes without asking.
    if (JSON.stringify(rascunho) === JSON.stringify(inicial)) return aoFechar()
    perguntando.current = true
    try {
      if (await talvim.ui.confirmar('Fechar sem salvar? O que você digitou aqui é descartado.')) aoFechar()
    } finally {
      // Released even if the confirmation call fails; otherwise the dialog could no longer be
      // closed by this route.
      perguntando.current = false
    }
  }

  // The missing-item text is plain while the draft is still the very object received, and turns
  // into a warning after the first change. A reference check is enough for that, as each mudar
  // creates a new object.
  const botoes = (
    <>
      {falta && (
        <p id={idDaFalta} className={`nota editor-falta${rascunho === inicial ? '' : ' aviso'}`}>
          {falta}
        </p>
      )}
      <Botao
        className="botao primario"
        travado={salvando || !!falta}
        aria-describedby={falta && idDaFalta}
        fazer={salvar}
      >
        {salvando ? 'Salvando...' : 'Salvar conexão'}
      </Botao>
      <Botao travado={salvando} fazer={fechar}>
        Cancelar
      </Botao>
    </>
  )
  return (
    <Modal
      titulo={`${rascunho.id ? 'Corrigir conexão' : 'Nova conexão'} · ${NOME_DO_TIPO[rascunho.tipo]}`}
      aoFechar={fechar}
      rodape={botoes}
    >
      {autoria && <p className="nota">{autoria}</p>}
      <Campo
        rotulo="Nome que a Obrela usa"
        etiqueta={nomeGravado && nomeGravado !== rascunho.nome ? `fica ${nomeGravado}` : undefined}
        placeholder="ex.: ordens de serviço"
        valor={rascunho.nome}
        mudar={(nome) => mudar({ nome })}
      />
      <CampoLongo
        rotulo="O que ela responde"
        placeholder="Ex.: horários livres e agendamentos dos próximos 30 dias."
        valor={rascunho.descricao}
        mudar={(descricao) => mudar({ descricao })}
      />
      <CamposDoTipo dados={rascunho} mudar={mudar} />
      {/* Uma planilha não tem senha, e o app só a lê. */}
      {rascunho.tipo !== 'planilha' && (
        <>
          <Segredo dados={rascunho} mudar={mudar} haviaGuardado={inicial.segredo === 'guardado'} />
          <OQuePodeFazer dados={rascunho} mudar={mudar} />
        </>
      )}
      <QuemPodeUsar dados={rascunho} mudar={mudar} ants={ants} />
      {erro && (
        <Caixa aVista tom="erro" titulo="Não salvei:">
          {erro}
        </Caixa>
      )}
    </Modal>
  )
}

/**
 * Gives each field component a view of just its own block, so it doesn't need to know the shape of
 * the whole draft.
 */
function CamposDoTipo({ dados, mudar }: EmEdicao<RascunhoDeConexao>) {
  const doBloco = <Tipo extends TipoDeConexao>(tipo: Tipo): EmEdicao<RascunhoDeConexao[Tipo]> => ({
    dados: dados[tipo],
    // The outer merge is shallow and replaces the whole block, hence the spread of the current
    // one. Changing aba to "Pedidos" sends { planilha: { caminho, aba: "Pedidos" } }; without the
    // spread, caminho would be lost.
    mudar: (mudanca) => mudar({ [tipo]: { ...dados[tipo], ...mudanca } }),
  })
  // The last return handles planilha by elimination, so a new connection type needs its own branch
  // above it.
  if (dados.tipo === 'banco') return <CamposDoBanco {...doBloco('banco')} />
  if (dados.tipo === 'api') return <CamposDaApi {...doBloco('api')} />
  return <CamposDaPlanilha {...doBloco('planilha')} />
}
