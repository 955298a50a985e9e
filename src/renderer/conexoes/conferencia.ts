import type { ConexaoNaTela } from '#shared/conexoes'
import type { Ant } from '#shared/obrelas'
import { nomePeloId } from '../formatos/nomes'
import { formatarQuando } from '../formatos/tempo'

/** Uma conexão ou uma consulta. Só tem autoria o que uma Obrela cadastrou. */
type Cadastro = Pick<ConexaoNaTela, 'autoria' | 'revisadoEm'>

export const faltaConferir = ({ autoria, revisadoEm }: Cadastro): boolean => !!autoria && !revisadoEm?.trim()

export const contarPendentes = (conexoes: ConexaoNaTela[]): number =>
  conexoes.flatMap((conexao) => [conexao, ...conexao.consultas]).filter(faltaConferir).length

/** Vazio para o que o próprio gestor cadastrou. */
export function descreverAutoria({ autoria, revisadoEm = '' }: Cadastro, ants: Ant[]): string {
  if (!autoria) return ''
  const quando = autoria.em && ` em ${formatarQuando(autoria.em)}`
  const conferido = revisadoEm.trim()
    ? `você conferiu em ${formatarQuando(revisadoEm)}`
    : 'você ainda não conferiu'
  return `Cadastrada por ${nomePeloId(autoria.obrelaId, ants)}${quando} · ${conferido}.`
}
