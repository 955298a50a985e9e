import { join } from 'node:path'
import { expect, test } from 'vitest'
import { doContato, NA_TELA } from '#apoio/servidos'
import {
  type Coleta,
  coletarConexao,
  coletarFalha,
  coletarUso,
  entreguesNaExecucao,
  novaColeta,
} from '#main/agents/runtime/coleta'
import { registrarColeta } from './registro-da-coleta'
import { avisarQueOAppFechou, conferirAfirmacaoDaAgenda, oQueJaFiz } from './relato'

const nossa = (curta: string) => `mcp__talvim__${curta}`

function linhasDe(coleta: Coleta): string[][] {
  const linhas: string[][] = []
  registrarColeta(
    {
      log: (tipo, _sobre, ...frases) =>
        void linhas.push([tipo, ...frases.filter((frase) => frase !== undefined)]),
    },
    coleta,
  )
  return linhas
}

function autorizar(coleta: Coleta, usoId: string, arquivo: string, copia: string | null = null): void {
  coleta.escritasAutorizadas.set(usoId, { arquivo, copia })
}

test('a mesma planilha gravada duas vezes fica com a cópia da primeira gravação', () => {
  const coleta = novaColeta(NA_TELA)
  autorizar(coleta, 'u1', '/srv/Preços.csv', '/srv/Preços.csv.talvim-1.bak')
  autorizar(coleta, 'u2', '/srv/PREÇOS.csv', '/srv/PREÇOS.csv.talvim-2.bak')
  coletarUso(coleta, 'u1', 'Edit', { file_path: 'Preços.csv' })
  coletarUso(coleta, 'u2', 'Write', { file_path: 'PREÇOS.csv' })
  expect(linhasDe(coleta)).toEqual([
    [
      'arquivo-escrito',
      'Regravou Preços.csv — cópia do original em Preços.csv.talvim-1.bak',
      '/srv/Preços.csv\nCópia de segurança do original: /srv/Preços.csv.talvim-1.bak',
    ],
  ])
})

test('uma gravação sem resposta talvez tenha mudado o arquivo; uma que respondeu erro não fez nada', () => {
  const coleta = novaColeta(NA_TELA)
  autorizar(coleta, 'u1', '/srv/a.md', '/srv/a.md.bak')
  autorizar(coleta, 'u2', '/srv/b.md')
  coletarFalha(coleta, 'u2', 'Edit', 'texto não encontrado')
  coletarFalha(coleta, 'u3', 'Edit', 'outra falha')
  expect(oQueJaFiz(coleta)).toEqual(['a.md: talvez alterado (a gravação não foi confirmada)'])
  const linhas = linhasDe(coleta)
  expect(linhas[0]?.[1]).toBe(
    'a.md possivelmente alterado — a gravação não foi confirmada; cópia do original em a.md.bak',
  )
  expect(linhas.slice(1)).toEqual([['erro', 'Não conseguiu mudar um arquivo.', 'Edit: texto não encontrado']])
})

test('cada efeito confirmado tem a sua frase, sem o número de ninguém', () => {
  const coleta = novaColeta(NA_TELA, ['**gravei rascunho.md** (o arquivo está na pasta, pronto)'])
  coletarUso(coleta, 'u1', 'Write', { file_path: '/srv/proposta.md' })
  coletarUso(coleta, 'u2', 'Read', { file_path: '/srv/lido.md' })
  coletarUso(coleta, 'u3', nossa('falar_com_obrela'), { obrela: 'ziva' })
  coleta.gerados.add('/srv/proposta.pdf')
  coleta.whatsapp.add('5511987654321@c.us')
  coleta.arquivosEnviados.set('proposta', { nome: 'proposta → final.pdf', destino: '5511987654321@c.us' })
  coleta.colegas.add('sula')
  coleta.efeitos.push(
    {
      tipo: 'agenda',
      acao: 'criou',
      titulo: 'Ligar para Ana\n11 98765-4321',
      quando: '03/09 15:00 às 15:30',
    },
    { tipo: 'ordem', ordem: 'Sempre responder antes das 18h' },
  )
  coletarConexao(coleta, true, 'banco "erp"')
  coletarConexao(coleta, true, 'banco "erp"')
  coletarConexao(coleta, true)
  coletarConexao(coleta, false)
  expect(oQueJaFiz(coleta)).toEqual([
    '**gravei rascunho.md** (o arquivo está na pasta, pronto)',
    '**gravei proposta.md** (o arquivo está na pasta, pronto)',
    '**gerei proposta.pdf** (o arquivo está na pasta, pronto)',
    'enviei 1 mensagem no WhatsApp',
    '**enviei proposta → final.pdf pelo WhatsApp** (já saiu, não precisa repetir)',
    'falei com sula',
    'pus na agenda «Ligar para Ana [contato removido — dado de terceiro]», 03/09 15:00 às 15:30',
    'anotei a ordem permanente «Sempre responder antes das 18h»',
    'mudei dados em banco "erp" (2 vezes)',
    'fiz 1 consulta nos sistemas',
  ])
})

