import { useRef } from 'react'
import type { NumeroWhatsApp } from '#shared/numeros'
import { TETO_CONTATOS_PILOTO } from '#shared/piloto'
import { AntLoader } from '../desenhos/AntLoader'
import { Caixa } from '../pecas/Caixa'
import { Cartao } from '../pecas/Cartao'
import { Interruptor } from '../pecas/Interruptor'
import { usePasses } from '../pecas/usePasses'
import { AindaReservadas } from './AindaReservadas'
import { ComoFunciona, EnquantoLigado } from './explicacoes'
import { LiberarNumero } from './LiberarNumero'
import { comOModoNo, type DoPiloto, ligadoNo } from './liberados'
import { NumerosLiberados } from './NumerosLiberados'
import type { PilotoNaTela } from './usePiloto'
import './piloto.css'

type Props = { piloto: PilotoNaTela; minutosComHumano: number; numeros: NumeroWhatsApp[] }

const SO_ESTES = 'Só estes números falam com as Obrelas'

/** Onde o gestor testa o atendimento com poucas pessoas antes de abri-lo para todas. */
export function CartaoPiloto({ piloto, minutosComHumano, numeros }: Props) {
  const { config, erro, recusados, ocupado, salvar } = piloto
  const passes = usePasses()
  const chaves = useRef<HTMLDivElement>(null)
  return (
    <Cartao titulo="Modo piloto" className="piloto">
      {config ? (
        <>
          <div ref={chaves} tabIndex={-1} className="pouso">
            <Chaves {...{ config, ocupado, salvar, numeros }} />
          </div>
          <AindaReservadas {...{ config, ocupado, passes }} focarChaves={() => chaves.current?.focus()} />
          <ComoFunciona />
          {config.ligadoEm.length > 0 && (
            <EnquantoLigado liberados={config.contatos.length} minutosComHumano={minutosComHumano} />
          )}
          {erro && (
            <Caixa tom="erro" titulo="A última mudança pode não ter sido gravada.">
              {erro}
            </Caixa>
          )}
          {recusados > 0 && <Recusados quantos={recusados} />}
          <NumerosLiberados {...{ config, ocupado, salvar, passes }} />
          <LiberarNumero {...{ config, ocupado, salvar, passes }} />
        </>
      ) : (
        <SemRegistro erro={erro} />
      )}
    </Cartao>
  )
}

function SemRegistro({ erro }: Pick<PilotoNaTela, 'erro'>) {
  if (!erro) return <AntLoader label="Lendo a sua lista de números liberados..." />
  return (
    <Caixa tom="erro" titulo="Não sei dizer se o modo piloto está ligado.">
      {erro}
    </Caixa>
  )
}

type DasChaves = Omit<DoPiloto, 'passes'> & Pick<Props, 'numeros'>

function Chaves({ config, ocupado, salvar, numeros }: DasChaves) {
  const chaveDo = (slot: number) => ({
    ligado: ligadoNo(config, slot),
    ocupado,
    mudar: (ligado: boolean) => salvar(comOModoNo(config, slot, ligado)),
  })
  const [primeiro, segundo] = numeros
  if (primeiro && !segundo) {
    const ajuda = 'para testar o atendimento com uma pessoa antes de abrir para todo mundo'
    return <Interruptor rotulo={SO_ESTES} ajuda={ajuda} {...chaveDo(primeiro.slot)} />
  }
  return (
    <fieldset className="piloto-chaves">
      <legend>
        <h3>{SO_ESTES}</h3>
      </legend>
      <p className="nota">
        Ligue no número que você está testando. Os outros continuam atendendo normalmente.
      </p>
      {numeros.map(({ slot, rotulo }) => (
        <Interruptor key={slot} rotulo={rotulo} {...chaveDo(slot)} />
      ))}
    </fieldset>
  )
}

function Recusados({ quantos }: { quantos: number }) {
  const titulo = quantos === 1 ? '1 número não foi liberado.' : `${quantos} números não foram liberados.`
  return (
    <div role="alert">
      <Caixa tom="aviso" titulo={titulo}>
        Confira o DDD e se a lista não passou de {TETO_CONTATOS_PILOTO} números. É mais fácil liberar pela
        lista de quem escreveu, abaixo.
      </Caixa>
    </div>
  )
}
