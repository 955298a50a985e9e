import { useRef, useState } from 'react'
import { numerosDaObrela } from '#shared/acessos'
import { descreverExpediente, deveTrabalhar } from '#shared/expediente'
import { type Ant, nomeComEspecialidade, nomeDaObrela, type StatusDaObrela, temOrdens } from '#shared/obrelas'
import { CAMINHOS, CONTROLES } from '#shared/telas'
import { Avatar } from '../desenhos/Avatar'
import { Seta } from '../desenhos/Seta'
import { hora } from '../formatos/tempo'
import { soNoPrimeiroClique } from '../pecas/cliques'
import { esperamPorVoce } from '../pecas/useAEspera'
import { useMudancas } from '../pecas/useMudancas'
import { Acessos } from './Acessos'
import { ApelidoQueNaoChama, ComoElaSeChama } from './ComoElaSeChama'
import { type MenuLigado, oQueFaltaSemEla, type QuemResponde, quemResponde } from './clientes'
import type { DaObrela } from './da-obrela'
import { confirmarDemissao, type FaltaAosClientes } from './demissao'
import { HorarioDeTrabalho } from './HorarioDeTrabalho'
import { Memoria } from './Memoria'
import { OrdensPermanentes } from './OrdensPermanentes'

const STATUS_LABEL: Record<StatusDaObrela | 'aguardando-aprovacao', string> = {
  trabalhando: '🟢 Trabalhando',
  pausada: '⏸️ Pausada',
  'fora-do-expediente': '🌙 Fora do expediente',
  'aguardando-aprovacao': '🟡 Aguardando aprovação',
}

const CLIENTES: Record<QuemResponde, string> = {
  ela: 'responde a clientes',
  'ela-e-o-menu': 'responde a clientes',
  menu: 'o menu responde aos clientes',
  'nao-ela': 'não responde a clientes',
}

const QUANDO_CONECTAR = 'vai responder a clientes quando o WhatsApp estiver conectado'

const SEM_WHATSAPP: Record<QuemResponde, string> = {
  ela: QUANDO_CONECTAR,
  'ela-e-o-menu': QUANDO_CONECTAR,
  menu: 'o menu vai responder aos clientes quando o WhatsApp estiver conectado',
  'nao-ela': CLIENTES['nao-ela'],
}

const SO_O_PILOTO = 'só quem está na lista do modo piloto tem resposta'

type Atalho = 'seguirHorario' | 'stop'

/** Fora do horário dela, o que o botão grande não oferece. */
const COMECO: Record<StatusDaObrela, { frase: string; atalho: Atalho; rotulo: string }> = {
  pausada: {
    frase: 'Inicie uma vez: ela começa já e depois segue o horário.',
    atalho: 'seguirHorario',
    rotulo: 'Começar só no horário',
  },
  'fora-do-expediente': {
    frase: 'Começa sozinha no horário. Se você iniciar, começa já.',
    atalho: 'stop',
    rotulo: 'Pausar',
  },
  trabalhando: {
    frase: 'Trabalha fora do horário porque você a iniciou.',
    atalho: 'seguirHorario',
    rotulo: 'Voltar ao horário',
  },
}

type ComDemissao = DaObrela & {
  /** A linha some com o botão que tinha o foco. */
  aoDemitir: () => void
}
type Props = ComDemissao & {
  equipe: Ant[]
  /** Ausente enquanto não se sabe. */
  menus: MenuLigado[] | undefined
  foraDoWhatsApp: number[]
  emPiloto: number[]
  aberta: boolean
  alternar: () => void
  /** Ele chegou a esta tela para escrever as ordens dela. */
  veioPelasOrdens: boolean
  /** Quantas decisões ela espera dele. */
  aEspera: number
  decidir: () => void
}

export function LinhaDaObrela(props: Props) {
  const { ant, equipe, menus, foraDoWhatsApp, emPiloto, aberta, alternar } = props
  const { veioPelasOrdens, aEspera, decidir, recarregar, aoDemitir } = props
  const [nasOrdens, setNasOrdens] = useState(veioPelasOrdens)
  const faltamOrdens = !aberta && !temOrdens(ant)
  const abrir = useRef<HTMLButtonElement>(null)

  function abrirOuFechar(pelasOrdens: boolean): void {
    setNasOrdens(pelasOrdens)
    alternar()
  }
  return (
    <li className="cartao obrela">
      <div className="obrela-topo">
        <button
          ref={abrir}
          type="button"
          className="obrela-abrir"
          aria-expanded={aberta}
          title={aberta ? 'Recolher' : 'Abrir para configurar'}
          onClick={() => abrirOuFechar(false)}
        >
          <Seta />
          <Avatar obrela={ant} tamanho={44} />
          <span className="obrela-quem">
            <strong>{nomeComEspecialidade(ant)}</strong>
            <span>{STATUS_LABEL[ant.status]}</span>
            <span className="secundario">{descreverExpediente(ant.schedule)}</span>
            {menus && <Clientes {...{ ant, menus, foraDoWhatsApp, emPiloto }} />}
          </span>
        </button>
        <AcoesDaObrela
          ant={ant}
          falta={{
            assinaOMenu: menus?.some(({ assina }) => assina === ant.id) === true,
            semEla: menus && oQueFaltaSemEla(ant, equipe, menus),
          }}
          recarregar={recarregar}
          aoDemitir={aoDemitir}
          aoUsarAtalho={() => abrir.current?.focus()}
        />
      </div>
      {aEspera > 0 && (
        <p className="sem-resposta">
          {esperamPorVoce(aEspera)}.{' '}
          <button
            type="button"
            className="link"
            aria-label={`Decidir na conversa com ${nomeDaObrela(ant)}`}
            onClick={decidir}
          >
            Ver e decidir
          </button>
        </p>
      )}
      {faltamOrdens && (
        <p className="sem-resposta">
          Sem ordens permanentes, ela não age sozinha.{' '}
          <button
            type="button"
            className="link"
            aria-label={`Escrever as ordens de ${nomeDaObrela(ant)}`}
            onClick={() => abrirOuFechar(true)}
          >
            Escrever as ordens
          </button>
        </p>
      )}
      {!aberta && <ApelidoQueNaoChama className="sem-resposta" ant={ant} equipe={equipe} />}
      {aberta && (
        <div className="obrela-paineis">
          <OrdensPermanentes ant={ant} clientes={menus && quemResponde(ant, menus)} escrever={nasOrdens} />
          <HorarioDeTrabalho ant={ant} recarregar={recarregar} />
          <ComoElaSeChama ant={ant} equipe={equipe} recarregar={recarregar} />
          <Acessos ant={ant} equipe={equipe} menus={menus ?? []} recarregar={recarregar} />
          <Memoria ant={ant} recarregar={recarregar} />
        </div>
      )}
    </li>
  )
}

