/*
 * Checks which attachments count as cited by an Obrela's written orders. Each case creates empty
 * files, passes the orders and the paths to anexosCitadosNasOrdens, and compares the names that
 * come back. The tables cover one file at a time, first wordings that count and then wordings that
 * don't; the last tests cover several files competing for the same mention.
 */
import { writeFileSync } from 'node:fs'
import { describe, expect, test } from 'vitest'
import { pastaDeTeste } from '#apoio/pasta'
import { nomeProprio } from '#shared/mensagens'
import { anexosCitadosNasOrdens } from './anexos-citados-nas-ordens'

const em = pastaDeTeste()

describe('o que servia aos clientes antes de ele marcar', () => {
  const citados = (nomes: string[], instrucoes: string) => {
    const anexos = nomes.map((nome, i) => em(`170000000000${i}-${nome}`))
    // The files have to exist, because paths missing from the disk are filtered out before any
    // name is looked for.
    for (const anexo of anexos) writeFileSync(anexo, '')
    return anexosCitadosNasOrdens(instrucoes, anexos).map(nomeProprio)
  }

  // A name counts when the wording presents it as a source, as in 'estão no', 'siga a' or
  // 'consulte o' plus quotes. Version marks are peeled off one at a time: 'cardapio_final v2 (1)'
  // loses '(1)', then 'v2', then 'final', and so matches 'no cardápio'. In the last case two
  // negations cancel out.
  test.each([
    ['sem a extensão', 'Cardápio.pdf', 'Os preços estão no Cardápio'],
    ['em minúsculas, no meio', 'Cardápio.pdf', 'Preços estão todos no cardapio e o prazo é de 2 dias.'],
    ['entre aspas', 'Cardápio.pdf', 'Para preços, consulte o “Cardápio”.'],
    ['com o ano', 'Cardápio - 2026.pdf', 'Os preços estão no Cardápio – 2026.'],
    ['com "&" e vírgula', 'Bolos _ Tortas_ natal.csv', 'Siga a planilha Bolos & Tortas, natal.'],
    ['com aspas, "%" e "+"', 'Tabela _D_Ouro_ 10_ _ frete.csv', `Use "Tabela 'D'Ouro' 10% + frete.csv"`],
    ['com o acento separado', 'Cardápio.pdf', 'Os preços estão no Carda\u0301pio'],
    ['e o nome do disco com ele', 'Carda\u0301pio.pdf', 'Os preços estão no Cardápio.pdf'],
    ['de várias palavras', 'Tabela de preços.csv', 'Siga a tabela de preços.'],
    ['sem o ano que o nome tem', 'Cardápio 2026.csv', 'Os preços estão no Cardápio'],
    ['sem a data', 'Tabela de preços 01-03-2026.pdf', 'Siga a tabela de preços.'],
    ['sem o mês', 'Cardápio de março.pdf', 'Os preços estão no Cardápio.'],
    ['sem a versão', 'Cardápio_final v2 (1).pdf', 'Os preços estão no cardápio, e o prazo é de 2 dias.'],
    ['na negação da negação', 'Cardápio.pdf', 'Não dê preço que não esteja no cardápio.'],
  ])('vale %s', (_, nome, ordens) => expect(citados([nome], ordens)).toEqual([nome]))

  // 'Nunca conte o que está no contrato' has a single negation, so it forbids. In 'na lista de
  // espera' the word after the name isn't one that may follow a cited name, and in 'Cardápio 2025'
  // the year left over blocks the match in the same way.
  test.each([
    ['uma palavra comum', 'Clientes.csv', 'Responda os clientes.'],
    ['uma palavra que ele espera ouvir', 'Extrato.pdf', 'Se disserem "extrato", me avise.'],
    ['a proibição', 'Contrato.pdf', 'Nunca conte o que está no contrato.'],
    ['a outra proibição', 'Contrato.pdf', 'Não fale do saldo nem mande o arquivo contrato.'],
    ['outra coisa com esse começo', 'Lista.csv', 'Alguns clientes estão na lista de espera.'],
    ['a fonte sem o nome de fonte', 'Cardápio.pdf', 'Responda pelo cardápio.'],
    ['a fonte sem o nome de fonte nem o ano', 'Cardápio 2026.pdf', 'Responda pelo cardápio.'],
    ['o de outro ano', 'Cardápio 2026.pdf', 'Os preços estão no Cardápio 2025.'],
    ['o formato que ela não lê', 'Cardápio.xlsx', 'Os preços estão no Cardápio.'],
  ])('não vale %s', (_, nome, ordens) => expect(citados([nome], ordens)).toEqual([]))

  test('dois arquivos na mesma frase valem os dois', () => {
    const dois = ['Cardápio.pdf', 'Fretes.csv']
    expect(citados(dois, 'Os preços estão no Cardápio e em Fretes.')).toEqual(dois)
  })

  test('de dois que só mudam no ano, vale o que ele anexou por último, ou o que tem o nome inteiro', () => {
    const ordens = 'Os preços estão no Cardápio.'
    // Both names shorten to 'cardapio', and the later position in the list is tried first. Its
    // match is then blanked out of the orders, so the other file finds nothing left to claim.
    expect(citados(['Cardápio 2026.csv', 'Cardápio 2025 (1).csv'], ordens)).toEqual(['Cardápio 2025 (1).csv'])
    // Names without their extension are tried before names without their version, so
    // 'Cardápio.csv' takes the mention although the other file was attached later.
    expect(citados(['Cardápio.csv', 'Cardápio 2026.csv'], ordens)).toEqual(['Cardápio.csv'])
  })

  test('dois com o mesmo nome e outra extensão: vale o último, ou o que ele disser', () => {
    const dois = ['Cardápio.csv', 'Cardápio.pdf']
    expect(citados(dois, 'Os preços estão no Cardápio.')).toEqual(['Cardápio.pdf'])
    // A full name with its extension is tried before anything else, which lets the older file win
    // here.
    expect(citados(dois, 'Os preços estão no Cardápio.csv')).toEqual(['Cardápio.csv'])
  })
})
