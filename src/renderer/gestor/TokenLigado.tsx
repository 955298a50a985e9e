import { DIGITOS, type EstadoDoToken } from '#shared/token'
import { formatarQuando } from '../formatos/tempo'
import { Botao } from '../pecas/Botao'
import { Caixa } from '../pecas/Caixa'
import { CampoDoCodigo } from './CampoDoCodigo'
import type { TokenNaTela } from './useToken'

type Props = { estado: EstadoDoToken; token: TokenNaTela }

const PASSOS = {
  revelar: { rotulo: 'Código do autenticador', dica: 'para ver a chave', botao: 'Ver a chave' },
  gerar: { rotulo: 'Código do autenticador', dica: 'para gerar códigos novos', botao: 'Gerar códigos novos' },
  desligar: {
    rotulo: 'Código do autenticador ou de recuperação',
    dica: 'para desligar',
    botao: 'Desligar',
    aceitaRecuperacao: true,
  },
}

export function TokenLigado(props: Props) {
  const { desde, semChave, recuperacaoRestantes } = props.estado
  return (
    <>
      <p>
        <strong className="sucesso">Ligada</strong>
        {desde && ` desde ${formatarQuando(desde)}`}. Trocar o seu número ou o seu identificador também pede o
        código.
      </p>
      {semChave && (
        <Caixa tom="erro" titulo="Não consegui abrir a chave do autenticador neste computador.">
          Enquanto for assim nenhum código de {DIGITOS} dígitos confere, e nada que pede o código é feito.
          Feche e abra o Talvim; se continuar, desligue a aprovação com um código de recuperação e ligue de
          novo.
        </Caixa>
      )}
      <Acoes {...props} />
      <CodigosRestantes quantos={recuperacaoRestantes} />
      <p className="nota">
        <strong>Trocar a chave</strong> (por exemplo, se você trocou de celular e não tem mais a antiga):
        desligue aqui — com o código do autenticador ou com um código de recuperação — e ligue de novo. A
        chave nova substitui a anterior, o autenticador antigo para de valer, e você recebe oito códigos de
        recuperação novos.
      </p>
    </>
  )
}

function Acoes({ estado, token }: Props) {
  const { passo, conferindo, conferir, fechar, abrir } = token
  if (passo.tipo === 'revelar' || passo.tipo === 'gerar' || passo.tipo === 'desligar')
    return (
      <CampoDoCodigo {...PASSOS[passo.tipo]} conferindo={conferindo} conferir={conferir} cancelar={fechar} />
    )
  return (
    <div className="botoes">
      <Botao fazer={() => abrir('revelar')}>Ver a minha chave</Botao>
      <Botao fazer={() => abrir('gerar')}>
        {estado.recuperacaoRestantes === 0
          ? 'Gerar códigos de recuperação'
          : 'Gerar novos códigos de recuperação'}
      </Botao>
      <Botao fazer={() => abrir('desligar')}>Desligar aprovação pelo autenticador</Botao>
    </div>
  )
}

function CodigosRestantes({ quantos }: { quantos: number }) {
  if (quantos === 0) {
    return (
      <Caixa tom="aviso" titulo="Você não tem códigos de recuperação">
        Sem eles, perder ou formatar o celular deixa você <strong>sem conseguir desligar</strong> a proteção
        neste computador — desligar pede um código, e o código vem do autenticador. Gere os seus agora: leva
        dez segundos e só precisa do código que o seu autenticador mostra.
      </Caixa>
    )
  }
  return (
    <p className="nota">
      <strong>{quantos === 1 ? '1 código de recuperação' : `${quantos} códigos de recuperação`}</strong>{' '}
      {quantos === 1 ? 'restante' : 'restantes'}. Cada um serve uma vez, só para desligar, e é o que devolve o
      controle se o celular sumir. Gerar um jogo novo <strong>invalida os anteriores</strong>.
    </p>
  )
}
