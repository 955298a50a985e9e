import { useState } from 'react'
import type { ConexaoNaTela, TesteDeConexao } from '#shared/conexoes'
import { destinoDe } from './destino'

type Teste = { id: string; destino: string; resultado?: TesteDeConexao }

const SEM_RESPOSTA: TesteDeConexao = { ok: false, mensagem: 'Não consegui testar agora. Tente de novo.' }

/** O último teste de cada conexão. Ele só fala dela como estava: mudou, some, mesmo o que ainda não voltou. */
export function useTestes(relerConexoes: () => Promise<unknown>) {
  const [testes, setTestes] = useState<Teste[]>([])
  const esquecer = (id: string) => setTestes((antes) => antes.filter((teste) => teste.id !== id))

  async function testar(conexao: ConexaoNaTela): Promise<void> {
    const pedido = { id: conexao.id, destino: destinoDe(conexao) }
    esquecer(conexao.id)
    setTestes((antes) => [...antes, pedido])
    const resultado = await talvim.conexoes.testar(conexao.id).catch((erro) => {
      console.error('[conexoes] não consegui testar a conexão:', erro)
      return SEM_RESPOSTA
    })
    setTestes((antes) => antes.map((teste) => (teste === pedido ? { ...pedido, resultado } : teste)))
    // O cartão não pode dizer que vale o que o teste não achou.
    await relerConexoes()
  }

  // Pelo destino também: uma Obrela pode tê-lo trocado na conversa.
  const testeDe = (conexao: ConexaoNaTela) =>
    testes.find(({ id, destino }) => id === conexao.id && destino === destinoDe(conexao))
  return { testar, testeDe, esquecer }
}
