import { expect, test, vi } from 'vitest'
import { coloniaDeTeste } from '#apoio/colonia'
import { doContato, NA_TELA } from '#apoio/servidos'
import type { Servido } from '#main/agents/origens/servido'
import { novaColeta } from '#main/agents/runtime/coleta'
import type { GanchosDaExecucao } from '#main/agents/runtime/contratos'
import { AntRuntime } from '#main/agents/runtime/runtime'
import type { RegistroDeChamada, RegistroDeConexao } from '#main/conexoes/usos'
import type { ActionLog } from '#shared/mensagens'
import type { Ant } from '#shared/obrelas'
import { ganchosDaExecucao } from './ganchos'
import { oQueJaFiz } from './relato'
import { efeitosDaExecucao } from './resultado'

const GRUPO = '120363000000000001@g.us'

function montar(servido: Servido = NA_TELA) {
  const onLog = vi.fn<(registro: ActionLog) => void>()
  const ant = { id: 'ziva', name: 'Ziva', apelido: 'Zi' } as Ant
  const runtime = new AntRuntime(ant, { onLog } as never, coloniaDeTeste())
  const coleta = novaColeta(servido)
  runtime.coletasEmVoo.add(coleta)
  return {
    runtime,
    coleta,
    onLog,
    ganchos: ganchosDaExecucao(runtime, coleta),
  }
}

const medido = { destino: 'erp.example', desfecho: 'ok', duracaoMs: 12, bytes: 0 } as const
const api: RegistroDeChamada = { ...medido, endpoint: 'pedidos', metodo: 'GET', status: 200 }
const banco: RegistroDeConexao = {
  ...medido,
  tipo: 'banco',
  conexao: 'erp',
  consulta: 'baixa',
  escrita: true,
  linhas: 2,
}
const cadastro = { ...medido, acao: 'criar', conexao: 'erp', consulta: '', obrelas: ['ziva'] }

const casos: [caso: string, contar: (ganchos: GanchosDaExecucao) => void, linha: string, feito?: string][] = [
  [
    'um PDF',
    (ganchos) => ganchos.aoGerarPdf('/entrega/nota.pdf', 1_600, '/entrega/nota.pdf.bak'),
    'arquivo-escrito: Gerou PDF: nota.pdf (2 KB). Cópia do anterior em nota.pdf.bak.',
    '**gerei nota.pdf** (o arquivo está na pasta, pronto)',
  ],
  [
    'um compromisso com título de duas linhas',
    (ganchos) => ganchos.aoMexerNaAgenda('criou', 'Forno\nnovo', '03/09 15:00 às 16:00'),
    'tarefa-concluida: Agenda — criou “«Forno novo»”.',
    'pus na agenda «Forno novo», 03/09 15:00 às 16:00',
  ],
  [
    'ler a agenda não é efeito',
    (ganchos) => ganchos.aoConsultarAgenda('hoje', 3),
    'arquivo-lido: Consultou a agenda (hoje): 3 compromisso(s).',
  ],
  [
    'uma API lida com o número escrito de três jeitos',
    (ganchos) => ganchos.aoChamarApi({ ...api, bytes: 40, idas: 3 }),
    'navegacao-web: Consultou a API "pedidos": GET pedidos · erp.example · HTTP 200 · 3 buscas · 12 ms · 40 B',
    'fiz 1 consulta nos sistemas',
  ],
  [
    'uma API que muda dados',
    (ganchos) => ganchos.aoChamarApi({ ...api, metodo: 'POST' }),
    'navegacao-web: Consultou a API "pedidos": POST pedidos · erp.example · HTTP 200 · 12 ms',
    'mudei dados em API "pedidos"',
  ],
  [
    'uma escrita no banco',
    (ganchos) => ganchos.aoUsarConexao(banco),
    'tarefa-concluida: MUDOU dados em banco "erp" · baixa: banco erp/baixa · erp.example · ESCRITA · 2 linha(s) · 12 ms',
    'mudei dados em banco "erp" · baixa',
  ],
  [
    'a escrita recusada não mudou nada',
    (ganchos) => ganchos.aoUsarConexao({ ...banco, desfecho: 'recusado', destino: '', motivo: 'teto' }),
    'erro: Consulta recusada em banco "erp" · baixa: banco erp/baixa · (destino não cadastrado) · ESCRITA · 2 linha(s) · 12 ms · recusa: teto',
  ],
  [
    'a linha que não está na planilha não é um erro',
    (ganchos) =>
      ganchos.aoUsarConexao({
        ...{ ...banco, tipo: 'planilha', consulta: '', escrita: false, linhas: 0 },
        ...{ desfecho: 'recusado', motivo: 'vazia' },
      }),
    'arquivo-lido: Procurou na planilha "erp" e não achou nada.',
    'fiz 1 consulta nos sistemas',
  ],
  [
    'o que só o gestor resolve',
    (ganchos) => ganchos.aoChamarApi({ ...api, desfecho: 'recusado', motivo: 'dois-cadastros' }),
    'erro: O número de quem escreveu está em mais de um cadastro de "pedidos", e só você sabe qual é o certo.',
  ],
  [
    'a senha que a conexão já tinha',
    (ganchos) => ganchos.aoCadastrarConexao({ ...cadastro, acao: 'guardar-senha', desfecho: 'recusado' }),
    'erro: Nenhuma senha nova foi guardada na conexão "erp".',
  ],
  [
    'uma conexão cadastrada',
    (ganchos) => ganchos.aoCadastrarConexao(cadastro),
    'tarefa-concluida: Mexeu no cadastro da conexão "erp". Confira em Configurações › Conexões.',
    'mexi no cadastro da conexão erp',
  ],
]
test.each(casos)('o registro e o relato: %s', (_caso, contar, linha, feito) => {
  const { ganchos, coleta, onLog } = montar()
  contar(ganchos)
  expect(onLog.mock.calls.map(([{ kind, summary }]) => `${kind}: ${summary}`)).toEqual([linha])
  expect(oQueJaFiz(coleta)).toEqual(feito ? [feito] : [])
})

