import { readdir } from 'node:fs/promises'
import { dentroDe } from './caminhos'
import { irAoDisco } from './disco'
import { estaMaquina, type Maquina, naoExiste } from './maquina'
import { DADOS_DE_APLICATIVOS, reservasDe } from './pastas-protegidas'

/** O que nenhuma busca pode mostrar, esteja onde estiver: a do agente entra sozinha nas subpastas. */
export function mascarasProibidas({ caminhos } = estaMaquina): string[] {
  const nomes = [DADOS_DE_APLICATIVOS, ...caminhos.nomesDeSegredo].map((nome) => `**/${nome}`)
  const marcas = caminhos.marcasDeNavegador.map((marca) => `**${marca.replaceAll('\\', '/')}*`)
  return [...nomes, ...marcas]
}

/** Uma busca nesta pasta entraria em um lugar proibido que as máscaras não escondem. */
export async function buscaEntraNoProibido(chave: string, maquina: Maquina): Promise<boolean> {
  const alvo = chave.toLowerCase()
  const { protegidas } = reservasDe(maquina)
  if (protegidas.some((protegida) => dentroDe(protegida.chave, alvo, maquina.caminhos))) return true
  return comecaNoMeioDeUmaMarca(chave, maquina)
}

/** A máscara só vê o caminho a partir da pasta da busca: de dentro de "Google", "Chrome" é um nome qualquer. */
async function comecaNoMeioDeUmaMarca(chave: string, maquina: Maquina): Promise<boolean> {
  const { marcasDeNavegador, regras } = maquina.caminhos
  const comeco = regras.sep + regras.basename(chave).toLowerCase() + regras.sep
  const marcas = marcasDeNavegador.filter((marca) => marca.startsWith(comeco))
  if (marcas.length === 0) return false

  const lista = await irAoDisco(chave, () => readdir(chave), undefined, maquina)
  if (!lista.ok) return !(lista.motivo === 'erro' && naoExiste(lista.erro))
  return lista.valor.some((nome) => marcas.some((marca) => (comeco + nome.toLowerCase()).startsWith(marca)))
}
