import { Socket } from 'node:net'
import { ignorar } from '#main/base/erros'
import { tentar } from '#main/caminhos/disco'
import type { Tabela } from '#main/conexoes/tabela'
import type { Dialeto } from '#shared/conexoes'
import { codigosDaFalha, Desistencia, ficouSemDesfecho, mensagemDeErro, ValorTrocado } from './falhas'
import type { Ligacao, Motor, PedidoAoBanco } from './pedido'

type MotivoDoMotor = 'prazo' | 'interrompida' | 'banco' | 'parametro' | 'sem-volta'
type RespostaDoBanco = { ok: true; tabela: Tabela } | { ok: false; motivo: MotivoDoMotor; detalhe: string }

/** O menor prazo dado ao cliente e ao servidor; quem consulta só espera o da conexão. */
const PRAZO_MINIMO_MS = 2_000
/** Os clientes juntam uma célula inteira antes de entregá-la, e uma só pode ter um gigabyte. */
const TETO_RECEBIDO = 128 * 2 ** 20
const INTERVALO_DA_CONFERENCIA_MS = 20

/** Cada cliente só é carregado na primeira consulta ao banco dele. */
const POR_DIALETO: Record<Dialeto, () => Promise<{ consultar: Motor }>> = {
  postgres: () => import('./postgres'),
  mysql: () => import('./mysql'),
  sqlserver: () => import('./sqlserver'),
}

const emAndamento = new Set<Ligacao>()

/** Uma ligação por consulta. Nunca rejeita, e quando responde a ligação já está fechada. */
export async function motorDeBanco(pedido: PedidoAoBanco): Promise<RespostaDoBanco> {
  const { ligacao, queda, fechar } = abrirLigacao()
  try {
    const { consultar } = await POR_DIALETO[pedido.dialeto]()
    const consulta = consultar({ ...pedido, prazoMs: Math.max(pedido.prazoMs, PRAZO_MINIMO_MS) }, ligacao)
    const tentativa = await tentar(Promise.race([queda, consulta]), pedido.prazoMs)
    if (tentativa.ok) return { ok: true, tabela: tentativa.valor }
    if (tentativa.motivo === 'erro') return falha(pedido, tentativa.erro)
    return {
      ok: false,
      motivo: 'prazo',
      detalhe: `o banco não respondeu em ${Math.round(pedido.prazoMs / 1_000)}s`,
    }
  } catch (erro) {
    return falha(pedido, erro)
  } finally {
    fechar()
  }
}

export function encerrarConsultas(): void {
  for (const { caiu } of emAndamento) caiu(new Desistencia('o Talvim foi fechado no meio da consulta'))
}

function abrirLigacao(): { ligacao: Ligacao; queda: Promise<never>; fechar: () => void } {
  const soquetes: Socket[] = []
  let rejeitar: (erro: unknown) => void
  const queda = new Promise<never>((_, comErro) => {
    rejeitar = comErro
  })
  // Ela pode cair enquanto o cliente carrega, antes de alguém estar esperando.
  queda.catch(ignorar)

  const ligacao: Ligacao = {
    novoSoquete() {
      if (!emAndamento.has(ligacao)) throw new Error('A ligação já foi fechada.')
      const soquete = new Socket().setNoDelay(true)
      soquetes.push(soquete)
      return soquete
    },
    caiu(erro) {
      rejeitar(erro)
      fechar()
    },
  }
  const conferencia = setInterval(() => {
    if (soquetes.some(({ bytesRead }) => bytesRead > TETO_RECEBIDO))
      ligacao.caiu(
        new Desistencia(
          'a resposta é grande demais (tire da consulta as colunas com fotos, arquivos ou textos enormes)',
        ),
      )
  }, INTERVALO_DA_CONFERENCIA_MS)
  function fechar(): void {
    emAndamento.delete(ligacao)
    clearInterval(conferencia)
    for (const soquete of soquetes) soquete.destroy()
  }
  emAndamento.add(ligacao)
  return { ligacao, queda, fechar }
}

function falha({ dialeto, host, porta, escrita }: PedidoAoBanco, erro: unknown): RespostaDoBanco {
  if (erro instanceof ValorTrocado) {
    const { mudados, message } = erro
    return mudados > 0
      ? { ok: false, motivo: 'sem-volta', detalhe: String(mudados) }
      : { ok: false, motivo: 'parametro', detalhe: message }
  }
  console.error(`[banco] ${dialeto} em ${host}:${porta} falhou:`, { code: codigosDaFalha(erro)[0] ?? '' })
  const motivo = escrita && ficouSemDesfecho(erro) ? 'interrompida' : 'banco'
  return { ok: false, motivo, detalhe: mensagemDeErro(erro) }
}
