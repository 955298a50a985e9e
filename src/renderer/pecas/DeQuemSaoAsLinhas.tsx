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

/** `assunto`: "planilha fiado", por exemplo. */
export const perguntarDeQuem = (assunto: string): string =>
  `A ${assunto} tem dados de cada cliente, ou vale para todos?`
export const ATE_RESPONDER =
  'Até você responder, o cliente que aparece nela mais de uma vez é atendido por uma pessoa.'

/** Um cliente nunca recebe a linha de outro, e só o gestor sabe o que separa os dois. */
export function DeQuemSaoAsLinhas({ conexao, consulta, colunas = [], revisar }: Props) {
  const { linhasDe = { de: 'a-dizer' } } = consulta ?? conexao
  const [mudando, setMudando] = useState(false)
  const assunto = consulta ? `consulta ${consulta.nome}` : `planilha ${conexao.nome}`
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
          Mudar isso
        </Botao>
      </p>
    )
  return (
    <Caixa tom={falta || sumiu ? 'aviso' : 'neutro'} titulo={perguntarDeQuem(assunto)}>
      <p>
        O que vale para todos, as Obrelas e o menu contam a qualquer cliente. O que é de um cliente só vai a
        ele, por uma opção do menu ou por uma pessoa.
      </p>
      {falta && linhasDe.aba && (
        <p>A aba {cortar(linhasDe.aba, 44)} valia para todos, e esta planilha passou a ler outra.</p>
      )}
      {falta && <p>{ATE_RESPONDER}</p>}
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
  // Só um atalho, e só para a que é o próprio cliente: "Nome do produto" daria a um o pedido do outro.
  const provavel = colunas.find((coluna) => /^(?:nome\b.*\b)?clientes?$/i.test(coluna.trim()))
  return (
    <div className="de-quem">
      <div className="botoes">
        <Botao fazer={deTodos}>Vale para todos, como preços e horários</Botao>
        {provavel && (
          <Botao fazer={() => daPessoa(provavel)}>
            Tem dados de cada cliente, pela coluna {cortar(provavel, 40)}
          </Botao>
        )}
      </div>
      {colunas.length > 0 && (
        <Escolha
          rotulo="Tem dados de cada cliente, pela coluna"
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
    ? `Tem dados de cada cliente, pela coluna ${cortar(linhasDe.coluna, 44)}: ele só recebe os dele, por uma opção do menu ou por uma pessoa.`
    : `${linhasDe.aba ? `A aba ${cortar(linhasDe.aba, 44)} vale` : 'Vale'} para todos: as Obrelas e o menu contam o que há nela a qualquer cliente.`
