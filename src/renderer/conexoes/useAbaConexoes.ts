import { useState } from 'react'
import type { Roteiro } from '#shared/atendimento'
import type { ConexaoNaTela, PedidoDeRevisao, TipoDeConexao } from '#shared/conexoes'
import { type Ant, nomeDaObrela } from '#shared/obrelas'
import { avisarFalha } from '../pecas/avisos'
import { faltaConferir } from './conferencia'
import { comOuSem } from './listas'
import { perguntaDeApagar, perguntaDeLiberar, perguntaDeRemover } from './perguntas'
import type { RascunhoDeConexao } from './rascunho'
import type { Conexoes } from './useConexoes'
import { useGravacao } from './useGravacao'
import { useTestes } from './useTestes'
import { descreverUsos, usosNoMenu } from './usos'

export type DadosDaAba = {
  conexoes: Conexoes
  ants: Ant[]
  /** Uma conexão ainda cita a Obrela que saiu da equipe. */
  catalogo: Ant[]
  roteiros: Roteiro[]
}
export type Aba = ReturnType<typeof useAbaConexoes>

/** O que a aba guarda enquanto está à vista, e os gestos do gestor nela. */
export function useAbaConexoes({ conexoes, ants, catalogo, roteiros }: DadosDaAba) {
  const [emEdicao, setEmEdicao] = useState<RascunhoDeConexao>()
  const [soPendentes, filtrar] = useState(false)
  const [comSqlAberto, setComSqlAberto] = useState<string[]>([])
  const testes = useTestes(conexoes.reler)
  const revisao = useGravacao('revisar', conexoes.trocar)
  const remocao = useGravacao('remover', conexoes.trocar)

  const opcoesDe = (menus: Roteiro[]) => menus.map(({ opcoes }) => opcoes)
  const ligados = roteiros.filter(({ ativo }) => ativo)
  const quemChama = (tipo: TipoDeConexao, alvo: string) =>
    descreverUsos(usosNoMenu(opcoesDe(ligados), tipo, alvo))
  const revisar = (pedido: PedidoDeRevisao) => revisao.gravar(talvim.conexoes.revisar(pedido))

  function editar(rascunho: RascunhoDeConexao | undefined): void {
    remocao.esquecerErro()
    setEmEdicao(rascunho)
  }

  function aoSalvar(salvo: RascunhoDeConexao): void {
    setEmEdicao(undefined)
    testes.esquecer(salvo.id)
    // Quem corrige o que uma Obrela cadastrou já o leu.
    if (faltaConferir(salvo)) void revisar({ acao: 'conferir', conexaoId: salvo.id })
  }

  async function remover(conexao: ConexaoNaTela): Promise<void> {
    if (!(await talvim.ui.confirmar(...perguntaDeRemover(conexao)))) return
    if (await remocao.gravar(talvim.conexoes.remover(conexao.id))) testes.esquecer(conexao.id)
  }

  async function apagarConsulta(banco: ConexaoNaTela, consulta: string): Promise<void> {
    if (
      await talvim.ui.confirmar(
        ...perguntaDeApagar(consulta, banco.nome, usosNoMenu(opcoesDe(roteiros), 'banco', consulta)),
      )
    )
      await revisar({ acao: 'apagarConsulta', conexaoId: banco.id, consulta })
  }

  const quemUsa = ({ obrelas }: ConexaoNaTela) => ants.filter(({ id }) => obrelas.includes(id))

  async function liberarPasta(conexao: ConexaoNaTela, caminho: string): Promise<void> {
    const nomes = quemUsa(conexao).map(nomeDaObrela)
    if (!(await talvim.ui.confirmar(...perguntaDeLiberar(caminho, nomes)))) return
    for (const { id, acessoCliente } of quemUsa(conexao)) {
      const pastas = [...(acessoCliente?.pastas ?? []), { caminho, modo: 'ler' as const }]
      await talvim.ants
        .setAcesso(id, { ...acessoCliente, pastas })
        .catch(avisarFalha('Não consegui liberar a pasta. Tente de novo.'))
    }
    // A pasta recusada já virou um aviso, e o cartão continua a dizer que falta.
    await conexoes.reler()
  }

  const alternarSql = (linha: string) =>
    setComSqlAberto((antes) => comOuSem(antes, linha, !antes.includes(linha)))

  return {
    ...{ ants, catalogo, emEdicao, soPendentes, comSqlAberto, testes, revisao, remocao },
    ...{ quemChama, filtrar, alternarSql, editar, aoSalvar, revisar, remover, apagarConsulta },
    ...{ quemUsa, liberarPasta },
  }
}