test('quem não conseguiu ler sistema nenhum tem o que contar', () => {
  const { ganchos } = montar()
  ganchos.aoUsarConexao({ ...banco, desfecho: 'falhou' })
  expect(ganchos.aoNaoTerOQueContar()).toBe(false)
  ganchos.aoUsarConexao(banco)
  expect(ganchos.aoNaoTerOQueContar()).toBe(true)
})

test('um envio fica na memória dela', () => {
  const { ganchos, runtime } = montar()
  ganchos.aoEnviarWhatsApp(GRUPO, 'Saiu a fornada')
  expect(runtime.conversas.get(GRUPO)).toMatchObject([
    { tipo: 'dito', trecho: '«Saiu a fornada»', aPedidoDeOutro: false },
  ])
})

test('o que ela escreve atendendo outra pessoa não passa depois por palavra dela', () => {
  const { runtime, ganchos } = montar(doContato('5541988880001@c.us'))
  ganchos.aoEnviarWhatsApp(GRUPO, 'Saiu a fornada')
  expect(runtime.conversas.get(GRUPO)).toMatchObject([{ tipo: 'dito', aPedidoDeOutro: true }])
})

test.each([
  ['ao mesmo número, escrito sem o 55', '41 98888-0001', true],
  ['aos mesmos dígitos em outro DDD', '5511988880001@c.us', false],
])('um envio %s', (_caso, destino, respondeuAoChat) => {
  const { runtime, coleta, ganchos } = montar(doContato('5541988880001@c.us'))
  ganchos.aoEnviarWhatsApp(destino, 'Já vai')
  const ditoAoChat = respondeuAoChat ? 'Já vai' : ''
  expect(efeitosDaExecucao(runtime.ant, coleta)).toMatchObject({ respondeuAoChat, ditoAoChat })
})

test('o envio que só termina depois da execução também vai para o registro', () => {
  const { ganchos, runtime, onLog } = montar()
  ganchos.aoEnviarWhatsApp(GRUPO, 'Saiu a fornada')
  expect(onLog).not.toHaveBeenCalled()
  runtime.coletasEmVoo.clear()
  ganchos.aoEnviarWhatsApp(GRUPO, '[arquivo enviado: nota.pdf]')
  ganchos.aoEnviarArquivoNoWhatsApp(GRUPO, 'nota.pdf')
  expect(onLog.mock.calls.map(([{ summary }]) => summary)).toEqual([
    'Mensagem enviada no WhatsApp para um grupo.',
    'Arquivo enviado pelo WhatsApp: nota.pdf → um grupo',
  ])
})

test('com a memória e o registro falhando, o que foi feito continua contado', () => {
  const { ganchos, runtime, coleta, onLog } = montar()
  const falhar = () => {
    throw new Error('sem espaço')
  }
  vi.spyOn(console, 'error').mockImplementation(() => {})
  runtime.conversas.set = falhar
  onLog.mockImplementation(falhar)

  ganchos.aoEnviarWhatsApp(GRUPO, '[arquivo enviado: nota.pdf]')
  ganchos.aoEnviarArquivoNoWhatsApp(GRUPO, 'nota.pdf')
  ganchos.aoMexerNaAgenda('cancelou', 'Forno', '03/09 15:00 às 16:00')
  expect(oQueJaFiz(coleta)).toEqual([
    'enviei 1 mensagem no WhatsApp',
    '**enviei nota.pdf pelo WhatsApp** (já saiu, não precisa repetir)',
    'tirei da agenda «Forno», 03/09 15:00 às 16:00',
  ])
})
