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
  const quantas = criadoras ? String(criadoras.length || 'ninguém ainda') : 'não consegui ler'
  return (
    <Cartao embutido nivel={3} titulo="Quem pode criar conexão conversando" etiqueta={quantas}>
      <Autorizadas conexoes={conexoes} ants={ants} />
    </Cartao>
  )
}

function Autorizadas({ conexoes: { criadoras, trocar }, ants }: Props) {
  const { ocupado, erro, gravar } = useGravacao('criadoras', trocar)
  if (!criadoras) {
    return (
      <Caixa tom="aviso">
        Não consegui ler o arquivo de conexões deste computador, então não sei quem está autorizado a criar
        conexão — e não mudo essa lista às cegas. O aviso com o motivo está na caixa acima; resolva-o e abra a
        tela de novo.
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
        Quem está marcado pode <strong>cadastrar</strong> banco, sistema e planilha falando com você — e, nos
        bancos que já usa, <strong>olhar a estrutura</strong> e <strong>gravar consultas de leitura</strong>.
        Na prática ela passa a poder ler qualquer tabela desses bancos <strong>nas tarefas suas</strong>: o
        que ela cadastra nasce "só quando eu pedir", então nada disso alcança um atendimento de WhatsApp até
        você liberar aqui embaixo, consulta por consulta. Quem não está marcado continua usando normalmente o
        que já está cadastrado.
      </p>
      {erro && (
        <Caixa aVista tom="erro">
          {erro}
        </Caixa>
      )}
    </>
  )
}
