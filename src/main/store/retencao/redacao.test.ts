import { expect, test } from 'vitest'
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

test.each([
  'Agiu sobre mensagem de quem diz ser "Rui": oi',
  'Respondeu a mensagem de quem diz ser "Rui": oi',
  'Não respondi a mensagem de quem diz ser "Rui": a resposta não saiu.',
  'Atendimento por menu (+35 19 1234-5678): opção "Horários" — respondi.',
  'Não sei se a resposta chegou a quem diz ser "Rui": o serviço não confirmou o envio.',
  'Não consegui atender a mensagem de quem diz ser "Rui": parei',
])('o desfecho de um atendimento, no texto de hoje ou no de antes, esquece quem era: %s', (summary) => {
  const { logs } = esquecerRegistrosDerivados([{ id: '1', antId: 'a', at: '', kind: 'erro', summary }])
  expect(logs).toMatchObject([{ summary: expect.stringMatching(/esquecid/) }])
  expect(logs[0]?.summary).not.toContain('Rui')
})

test('do relatório fica o que a Obrela fez, sem quem escreveu nem o quê', () => {
  const registro = (summary: string, detail?: string) =>
    ({ id: '1', antId: 'a', at: '', kind: 'tarefa-concluida', summary, ...(detail && { detail }) }) as const
  const { logs, tratados } = esquecerRegistrosDerivados([
    { ...registro('Mensagem de Rui: oi'), kind: 'whatsapp-recebido' },
    registro('Mensagem enviada no WhatsApp para Rui', 'Oi, Rui'),
    registro('grupo Obra — Rui: oi'),
    registro('Li a planilha', 'linha de 99999-9999'),
    registro('Tarefa interrompida pelo gestor.'),
  ])
  expect(tratados).toBe(4)
  expect(logs).toEqual([
    registro('Mensagem enviada no WhatsApp — destinatário esquecido.'),
    registro('Chegou uma mensagem no WhatsApp — remetente e conteúdo esquecidos.'),
    registro('Li a planilha', `linha de ${MARCA_CONTATO_REMOVIDO}`),
    registro('Tarefa interrompida pelo gestor.'),
  ])
})
