import { useRef, useState } from 'react'
import { diaLocal } from '#shared/dias'
import { descreverDias } from '#shared/expediente'
import type { FaltaNoCelular } from '#shared/gestor'
import type { Ant } from '#shared/obrelas'
import {
  type DesfechoDaTarefa,
  diasNoExpediente,
  proximoDia,
  type Tarefa,
  type TarefaRodada,
} from '#shared/tarefas'
import { CONTROLES, TELAS } from '#shared/telas'
import { AntLoader } from '../desenhos/AntLoader'
import { cortar } from '../formatos/cortar'
import { nomePeloId } from '../formatos/nomes'
import { diaQueVem } from '../formatos/tempo'
import { avisarFalha, mostrarAviso } from '../pecas/avisos'
import { Botao } from '../pecas/Botao'
import { Caixa } from '../pecas/Caixa'
import { Cartao } from '../pecas/Cartao'
import { Lido } from '../pecas/Lido'
import type { Gestos } from '../pecas/useGestos'
import type { Leitura } from '../pecas/useLeitura'
import { PorQueNaoVaiRodar } from './PorQueNaoVaiRodar'
import { SoNoObreleiro } from './SoNoObreleiro'

const NENHUMA =
  'Nenhuma ainda. Uma boa primeira: um resumo, um pouco antes de fechar, do que os clientes perguntaram no dia.'
const NAO_LI =
  'Não consegui ler as tarefas agendadas, e nenhuma roda enquanto isso. Se não passar, o arquivo delas se estragou: crie-as de novo abaixo.'
/** Novecentos, e as reticências. */
const TETO_DA_RESPOSTA = 901

type Props = {
  ants: Ant[]
  contratadas: Ant[]
  falta: FaltaNoCelular | null
  gestos: Gestos
  salvas: Leitura<Tarefa[]>
}

export function TarefasSalvas({ ants, contratadas, falta, gestos, salvas }: Props) {
  const [resposta, setResposta] = useState<TarefaRodada>()
  const lugar = useRef<HTMLDivElement>(null)

  const executar = ({ id, nome }: Tarefa) =>
    gestos.fazer(`executar ${id}`, `Não consegui executar "${nome}".`, async () => {
      setResposta(undefined)
      const rodada = await talvim.tarefas.agora(id)
      if (!rodada.jaRodou) setResposta(rodada)
      else if (await talvim.ui.confirmar(rodada.texto, 'Executar de novo mesmo assim?'))
        setResposta(await talvim.tarefas.agora(id, true))
    })

  async function alternar(tarefa: Tarefa): Promise<void> {
    const salva = await talvim.tarefas.salvar({ ...tarefa, ativa: !tarefa.ativa })
    if (!salva.ok) mostrarAviso(`"${tarefa.nome}" continua como estava: ${salva.motivo}`)
    await salvas.reler()
  }

  async function apagar({ id, nome }: Tarefa): Promise<void> {
    if (!(await talvim.ui.confirmar(`Apagar a tarefa "${nome}"?`))) return
    salvas.trocar(await talvim.tarefas.apagar(id))
    lugar.current?.focus()
  }

  const linha = (tarefa: Tarefa) => (
    <li key={tarefa.id}>
      <Descricao {...{ tarefa, ants, contratadas, falta }} />
      <div className="botoes">
        <Botao aria-description={tarefa.nome} travado={gestos.ocupado} fazer={() => executar(tarefa)}>
          {CONTROLES.executarTarefa}
        </Botao>
        <Botao
          aria-description={tarefa.nome}
          fazer={() => alternar(tarefa).catch(avisarFalha(`Não consegui mudar "${tarefa.nome}".`))}
        >
          {tarefa.ativa ? 'Desligar' : 'Ligar'}
        </Botao>
        <Botao
          className="link perigo"
          aria-description={tarefa.nome}
          fazer={() => apagar(tarefa).catch(avisarFalha(`Não consegui apagar "${tarefa.nome}".`))}
        >
          Apagar
        </Botao>
      </div>
      {gestos.emCurso === `executar ${tarefa.id}` && <AntLoader label="Executando..." />}
    </li>
  )

  return (
    <Cartao titulo="Tarefas agendadas">
      {falta && salvas.valor?.some(({ ativa, noWhatsApp }) => ativa && noWhatsApp) && (
        <SoNoObreleiro {...falta} />
      )}
      <div ref={lugar} tabIndex={-1} className="assunto pouso">
        <Lido leitura={salvas} espera="Lendo..." falha={NAO_LI}>
          {(tarefas) =>
            tarefas.length === 0 ? (
              <p className="vazio">{NENHUMA}</p>
            ) : (
              <ul className="painel-linhas tarefas-salvas">{tarefas.map(linha)}</ul>
            )
          }
        </Lido>
      </div>
      {resposta && (
        <Caixa
          tom={resposta.ok ? 'sucesso' : 'erro'}
          titulo={resposta.ok ? 'Ela respondeu:' : 'Não deu:'}
          aVista
        >
          <p className="tarefas-texto" role={resposta.ok ? 'status' : undefined}>
            {cortar(resposta.texto, TETO_DA_RESPOSTA)}
          </p>
          {resposta.semEntrega && <p className="nota aviso">{resposta.semEntrega}</p>}
        </Caixa>
      )}
    </Cartao>
  )
}

