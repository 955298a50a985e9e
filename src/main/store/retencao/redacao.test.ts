import { expect, test } from 'vitest'
import type { ActionLog, SobreQuem } from '#shared/mensagens'
import { esquecerRegistrosDerivados } from './derivados'
import { higienizarResumo, MARCA_CONTATO_REMOVIDO, redigirIdentificadores } from './redacao'

const somem = [
  '(41) 3333-4444',
  '+55 41 9 9999-9999',
  '5541999998888',
  '41 99999.8888',
  '99999-9999',
  '3222-1234',
  '123.456.789-09',
  '5541999998888@c.us',
  '5541999998888-1600000000@g.us',
  'maria.silva+loja@exemplo.com.br',
]
const ficam = [
  'entre 2019-2024',
  'de 3000-4500 reais',
  'cpf 12345678909',
  'pedido 419999988887',
  'arroba @loja',
  'R$ 1.250,00 às 14:30',
  'escreva para suporte@talvim.example.',
]
for (const texto of somem) {
  test(`some: ${texto}`, () => {
    const redigido = `Ligue: ${MARCA_CONTATO_REMOVIDO}, hoje`
    expect(redigirIdentificadores(`Ligue: ${texto}, hoje`)).toEqual({ texto: redigido, achados: 1 })
    expect(redigirIdentificadores(redigido).achados).toBe(0)
  })
}
for (const texto of ficam) {
  test(`fica: ${texto}`, () => expect(redigirIdentificadores(texto)).toEqual({ texto, achados: 0 }))
}

test('identificadores colados saem todos, inclusive os que dividem um "@"', () => {
  const { texto, achados } = redigirIdentificadores('a@b.com+c@d.com; x@ y@lid, 9@c.us')
  expect(texto.replaceAll(MARCA_CONTATO_REMOVIDO, '#')).toBe('##; x@ #, #')
  expect(achados).toBe(4)
})

test('do resumo saem as pessoas de fora e ficam as da empresa', () => {
  const resumo = [
    'DECIDIDO: entrega na sexta',
    '  - ligar para (41) 3333-4444  ',
    'Pessoas:',
    '- o gestor: prefere manhã',
    '• Márcia Souza: pediu desconto',
    '* João: é o contador, amigo da Marcia',
    'NAO QUER: brindes',
  ].join('\n')
  expect(higienizarResumo(resumo, new Set(['gestor', 'marcia']))).toEqual({
    texto: `DECIDIDO:\nentrega na sexta\n  - ligar para ${MARCA_CONTATO_REMOVIDO}\n\nPessoas:\n- o gestor: prefere manhã\n• Márcia Souza: pediu desconto\n\nNAO QUER:\nbrindes`,
    pessoasRemovidas: 1,
    contatosRemovidos: 1,
  })
})

test('do relatório fica o que a Obrela fez, sem quem escreveu nem o quê, seja qual for a frase', () => {
  const registro = (sobre: SobreQuem, summary: string, detail?: string) =>
    ({
      id: '1',
      antId: 'a',
      at: '',
      kind: 'tarefa-concluida',
      sobre,
      summary,
      ...(detail && { detail }),
    }) as const
  const esquecer = (...logs: ActionLog[]) => esquecerRegistrosDerivados(logs)
  const interrompida = registro('ninguem', 'Tarefa interrompida pelo gestor.')
  const { logs, tratados } = esquecer(
    { ...registro('contato', 'Mensagem de Rui: oi'), kind: 'whatsapp-recebido' },
    { ...registro('contato', 'Mandei ao Rui', 'Oi, Rui'), kind: 'whatsapp-enviado' },
    registro('contato', 'Uma frase que ainda não existe, com o Rui'),
    { ...registro('contato', 'De uma versão mais nova, com o Rui'), kind: 'outro' as 'erro' },
    registro('ninguem', 'Li a planilha', 'linha de 99999-9999'),
    interrompida,
  )
  expect(tratados).toBe(5)
  expect(logs.map(({ summary, detail }) => [summary, detail])).toEqual([
    ['Mensagem enviada no WhatsApp — destinatário esquecido.', undefined],
    ['Agiu sobre uma mensagem do WhatsApp — remetente e conteúdo esquecidos.', undefined],
    ['Registro de outra versão do Talvim — esquecido com os contatos do WhatsApp.', undefined],
    ['Li a planilha', `linha de ${MARCA_CONTATO_REMOVIDO}`],
    [interrompida.summary, undefined],
  ])
  expect(esquecer(...logs).tratados).toBe(0)
})
