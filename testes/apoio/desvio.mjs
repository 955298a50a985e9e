// Carregado antes do aplicativo (`--import`) ou pelo próprio teste. Enquanto `INTERNET_DOS_TESTES` aponta um mapa,
// os nomes são respondidos por ele e toda conexão para fora vai ao loopback, antes de sair qualquer pacote.
import dns from 'node:dns'
import { readFileSync } from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { isIP } from 'node:net'
import tls from 'node:tls'

const PORTAS_DE_SITE = [80, 443]

function mapa() {
  const arquivo = process.env.INTERNET_DOS_TESTES
  return arquivo ? JSON.parse(readFileSync(arquivo, 'utf8')) : undefined
}

const consultas = new Map()
const { lookup } = dns
const { lookup: prometido } = dns.promises
const deVerdade = (nome) => !mapa() || isIP(nome) || nome === 'localhost'

async function responder(nome, opcoes) {
  const respostas = mapa().nomes[nome.toLowerCase().replace(/\.$/, '')]
  if (!respostas) throw Object.assign(new Error(`getaddrinfo ENOTFOUND ${nome}`), { code: 'ENOTFOUND' })
  const vez = consultas.get(nome) ?? 0
  consultas.set(nome, vez + 1)
  const enderecos = (respostas[vez] ?? respostas.at(-1)).map((address) => ({
    address,
    family: isIP(address),
  }))
  return opcoes?.all ? enderecos : enderecos[0]
}

dns.promises.lookup = (nome, opcoes) => (deVerdade(nome) ? prometido(nome, opcoes) : responder(nome, opcoes))

dns.lookup = (nome, ...resto) => {
  if (deVerdade(nome)) return lookup(nome, ...resto)
  const avisar = resto.pop()
  responder(nome, resto[0]).then(
    (achado) => (Array.isArray(achado) ? avisar(null, achado) : avisar(null, achado.address, achado.family)),
    avisar,
  )
}

// Por baixo de `net`: aqui o nome já virou endereço, seja quem for que o tenha resolvido.
const tomada = process.binding('tcp_wrap').TCP.prototype
const { connect, getpeername } = tomada
const fingidos = new WeakMap()

for (const metodo of ['connect', 'connect6']) {
  const original = tomada[metodo]
  tomada[metodo] = function (pedido, address, port) {
    const internet = mapa()
    const local = ['127.0.0.1', '::1'].includes(address) && !PORTAS_DE_SITE.includes(port)
    if (!internet || local) return original.call(this, pedido, address, port)
    fingidos.set(this, { address, port, family: `IPv${isIP(address)}` })
    const porta = internet.publicos.includes(address) ? internet.portaDosSites : internet.portaInterna
    return connect.call(this, pedido, '127.0.0.1', porta)
  }
}

tomada.getpeername = function (resposta) {
  const codigo = getpeername.call(this, resposta)
  Object.assign(resposta, fingidos.get(this))
  return codigo
}

const { createSecureContext } = tls
tls.createSecureContext = (opcoes) => {
  const seguro = createSecureContext(opcoes)
  const autoridade = mapa()?.autoridade
  if (autoridade) seguro.context.addCACert(autoridade)
  return seguro
}

syncBuiltinESMExports()
