/*
 * Lets the user mark which Obrelas may create connections in conversation. The list belongs to
 * conexoes; each switch sends a complete new list to be stored, and useGravacao receives trocar
 * and supplies the busy flag and the error shown below.
 */
import { especialidadeDaObrela, nomeDaObrela } from '#shared/obrelas'
import { Caixa } from '../pecas/Caixa'
import { Cartao } from '../pecas/Cartao'
import { Interruptor } from '../pecas/Interruptor'
import { comOuSem } from './listas'
import type { DadosDaAba } from './useAbaConexoes'
import { useGravacao } from './useGravacao'

type Props = Pick<DadosDaAba, 'conexoes' | 'ants'>

export function Criadoras({ conexoes, ants }: Props) {
  const { criadoras } = conexoes
  // Three cases share this label: null gives "não consegui ler", an empty list gives "ninguém
  // ainda", and two entries give "2".
  const quantas = criadoras ? String(criadoras.length || 'ninguém ainda') : 'não consegui ler'
  return (
    <Cartao embutido nivel={3} titulo="Quem pode criar conexão conversando" etiqueta={quantas}>
      <Autorizadas conexoes={conexoes} ants={ants} />
    </Cartao>
  )
}

function Autorizadas({ conexoes: { criadoras, trocar }, ants }: Props) {
  // Has to stay above the early returns, because React requires hooks to run in the same order on
  // each render.
  const { ocupado, erro, gravar } = useGravacao('criadoras', trocar)
  // Catches only the unreadable list. An empty array is truthy and goes on to the switches, where
  // nobody is marked. Stopping here also keeps a switch from building a new list out of one that
  // was never read.
  if (!criadoras) {
    return (
      <Caixa tom="aviso">
        Não consegui ler o arquivo de conexões deste computador, então não sei quem pode criar uma. O motivo
        está na caixa acima: resolva-o e abra a tela de novo.
      </Caixa>
    )
  }
  if (ants.length === 0) return <p className="nota">Contrate uma Obrela para poder autorizar alguém aqui.</p>
  return (
    <>
      <div className="conexoes-obrelas">
        {ants.map((ant) => (
          <Interruptor
            key={ant.id}
            rotulo={nomeDaObrela(ant)}
            ajuda={especialidadeDaObrela({ papel: ant.papel })}
            ligado={criadoras.includes(ant.id)}
            ocupado={ocupado}
            mudar={(pode) => gravar(talvim.conexoes.criadoras(comOuSem(criadoras, ant.id, pode)))}
          />
        ))}
      </div>
      <p className="nota">
        Quem está marcada pode ligar um banco ou um sistema conversando com você, e{' '}
        <strong>ler qualquer tabela</strong> dos bancos que já usa. Nada disso chega a um cliente do WhatsApp
        até você liberar na própria conexão. As outras continuam usando o que já está cadastrado.
      </p>
      {erro && (
        <Caixa aVista tom="erro">
          {erro}
        </Caixa>
      )}
    </>
  )
}
