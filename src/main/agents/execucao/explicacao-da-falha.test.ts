import { describe, expect, test } from 'vitest'
import { explicarFalha } from './explicacao-da-falha'

const causaDe = (erro: unknown, stderr?: string) =>
  /^Causa reconhecida: (.+)$/m.exec(explicarFalha(erro, stderr).tecnico)?.[1]

const comCausa = (mensagem: string, causa: unknown) => new Error(mensagem, { cause: causa })
const abortada = Object.assign(new Error('The operation was aborted'), { name: 'AbortError' })

describe('a causa reconhecida', () => {
  const casos: [caso: string, esperado: string, erro: unknown, stderr?: string][] = [
    ['o corpo recusado por tamanho', 'anexo-grande', 'API Error: 413 {"type":"error"}'],
    ['o 413 nas palavras do agente', 'anexo-grande', 'Request too large (max 32MB).'],
    ['o status colado no nome', 'anexo-grande', 'status=413'],
    ['4130 não é o status 413', 'desconhecida', 'error: 4130'],
    ['a conta de tokens', 'contexto-grande', 'input: 210,004 tokens > 200,000 maximum'],
    ['pedidos demais', 'excesso-de-pedidos', 'Status code 429'],
    ['o 429 nas palavras do agente', 'excesso-de-pedidos', 'API Error: Request rejected (429) · devagar'],
    ['a chave recusada pelo serviço', 'chave-recusada', 'API Error: 401 Chave da conta não reconhecida.'],
    ['a chave com o nome do cabeçalho', 'chave-recusada', 'invalid x-api-key'],
    [
      'sem rede, com número que parece status',
      'sem-conexao',
      comCausa('fetch failed', new Error('connect ECONNREFUSED 10.0.0.1:443, error 503')),
    ],
    ['o serviço fora do ar', 'servico-indisponivel', 'Request failed with status code 503'],
    ['501 não é serviço fora do ar', 'desconhecida', 'Request failed with status code 501'],
    ['o programa que não existe', 'instalacao', new Error('spawn C:\\Arquivos de Programas\\cli.exe ENOENT')],
    ['o programa barrado, sem o caminho', 'instalacao', new Error('spawn EPERM')],
    ['o pacote que não foi instalado', 'instalacao', new Error('Native CLI binary for win32-x64 not found.')],
    [
      'o programa que está lá e não abre',
      'instalacao',
      new Error('binary at C:\\x exists but failed to launch.'),
    ],
    ['a resposta quebrada', 'resposta-ilegivel', new SyntaxError('Unexpected token < in JSON at position 0')],
    ['quem cancela também encerra o processo', 'cancelada', abortada, 'process terminated by signal SIGTERM'],
    ['o fim dos passos', 'limite-de-passos', 'error_max_turns'],
    ['o fim sem resposta', 'erro-na-execucao', 'sem-resposta'],
    ['o processo que caiu calado', 'processo-encerrado', new Error('Claude Code process exited with code 1')],
    [
      'o motivo que estava na saída de erro',
      'sem-conexao',
      new Error('Claude Code process exited with code 1'),
      'getaddrinfo failed',
    ],
    ['o ruído do programa não é motivo', 'desconhecida', null, 'Error 500: 1P event logging: status 500\r\n'],
  ]
  test.each(casos)('%s', (_caso, esperado, erro, stderr) => {
    expect(causaDe(erro, stderr)).toBe(esperado)
  })
})

test('o detalhe técnico guarda quatro níveis de causa, uma pilha e a saída sem o ruído', () => {
  const fundo = comCausa('quarta', new Error('quinta'))
  const erro = comCausa('primeira', comCausa('segunda', comCausa('terceira', fundo)))
  erro.stack = 'p'.repeat(2_000)
  const { tecnico } = explicarFalha(erro, 'Failed to refresh marketplace\r\nmemória esgotada\n\n')
  expect(tecnico.split('\n\n')).toEqual([
    'Causa reconhecida: desconhecida',
    'Erro: Error: primeira',
    'Causa interna: Error: segunda',
    'Causa interna: Error: terceira',
    'Causa interna: Error: quarta',
    `Pilha:\n${'p'.repeat(1_500)}`,
    'Saída de erro do processo (cauda, sem o ruído conhecido do CLI):\nmemória esgotada',
  ])
})

test('o que não é um erro também se lê, e uma saída só de ruído se diz assim', () => {
  const circular: Record<string, unknown> = {}
  circular.eu = circular
  const casos: [erro: unknown, lido: string][] = [
    [{ message: '', codigo: 7 }, '{"message":"","codigo":7}'],
    [{ message: 'caiu' }, 'caiu'],
    [circular, '[object Object]'],
    [42, '42'],
    [undefined, '(erro sem mensagem)'],
  ]
  for (const [erro, lido] of casos) expect(explicarFalha(erro).tecnico).toContain(`Erro: ${lido}\n\n`)
  expect(explicarFalha('x').tecnico).toMatch(/nada capturado\.$/)
  expect(explicarFalha('x', 'EPERM: operation not permitted, symlink a').tecnico).toMatch(
    /só ruído conhecido/,
  )
})
