import { existsSync } from 'node:fs'
import { dirname } from 'node:path'
import { apara, ehRegistro, registroDe } from '#main/base/texto'
import { pastaDeRede } from '#main/caminhos/caminho-real'
import { portaDe } from '#main/conexoes/registro/banco'
import {
  ehUmDe,
  emMinusculas,
  grafiaDe,
  type Linha,
  lerLinhasDe,
  linhasDe,
  obrelasLiberadas,
} from '#main/conexoes/registro/campos'
import { catalogo } from '#main/conexoes/registro/catalogo'
import { consultaSoDoGestor } from '#main/conexoes/registro/consulta'
import { destinoVisivelDe } from '#main/conexoes/registro/endpoint'
import { temSegredo } from '#main/conexoes/registro/segredos'
import type { Completo } from '#shared/campos'
import {
  type ConexaoNaTela,
  type ConsultaNaTela,
  type CredencialDaApi,
  type DadosDoBanco,
  DIALETOS,
  type ListaDeConexoes,
  LUGARES_DO_PARAMETRO,
  METODOS_DE_API,
  type ParametroDeConsulta,
  TIPOS_DE_CREDENCIAL,
} from '#shared/conexoes'
import { ABAS, CONTROLES } from '#shared/telas'
import { type LinhaDoEditor, lerArquivoDeConexoes, linhasDoEditor } from './linhas'

/** O aviso de que nenhuma das Obrelas da planilha alcança o arquivo dela. */
export type ForaDasPastas = (planilha: Linha) => string | null

// O menu de atendimento também as mostra: dizem a aba, e não "acima".
const SEM_NINGUEM = `nenhuma Obrela está liberada nesta conexão, então ninguém pode usá-la. Em ${ABAS.conexoes}, clique em "${CONTROLES.corrigirConexao}" nela e marque alguém em "${CONTROLES.quemPodeUsar}".`
const NAO_CARREGOU = `o app não conseguiu carregar este cadastro, então nenhuma Obrela o alcança. O motivo está em ${ABAS.conexoes}, em "O app não conseguiu usar".`
const SEM_O_ARQUIVO = `o arquivo não está mais ali: foi movido, renomeado ou apagado. Em ${ABAS.conexoes}, clique em "${CONTROLES.corrigirConexao}" nela e escolha-o de novo.`

export function conexoesParaTela(foraDasPastas: ForaDasPastas): ListaDeConexoes {
  const lido = lerArquivoDeConexoes()
  const { problemas } = catalogo()
  if (!lido.ok) return { conexoes: [], problemas: [lido.erro, ...problemas], criadoras: null }
  return {
    conexoes: linhasDoEditor(lido.arquivo).map((linha) => conexaoNaTela(linha, foraDasPastas)),
    problemas: [...problemas],
    criadoras: obrelasLiberadas(lido.arquivo.criadoras),
  }
}

export const enderecoNaTela = (url: string): string =>
  URL.canParse(url) ? destinoVisivelDe(new URL(url)) : url

export const parametroNaTela = ({ nome, obrigatorio, descricao }: Linha): ParametroDeConsulta => ({
  nome: emMinusculas(nome),
  obrigatorio: obrigatorio !== false,
  descricao: apara(descricao),
})

function conexaoNaTela(achada: LinhaDoEditor, foraDasPastas: ForaDasPastas): Completo<ConexaoNaTela> {
  const { id, nome, tipo, linha } = achada
  const api = tipo === 'api' ? apiNaTela(linha) : undefined
  const problema = problemaDe(achada)
  const foraDelas = tipo === 'planilha' && !problema ? foraDasPastas(linha) : null
  const escreve = api ? api.metodo !== 'GET' : linha.escrita === true
  return {
    id,
    nome,
    tipo,
    descricao: apara(linha.descricao),
    modo: escreve ? 'leitura-escrita' : 'leitura',
    temCredencial: temSegredo(registroDe(linha.credencial).segredo),
    obrelas: obrelasLiberadas(linha.obrelas),
    somenteGestor: linha.somenteGestor === true,
    consultas: tipo === 'banco' ? linhasDe(linha.consultas).map(consultaNaTela) : [],
    linhasDe: tipo === 'planilha' ? lerLinhasDe(linha.linhasDe) : undefined,
    ...autoriaDe(linha),
    problema: problema || foraDelas || undefined,
    pastaALiberar: foraDelas ? dirname(apara(linha.arquivo)) : undefined,
    api,
    sqlLivre: tipo === 'banco' ? linha.sqlLivre === true : undefined,
    banco: tipo === 'banco' ? bancoNaTela(linha) : undefined,
    planilha: tipo === 'planilha' ? { caminho: apara(linha.arquivo), aba: apara(linha.aba) } : undefined,
  }
}

