import type { Conferir } from '#main/conexoes/pessoas'
import { naoEncontrada, type UsoDeConexao, usoRecusado } from '#main/conexoes/recusas'
import type { BancoCadastrado } from '#main/conexoes/registro/banco'
import { emMinusculas } from '#main/conexoes/registro/campos'
import { catalogo } from '#main/conexoes/registro/catalogo'
import { liberadaPara } from '#main/conexoes/registro/liberadas'
import { compararAlgarismos, type Formas } from '#main/conexoes/sql/algarismos'
import { marcadoresDoSql, semValores } from '#main/conexoes/sql/marcadores'
import { classificarSql, INVISIVEL_NO_SQL } from '#main/conexoes/sql/portao'
import { recortarTabela } from '#main/conexoes/tabela'
import { type QuemUsa, type RegistroDeConexao, registroDeBanco } from '#main/conexoes/usos'
import { motorDeBanco } from './motor'
import type { PedidoAoBanco } from './pedido'

/** Um SQL que já passou pelo portão; `nome` é como as recusas o chamam. */
type Execucao = Pick<PedidoAoBanco, 'sql' | 'valores' | 'escrita' | 'tetoLinhas'> & {
  registro: RegistroDeConexao
  nome: string
  conferir?: Conferir | undefined
}

const TETO_VALOR_DE_CONSULTA = 256
/** As linhas além do teto da consulta não são entregues, mas também dizem de quem são as outras. */
const TETOS_DE_QUEM_CONFERE = { tetoLinhas: 5_000, tetoBytes: 2 ** 21 }

type Pedido = QuemUsa & {
  consulta: string
  valores: Record<string, string>
  formas?: Formas
  conferir?: Conferir | undefined
}

export async function consultarBanco(entrada: Pedido): Promise<UsoDeConexao> {
  const { bancos, consultas } = catalogo()
  const nome = emMinusculas(entrada.consulta)
  const consulta = consultas.get(nome)
  const banco = consulta && liberadaPara(entrada.obrelaId, bancos, consulta.publico.conexao)
  if (!consulta || !banco) return naoEncontrada('banco', nome, consultas.size)

  const { escrita, somenteGestor, parametros, tetoLinhas } = consulta.publico
  const registro = registroDeBanco(banco.publico, nome, escrita)
  if ((somenteGestor || banco.publico.somenteGestor) && !entrada.comoGestor)
    return usoRecusado(registro, 'so-gestor', '', nome)
  if (escrita && !banco.publico.escrita)
    return usoRecusado(registro, 'somente-leitura', `a consulta "${nome}" muda dados`, nome)

  const dados = new Map(Object.entries(entrada.valores).map(([campo, valor]) => [campo, valor.trim()]))
  const recusa = valoresRecusados(
    dados,
    parametros.map((parametro) => parametro.nome),
  )
  if (recusa) return usoRecusado(registro, 'parametro', recusa, nome)

  const { dialeto } = banco.publico
  const comFormas = compararAlgarismos(consulta.sql, dialeto, entrada.formas ?? {})
  const { texto: sql, ordem } = marcadoresDoSql(comFormas.sql, dialeto)
  const valores = ordem.map((campo) => comFormas.valores[campo] ?? dados.get(campo) ?? '')
  const { conferir } = entrada
  return executarNoBanco(banco, { registro, nome, sql, valores, escrita, tetoLinhas, conferir })
}

/** As da resposta dela, sem procurar ninguém; nenhuma, quando o banco não a faz assim. */
export async function colunasDaConsulta(nome: string): Promise<string[]> {
  const { bancos, consultas } = catalogo()
  const { publico, sql = '' } = consultas.get(emMinusculas(nome)) ?? {}
  const banco = bancos.get(publico?.conexao ?? '')
  if (!publico || !banco || publico.escrita) return []
  const registro = registroDeBanco(banco.publico, nome, false)
  const comando = { sql: semValores(sql), valores: [], escrita: false, tetoLinhas: 1 }
  const uso = await executarNoBanco(banco, { ...comando, registro, nome })
  return uso.ok ? uso.tabela.colunas : []
}

