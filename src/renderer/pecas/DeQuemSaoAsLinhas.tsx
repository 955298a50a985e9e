import { useState } from 'react'
import type { ConexaoNaTela, ConsultaNaTela, LinhasDe, PedidoDeRevisao } from '#shared/conexoes'
import { cortar } from '../formatos/cortar'
import { Botao } from './Botao'
import { Caixa } from './Caixa'
import { Escolha } from './Campo'
import { colunaDeNome, lerColunas, useColunas } from './useColunas'
import './de-quem-sao-as-linhas.css'

type Props = {
  conexao: ConexaoNaTela
  /** Em um banco, cada consulta tem as suas linhas. */
  consulta?: ConsultaNaTela | undefined
  /** As que já foram lidas. */
  colunas?: string[]
  revisar: (pedido: PedidoDeRevisao) => Promise<unknown>
}

/** Um cliente nunca recebe a linha de outro, e só o gestor sabe o que separa os dois. */
export function DeQuemSaoAsLinhas({ conexao, consulta, colunas = [], revisar }: Props) {
  const { linhasDe = { de: 'a-dizer' } } = consulta ?? conexao
  const [mudando, setMudando] = useState(false)
  const falta = linhasDe.de === 'a-dizer'
  const sumiu = linhasDe.de === 'pessoa' && colunas.length > 0 && !colunaDeNome(linhasDe.coluna, colunas)

  async function dizer(novas: LinhasDe): Promise<void> {
    const daConsulta = consulta && { consulta: consulta.nome }
    await revisar({ acao: 'linhasDe', conexaoId: conexao.id, ...daConsulta, linhasDe: novas })
    setMudando(false)
  }
  if (!falta && !sumiu && !mudando)
    return (
      <p className="nota">
        {oQueVale(linhasDe)}{' '}
        <Botao className="link" fazer={() => setMudando(true)}>
          Mudar de quem são
        </Botao>
      </p>
    )
  return (
    <Caixa tom={falta || sumiu ? 'aviso' : 'neutro'} titulo="De quem são as linhas?">
      <p>
        As de todos chegam aos clientes pelas Obrelas e pelo menu; as de cada cliente, só por uma opção do
        menu ou por uma pessoa.
      </p>
      {falta && linhasDe.aba && (
        <p>As da aba {cortar(linhasDe.aba, 44)} eram de todos, e esta planilha passou a ler outra.</p>
      )}
      {falta && <p>Até você dizer, o cliente que tiver mais de uma vai para uma pessoa.</p>}
      {sumiu && (
        <p>A coluna {cortar(linhasDe.coluna, 44)} não está mais lá: quem perguntar vai para uma pessoa.</p>
      )}
      <Respostas cadastrado={{ conexao, nome: consulta?.nome ?? conexao.nome }} dizer={dizer} />
    </Caixa>
  )
}

type DasRespostas = { cadastrado: Parameters<typeof lerColunas>[0]; dizer: (linhasDe: LinhasDe) => unknown }

function Respostas({ cadastrado, dizer }: DasRespostas) {
  const { colunas } = useColunas(cadastrado)
  const daPessoa = (coluna: string) => dizer({ de: 'pessoa', coluna })
  // Lida agora: vale só para a aba que ele tem diante de si.
  const deTodos = async () => {
    const { aba } = await lerColunas(cadastrado)
    return dizer({ de: 'todos', ...(aba && { aba }) })
  }
  // Só um atalho: quem escolhe é ele.
  const provavel = colunas.find((coluna) => /client|nome/i.test(coluna))
  return (
    <div className="de-quem">
      <div className="botoes">
        <Botao fazer={deTodos}>De todos, como preços e horários</Botao>
        {provavel && (
          <Botao fazer={() => daPessoa(provavel)}>De cada cliente, por {cortar(provavel, 40)}</Botao>
        )}
      </div>
      {colunas.length > 0 && (
        <Escolha
          rotulo="De cada cliente, pela coluna"
          dica="A que muda de um cliente para o outro. O telefone pode ser o mesmo em uma família."
          valor=""
          opcoes={['', ...new Set(colunas)]}
          rotular={(coluna) => cortar(coluna, 60) || 'Escolha...'}
          mudar={daPessoa}
        />
      )}
    </div>
  )
}

const oQueVale = (linhasDe: LinhasDe): string =>
  linhasDe.de === 'pessoa'
    ? `As linhas são de cada cliente, pela coluna ${cortar(linhasDe.coluna, 44)}: ele recebe as dele por uma opção do menu ou por uma pessoa.`
    : `As linhas${linhasDe.aba ? ` da aba ${cortar(linhasDe.aba, 44)}` : ''} são de todos: os clientes as recebem pelas Obrelas e pelo menu.`
