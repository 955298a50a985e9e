import { listaDe } from '#main/base/texto'
import type { BancoPublico } from '#main/conexoes/publicas'
import { TETO_DE_CONSULTAS } from '#main/conexoes/registro/banco'
import { emMinusculas, type Linha, linhasDe } from '#main/conexoes/registro/campos'
import { interpretarConsulta } from '#main/conexoes/registro/consulta'
import { classificarSql } from '#main/conexoes/sql/portao'
import type { QuemUsa } from '#main/conexoes/usos'
import {
  autoria,
  bancoDeQuemCadastra,
  cadastrado,
  gravarCadastro,
  nomeNoRegistro,
  type ResultadoDeCadastro,
  recusado,
  registroDeCadastro,
} from './cadastro'
import { type Recusa, recusaDaRegra } from './recusas'

type PedidoDeConsulta = QuemUsa & {
  banco: string
  nome: string
  descricao: string
  sql: string
  parametros: { nome: string; descricao: string }[]
}

export function gravarConsultaDeBanco(pedido: PedidoDeConsulta): ResultadoDeCadastro {
  const semBanco = {
    ...registroDeCadastro('gravar-consulta', pedido.banco),
    consulta: nomeNoRegistro(pedido.nome),
  }
  const banco = bancoDeQuemCadastra(pedido, pedido.banco)
  if ('motivo' in banco) return recusado(semBanco, banco)

  const registro = { ...semBanco, destino: banco.publico.destinoVisivel }
  const recusa = recusaDoSql(pedido.sql, banco.publico) ?? incluir(linhaDaConsulta(pedido), banco.publico)
  return recusa ? recusado(registro, recusa) : cadastrado(registro, false)
}

function recusaDoSql(sql: string, { dialeto }: BancoPublico): Recusa | null {
  const classificado = classificarSql(sql, dialeto)
  if (!classificado.ok) return { motivo: 'cadastro', detalhe: classificado.erro }
  if (classificado.classe === 'leitura') return null
  return {
    motivo: 'escrita-recusada',
    detalhe: 'esse SQL MUDA dado (INSERT, UPDATE ou DELETE) e eu só gravo consulta que LÊ',
  }
}

const linhaDaConsulta = (pedido: PedidoDeConsulta): Linha => ({
  nome: emMinusculas(pedido.nome),
  descricao: pedido.descricao.trim(),
  sql: pedido.sql.trim(),
  parametros: pedido.parametros.map(({ nome, descricao }) => ({
    nome: emMinusculas(nome),
    obrigatorio: true,
    descricao: descricao.trim(),
  })),
  somenteGestor: true,
  linhasDe: { de: 'a-dizer' },
  ...autoria(pedido),
})

function incluir(consulta: Linha, banco: BancoPublico): Recusa | null {
  return gravarCadastro(({ conexoes }) => {
    const linhas = linhasDe(conexoes)
    const salvas = linhas.flatMap(({ consultas }) => linhasDe(consultas))
    if (salvas.some(({ nome }) => emMinusculas(nome) === consulta.nome)) return { motivo: 'nome-repetido' }
    const linha = linhas.find(
      ({ tipo, nome }) => emMinusculas(tipo) === 'banco' && emMinusculas(nome) === banco.nome,
    )
    if (!linha) return { motivo: 'desconhecida', nome: banco.nome }
    if (linhasDe(linha.consultas).length >= TETO_DE_CONSULTAS) {
      const detalhe = `o banco "${banco.nome}" já tem ${TETO_DE_CONSULTAS} consultas, que é o máximo`
      return { motivo: 'teto', detalhe }
    }
    const lida = interpretarConsulta(consulta, banco)
    if (!lida.ok) return recusaDaRegra(lida.problema)
    linha.consultas = [...listaDe(linha.consultas), consulta]
    return null
  })
}