/** O SQL que a Obrela escreve na hora: só para o gestor, e só de leitura. */
export async function consultarBancoLivre(
  entrada: QuemUsa & { banco: string; sql: string },
): Promise<UsoDeConexao> {
  const { obrelaId, comoGestor, sql } = entrada
  const { bancos } = catalogo()
  const nome = emMinusculas(entrada.banco)
  const banco = liberadaPara(obrelaId, bancos, nome)
  if (!banco) return naoEncontrada('banco', nome, bancos.size)

  const { dialeto, tetoLinhas } = banco.publico
  const registro = registroDeBanco(banco.publico, '', false)
  if (!comoGestor) return usoRecusado(registro, 'so-gestor', '', nome)

  const classificado = classificarSql(sql, dialeto)
  if (!classificado.ok) return usoRecusado(registro, 'parametro', classificado.erro, nome)
  if (classificado.classe === 'escrita') {
    const detalhe =
      'SQL escrito na hora só pode CONSULTAR (SELECT/WITH); para mudar dado existe consulta cadastrada'
    return usoRecusado(registro, 'somente-leitura', detalhe, nome)
  }
  const [marcador] = marcadoresDoSql(sql, dialeto).ordem
  if (marcador) {
    const detalhe = `o SQL usa :${marcador}, e em SQL escrito na hora não existe parâmetro — ponha o valor direto`
    return usoRecusado(registro, 'parametro', detalhe, nome)
  }
  // Aparado, como o portão o leu.
  return executarNoBanco(banco, { registro, nome, sql: sql.trim(), valores: [], escrita: false, tetoLinhas })
}

export async function executarNoBanco(
  banco: BancoCadastrado,
  { registro, nome, conferir, ...comando }: Execucao,
): Promise<UsoDeConexao> {
  const { autenticado, tetoBytes } = banco.publico
  if (autenticado && !banco.credencial)
    return usoRecusado(registro, 'sem-credencial', 'a senha da conexão não está mais cadastrada', nome)

  const inicio = performance.now()
  const resposta = await perguntarAoBanco(banco, { ...comando, ...(conferir && TETOS_DE_QUEM_CONFERE) })
  const medido = { ...registro, duracaoMs: Math.round(performance.now() - inicio) }
  if (!resposta.ok) return usoRecusado(medido, resposta.motivo, resposta.detalhe, nome)
  const porqueNao = conferir?.(resposta.tabela)
  if (porqueNao) return usoRecusado(medido, porqueNao.motivo, porqueNao.detalhe, nome)

  const { tabela, bytes } = recortarTabela(resposta.tabela, comando.tetoLinhas, tetoBytes)
  return { ok: true, tabela, registro: { ...medido, linhas: tabela.linhas.length, bytes, desfecho: 'ok' } }
}

/** Toda ida a um banco cadastrado passa por aqui, também a do teste do gestor. */
export function perguntarAoBanco(
  { publico, host, porta, base, credencial, confiarNoCertificado }: BancoCadastrado,
  comando: Omit<Execucao, 'registro' | 'nome' | 'conferir'> & { tetoBytes?: number },
) {
  const { dialeto, prazoMs, tetoBytes } = publico
  const servidor = { dialeto, host, porta, base, confiarNoCertificado }
  const quemEntra = credencial ?? { usuario: '', segredo: '' }
  return motorDeBanco({ ...servidor, ...quemEntra, prazoMs, tetoBytes, ...comando })
}

function valoresRecusados(dados: Map<string, string>, declarados: string[]): string | undefined {
  const estranho = [...dados.keys()].find((campo) => !declarados.includes(campo))
  if (estranho !== undefined)
    return `"${estranho}" não existe nesta consulta (aceito: ${declarados.join(', ') || 'nenhum'})`
  for (const campo of declarados) {
    const valor = dados.get(campo)
    const recusa = valor ? valorDeConsultaRecusado(campo, valor) : `falta "${campo}"`
    if (recusa) return recusa
  }
  return undefined
}

function valorDeConsultaRecusado(nome: string, valor: string): string | undefined {
  if (valor.length > TETO_VALOR_DE_CONSULTA)
    return `o valor de "${nome}" passa de ${TETO_VALOR_DE_CONSULTA} caracteres`
  if (INVISIVEL_NO_SQL.test(valor) || /[\n\r\t]/.test(valor))
    return `o valor de "${nome}" tem quebra de linha ou caractere invisível`
  return undefined
}