type DosClientes = { ant: Ant; menus: MenuLigado[]; foraDoWhatsApp: number[]; emPiloto: number[] }

function Clientes({ ant, menus, foraDoWhatsApp, emPiloto }: DosClientes) {
  const assina = menus.some((menu) => menu.assina === ant.id)
  if (assina && ant.status !== 'trabalhando') {
    return (
      <span className="secundario obrela-explicacao">
        O menu continua respondendo aos clientes em nome dela, menos as opções que consultam um sistema. Ele
        se desliga em {CAMINHOS.atendimento}.
      </span>
    )
  }
  if (!assina && !temOrdens(ant)) return null
  const quem = quemResponde(ant, menus)
  const soOMenu = assina && (quem === 'nao-ela' || !temOrdens(ant))
  const resposta = soOMenu ? 'menu' : quem
  const lidos = numerosDaObrela(ant).filter(({ ler }) => ler)
  const conectados = lidos.filter(({ slot }) => !foraDoWhatsApp.includes(slot))
  const soOPiloto = resposta !== 'nao-ela' && conectados.every(({ slot }) => emPiloto.includes(slot))
  if (conectados.length > 0 && soOPiloto) return <span className="secundario">{SO_O_PILOTO}</span>
  return <span className="secundario">{(conectados.length > 0 ? CLIENTES : SEM_WHATSAPP)[resposta]}</span>
}

type DoComeco = { ant: Ant; usar: (atalho: Atalho) => void }

function ComoElaComeca({ ant: { status, schedule }, usar }: DoComeco) {
  const agora = new Date()
  const noHorario = deveTrabalhar(schedule, hora(agora.toISOString()), agora.getDay())
  if (noHorario && status === 'trabalhando') return null
  const { frase, atalho, rotulo } = COMECO[status]
  return (
    <p className="secundario obrela-comeco">
      {frase}{' '}
      {!noHorario && schedule.days.length > 0 && (
        <button type="button" className="link" onClick={() => usar(atalho)}>
          {rotulo}
        </button>
      )}
    </p>
  )
}

type DasAcoes = ComDemissao & {
  falta: FaltaAosClientes
  /** O atalho some com o foco. */
  aoUsarAtalho: () => void
}

function AcoesDaObrela({ ant, falta, recarregar, aoDemitir, aoUsarAtalho }: DasAcoes) {
  const { andamento, mudar } = useMudancas(ant, recarregar)
  const trabalhando = ant.status === 'trabalhando'

  function iniciarOuPausar(): void {
    void mudar(({ id }) => (trabalhando ? talvim.ants.stop(id) : talvim.ants.start(id)))
  }
  async function usarAtalho(atalho: Atalho): Promise<void> {
    if (await mudar(({ id }) => talvim.ants[atalho](id))) aoUsarAtalho()
  }
  function demitir(): void {
    // O botão fica ligado, para o foco voltar a ele quando o gestor cancela.
    if (andamento === 'salvando') return
    void mudar(async (atual) => {
      if (!(await confirmarDemissao(atual, falta))) return undefined
      const equipe = await talvim.ants.dispensar(atual.id)
      if (!equipe.some((outra) => outra.id === atual.id && outra.hired)) aoDemitir()
      return undefined
    })
  }
  return (
    <>
      <div className="obrela-acoes">
        {andamento === 'falhou' && (
          <span className="erro" role="alert">
            Não deu certo. Tente de novo.
          </span>
        )}
        <button
          type="button"
          className={trabalhando ? 'botao' : 'botao primario'}
          onClick={soNoPrimeiroClique(iniciarOuPausar)}
        >
          {trabalhando ? 'Pausar' : CONTROLES.iniciarTrabalho}
        </button>
        <button type="button" className="link perigo" title="Tirar da equipe" onClick={demitir}>
          Demitir
        </button>
      </div>
      <ComoElaComeca ant={ant} usar={(atalho) => void usarAtalho(atalho)} />
    </>
  )
}
