import { type ConsultaDaOpcao, type LinhasDe, usaDadoDoCliente } from '#shared/atendimento'
import { cortar } from '../formatos/cortar'
import { colunaDeNome } from './useColunas'

/** A do nome do cliente; sem uma, a do telefone. É só a que já vem marcada: quem escolhe é ele. */
const SUGESTOES = [/cliente/i, /^nome$/i, /nome/i, /fone|cel|whats/i]

/** As que podem separar um cliente do outro: pela procurada, todas as linhas achadas são iguais. */
export const colunasQueSeparam = (colunas: string[], { parametros }: ConsultaDaOpcao): string[] =>
  colunas.filter((coluna) => !parametros.some(({ nome }) => colunaDeNome(nome, [coluna])))

export function sugerir(colunas: string[]): LinhasDe {
  const [coluna] = SUGESTOES.flatMap((sugestao) => colunas.filter((nome) => sugestao.test(nome)))
  return coluna ? { de: 'pessoa', coluna } : { de: 'a-dizer' }
}

/** O que ele escolheu vale para o que se procura agora: mudou, o aplicativo pergunta de novo. */
export function mudarConsulta(antes: ConsultaDaOpcao, campos: Partial<ConsultaDaOpcao>): ConsultaDaOpcao {
  const nova = { ...antes, ...campos }
  const mudouOAlvo = nova.ferramenta !== antes.ferramenta || nova.alvo !== antes.alvo
  const mudouABusca = oQueProcura(nova) !== oQueProcura(antes)
  const vale = nova.linhasDe.de === 'pessoa' ? usaDadoDoCliente(nova) : !mudouABusca
  return mudouOAlvo || !vale ? { ...nova, linhasDe: { de: 'a-dizer' } } : nova
}

const oQueProcura = ({ parametros }: ConsultaDaOpcao): string =>
  JSON.stringify(parametros.map(({ nome, origem }) => [nome, origem.de]))

// Em um `select` a escolha é um texto, e o nome de uma coluna pode ser qualquer um.
const DA_COLUNA = 'coluna:'
export const comoTexto = (linhas: LinhasDe): string =>
  linhas.de === 'pessoa' ? DA_COLUNA + linhas.coluna : linhas.de
export const doTexto = (texto: string): LinhasDe =>
  texto.startsWith(DA_COLUNA)
    ? { de: 'pessoa', coluna: texto.slice(DA_COLUNA.length) }
    : { de: texto === 'todos' ? 'todos' : 'a-dizer' }

export function rotularLinhasDe(linhas: LinhasDe): string {
  if (linhas.de === 'a-dizer') return 'Escolha...'
  return linhas.de === 'todos'
    ? 'Nada: quem perguntar recebe tudo o que for achado'
    : cortar(linhas.coluna, 60)
}
