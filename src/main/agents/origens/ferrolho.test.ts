import { expect, test } from 'vitest'
import { daColega, doContato, noCelular, tarefaPara } from '#apoio/servidos'
import { destinoConfirmado, mesmoDestino } from '#main/base/destinatario'
import {
  armarFerrolho,
  type Ferrolho,
  ferrolhoAberto,
  ferrolhoLiberaPara,
  type Leitura,
  levarContato,
  marcasDeFora,
} from './ferrolho'
import { conversaDoProprioGestorNa } from './servido'

const X = '5511987654321@c.us'
const Y = '5521987654321@c.us'
const GRUPO = '120363041234567890@g.us'

const recebido: Leitura = { motivo: 'recebido', liberaChat: X, arquivoRecebido: 'chave' }
const audio: Leitura = { motivo: 'áudio', liberaChat: X }
const deOutro: Leitura = { motivo: 'outro contato', liberaChat: Y }
const banco: Leitura = { motivo: 'banco', liberaChat: '', deSistema: true }
const arquivo: Leitura = { motivo: 'arquivo', liberaChat: X, deSistema: true, soArquivoDaEmpresa: true }

const armar = (leituras: Leitura[]) => {
  const ferrolho = ferrolhoAberto()
  for (const leitura of leituras) armarFerrolho(ferrolho, leitura)
  return ferrolho
}

const sequencias: [caso: string, leituras: Leitura[], esperado: object][] = [
  [
    'duas leituras da mesma conversa',
    [recebido, audio],
    { motivo: 'recebido', respostaAoChat: X, arquivoRecebido: 'chave' },
  ],
  [
    'áudio e depois banco',
    [audio, banco],
    { motivo: 'banco', respostaAoChat: '', sistema: true, sistemaAlemDeArquivo: true, aoCelular: 'nunca' },
  ],
  [
    'banco e depois áudio',
    [banco, audio],
    { motivo: 'banco', respostaAoChat: '', sistema: true, sistemaAlemDeArquivo: true, aoCelular: 'nunca' },
  ],
  ['arquivo recebido só vale na primeira leitura', [audio, recebido], { motivo: 'áudio', respostaAoChat: X }],
  [
    'arquivo da empresa tira o recebido',
    [recebido, arquivo],
    { motivo: 'arquivo', respostaAoChat: X, sistema: true, aoCelular: 'com-autenticador' },
  ],
  [
    'leitura de outra pessoa fecha tudo',
    [recebido, deOutro],
    { motivo: 'outro contato', respostaAoChat: '' },
  ],
]
for (const [caso, leituras, esperado] of sequencias) {
  test(`o ferrolho só aperta: ${caso}`, () => {
    const { deFora, alemDaAgenda, talvezDeContato, ...presa } = armar(leituras)
    expect([presa, deFora, alemDaAgenda]).toEqual([esperado, 'lidas', leituras[0]?.motivo])
  })
}

const pagina: Leitura = { motivo: 'página', liberaChat: '', semContato: true }
const pelaColega = (leituras: Leitura[]): Ferrolho => {
  const ferrolho = ferrolhoAberto()
  levarContato(ferrolho, armar(leituras))
  return ferrolho
}
const falas: [caso: string, ferrolho: Ferrolho | undefined, semContato: true | undefined][] = [
  ['nada lido', ferrolhoAberto(), true],
  ['uma página da internet', armar([pagina]), true],
  ['o que a colega leu na internet', pelaColega([pagina]), true],
  ['uma página e um arquivo recebido', armar([pagina, recebido]), undefined],
  ['o que a colega ouviu de um cliente', pelaColega([audio]), undefined],
  ['a conversa de um contato', ferrolhoAberto(X), undefined],
  ['não se sabe o quê', undefined, undefined],
]
for (const [caso, ferrolho, semContato] of falas) {
  test(`o telefone que ela cita só fica se nenhum contato o escreveu: ${caso}`, () => {
    expect(marcasDeFora(ferrolho, undefined).semContato).toBe(semContato)
  })
}

const envios: [caso: string, liberado: string, para: string, sai: boolean][] = [
  ['o mesmo número escrito solto', X, '(11) 98765-4321', true],
  ['a forma sem o nono dígito', X, '551187654321', true],
  ['os mesmos oito dígitos em outro DDD', X, Y, false],
  ['o mesmo grupo em maiúsculas', GRUPO, ` ${GRUPO.toUpperCase()} `, true],
  ['outro grupo', GRUPO, '120363041234567891@g.us', false],
  ['o identificador sem telefone com os mesmos dígitos', X, '5511987654321@lid', false],
]
for (const [caso, liberaChat, para, sai] of envios) {
  test(`envio com o ferrolho armado: ${caso}`, () => {
    expect(ferrolhoLiberaPara(armar([{ motivo: 'áudio', liberaChat }]), para)).toBe(sai)
  })
}

test('sem nada lido, tudo sai; com dado de sistema, nem a própria conversa', () => {
  expect(ferrolhoLiberaPara(ferrolhoAberto(), GRUPO)).toBe(true)
  expect(ferrolhoLiberaPara(armar([audio, banco]), X)).toBe(false)
})

test('a recusa compara pelo final; dizer que é o gestor exige o número inteiro', () => {
  expect(mesmoDestino(X, Y)).toBe(true)
  expect(destinoConfirmado(X, Y)).toBe(false)
  expect(destinoConfirmado(X, '551187654321@c.us')).toBe(true)
})

test('só na conversa dele, com o autenticador, vale o que é só do gestor', () => {
  const comAutenticador = noCelular(X, { comAutenticador: true })
  expect(conversaDoProprioGestorNa({ servido: comAutenticador })).toBe(X)
  for (const servido of [noCelular(X), daColega(comAutenticador), doContato(X), tarefaPara(X)])
    expect(conversaDoProprioGestorNa({ servido }), servido.tipo).toBe('')
})
