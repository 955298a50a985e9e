/*
 * Turns one raw endpoint line into a registered endpoint, or into a problem labelled with its
 * name. Method, URL, parameters, credential and released Obrelas are checked in that order, and
 * the first failure ends the reading. The result keeps the full URL and the opened secret beside
 * `publico`, which carries only a trimmed destination and whether a credential exists.
 */
import { apara, ehRegistro, listaDe, primeirosCaracteres, registroDe } from '#main/base/texto'
import type { EndpointPublico } from '#main/conexoes/publicas'
import { hostProibido, portaAceita } from '#main/integrations/destinos'
import {
  LUGARES_DO_PARAMETRO,
  METODOS_DE_API,
  type MetodoDeApi,
  type ParametroDeEndpoint,
} from '#shared/conexoes'
import {
  aceito,
  comRotulo,
  descricaoDe,
  ehUmDe,
  emMinusculas,
  grafiaDe,
  type Interpretado,
  type Linha,
  lerNome,
  lerParametro,
  obrelasLiberadas,
  prazoDe,
  rejeitado,
  SEM_OBRELAS,
  tetoDeBytes,
} from './campos'
import { abrirSegredo, temSegredo } from './segredos'

export type CredencialDeEndpoint = { segredo: string } & (
  | { tipo: 'bearer' }
  | { tipo: 'basic'; usuario: string }
  | { tipo: 'cabecalho'; nome: string }
)

export type EndpointCadastrado = {
  publico: EndpointPublico
  /** Com as marcas `{nome}` dos parâmetros de caminho. */
  url: string
  obrelas: string[]
  /**
   * Null means the endpoint was registered without a credential, not that its secret is missing;
   * that case is rejected.
   */
  credencial: CredencialDeEndpoint | null
}

/**
 * An empty `{}` matches too, with an empty name. The `g` flag suits `matchAll`, which works on a
 * copy; `test` or `exec` on this shared object would carry `lastIndex` from one call to the next.
 */
export const MARCA_NA_URL = /\{([^{}]*)\}/g

const NOME_DE_CABECALHO = /^[A-Za-z][A-Za-z0-9-]{0,39}$/
/**
 * Entries stay in lower case because the name is lowered before the lookup.
 */
const CABECALHOS_DO_APP = new Set([
  'host',
  'content-length',
  'content-type',
  'accept-encoding',
  'connection',
  'idempotency-key',
  'transfer-encoding',
])

export function interpretarEndpoint(linha: unknown): Interpretado<EndpointCadastrado> {
  if (!ehRegistro(linha)) return rejeitado('Endpoint que não é um objeto.')
  const nome = lerNome(linha, 'Endpoint')
  return nome.ok ? comRotulo(`Endpoint "${nome.valor}"`, lerEndpoint(nome.valor, linha)) : nome
}

/** Sem a consulta nem o usuário: é ali que alguns sistemas levam a chave. */
export function destinoVisivelDe({ protocol, host, pathname }: URL): string {
  // URL parsing encodes braces and accents in the path, so `/a%C3%A7%C3%A3o/%7BCPF%7D` is shown as
  // `/ação/{CPF}`. Decoding throws on a sequence that is not UTF-8, such as `%FF`; then only the
  // braces are restored.
  try {
    return `${protocol}//${host}${decodeURIComponent(pathname)}`
  } catch {
    return `${protocol}//${host}${pathname.replace(/%7B/g, '{').replace(/%7D/g, '}')}`
  }
}

/**
 * Takes the brackets off an IPv6 host, so `[::1]` becomes `::1`.
 */
export const hostDe = (url: URL): string => url.hostname.replace(/^\[|\]$/g, '').toLowerCase()

function lerEndpoint(nome: string, linha: Linha): Interpretado<EndpointCadastrado> {
  const metodo = apara(linha.metodo).toUpperCase() || 'GET'
  if (!ehUmDe(METODOS_DE_API, metodo)) return rejeitado(`método ${metodo} não é aceito.`)
  // A missing method has already become GET, so this consent is asked only when another method is
  // written out.
  if (metodo !== 'GET' && linha.escrita !== true) {
    return rejeitado(
      `o método ${metodo} muda dados no sistema, então o cadastro precisa de "escrita": true. Sem isso eu trato a integração como somente-leitura e não a carrego.`,
    )
  }
  const url = apara(linha.url)
  const endereco = conferirUrlDeEndpoint(url)
  if (!endereco.ok) return endereco
  const parametros = lerParametros(linha.parametros, metodo)
  if (!parametros.ok) return parametros
  // Uses the text as typed, not the parsed URL, whose path would have `%7B` in place of `{` and
  // hide the markers.
  const semPar = marcaSemPar(url, parametros.valor)
  if (semPar) return rejeitado(semPar)
  const credencial = lerCredencial(linha.credencial)
  if (!credencial.ok) return credencial
  const obrelas = obrelasLiberadas(linha.obrelas)
  if (obrelas.length === 0) return rejeitado(SEM_OBRELAS)

  const publico: EndpointPublico = {
    nome,
    descricao: descricaoDe(linha),
    metodo,
    destinoVisivel: destinoVisivelDe(endereco.valor),
    parametros: parametros.valor,
    escrita: metodo !== 'GET',
    somenteGestor: linha.somenteGestor === true,
    tetoRespostaBytes: tetoDeBytes(linha.tetoRespostaBytes),
    prazoMs: prazoDe(linha.prazoMs, 10_000),
    autenticado: credencial.valor !== null,
  }
  return aceito({ publico, url, obrelas, credencial: credencial.valor })
}