function apiNaTela(linha: Linha): Completo<NonNullable<ConexaoNaTela['api']>> {
  return {
    metodo: umDeOu(METODOS_DE_API, apara(linha.metodo).toUpperCase(), 'GET'),
    destinoVisivel: enderecoNaTela(apara(linha.url)),
    parametros: linhasDe(linha.parametros).map((parametro) => ({
      ...parametroNaTela(parametro),
      grafia: grafiaDe(parametro),
      onde: umDeOu(LUGARES_DO_PARAMETRO, emMinusculas(parametro.onde), 'consulta'),
    })),
    credencial: ehRegistro(linha.credencial) ? credencialNaTela(linha.credencial) : null,
  }
}

const credencialNaTela = ({ tipo, usuario, nome }: Linha): CredencialDaApi => ({
  tipo: umDeOu(TIPOS_DE_CREDENCIAL, emMinusculas(tipo), 'bearer'),
  usuario: apara(usuario),
  cabecalho: apara(nome),
})

const bancoNaTela = (linha: Linha): Completo<DadosDoBanco> => ({
  motor: umDeOu(DIALETOS, emMinusculas(linha.dialeto), 'postgres'),
  host: apara(linha.host),
  porta: portaDe(linha) || 0,
  base: apara(linha.base),
  usuario: apara(registroDe(linha.credencial).usuario),
  confiarNoCertificado: linha.confiarNoCertificado === true,
})

function consultaNaTela(linha: Linha): Completo<ConsultaNaTela> {
  const nome = emMinusculas(linha.nome)
  return {
    nome,
    descricao: apara(linha.descricao),
    sql: apara(linha.sql),
    parametros: linhasDe(linha.parametros).map(parametroNaTela),
    escrita: linha.escrita === true,
    somenteGestor: consultaSoDoGestor(linha),
    linhasDe: lerLinhasDe(linha.linhasDe),
    ...autoriaDe(linha),
    problema: problemasQueCitam(nome) || undefined,
  }
}

function autoriaDe(linha: Linha): Completo<Pick<ConexaoNaTela, 'autoria' | 'revisadoEm'>> {
  const obrelaId = emMinusculas(linha.criadaPor)
  if (!obrelaId) return { autoria: undefined, revisadoEm: undefined }
  return {
    autoria: { por: 'obrela', obrelaId, em: apara(linha.criadaEm) },
    revisadoEm: apara(linha.revisadoEm) || undefined,
  }
}

function problemaDe({ tipo, nome, linha }: LinhaDoEditor): string | null {
  const obrelas = obrelasLiberadas(linha.obrelas)
  if (obrelas.length === 0) return SEM_NINGUEM
  const { endpoints, bancos, planilhas } = catalogo()
  const carregada = { api: endpoints, banco: bancos, planilha: planilhas }[tipo].get(nome)
  const estaValendo = carregada?.obrelas.some((id) => obrelas.includes(id))
  if (!estaValendo) return problemasQueCitam(nome) || NAO_CARREGOU
  const arquivo = apara(linha.arquivo)
  return tipo === 'planilha' && !pastaDeRede(arquivo) && !existsSync(arquivo) ? SEM_O_ARQUIVO : null
}

const problemasQueCitam = (nome: string): string =>
  catalogo()
    .problemas.filter((problema) => problema.includes(`"${nome}"`))
    .join(' ')

const umDeOu = <T extends string>(aceitos: readonly T[], valor: string, padrao: T): T =>
  ehUmDe(aceitos, valor) ? valor : padrao
