import type { ReactNode } from 'react'
import type { CanalDeGrupo, NaoLidas } from '#shared/chat'
import { canalDoNumero, SLOT_PADRAO } from '#shared/numeros'
import { type Ant, especialidadeDaObrela, nomeComEspecialidade, nomeDaObrela } from '#shared/obrelas'
import type { PasseParaHumano } from '#shared/passes'
import { Avatar } from '../desenhos/Avatar'
import { Legivel } from '../desenhos/Legivel'
import { trazerAVista } from '../pecas/a-vista'
import { esperamPorVoce } from '../pecas/useAEspera'
import { estadoDoNumero, PontoDoNumero } from './PontoDoNumero'
import type { Numeros } from './useNumeros'
import './canais.css'

type Props = {
  ants: Ant[]
  grupos: CanalDeGrupo[]
  numeros: Numeros
  passes: PasseParaHumano[]
  naoLidas: NaoLidas
  aEspera: Record<string, string[]>
  aberto: string
  abrir: (canal: string) => void
}

export function ListaDeCanais({ ants, grupos, numeros, passes, naoLidas, aEspera, aberto, abrir }: Props) {
  const canal = (id: string) => ({
    aberto: id === aberto,
    abrir: () => abrir(id),
    naoLidas: naoLidas[id] ?? 0,
  })
  const varios = numeros.numeros.length > 1
  return (
    <nav className="canais" aria-label="Canais">
      <Secao titulo="Canais">
        {ants.map((ant) => (
          <Canal
            key={ant.id}
            {...canal(ant.id)}
            sinal={<Avatar obrela={ant} tamanho={32} />}
            nome={nomeDaObrela(ant)}
            detalhe={porDecidir(aEspera[ant.id]?.length) ?? especialidadeDaObrela(ant)}
            dica={nomeComEspecialidade(ant)}
          >
            <span className={`canais-ponto ${ant.status === 'trabalhando' ? 'bom' : ''}`} />
          </Canal>
        ))}
      </Secao>
      {grupos.length > 0 && (
        <Secao titulo="Grupos">
          {grupos.map(({ id, nome, nomeCompleto }) => (
            <Canal
              key={id}
              {...canal(id)}
              sinal="👥"
              nome={nome}
              dica={`${nomeCompleto} — conversa entre as Obrelas; você pode falar aqui também`}
            />
          ))}
        </Secao>
      )}
      <Secao titulo="Ao vivo">
        {numeros.numeros.map(({ slot, rotulo }) => {
          const conexao = {
            monitor: numeros.monitor,
            numero: numeros.status.find((numero) => numero.slot === slot),
          }
          return (
            <Canal
              key={slot}
              {...canal(canalDoNumero(slot))}
              sinal={<Legivel>📱</Legivel>}
              nome={varios ? rotulo : 'WhatsApp'}
              detalhe={
                estadoDoNumero(conexao) ||
                comVoce(passes.filter((passe) => (passe.slot ?? SLOT_PADRAO) === slot).length)
              }
            >
              <PontoDoNumero {...conexao} />
            </Canal>
          )
        })}
      </Secao>
    </nav>
  )
}

function Secao({ titulo, children }: { titulo: string; children: ReactNode }) {
  return (
    <section>
      <h2>{titulo}</h2>
      <div>{children}</div>
    </section>
  )
}

type PropsDoCanal = {
  aberto: boolean
  abrir: () => void
  naoLidas: number
  sinal: ReactNode
  nome: string
  detalhe?: ReactNode
  dica?: string
  children?: ReactNode
}

function Canal({ aberto, abrir, naoLidas, sinal, nome, detalhe, dica, children }: PropsDoCanal) {
  return (
    <button
      // Com muitas Obrelas, o canal que um aviso ou a volta a esta tela abre pode estar fora da lista à vista.
      ref={aberto ? trazerAVista : undefined}
      type="button"
      title={dica}
      aria-current={aberto || undefined}
      onClick={abrir}
    >
      <span className="canais-sinal" aria-hidden="true">
        {sinal}
      </span>
      <span className="canais-nome">
        <span>{nome}</span>
        {detalhe && <small>{detalhe}</small>}
      </span>
      {children}
      <BadgeNaoLidas quantas={naoLidas} />
    </button>
  )
}

function BadgeNaoLidas({ quantas }: { quantas: number }) {
  if (quantas <= 0) return null
  const dica = quantas === 1 ? '1 mensagem sem visualizar' : `${quantas} mensagens sem visualizar`
  return (
    <span className="contagem" title={dica}>
      {quantas > 9 ? '9+' : quantas}
    </span>
  )
}

/** No lugar da especialidade, e não nas não lidas: lida, ela continua esperando. */
function porDecidir(quantas = 0): ReactNode {
  if (quantas === 0) return null
  return <strong className="aviso">{esperamPorVoce(quantas)}</strong>
}

/** Embaixo do nome: ao lado, com as não lidas, não sobra lugar para ele. */
function comVoce(quantas: number): ReactNode {
  if (quantas <= 0) return null
  const conversas = quantas === 1 ? '1 conversa está' : `${quantas} conversas estão`
  return (
    <span title={`${conversas} com você — as Obrelas não recebem as mensagens desses contatos`}>
      🙋 {quantas} com você
    </span>
  )
}
