import { lookup } from 'node:dns/promises'
import { isIP } from 'node:net'
import { dentroDoPrazo } from '#main/base/prazo'
import { primeirosCaracteres } from '#main/base/texto'
import { enderecoProibido } from '#main/integrations/destinos'

/** O motivo é uma frase em minúsculas, que quem chamou põe depois do seu começo. */
export type Recusa = { ok: false; motivo: string }
type EnderecoConferido = { ok: true; url: URL } | Recusa

const PORTAS = ['', '80', '443']
const FINS_DE_NOME_INTERNO = ['.localhost', '.local', '.internal', '.lan', '.home', '.corp', '.intranet']
const PRAZO_DO_NOME = 15_000
const TAMANHO_NA_RECUSA = 80

export const recusa = (motivo: string): Recusa => ({ ok: false, motivo })

export const ehDaWeb = ({ protocol }: URL): boolean => protocol === 'http:' || protocol === 'https:'

/** O portão de todo endereço que uma janela de navegação carrega primeiro. */
export async function conferirEndereco(bruto: string): Promise<EnderecoConferido> {
  if (!URL.canParse(bruto.trim()))
    return recusa(`"${primeirosCaracteres(bruto, TAMANHO_NA_RECUSA)}" não é um endereço de internet válido.`)
  const url = new URL(bruto.trim())
  if (!ehDaWeb(url)) return recusa(`endereço ${url.protocol} não é aceito — só http e https.`)
  if (url.username || url.password) return recusa('endereço com usuário e senha embutidos não é aceito.')
  if (!PORTAS.includes(url.port)) return recusa(`porta ${url.port} não é de site — só 80 e 443.`)
  const host = await conferirHost(url.hostname.replace(/^\[|\]$/g, ''))
  return host.ok ? { ok: true, url } : host
}

/** As mesmas regras, para cada conexão que uma página tenta depois de carregada. */
export async function destinosPermitidos(host: string, porta: number): Promise<string[]> {
  if (!PORTAS.includes(String(porta))) return []
  const conferido = await conferirHost(host)
  return conferido.ok ? conferido.enderecos : []
}

async function conferirHost(host: string): Promise<{ ok: true; enderecos: string[] } | Recusa> {
  if (hostSuspeito(host)) return recusa(`"${host}" é um nome de rede interna, não um site da internet.`)
  if (isIP(host))
    return ehInterno(host)
      ? recusa(`${host} é um endereço de rede interna.`)
      : { ok: true, enderecos: [host] }

  const achados = await dentroDoPrazo(lookup(host, { all: true }), PRAZO_DO_NOME).catch(() => null)
  if (!achados) return recusa(`não consegui resolver o endereço de ${host}.`)
  if (achados.length === 0) return recusa(`não achei o endereço de ${host}.`)
  const enderecos = achados.map(({ address }) => address)
  const interno = enderecos.find(ehInterno)
  if (interno) return recusa(`${host} aponta para um endereço de rede interna (${interno}).`)
  return { ok: true, enderecos }
}

/** Um nome sem ponto passa por aqui: quem decide é o endereço para onde ele aponta. */
function hostSuspeito(host: string): boolean {
  const nome = host.toLowerCase().replace(/\.+$/, '')
  return nome === 'localhost' || FINS_DE_NOME_INTERNO.some((fim) => nome.endsWith(fim))
}

const ehInterno = (ip: string): boolean => enderecoProibido(ip) !== null