test('o registro resume o que é muito e acusa a consulta que ninguém mediu', () => {
  const coleta = novaColeta(NA_TELA)
  for (const nome of ['a', 'b', 'c', 'd', 'e', 'f'])
    coletarUso(coleta, nome, 'Read', { file_path: `/srv/${nome}` })
  coletarUso(coleta, 'g', 'Grep', { pattern: 'nota', path: '/srv' })
  coletarUso(coleta, 'h', nossa('consultar_banco'), { consulta: 'vendas' })
  coletarUso(coleta, 'i', nossa('ler_planilha'), 'nem é um objeto')
  coletarConexao(coleta, true)
  expect(linhasDe(coleta).map(([tipo, resumo]) => [tipo, resumo])).toEqual([
    ['arquivo-lido', 'Abriu 6 arquivo(s): a, b, c, d (+2)'],
    ['arquivo-lido', 'Procurou nas pastas liberadas: "nota" em /srv'],
    [
      'erro',
      '1 de 2 consulta(s) a sistemas da empresa não entraram na medição de consumo: consulta "vendas", planilha sem nome. Isso costuma ser acesso ou teto — a consulta pode não ter acontecido.',
    ],
  ])
})

test('só o que ficou na pasta de entrega é entregue, e o PDF vai no lugar do HTML de que saiu', () => {
  const pasta = join('/srv', 'entregas', 'Ana')
  const coleta = novaColeta(NA_TELA)
  autorizar(coleta, 'u1', join(pasta, 'contrato.md'), join(pasta, 'contrato.md.bak'))
  autorizar(coleta, 'u2', join(`${pasta}2`, 'de-outra.md'))
  autorizar(coleta, 'u3', join(pasta, 'contrato.html'))
  coletarUso(coleta, 'u1', 'Edit', {})
  coletarUso(coleta, 'u2', 'Write', {})
  coletarUso(coleta, 'u3', 'Write', {})
  coleta.gerados.add(join(pasta, 'contrato.pdf'))
  expect(entreguesNaExecucao(coleta, [pasta])).toEqual([
    { caminho: join(pasta, 'contrato.md'), nome: 'contrato.md', operacao: 'atualizado' },
    { caminho: join(pasta, 'contrato.pdf'), nome: 'contrato.pdf', operacao: 'criado' },
  ])
  expect(entreguesNaExecucao(coleta, [])).toEqual([])
})

test('ao fechar, uma só mensagem conta o que as duas tarefas deixaram pronto', () => {
  const ditos: string[] = []
  const registros: string[] = []
  const runtime = {
    coletasEmVoo: new Set<Coleta>(),
    say: (texto: string) => void ditos.push(texto),
    log: (_tipo: string, resumo: string) => void registros.push(resumo),
  }
  expect(avisarQueOAppFechou(runtime)).toBe(false)
  // Deste cliente, quem conta é a abertura.
  runtime.coletasEmVoo.add(novaColeta(doContato('5541988880000@c.us')))
  expect([avisarQueOAppFechou(runtime), ditos, registros.splice(0).length]).toEqual([true, [], 1])

  const escrevendo = novaColeta(NA_TELA)
  runtime.coletasEmVoo.add(escrevendo)
  expect(avisarQueOAppFechou(runtime)).toBe(true)
  expect(ditos.pop()).toMatch(
    /^O app foi fechado enquanto eu trabalhava nesta tarefa.*Não cheguei a fazer nada/,
  )

  coletarUso(escrevendo, 'u1', 'Write', { file_path: '/srv/a.md' })
  runtime.coletasEmVoo.add(novaColeta(NA_TELA))
  expect(avisarQueOAppFechou(runtime)).toBe(true)
  expect(ditos).toEqual([
    `O app foi fechado enquanto eu trabalhava em 2 tarefas, e elas foram interrompidas.

**O que já estava pronto ficou salvo:**
· **gravei a.md** (o arquivo está na pasta, pronto)

Confira antes de pedir de novo — pode ser que já esteja do jeito que você queria.`,
  ])
  expect(registros).toHaveLength(2)
})

const afirmacoes: [caso: string, texto: string, naAgenda: string[], avisa: boolean][] = [
  ['afirmou sem ferramenta', 'Reunião marcada com sucesso', [], true],
  ['a agenda mudou', 'Reunião marcada com sucesso', ['✓ pus na agenda «Reunião»'], false],
  ['no plural não é afirmação', 'As reuniões já estão marcadas', [], false],
  ['o hífen termina a palavra', 'Criei o arquivo agenda-maio.md', [], true],
  ['agendamento não é agenda', 'Criei o agendamento.md', [], false],
]
test.each(afirmacoes)('aviso da agenda: %s', (_caso, texto, naAgenda, avisa) => {
  const registros: string[] = []
  const runtime = { log: (_tipo: string, resumo: string) => void registros.push(resumo) }
  const conferida = conferirAfirmacaoDaAgenda(runtime, { ok: true, texto, naAgenda })
  expect(conferida.texto).toBe(texto)
  expect([conferida.naAgenda?.join().includes('Aviso do Talvim'), registros.length]).toEqual([
    avisa,
    avisa ? 1 : 0,
  ])
})
