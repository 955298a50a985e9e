import type { Completo } from '#shared/campos'
import { semAcentos } from '#shared/comparar'
import {
  type AcaoDoSegredo,
  type ConexaoNaTela,
  type DadosDaPlanilha,
  type DadosDoBanco,
  type Dialeto,
  type EntradaDeConexao,
  NOME_DE_CONEXAO,
  NOME_DE_PARAMETRO,
  nomePelaGrafia,
  PORTA_PADRAO,
  type TipoDeConexao,
} from '#shared/conexoes'

export type RascunhoDaApi = NonNullable<EntradaDeConexao['api']>

/** Leva os três blocos; só o do seu tipo aparece e é enviado. */
export type RascunhoDeConexao = Pick<
  ConexaoNaTela,
  'id' | 'nome' | 'tipo' | 'descricao' | 'modo' | 'obrelas' | 'somenteGestor' | 'autoria' | 'revisadoEm'
> & {
  banco: DadosDoBanco
  api: RascunhoDaApi
  planilha: DadosDaPlanilha
  segredo: 'novo' | 'guardado' | 'apagar'
  segredoDigitado: string
  confirmaEscrita: boolean
}

export type EmEdicao<Dados> = { dados: Dados; mudar: (mudanca: Partial<Dados>) => void }

export const NOME_DO_TIPO: Record<TipoDeConexao, string> = {
  banco: 'Banco de dados',
  api: 'API',
  planilha: 'Planilha',
}

const BANCO_VAZIO: DadosDoBanco = {
  motor: 'postgres',
  host: '',
  porta: PORTA_PADRAO.postgres,
  base: '',
  usuario: '',
  confiarNoCertificado: false,
}

export function rascunhoNovo(tipo: TipoDeConexao): RascunhoDeConexao {
  return {
    id: '',
    nome: '',
    tipo,
    descricao: '',
    modo: 'leitura',
    obrelas: [],
    somenteGestor: false,
    banco: BANCO_VAZIO,
    api: {
      metodo: 'GET',
      url: '',
      parametros: [],
      credencial: { tipo: 'bearer', usuario: '', cabecalho: '' },
    },
    planilha: { caminho: '', aba: '' },
    segredo: 'novo',
    segredoDigitado: '',
    confirmaEscrita: false,
  }
}

export function rascunhoDe(conexao: ConexaoNaTela): RascunhoDeConexao {
  const { id, nome, tipo, descricao, modo, obrelas, somenteGestor, autoria, revisadoEm, api } = conexao
  const novo = rascunhoNovo(tipo)
  return {
    ...novo,
    ...{ id, nome, descricao, modo, obrelas, somenteGestor, autoria, revisadoEm },
    banco: conexao.banco ?? novo.banco,
    api: api
      ? {
          metodo: api.metodo,
          url: api.destinoVisivel,
          parametros: api.parametros,
          credencial: api.credencial,
        }
      : novo.api,
    planilha: conexao.planilha ?? novo.planilha,
    segredo: conexao.temCredencial ? 'guardado' : 'novo',
    // A confirmação é de quem liga a escrita, e não de cada correção depois.
    confirmaEscrita: modo === 'leitura-escrita',
  }
}

/** A porta acompanha o motor, a não ser que o gestor tenha posto uma dele. */
export function comMotor({ porta }: DadosDoBanco, motor: Dialeto): Partial<DadosDoBanco> {
  return { motor, porta: Object.values(PORTA_PADRAO).includes(porta) ? PORTA_PADRAO[motor] : porta }
}

export function faltaNoRascunho(rascunho: RascunhoDeConexao): string[] {
  const { nome, descricao, modo, confirmaEscrita } = rascunho
  const faltas = [
    !NOME_DE_CONEXAO.test(nomeDaConexao(nome)) &&
      'O nome precisa ter de 3 a 40 letras ou números, e começar por uma letra.',
    !descricao.trim() && 'Escreva o que esta conexão responde: é assim que a Obrela sabe quando usá-la.',
    ...faltaNoBloco(rascunho),
    modo === 'leitura-escrita' &&
      !confirmaEscrita &&
      'Confirme que entende o que a escrita permite, ou volte para somente leitura.',
  ]
  return faltas.filter((falta) => falta !== false)
}

