import { useRef } from 'react'
import { chaveNaoAceita } from '#shared/contas'
import type { EstadoDoRelay, InfoDoWhatsApp, SaidaDoNumero } from '#shared/numeros'
import { AntLoader } from '../desenhos/AntLoader'
import { Legivel } from '../desenhos/Legivel'
import { formatarNumero } from '../formatos/digitos'
import { hora, quandoCurto } from '../formatos/tempo'
import { porQueNaoEstaAoVivo } from './PontoDoNumero'
import { type GanchosDoVinculo, useVinculo, type Vinculo } from './useVinculo'
import './vinculo.css'

type Ligacao = {
  monitor: EstadoDoRelay | undefined
  /** A deste feed: a hora que o relay guarda é a de qualquer evento, de qualquer número. */
  ultimaMensagem: string | undefined
}
type Props = Ligacao & GanchosDoVinculo & { slot: number }

/** Ninguém sabe se ele está conectado: o convite para conectar diria a quem está que não está. */
const NAO_SEI = new Map([
  [
    'OFFLINE',
    'Não sei como está este WhatsApp: não consegui falar com o serviço do Talvim. Verifique sua internet.',
  ],
  ['UNKNOWN', 'Não sei como está este WhatsApp: o serviço do Talvim não soube dizer. Já pergunto de novo.'],
  ['SEM_CHAVE', chaveNaoAceita(CONTATO_DO_SUPORTE)],
])

const NOTA_DO_STATUS = new Map([
  ['FAILED', '⚠️ A última tentativa falhou. Tente novamente.'],
  [
    'SEM_MULTINUMERO',
    '⚠️ O serviço do Talvim ainda não aceita um segundo número. O seu número principal continua funcionando.',
  ],
])

/** O alto do feed de um número: o celular vinculado a ele, ou o caminho para vincular um. */
export function WhatsAppConnect({ slot, aoLimpar, aoLer, ...ligacao }: Props) {
  const vinculo = useVinculo(slot, { aoLimpar, aoLer })
  const { info, ocupado } = vinculo
  const naoSei = info && NAO_SEI.get(info.status)
  const painel = useRef<HTMLElement>(null)
  // O botão apertado some: sem isto, quem usa o teclado perderia o lugar.
  const ficandoNoPainel = (agir: () => unknown) => () => {
    painel.current?.focus()
    agir()
  }

  return (
    <section
      ref={painel}
      className="vinculo pouso"
      aria-label="Conexão do WhatsApp"
      // Com o código não há botão: em uma janela baixa, é o painel que o teclado rola.
      tabIndex={vinculo.qr ? 0 : -1}
    >
      {naoSei ? (
        <p className="vinculo-barra aviso" role="alert">
          {naoSei}
        </p>
      ) : info?.status === 'WORKING' ? (
        <div className="vinculo-barra">
          <Conectado conta={info.conta} {...ligacao} />
          <button
            type="button"
            className="botao pequeno"
            disabled={ocupado !== undefined}
            onClick={ficandoNoPainel(vinculo.desconectar)}
          >
            {ocupado === 'desconectando' ? 'Desconectando...' : 'Desconectar'}
          </button>
        </div>
      ) : (
        <div className="vinculo-painel" data-lido={info !== undefined}>
          <h2>
            <Legivel>📱</Legivel> {info?.saiu ? 'Este WhatsApp foi desconectado' : 'Conectar WhatsApp'}
          </h2>
          {/* Em uma janela baixa, ele empurraria o código para fora da vista. */}
          {info?.saiu && !vinculo.qr && <Saiu {...info.saiu} />}
          <Passo {...vinculo} conectar={ficandoNoPainel(vinculo.conectar)} />
        </div>
      )}
    </section>
  )
}

function Conectado({ conta, ...ligacao }: Pick<InfoDoWhatsApp, 'conta'> & Ligacao) {
  return (
    <p className="vinculo-conectado">
      <span role="status">
        WhatsApp conectado
        {conta && (
          <>
            {' · '}
            <strong>{formatarNumero(conta.id)}</strong>
            {conta.nome && <span className="secundario"> ({conta.nome})</span>}
          </>
        )}
      </span>
      {/* Em duas linhas, o ponto fica no fim da primeira. */}
      {ligacao.monitor && '\u00a0· '}
      <AoVivo {...ligacao} />
    </p>
  )
}

function AoVivo({ monitor, ultimaMensagem }: Ligacao) {
  if (!monitor) return null
  if (!monitor.aoVivo)
    return (
      <span className="aviso">
        sem conexão ao vivo — {porQueNaoEstaAoVivo(monitor)}: ninguém está sendo atendido
      </span>
    )
  return <span>ao vivo{ultimaMensagem && ` · última mensagem ${hora(ultimaMensagem)}`}</span>
}

function Saiu({ desde }: SaidaDoNumero) {
  return (
    <p className="aviso" role="alert">
      {desde
        ? `Ele está fora do WhatsApp desde ${quandoCurto(desde)}`
        : 'Ele saiu do WhatsApp com o Talvim fechado'}
      , e as Obrelas não recebem mais as mensagens dele. Quase sempre, foi alguém que o tirou pelo celular.
      Conecte o mesmo número para elas voltarem a atender.
    </p>
  )
}

function Passo({ info, qr, ocupado, conectar }: Omit<Vinculo, 'conectar'> & { conectar: () => void }) {
  if (qr) {
    return (
      <>
        <p>
          No celular: <strong>WhatsApp → Aparelhos conectados → Conectar aparelho</strong> e escaneie o código
          abaixo.
        </p>
        <div className="vinculo-qr">
          <img src={qr} alt="QR Code do WhatsApp" />
        </div>
        <AntLoader label="Aguardando você escanear..." />
      </>
    )
  }
  // O convite diria a quem já está conectado que não está.
  if (!info) return <AntLoader label="Vendo como está a conexão..." />
  if (info.status === 'STARTING' || ocupado === 'conectando')
    return <AntLoader label="Preparando a conexão..." />

  const nota = NOTA_DO_STATUS.get(info.status)
  return (
    <>
      {info.saiu ? (
        <p className="nota">
          Voltando com o <strong>mesmo número</strong>, nada é apagado. Se você conectar um{' '}
          <strong>número diferente</strong>, o que veio do anterior sai deste computador — eu mostro a lista
          antes de continuar.
        </p>
      ) : (
        <>
          <p>
            Conecte o WhatsApp da sua empresa para as Obrelas receberem as mensagens. Ele continua funcionando
            no celular.
          </p>
          <p className="nota">
            O Talvim entra como um aparelho conectado, e não pelo serviço oficial do WhatsApp para empresas.
            Por isso <strong>o WhatsApp pode bloquear o número</strong>, e o risco é maior para quem manda
            muitas mensagens a quem nunca escreveu.
          </p>
        </>
      )}
      <button type="button" className="botao primario" disabled={ocupado !== undefined} onClick={conectar}>
        Conectar WhatsApp
      </button>
      {nota && (
        <p className="aviso" role="alert">
          {nota}
        </p>
      )}
    </>
  )
}
