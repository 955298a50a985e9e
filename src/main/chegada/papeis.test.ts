import { expect, test } from 'vitest'
import type { Ant } from '#shared/obrelas'
import { papeisDaEquipe } from './papeis'

const ELENCO: Record<string, Partial<Ant>> = {
  responde: { acessoCliente: { numeros: [{ slot: 0, ler: true, responder: true }] } },
  'também responde': { acessoCliente: { numeros: [{ slot: 0, ler: true, responder: true }] } },
  'só lê': { acessoCliente: { numeros: [{ slot: 0, ler: true, responder: false }] } },
  'responde em outro': {
    acessoCliente: {
      numeros: [
        { slot: 0, ler: true, responder: false },
        { slot: 1, ler: true, responder: true },
      ],
    },
  },
  'nem lê': { acessoCliente: { numeros: [] } },
  'sem ordens': {
    instrucoes: ' ',
    acessoCliente: { numeros: [{ slot: 0, ler: true, responder: true }] },
  },
  demitida: { hired: false },
}
const equipe = (nomes: string[]) =>
  nomes.map((id) => ({ id, name: id, hired: true, instrucoes: 'Atenda.', ...ELENCO[id] }) as Ant)

test.each<[nomes: string[], respondem: string[], acompanham: string[], fora: string[]]>([
  [['só lê', 'responde'], ['responde'], ['só lê'], []],
  [['responde', 'só lê', 'também responde'], ['responde', 'também responde'], ['só lê'], []],
  [['responde em outro', 'responde'], ['responde'], ['responde em outro'], []],
  [['só lê', 'responde em outro'], ['só lê', 'responde em outro'], [], []],
  [['sem ordens', 'só lê'], ['só lê'], [], ['sem-ordens']],
  [['nem lê', 'demitida'], [], [], ['sem-ler']],
])('de %j, respondem %j', (nomes, respondem, acompanham, fora) => {
  const papeis = papeisDaEquipe(equipe(nomes), 0)
  expect({
    respondem: papeis.respondem.map(({ id }) => id),
    acompanham: papeis.acompanham.map(({ id }) => id),
    fora: papeis.fora.map(({ parou }) => parou),
  }).toEqual({ respondem, acompanham, fora })
})
