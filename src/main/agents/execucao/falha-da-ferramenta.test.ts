import { expect, test } from 'vitest'
import { moldeDeLeitura } from '#main/caminhos/recusas-de-caminho'
import { linhaDaFalha } from './falha-da-ferramenta'

const ACESSO = { pastasLeitura: ['C:\\Users\\Paulo\\Documents'], pastasEscrita: [], pastasEntrega: [] }
const FORA = moldeDeLeitura(ACESSO).fora('C:\\loja\\a.txt')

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
    'Não conseguiu abrir um arquivo: Não posso abrir C:\\loja\\a.txt: está fora das pastas liberadas. Elas são: C:\\Users\\Paulo\\Documents.',
  ],
])('%s, com "%s"', (ferramenta, erro, recusa, dita) =>
  expect(linhaDaFalha(ferramenta, { erro, recusa })[0]).toBe(dita),
)