function conferirUrlDeEndpoint(texto: string): Interpretado<URL> {
  if (!texto) return rejeitado('falta a URL.')
  // `new URL` throws on invalid text, so this test has to come before it.
  if (!URL.canParse(texto)) return rejeitado(`a URL "${primeirosCaracteres(texto, 120)}" não é válida.`)
  const url = new URL(texto)
  if (url.protocol !== 'https:')
    return rejeitado(`a URL precisa começar com https:// (veio "${url.protocol}").`)
  if (url.username || url.password) {
    return rejeitado('a URL não pode trazer usuário e senha embutidos (use "credencial").')
  }
  // Looks at the text because `url.hash` is empty for a lone `#` at the end.
  if (texto.includes('#')) return rejeitado('a URL não pode ter "#" (isso não é enviado ao servidor).')
  const motivo = hostProibido(hostDe(url))
  if (motivo) return rejeitado(`o endereço ${hostDe(url)} não pode ser usado — ${motivo}.`)
  // `url.port` is empty when the URL uses the https default, even if `:443` was typed.
  const porta = Number(url.port || 443)
  if (!portaAceita(porta)) {
    return rejeitado(`a porta ${porta} não é de serviço web (use 443 ou uma acima de 1023).`)
  }
  return aceito(url)
}

function lerParametros(lista: unknown, metodo: MetodoDeApi): Interpretado<ParametroDeEndpoint[]> {
  const parametros: ParametroDeEndpoint[] = []
  for (const item of listaDe(lista)) {
    const lido = lerParametro(item, parametros)
    if (!lido.ok) return lido
    const { nome } = lido.valor
    const linha = registroDe(item)
    // A parameter that names no place goes in the query string, so a path parameter must say
    // `caminho`.
    const onde = emMinusculas(linha.onde) || 'consulta'
    if (!ehUmDe(LUGARES_DO_PARAMETRO, onde)) {
      return rejeitado(`parâmetro "${nome}" com "onde" inválido ("${onde}").`)
    }
    if (onde === 'corpo' && metodo === 'GET') return rejeitado(`GET não leva parâmetro no corpo ("${nome}").`)
    // `nome` is lower case for matching, while `grafia` keeps the typed case. With `nome` as `cpf`
    // and `grafia` as `CPF` it stays `CPF`; if the two differ beyond case, `nome` wins.
    parametros.push({ ...lido.valor, grafia: grafiaDe(linha), onde })
  }
  return aceito(parametros)
}

/**
 * Compares both ways, ignoring case in the URL: `{CPF}` pairs with the path parameter `cpf`.
 * Parameters sent elsewhere do not count.
 */
function marcaSemPar(url: string, parametros: ParametroDeEndpoint[]): string | null {
  const marcas = [...url.matchAll(MARCA_NA_URL)].map(([, marca = '']) => marca.toLowerCase())
  const deCaminho = parametros.filter(({ onde }) => onde === 'caminho').map(({ nome }) => nome)
  const solta = marcas.find((marca) => !deCaminho.includes(marca))
  // Compared with `undefined` because the marker `{}` yields an empty string, which is falsy yet
  // must still be reported.
  if (solta !== undefined) return `a URL usa {${solta}} e não existe parâmetro de caminho com esse nome.`
  const sobra = deCaminho.find((nome) => !marcas.includes(nome))
  return sobra ? `o parâmetro de caminho "${sobra}" não aparece como {${sobra}} na URL.` : null
}

function lerCredencial(bruta: unknown): Interpretado<CredencialDeEndpoint | null> {
  if (bruta === undefined || bruta === null) return aceito(null)
  if (!ehRegistro(bruta)) return rejeitado('a credencial não é um objeto.')
  // A credential without its secret rejects the endpoint; accepting it as null would register the
  // endpoint as one that needs no authentication.
  if (!temSegredo(bruta.segredo)) return rejeitado('a credencial está sem o segredo.')
  const aberto = abrirSegredo(bruta.segredo)
  if (!aberto.ok) return aberto

  const segredo = aberto.valor
  const tipo = emMinusculas(bruta.tipo) || 'bearer'
  if (tipo === 'bearer') return aceito({ tipo, segredo })
  if (tipo === 'basic') {
    const usuario = apara(bruta.usuario)
    return usuario ? aceito({ tipo, usuario, segredo }) : rejeitado('a credencial "basic" está sem usuário.')
  }
  if (tipo !== 'cabecalho') return rejeitado(`tipo de credencial desconhecido ("${tipo}").`)
  const nome = apara(bruta.nome)
  if (!NOME_DE_CABECALHO.test(nome))
    return rejeitado(`a credencial de cabeçalho tem nome inválido ("${nome}").`)
  // Header names ignore case, so `Host` and `host` are refused alike.
  if (CABECALHOS_DO_APP.has(nome.toLowerCase())) {
    return rejeitado(`o cabeçalho "${nome}" é montado pelo app e não pode levar credencial.`)
  }
  return aceito({ tipo, nome, segredo })
}