export function entradaDoRascunho(rascunho: RascunhoDeConexao): Completo<EntradaDeConexao> {
  const { id, nome, tipo, descricao, modo, obrelas, somenteGestor } = rascunho
  return {
    ...{ id, tipo, modo, obrelas, somenteGestor },
    nome: nomeDaConexao(nome),
    descricao: descricao.trim(),
    segredo: acaoDoSegredo(rascunho),
    // O editor não o mostra: ausente, ele fica como está.
    sqlLivre: undefined,
    banco: undefined,
    planilha: undefined,
    api: undefined,
    ...blocoEnviado(rascunho),
  }
}

/** "Ordens de serviço" fica gravado como "ordens_de_servico"; um nome que já serve não muda. */
export const nomeDaConexao = (digitado: string): string =>
  semAcentos(digitado)
    .replace(/[^a-z0-9_]+/g, ' ')
    .trim()
    .replaceAll(' ', '_')

function faltaNoBloco({ tipo, banco, api, planilha }: RascunhoDeConexao): (string | false)[] {
  if (tipo === 'planilha') {
    return [
      !planilha.caminho.trim() && 'Escolha o arquivo da planilha (ele precisa estar numa pasta liberada).',
    ]
  }
  if (tipo === 'banco') {
    return [
      !banco.host.trim() && 'Informe o host do banco.',
      !banco.base.trim() && 'Informe o nome da base.',
      !(Number.isFinite(banco.porta) && banco.porta > 0) && 'Informe a porta.',
    ]
  }
  const url = api.url.trim()
  const nomes = api.parametros.map(({ grafia }) => nomePelaGrafia(grafia))
  const tortos = api.parametros.filter(({ grafia }) => !NOME_DE_PARAMETRO.test(nomePelaGrafia(grafia)))
  const repetidos = api.parametros.filter(
    ({ grafia }, posicao) => grafia.trim() && nomes.indexOf(nomePelaGrafia(grafia)) < posicao,
  )
  return [
    url
      ? !/^https?:\/\//i.test(url) && 'O endereço tem de começar com https:// (ou http://).'
      : 'Informe o endereço (URL) da API.',
    ...tortos.map(
      ({ grafia }) => `Parâmetro "${grafia || '(sem nome)'}": use só letras sem acento, números e _.`,
    ),
    ...repetidos.map(
      ({ grafia }) => `Parâmetro "${grafia}": já há um com este nome, e só as maiúsculas não os distinguem.`,
    ),
  ]
}

function acaoDoSegredo({ segredo, segredoDigitado }: RascunhoDeConexao): AcaoDoSegredo {
  if (segredo === 'apagar') return { acao: 'apagar' }
  const valor = segredoDigitado.trim()
  return valor ? { acao: 'trocar', valor } : { acao: 'manter' }
}

function blocoEnviado({
  tipo,
  banco,
  api,
  planilha,
}: RascunhoDeConexao): Pick<EntradaDeConexao, TipoDeConexao> {
  if (tipo === 'planilha') return { planilha: { caminho: planilha.caminho.trim(), aba: planilha.aba.trim() } }
  if (tipo === 'banco') {
    const { host, base, usuario } = banco
    return { banco: { ...banco, host: host.trim(), base: base.trim(), usuario: usuario.trim() } }
  }
  const parametros = api.parametros.map((parametro) => ({
    ...parametro,
    nome: nomePelaGrafia(parametro.grafia),
    grafia: parametro.grafia.trim(),
    descricao: parametro.descricao.trim(),
  }))
  return { api: { ...api, url: api.url.trim(), parametros } }
}
