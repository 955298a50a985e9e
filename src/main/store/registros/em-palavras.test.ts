import { expect, test } from 'vitest'
import { NOSSAS_FERRAMENTAS } from '#main/agents/kit/ferramentas'
import { emPalavras } from './em-palavras'

test.each([
  [
    'Mensagem enviada no WhatsApp para 5511990000001@c.us.',
    'Mensagem enviada no WhatsApp para +55 11 99000-0001.',
  ],
  [
    'Mensagem enviada no WhatsApp para 5511990000001.',
    'Mensagem enviada no WhatsApp para +55 11 99000-0001.',
  ],
  [
    'Arquivo enviado pelo WhatsApp: 5511.pdf → 120363041234567890@g.us',
    'Arquivo enviado pelo WhatsApp: 5511.pdf → um grupo',
  ],
  [
    'Grupo "Feira": quem diz ser "Ana" chamou você pelo nome e você atendeu.',
    'Grupo "Feira": "Ana" a chamou pelo nome, e ela atendeu.',
  ],
  ['conversa direta — mensagem de quem diz ser "Ana": "oi"', 'Chegou uma mensagem de "Ana": "oi"'],
  [
    'Leu a mensagem de quem diz ser "5511990000001" (+55 11 99000-0001), e parou.',
    'Leu a mensagem de +55 11 99000-0001, e parou.',
  ],
  // Um nome qualquer um escreve: sem o telefone de verdade ao lado, ele continua a ser um nome.
  [
    'conversa direta — mensagem de quem diz ser "5511990000001": "oi"',
    'Chegou uma mensagem de "+55 11 99000-0001": "oi"',
  ],
  [
    'grupo Balcão — mensagem de quem diz ser "sem nome": "oi"',
    'No grupo Balcão, chegou uma mensagem de alguém sem nome: "oi"',
  ],
  [
    'A ferramenta mcp__talvim__gerar_pdf não funcionou: MCP error -32602: Input validation error: [\n{',
    'Não conseguiu fazer um PDF: ela não disse tudo o que era preciso.',
  ],
  [
    'A ferramenta Nova não funcionou: <tool_use_error>Oops</tool_use_error>',
    'Não conseguiu usar uma ferramenta.',
  ],
  [
    'A ferramenta Read não funcionou: Não li o arquivo: ele está fora das suas pa',
    'Não conseguiu abrir um arquivo: Não li o arquivo: ele está fora das suas pa…',
  ],
  ['Gerou PDF: C:\\Minhas entregas\\Lia\\preços.pdf (12 KB).', 'Gerou PDF: preços.pdf (12 KB).'],
  [
    'Ela terminou sem usar a ferramenta de envio, então o app entregou a resposta a você no WhatsApp: São 3.',
    'Respondeu a você no WhatsApp: São 3.',
  ],
  [
    'Atendimento por menu (+55 11 99000-0001): opção "Meu conserto", mensagem 1 de 4 — a consulta liberada para esta opção era "ordens" e respondi ao contato.',
    'Atendimento por menu (+55 11 99000-0001): opção "Meu conserto" — respondi. O texto pode ter dados de "ordens", e por isso só fica no celular da empresa.',
  ],
  [
    'Consulta recusada em planilha "ordens": planilha ordens · C:\\ordens.csv · leitura · 0 linha(s) · 2 ms · recusa: vazia',
    'Procurou na planilha "ordens" e não achou nada.',
  ],
  [
    'Procurou e não achou em planilha "ordens": planilha ordens · C:\\ordens.csv · leitura · 0 linha(s) · 2 ms',
    'Procurou na planilha "ordens" e não achou nada.',
  ],
  [
    'Procurou e não achou em planilha "ordens": planilha ordens · C:\\ordens.csv · leitura · 0 linha(s) · 2 ms · recusa: mais-de-um',
    'Procurou na planilha "ordens" e só achou parecidos, que podiam ser de outra pessoa.',
  ],
  ...['Consulta recusada em banco "loja" · dividas: x', 'A API "loja" não respondeu como esperado: x'].map(
    (usada): [string, string] => [
      `${usada} · 2 ms · recusa: dois-cadastros`,
      'O número de quem escreveu está em mais de um cadastro de "loja", e só você sabe qual é o certo.',
    ],
  ),
  [
    'Consulta recusada em banco "loja" · dividas: x · 2 ms · recusa: falta-dizer-de-quem',
    'Um cliente tem várias linhas em "loja", e não recebeu nenhuma: em Configurações › Atendimento WhatsApp, escolha nessa opção o que separa um cliente do outro.',
  ],
  [
    'Cadastro de conexão (criar-banco) em loja: criar-banco loja · db:3306/loja · liberada para lia · ok',
    'Mexeu no cadastro da conexão "loja". Confira em Configurações › Conexões.',
  ],
  [
    'Cadastro de conexão RECUSADO (criar-api) em frete: criar-api frete · (sem destino) · sem liberação nova · recusado · recusa: rede',
    'Não conseguiu mexer no cadastro da conexão "frete".',
  ],
  [
    'Cadastro de conexão RECUSADO (guardar-senha) em loja: guardar-senha loja · db:3306/loja · sem liberação nova · recusado · recusa: sem-credencial',
    'Nenhuma senha nova foi guardada na conexão "loja".',
  ],
  [
    'A ferramenta Read não funcionou: Não posso abrir C:\\loja\\a.txt: está fora das pastas que o cliente liberou para você (C:\\Us',
    'Não conseguiu abrir um arquivo: Não posso abrir C:\\loja\\a.txt: está fora das pastas que você liberou para ela.',
  ],
  ['Vendeu 5511990000001 pães.', 'Vendeu 5511990000001 pães.'],
])('%s', (gravado, lido) => expect(emPalavras(gravado)).toBe(lido))

test('toda ferramenta que falha é dita pelo que ela ia fazer', () => {
  const falhas = NOSSAS_FERRAMENTAS.map(({ nome }) =>
    emPalavras(`A ferramenta mcp__talvim__${nome} não funcionou: x`),
  )
  expect(falhas).not.toContain('Não conseguiu usar uma ferramenta.')
})
