import { afterAll, expect, test } from 'vitest'
import { computadorDeTeste } from '#apoio/computador'
import { comConexoes, linhaDeBanco } from '#apoio/conexoes'
import { MARCA_CONTATO_REMOVIDO } from '#main/store/retencao/redacao'
import type { HillMessage } from '#shared/mensagens'
import { falaParaOContato, resumoParaOContato } from './para-o-contato'

afterAll(computadorDeTeste().apagar)

const QUEM_ESCREVE = '5541988880000@c.us'

const fala = (text: string, kind: HillMessage['from']['kind'] = 'gestor'): HillMessage => ({
  id: text,
  channelId: 'ziva',
  from: { kind, id: kind, name: kind },
  text,
  createdAt: '',
})
const falasParaOContato = (falas: HillMessage[], contato: string) =>
  falas.flatMap((uma) => falaParaOContato(uma, contato) ?? [])
const paraEle = (texto: string, contato = QUEM_ESCREVE) =>
  falasParaOContato([fala(texto)], contato).map(({ text }) => text.replaceAll(MARCA_CONTATO_REMOVIDO, '#'))

test.each([
  ['o número de quem escreve fica', '41 98888-0000 tem 10% de desconto', '41 98888-0000 tem 10% de desconto'],
  ['também sem o nono dígito, ou como chat', '(41) 8888-0000, 5541988880000@c.us', undefined],
  ['o mesmo final em outro DDD é de outra pessoa', '11 98888-0000 deve R$ 937', '# deve R$ 937'],
  ['sem DDD não se sabe de quem é', '98888-0000 e 988880000', '# e #'],
  ['o celular e o CPF escritos sem pontuação', 'zap 9 8765 4321, CPF 12345678909', 'zap #, CPF #'],
  ['preço, data, hora e medida ficam', 'R$ 12.500,00 em 10/03/2025, 14:30, 20x30 cm', undefined],
  ['o anexo se acha pelo nome dele no disco', '📎 1804710705643-Tabela.pdf', undefined],
])('do que o gestor disse: %s', (_caso, dito, esperado = dito) => expect(paraEle(dito)).toEqual([esperado]))

test('de quem escreve por um chat sem telefone, nenhum número é reconhecido', () => {
  expect(paraEle('41 98888-0000', '123456789012345@lid')).toEqual(['#'])
})

test('o que uma Obrela ou o aplicativo disse não serve a quem escreve', () => {
  const falas = [fala('A Marta busca às 9h', 'ant'), fala('Abre às 8h'), fala('Gravei', 'sistema')]
  expect(falasParaOContato(falas, QUEM_ESCREVE)).toEqual([fala('Abre às 8h')])
})

test('o que ele disse de senha, servidor e login serve a quem escreve; o cadastro de uma conexão, não', () => {
  comConexoes({
    conexoes: [
      linhaDeBanco({ nome: 'loja', host: 'db.padaria.example' }),
      linhaDeBanco({ nome: 'velho', host: 'erp-velho', credencial: { usuario: 'dona', segredo: '' } }),
      linhaDeBanco({ nome: 'pdv', host: 'caixa' }),
    ],
  })
  const servem = [
    'A senha do wifi é pao2026, pode passar aos clientes',
    'Servidor público tem 10% de desconto',
    'o caixa fecha às 18h',
  ]
  const semPergunta = ['pode', '👍', 'dona', '5432']
  const escondidos = ['o endereço é DB.padaria.example', 'o estoque é no erp-velho']
  expect([...servem, ...semPergunta, ...escondidos].flatMap((dito) => paraEle(dito))).toEqual(servem)
  expect(
    falaParaOContato({ ...fala('entra com o usuário dona'), deConexao: true }, QUEM_ESCREVE),
  ).toBeUndefined()
})

test.each([
  [
    'ficam os blocos que valem para todos',
    'DECIDIDO:\n- bolo a R$ 45\n- Pix 41 97777-0000\nPENDENTE:\n- Marta: nozes\nNAO QUER: fiado\nPESSOAS:\n- Rui: deve',
    'DECIDIDO: - bolo a R$ 45 - Pix # NAO QUER: fiado',
  ],
  [
    'o que diz onde está um banco não entra',
    'DECIDIDO:\n- a senha do wifi é pao2026\n- vendas em db.padaria.example\nNÃO QUER:\n- mexer no erp-velho',
    'DECIDIDO: - a senha do wifi é pao2026',
  ],
  ['sem título, não se sabe de quem fala', 'A Marta deve três meses', ''],
  ['um título sem nada embaixo não entra', 'DECIDIDO:\nPESSOAS:\n- Rui: deve', ''],
])('do resumo: %s', (_caso, resumo, esperado) =>
  expect(resumoParaOContato(resumo, QUEM_ESCREVE).replaceAll(MARCA_CONTATO_REMOVIDO, '#')).toBe(esperado),
)
