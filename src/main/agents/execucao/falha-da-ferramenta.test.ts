import { expect, test } from 'vitest'
import { linhaDaFalha } from './falha-da-ferramenta'

const FORA =
  'Não posso abrir C:\\loja\\a.txt: está fora das pastas liberadas. As suas são: C:\\Users\\Paulo\\Documents.'

test.each([
  [
    'mcp__talvim__gerar_pdf',
    'MCP error -32602: Input validation error: [\n{',
    undefined,
    'Não conseguiu fazer um PDF: ela não disse tudo o que era preciso.',
  ],
  ['Read', 'File does not exist.', undefined, 'Não conseguiu abrir um arquivo: o arquivo não existe.'],
  ['Edit', 'String to replace not found', undefined, 'Não conseguiu mudar um arquivo.'],
  ['Nova', 'Oops', undefined, 'Não conseguiu usar uma ferramenta.'],
  // Dela, o gestor lê a frase que lhe interessa.
  [
    'Read',
    FORA,
    FORA,
    'Não conseguiu abrir um arquivo: Não posso abrir C:\\loja\\a.txt: está fora das pastas liberadas.',
  ],
])('%s, com "%s"', (ferramenta, erro, recusa, dita) =>
  expect(linhaDaFalha(ferramenta, { erro, recusa })[0]).toBe(dita),
)
