import { createHash } from 'node:crypto'
import type { EndpointPublico } from '#main/conexoes/publicas'
import { emMinusculas } from '#main/conexoes/registro/campos'
import { catalogo } from '#main/conexoes/registro/catalogo'
import { MARCA_NA_URL } from '#main/conexoes/registro/endpoint'
import { liberadaPara } from '#main/conexoes/registro/liberadas'
import type { QuemUsa } from '#main/conexoes/usos'
import type { LugarDoParametro, ParametroDeEndpoint } from '#shared/conexoes'
import { type RecusaDeChamada, recusar } from './recusas'
import { chavesDoEndereco } from './sigilo'

/** A Obrela dá o nome de um endpoint e os valores dos campos dele; um endereço, nunca. */
export type EntradaDaChamada = QuemUsa & { endpoint: string; valores: Record<string, string> }

/** Ainda sem a credencial: ela só é lida na hora de enviar. */
export type PedidoAoEndpoint = {
  endpoint: EndpointPublico
  alvo: URL
  cabecalhos: Record<string, string>
  corpo: string | undefined
  idempotencia: string | undefined
  /** As que o gestor cadastrou dentro do endereço. */
  chaves: string[]
}

type Usado = Pick<ParametroDeEndpoint, 'nome' | 'grafia' | 'onde'> & { valor: string }

const TETO_DO_VALOR: Record<LugarDoParametro, number> = { caminho: 256, consulta: 256, corpo: 2_000 }

const CABECALHOS_FIXOS = {
  Accept: 'application/json, text/plain;q=0.9, */*;q=0.1',
  // Sem compressão, o teto da resposta vale para o conteúdo de verdade.
  'Accept-Encoding': 'identity',
  'User-Agent': 'Talvim',
  Connection: 'close',
}

export function montarPedido(
  entrada: EntradaDaChamada,
): { ok: true; pedido: PedidoAoEndpoint } | RecusaDeChamada {
  const { endpoints } = catalogo()
  const cadastrado = liberadaPara(entrada.obrelaId, endpoints, entrada.endpoint)
  if (!cadastrado) {
    return recusar(endpoints.size === 0 ? 'sem-integracao' : 'endpoint-desconhecido', nomePedido(entrada))
  }
  const endpoint = cadastrado.publico
  if (endpoint.somenteGestor && !entrada.comoGestor) return recusar('so-gestor')
  const valores = conferirValores(endpoint.parametros, new Map(Object.entries(entrada.valores)))
  if (!valores.ok) return valores
  const { usados } = valores
  const endereco = montarEndereco(cadastrado.url, usados)
  if (!endereco.ok) return endereco

  const noCorpo = paresEm('corpo', usados)
  const corpo = noCorpo.length > 0 ? JSON.stringify(Object.fromEntries(noCorpo)) : undefined
  const idempotencia = endpoint.escrita
    ? chaveDeIdempotencia(emMinusculas(entrada.obrelaId), endpoint.nome, usados)
    : undefined
  const cabecalhos = {
    ...CABECALHOS_FIXOS,
    ...(corpo && {
      'Content-Type': 'application/json; charset=utf-8',
      'Content-Length': String(Buffer.byteLength(corpo)),
    }),
    ...(idempotencia && { 'Idempotency-Key': idempotencia }),
  }
  const chaves = chavesDoEndereco(cadastrado.url)
  return { ok: true, pedido: { endpoint, alvo: endereco.alvo, cabecalhos, corpo, idempotencia, chaves } }
}

export const nomePedido = ({ endpoint }: EntradaDaChamada): string => emMinusculas(endpoint) || '(vazio)'

function conferirValores(
  parametros: ParametroDeEndpoint[],
  valores: Map<string, string>,
): { ok: true; usados: Usado[] } | RecusaDeChamada {
  const nomes = parametros.map(({ nome }) => nome)
  const estranho = [...valores.keys()].find((nome) => !nomes.includes(nome))
  if (estranho !== undefined) {
    return recusar(
      'parametro',
      `"${estranho}" não existe neste endpoint (aceito: ${nomes.join(', ') || 'nenhum'})`,
    )
  }
  const usados: Usado[] = []
  for (const { nome, grafia, onde, obrigatorio } of parametros) {
    const valor = valores.get(nome)?.trim()
    if (!valor && obrigatorio) return recusar('parametro', `falta "${nome}"`)
    if (!valor) continue
    const usado = { nome, grafia, onde, valor }
    const detalhe = valorRecusado(usado)
    if (detalhe) return recusar('parametro', detalhe)
    usados.push(usado)
  }
  return { ok: true, usados }
}

function valorRecusado({ nome, onde, valor }: Usado): string | null {
  if (valor.length > TETO_DO_VALOR[onde])
    return `o valor de "${nome}" passa de ${TETO_DO_VALOR[onde]} caracteres`
  if (/\p{C}/u.test(valor)) return `o valor de "${nome}" tem caractere invisível ou quebra de linha`
  if (onde === 'caminho' && /^\.\.?$|[/\\]/.test(valor))
    return `o valor de "${nome}" não pode conter barra nem ".."`
  return null
}

function montarEndereco(molde: string, usados: Usado[]): { ok: true; alvo: URL } | RecusaDeChamada {
  const texto = molde.replace(MARCA_NA_URL, (marca, nome: string) => {
    const usado = usados.find((um) => um.onde === 'caminho' && um.nome === nome.toLowerCase())
    return usado ? encodeURIComponent(usado.valor) : marca
  })
  const [vazia] = texto.matchAll(MARCA_NA_URL)
  if (vazia) {
    return recusar(
      'parametro',
      `falta "${vazia[1]?.toLowerCase()}" (é parte do endereço, não pode ficar vazio)`,
    )
  }
  if (!URL.canParse(texto)) return recusar('parametro', 'os valores informados não formam um endereço válido')
  const alvo = new URL(texto)
  if (alvo.origin !== new URL(molde.replace(MARCA_NA_URL, 'x')).origin) {
    return recusar('parametro', 'os valores informados mudariam o endereço do endpoint')
  }
  // Emendada como texto: `searchParams` reescreveria a consulta que o gestor cadastrou.
  const consulta = new URLSearchParams(paresEm('consulta', usados)).toString()
  alvo.search = [alvo.search, consulta].filter(Boolean).join('&')
  return { ok: true, alvo }
}

const paresEm = (lugar: LugarDoParametro, usados: Usado[]): [string, string][] =>
  usados.filter(({ onde }) => onde === lugar).map(({ grafia, valor }) => [grafia, valor])

/** O mesmo pedido no mesmo dia leva a mesma chave: repetido, não cria duas vezes do outro lado. */
function chaveDeIdempotencia(obrelaId: string, endpoint: string, usados: Usado[]): string {
  const valores = usados
    .toSorted((um, outro) => (um.nome < outro.nome ? -1 : 1))
    .map(({ nome, valor }) => `${nome}=${valor}`)
  const dia = new Date().toISOString().slice(0, 10)
  const resumo = createHash('sha256')
    .update([obrelaId, endpoint, valores.join('\0'), dia].join('\0'))
    .digest('hex')
  return resumo.replace(/^(.{8})(.{4})(.{4})(.{4})(.{12}).*/, '$1-$2-$3-$4-$5')
}
