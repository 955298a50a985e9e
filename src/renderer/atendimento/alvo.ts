import type { ConsultaDaOpcao } from '#shared/atendimento'
import type { ConexaoNaTela, ConsultaNaTela } from '#shared/conexoes'
import { cortar } from '../formatos/cortar'
import { FERRAMENTAS, type Ferramenta } from './ferramentas'

/** O que uma opção pode alcançar: uma planilha, uma API ou, em um banco, uma consulta dele. */
export type Cadastrado = { nome: string; conexao: ConexaoNaTela; consulta?: ConsultaNaTela }

/** O alvo de uma opção, diante do que está cadastrado hoje. */
export type Alvo = {
  ferramenta: Ferramenta
  /** Como a opção o guarda; vazio enquanto nada foi escolhido. */
  nome: string
  conexoesDoTipo: number
  cadastrados: Cadastrado[]
  escolhido: Cadastrado | undefined
}

export function conferirAlvo(consulta: ConsultaDaOpcao, conexoes: ConexaoNaTela[]): Alvo {
  const ferramenta = FERRAMENTAS[consulta.ferramenta]
  const nome = consulta.alvo.trim()
  const doTipo = conexoes.filter(({ tipo }) => tipo === ferramenta.tipo)
  const cadastrados = doTipo.flatMap(cadastradosDa).filter((cadastrado) => cadastrado.nome !== '')
  const escolhido = cadastrados.find((cadastrado) => cadastrado.nome === nome.toLowerCase())
  return { ferramenta, nome, conexoesDoTipo: doTipo.length, cadastrados, escolhido }
}

/** A linha de um nome na lista de alvos. */
export function rotularAlvo(nome: string, { ferramenta, cadastrados }: Alvo): string {
  if (!nome) return `Escolha a ${ferramenta.alvo}...`
  const cadastrado = cadastrados.find((outro) => outro.nome === nome)
  if (!cadastrado) return `${cortar(nome, 44)} — não está cadastrada`
  const { conexao, consulta } = cadastrado
  if (!consulta) return cortar(nome, 44)
  return `${cortar(nome, 38)} — ${cortar(conexao.nome, 20)}${ressalvaDa(consulta, conexao)}`
}

function cadastradosDa(conexao: ConexaoNaTela): Cadastrado[] {
  if (conexao.tipo !== 'banco') return [{ nome: conexao.nome, conexao }]
  return conexao.consultas.map((consulta) => ({ nome: consulta.nome, conexao, consulta }))
}

function ressalvaDa({ problema, somenteGestor, escrita }: ConsultaNaTela, banco: ConexaoNaTela): string {
  if (problema) return ' · não está valendo'
  if (somenteGestor || banco.somenteGestor) return ' · só quando eu pedir'
  return escrita ? ' · muda dados' : ''
}
