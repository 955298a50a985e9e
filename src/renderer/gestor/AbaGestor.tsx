import type { ConfigPiloto } from '#shared/piloto'
import { AntLoader } from '../desenhos/AntLoader'
import { Caixa } from '../pecas/Caixa'
import { Cartao } from '../pecas/Cartao'
import { type Casca, irParaEquipe } from '../pecas/casca'
import { ObrelasLidas } from '../pecas/ObrelasLidas'
import { CartaoDoToken } from './CartaoDoToken'
import { OQueNaoFaz } from './explicacoes'
import { QuemResponde } from './QuemResponde'
import type { CadastroDoGestor } from './useGestor'
import { Voce } from './Voce'
import './gestor.css'

type Props = { casca: Casca; gestor: CadastroDoGestor; piloto: ConfigPiloto | undefined }

/** Quem é o gestor no WhatsApp, quem o responde e o que prova que é ele. */
export function AbaGestor({ casca, gestor, piloto }: Props) {
  if (!gestor.lido) return <SemCadastro erro={gestor.erro} />
  return (
    <>
      <Voce gestor={gestor} {...gestor.lido} pilotoLigado={!!piloto && piloto.ligadoEm.length > 0} />
      <Cartao titulo="Quem responde a você">
        <ObrelasLidas casca={casca}>
          <QuemResponde ants={casca.contratadas} onIrParaEquipe={() => irParaEquipe(casca)} />
        </ObrelasLidas>
      </Cartao>
      <CartaoDoToken />
      <OQueNaoFaz />
    </>
  )
}

export function SeloDoGestor({ gestor }: Pick<Props, 'gestor'>) {
  if (gestor.lido?.config.ativo !== false) return null
  return (
    <span
      className="contagem"
      role="img"
      aria-label="reconhecimento desligado"
      title="As Obrelas ainda não te reconhecem no WhatsApp"
    >
      !
    </span>
  )
}

function SemCadastro({ erro }: Pick<CadastroDoGestor, 'erro'>) {
  return (
    <Cartao titulo="Você">
      {erro ? (
        <Caixa tom="erro" titulo="Não consegui ler o seu cadastro neste computador.">
          {erro}
        </Caixa>
      ) : (
        <AntLoader label="Abrindo o seu cadastro..." />
      )}
    </Cartao>
  )
}
