import { apara, ehRegistro, listaDe, paraNumero } from '#main/base/texto'
import type { BancoPublico } from '#main/conexoes/publicas'
import { INVISIVEL_NO_SQL } from '#main/conexoes/sql/portao'
import { DIALETOS, PORTA_PADRAO } from '#shared/conexoes'
import {
  aceito,
  comRotulo,
  descricaoDe,
  ehUmDe,
  emMinusculas,
  type Interpretado,
  type Linha,
  lerNome,
  obrelasLiberadas,
  prazoDe,
  rejeitado,
  SEM_OBRELAS,
  tetoDeBytes,
  tetoDeLinhas,
} from './campos'
import { type ConsultaCadastrada, interpretarConsulta } from './consulta'
import { abrirSegredo, temSegredo } from './segredos'

type CredencialDeBanco = { usuario: string; segredo: string }

export type BancoCadastrado = {
  publico: BancoPublico
  host: string
  porta: number
  base: string
  credencial: CredencialDeBanco | null
  obrelas: string[]
  confiarNoCertificado: boolean
}

type BancoComConsultas = { banco: BancoCadastrado; consultas: ConsultaCadastrada[] }

export const TETO_DE_CONSULTAS = 24

export function interpretarBanco(linha: Linha): Interpretado<BancoComConsultas> {
  const nome = lerNome(linha, 'Conexão de banco')
  if (!nome.ok) return nome
  const banco = lerBanco(nome.valor, linha)
  return comRotulo(`Banco "${nome.valor}"`, banco.ok ? comAsConsultas(banco.valor, linha.consultas) : banco)
}

export const hostServe = (host: string): boolean => /^[^\s/\\:@]+$/.test(host)

export const portaServe = (porta: number): boolean => porta >= 1 && porta <= 65_535

/** A gravada, ou a do dialeto; `NaN` quando nenhuma das duas é um número. */
export function portaDe(linha: Linha): number {
  const dialeto = dialetoDe(linha)
  const padrao = ehUmDe(DIALETOS, dialeto) ? PORTA_PADRAO[dialeto] : Number.NaN
  return Math.round(paraNumero(linha.porta ?? padrao))
}

const dialetoDe = (linha: Linha): string => emMinusculas(linha.dialeto) || 'postgres'

function lerBanco(nome: string, linha: Linha): Interpretado<BancoCadastrado> {
  const dialeto = dialetoDe(linha)
  if (!ehUmDe(DIALETOS, dialeto))
    return rejeitado(`dialeto "${dialeto}" não é aceito (${DIALETOS.join(', ')}).`)
  const host = emMinusculas(linha.host).replace(/\.+$/, '')
  if (!hostServe(host)) return rejeitado(`host inválido ("${host}").`)
  const porta = portaDe(linha)
  if (!portaServe(porta)) return rejeitado(`porta inválida (${JSON.stringify(linha.porta)}).`)
  const base = apara(linha.base)
  if (!base || INVISIVEL_NO_SQL.test(base)) {
    return rejeitado('falta o nome da base de dados (ou ele tem caractere inválido).')
  }
  const credencial = interpretarCredencialDeBanco(linha.credencial)
  if (!credencial.ok) return credencial
  const obrelas = obrelasLiberadas(linha.obrelas)
  if (obrelas.length === 0) return rejeitado(SEM_OBRELAS)

  const publico: BancoPublico = {
    nome,
    dialeto,
    descricao: descricaoDe(linha),
    destinoVisivel: `${host}:${porta}/${base}`,
    escrita: linha.escrita === true,
    sqlLivre: linha.sqlLivre === true,
    somenteGestor: linha.somenteGestor === true,
    prazoMs: prazoDe(linha.prazoMs, 8_000),
    tetoLinhas: tetoDeLinhas(linha.tetoLinhas),
    tetoBytes: tetoDeBytes(linha.tetoBytes),
    autenticado: credencial.valor !== null,
  }
  const confiarNoCertificado = linha.confiarNoCertificado === true
  return aceito({ publico, host, porta, base, credencial: credencial.valor, obrelas, confiarNoCertificado })
}

function interpretarCredencialDeBanco(bruta: unknown): Interpretado<CredencialDeBanco | null> {
  if (bruta === undefined || bruta === null) return aceito(null)
  if (!ehRegistro(bruta)) return rejeitado('a credencial não é um objeto.')
  const usuario = apara(bruta.usuario)
  if (!usuario) return rejeitado('a credencial do banco está sem usuário.')
  if (!temSegredo(bruta.segredo)) return rejeitado('a credencial do banco está sem a senha.')
  const aberto = abrirSegredo(bruta.segredo)
  return aberto.ok ? aceito({ usuario, segredo: aberto.valor }) : aberto
}

/** Uma consulta que não passa leva o banco inteiro junto. */
function comAsConsultas(banco: BancoCadastrado, lista: unknown): Interpretado<BancoComConsultas> {
  const consultas: ConsultaCadastrada[] = []
  for (const item of listaDe(lista)) {
    if (consultas.length === TETO_DE_CONSULTAS) {
      return rejeitado(`mais de ${TETO_DE_CONSULTAS} consultas — a conexão inteira foi ignorada.`)
    }
    const consulta = interpretarConsulta(item, banco.publico)
    if (!consulta.ok) return consulta
    const { nome } = consulta.valor.publico
    if (consultas.some(({ publico }) => publico.nome === nome))
      return rejeitado(`consulta "${nome}" repetida.`)
    consultas.push(consulta.valor)
  }
  return aceito({ banco, consultas })
}