type DaDescricao = Omit<Props, 'gestos' | 'salvas'> & { tarefa: Tarefa }

function Descricao({ tarefa, ants, contratadas, falta }: DaDescricao) {
  const { nome, pedido, obrelaId, dias, hora, ativa, noWhatsApp, ultima } = tarefa
  const obrela = contratadas.find(({ id }) => id === obrelaId)
  const dia =
    ativa &&
    obrela &&
    obrela.status !== 'pausada' &&
    proximoDia({ ...tarefa, dias: diasNoExpediente(tarefa, obrela.schedule) }, new Date())
  return (
    <div className="painel-item">
      <p>
        <strong>{nome}</strong> {!ativa && <span className="secundario">(desligada)</span>}
      </p>
      <p className="nota">
        {hora} · {descreverDias(dias)} · {nomePeloId(obrelaId, ants)} ·{' '}
        {noWhatsApp && !falta ? 'no WhatsApp' : `só no ${TELAS.obreleiro}`}
      </p>
      {dia && (
        <p className="nota">
          {diaLocal(dia) === tarefa.diaSemInternet
            ? 'Faltou internet na hora dela: ela é feita quando a conexão voltar, ainda hoje.'
            : `próxima: ${diaQueVem(dia, new Date())}, ${hora}`}
        </p>
      )}
      {ativa && obrela && <PorQueNaoVaiRodar tarefa={tarefa} obrela={obrela} />}
      <p className="tarefas-texto">{pedido}</p>
      {ultima && <Ultima {...ultima} />}
      {ativa && !obrela && (
        <p className="nota aviso">Não está rodando: a Obrela responsável não está na equipe.</p>
      )}
    </div>
  )
}

function Ultima({ em, ok, resumo, atrasada, interrompida, semNovidade, semEntrega }: DesfechoDaTarefa) {
  const feita = semNovidade ? 'ok, sem nada a contar a você' : semEntrega ? 'feita' : 'ok'
  const desfecho = ok ? feita : interrompida ? 'interrompida' : 'falhou'
  return (
    <>
      <p className={ok || interrompida ? 'nota' : 'nota aviso'}>
        última: {new Date(em).toLocaleString('pt-BR')} — {desfecho}
        {atrasada && ' (com atraso)'}
      </p>
      {semEntrega && <p className="nota aviso">{semEntrega}</p>}
      {!ok && resumo && <p className="nota tarefas-texto">{resumo.replaceAll('**', '')}</p>}
    </>
  )
}
