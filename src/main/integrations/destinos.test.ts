import { expect, test } from 'vitest'
import { enderecoProibido, hostProibido, portaAceita } from './destinos'

const LOOPBACK = 'loopback (o próprio computador)'
const PRIVADA = 'faixa privada da rede local (10.0.0.0/8)'

const escondidos: [host: string, motivo: string][] = [
  ['127.0.0.1...', LOOPBACK],
  ['127.1', LOOPBACK],
  ['2130706433', LOOPBACK],
  ['0x7f000001', LOOPBACK],
  ['0x7f.0.0.1', LOOPBACK],
  ['0177.0.0.1', LOOPBACK],
  ['１２７.0.0.1', LOOPBACK],
  ['127。0。0。1。', LOOPBACK],
  ['::1', LOOPBACK],
  ['0:0:0:0:0:0:0:1', LOOPBACK],
  ['::ffff:127.0.0.1', LOOPBACK],
  ['::ffff:7f00:1', LOOPBACK],
  ['::127.0.0.1', LOOPBACK],
  ['::7f00:1', LOOPBACK],
  ['::ffff:0:127.0.0.1', LOOPBACK],
  ['64:ff9b::127.0.0.1', LOOPBACK],
  ['2002:7f00:1::', LOOPBACK],
  ['2001:0:4136:e378::80ff:fffe', LOOPBACK],
  ['2606:4700::5efe:127.0.0.1', LOOPBACK],
  ['2001:0:4136:e378::f5ff:fffe', PRIVADA],
  ['localhost.', 'aponta para o próprio computador'],
  ['localhost.\uFE0F', 'aponta para o próprio computador'],
  ['127.0.0.1..\uFE0F', LOOPBACK],
  ['metadata', 'aponta para o próprio computador'],
  ['servidor', 'é o nome de uma máquina da rede local (sem domínio)'],
  ['caixa.home.arpa', 'é um nome de rede interna, não da internet'],
  ['exemplo.com@127.0.0.1', 'não é um nome de host válido'],
  ['127%2e0.0.1', 'não é um nome de host válido'],
  ['..', 'a configuração não tem host'],
]
for (const [host, motivo] of escondidos) {
  test(`recusa ${host}`, () => expect(hostProibido(host)).toBe(motivo))
}

const faixas: [ultimoLivre: string, proibidos: string[], livreDepois?: string][] = [
  ['9.255.255.255', ['10.0.0.0', '10.255.255.255'], '11.0.0.0'],
  ['100.63.255.255', ['100.64.0.1', '100.127.255.255'], '100.128.0.1'],
  ['126.255.255.255', ['127.0.0.0', '127.255.255.255'], '128.0.0.0'],
  ['169.253.255.255', ['169.254.0.0', '169.254.169.254'], '169.255.0.0'],
  ['172.15.0.1', ['172.16.0.1', '172.31.255.255'], '172.32.0.1'],
  ['192.167.255.255', ['192.168.0.0', '192.168.255.255'], '192.169.0.0'],
  ['191.255.255.255', ['192.0.0.0', '192.0.0.192', '192.0.2.255'], '192.0.3.0'],
  ['198.17.0.1', ['198.18.0.1', '198.19.255.255'], '198.20.0.0'],
  ['223.255.255.255', ['224.0.0.1', '240.0.0.1', '255.255.255.255']],
]
for (const [antes, proibidos, depois] of faixas) {
  test(`limites da faixa de ${proibidos[0]}`, () => {
    expect(enderecoProibido(antes)).toBeNull()
    for (const ip of proibidos) expect(enderecoProibido(ip)).toEqual(expect.any(String))
    if (depois) expect(enderecoProibido(depois)).toBeNull()
  })
}

test('IPv6: a zona não esconde o link-local, e o NAT64 público também não sai', () => {
  expect(enderecoProibido('fe80::1%eth0')).toContain('link-local')
  expect(enderecoProibido('fd00:ec2::254')).toContain('fc00::/7')
  expect(enderecoProibido('64:ff9b::8.8.8.8')).toBe('NAT64')
  expect(enderecoProibido('::ffff:8.8.8.8')).toBeNull()
  expect(enderecoProibido('2606:4700::1111')).toBeNull()
  expect(enderecoProibido('api.exemplo.com')).toBe('não é um endereço IP')
})

test('nomes e portas da internet passam', () => {
  for (const host of ['api.exemplo.com.br', 'api.exemplo.com.', 'maçã.com.br', '8.8.8.8']) {
    expect(hostProibido(host)).toBeNull()
  }
  expect([443, 1024, 65_535].every(portaAceita)).toBe(true)
  expect([0, 80, 1023, 65_536, 443.5].some(portaAceita)).toBe(false)
})
