import { useRef } from 'react'
import type { EstadoDeAtualizacao, NotasDaVersao } from '#shared/atualizacoes'
import { formatarQuandoComAno } from '../formatos/tempo'
import { Botao } from '../pecas/Botao'
import type { Atualizacoes } from './useAtualizacoes'

type Props = {
  estado: EstadoDeAtualizacao
  atualizacoes: Atualizacoes
  abrirNotas: (notas: NotasDaVersao) => void
}

/** O que se soube na última busca. */
export function Resultado(props: Props) {
  const { offline, temNova, disponivel, verificadoEm } = props.estado
  return (
    <>
      {offline && (
        <p className="erro">
          Não consegui falar com o servidor agora. Confira a sua internet — o que aparece aqui é o que já
          estava salvo nesta máquina.
        </p>
      )}
      {temNova && disponivel ? (
        <VersaoDisponivel versao={disponivel} {...props} />
      ) : (
        !offline && <p className="sucesso">Você está na versão mais recente</p>
      )}
      {verificadoEm && <p className="nota">Última verificação: {formatarQuandoComAno(verificadoEm)}</p>}
    </>
  )
}

function VersaoDisponivel({ versao, estado, atualizacoes, abrirNotas }: Props & { versao: string }) {
  const titulo = useRef<HTMLParagraphElement>(null)
  const [maisNova] = estado.historico

  function dispensar(): void {
    titulo.current?.focus()
    void atualizacoes.dispensar(versao)
  }
  return (
    <>
      <p ref={titulo} tabIndex={-1} className="sobre-nova pouso">
        Versão {versao} disponível
      </p>
      {atualizacoes.dispensada === versao ? (
        <p className="secundario">
          Combinado, não aviso mais desta versão. Ela continua em Histórico de versões quando você quiser
          instalar.
        </p>
      ) : (
        <div className="botoes">
          <Botao className="botao primario" fazer={atualizacoes.baixar}>
            Baixar atualização
          </Botao>
          <Botao className="link" fazer={dispensar}>
            Agora não
          </Botao>
          {maisNova?.versao === versao && (
            <Botao className="link" fazer={() => abrirNotas(maisNova)}>
              Ver o que mudou
            </Botao>
          )}
        </div>
      )}
    </>
  )
}
