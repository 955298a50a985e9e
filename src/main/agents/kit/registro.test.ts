import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { comEntregas } from '#apoio/acessos'
import { computadorDeTeste } from '#apoio/computador'
import { comConexoes, linhaDePlanilha } from '#apoio/conexoes'
import { fatosDeTeste, montarKit, type Situacao } from '#apoio/kit'
import { daColega, daOpcao, doContato, noCelular, tarefaPara } from '#apoio/servidos'
import type { EscopoDaOpcao, Servido } from '#main/agents/origens/servido'
import type { AcessoCliente } from '#shared/obrelas'
import { ferramentasPelasCondicoes, NOSSAS_FERRAMENTAS } from './ferramentas'

const GESTOR = '5531999998888@c.us'
const CLIENTE = '5511987654321@c.us'

const fechado: AcessoCliente = { numeros: [], falarComObrelas: false, web: false }
const aberto: AcessoCliente = {
  pastas: [{ caminho: '/srv/empresa', modo: 'ler-escrever' }],
  numeros: [{ slot: 0, responder: true }],
  falarComObrelas: true,
  web: true,
  agenda: true,
  historicoGrupo: true,
}
const planilha = (alvo: string): Servido =>
  daOpcao({ ferramenta: 'ler_planilha', alvo, valores: {}, livres: [] }, CLIENTE)
const reabre = { abrirOQueOGestorMandou: async () => '' }

const computador = computadorDeTeste()
beforeAll(() => {
  for (const nivel of ['warn', 'log'] as const) vi.spyOn(console, nivel).mockImplementation(() => {})
  comEntregas(() => ['/srv/entrega'])
  const custos = linhaDePlanilha({ nome: 'custos', arquivo: '/srv/custos.csv', somenteGestor: true })
  comConexoes({ conexoes: [linhaDePlanilha({ nome: 'Precos', arquivo: '/srv/precos.csv' }), custos] })
})
afterAll(computador.apagar)

const ARQUIVOS = 'gerar_pdf ler_planilha anotar_no_arquivo procurar_arquivo'
const SEMPRE = `avisar_gestor pedir_aprovacao anotar_ordem listar_equipe ${ARQUIVOS}`
const COM_RETIRAR = `${SEMPRE} retirar_pedido`
const COM_ELE = `${COM_RETIRAR} reler_o_que_eu_disse`
const ENVIO = 'whatsapp_enviar whatsapp_enviar_arquivo'
const LEITURA = 'whatsapp_ultimas passar_para_humano'
const IMAGEM = 'criar_imagem montar_arte'
const GRUPOS = 'listar_grupos_do_whatsapp guardar_historico_do_grupo'
const AGENDA = 'agenda_consultar agenda_criar agenda_alterar'

const casos: [caso: string, situacao: Situacao, ferramentas: string[], embutidas: string][] = [
  ['o gestor, com tudo fechado', { acesso: fechado }, [COM_ELE, IMAGEM], 'Read Grep Write Edit'],
  [
    'o gestor, com tudo aberto',
    { acesso: aberto, ganchos: reabre },
    [
      `${COM_ELE} ${GRUPOS} ${IMAGEM} falar_com_obrela ${LEITURA} abrir_o_que_ele_mandou`,
      `${AGENDA} agenda_cancelar ${ENVIO}`,
    ],
    'Read Grep Write Edit WebSearch',
  ],
  [
    'uma tarefa agendada não cancela na agenda, e pode terminar calada',
    { acesso: aberto, servido: tarefaPara('') },
    [SEMPRE, 'nada_a_contar', GRUPOS, IMAGEM, 'falar_com_obrela', LEITURA, AGENDA, ENVIO],
    'Read Grep Write Edit WebSearch',
  ],
  [
    'um contato do WhatsApp',
    { acesso: aberto, servido: doContato(CLIENTE) },
    [COM_RETIRAR, 'falar_com_obrela', LEITURA, ENVIO],
    'Read Grep Write Edit WebSearch',
  ],
  [
    'o gestor no número dele, com o autenticador',
    {
      acesso: { ...aberto, pastas: [{ caminho: '/srv/empresa', modo: 'ler' }] },
      servido: noCelular(GESTOR, { comAutenticador: true }),
      ganchos: reabre,
    },
    [
      `${COM_ELE} ${IMAGEM} falar_com_obrela ${LEITURA} abrir_o_que_ele_mandou`,
      `${AGENDA} agenda_cancelar ${ENVIO}`,
    ],
    'Read Grep Write Edit WebSearch',
  ],
  [
    'o gestor no número dele, sem o autenticador',
    { acesso: aberto, servido: noCelular(GESTOR) },
    [COM_ELE, IMAGEM, 'falar_com_obrela', LEITURA, ENVIO],
    'Read Grep Write Edit WebSearch',
  ],
  [
    'uma colega não faz esta Obrela escrever para fora',
    { acesso: aberto, servido: daColega(), ganchos: reabre },
    [SEMPRE, 'falar_com_obrela', LEITURA],
    'Read Grep Write Edit WebSearch',
  ],
  [
    'um número em que ela não responde',
    { acesso: aberto, servido: doContato(CLIENTE, 3) },
    [COM_RETIRAR, 'falar_com_obrela', LEITURA],
    'Read Grep Write Edit WebSearch',
  ],
  [
    'uma opção do menu que lê uma planilha',
    { acesso: aberto, servido: planilha(' precos ') },
    ['avisar_gestor ler_planilha'],
    '',
  ],
  [
    'uma opção do menu com a planilha que é só do gestor',
    { acesso: aberto, servido: planilha('custos') },
    ['avisar_gestor'],
    '',
  ],
]

test.each(casos)('%s', (_caso, situacao, ferramentas, embutidas) => {
  const esperadas = ferramentas.join(' ').split(' ').sort()
  const pelasCondicoes = ferramentasPelasCondicoes(fatosDeTeste(situacao))
  expect(pelasCondicoes.map(({ nome }) => nome).sort()).toEqual(esperadas)

  const { kit } = montarKit(situacao)
  expect(kit.permitidas).toEqual(pelasCondicoes.map(({ nome }) => `mcp__talvim__${nome}`))
  expect(kit.embutidas.join(' ')).toBe(embutidas)
  expect(kit.proibidas).toEqual(expect.arrayContaining(['Bash', 'Task', 'Glob', 'WebFetch']))
  expect(kit.proibidas.filter((nome) => kit.embutidas.includes(nome))).toEqual([])
  expect(kit.diretorios).toEqual([])
})

test('as ferramentas da web esperam o navegador, e digitar um endereço espera o gestor', () => {
  const daWeb = (situacao: Situacao) =>
    ferramentasPelasCondicoes({ ...fatosDeTeste({ acesso: aberto, ...situacao }), navegacaoLigada: true })
      .map(({ nome }) => nome)
      .filter((nome) => /^(pesquisar|abrir)_/.test(nome))
  expect(daWeb({})).toEqual(['pesquisar_na_web', 'abrir_resultado', 'abrir_link', 'abrir_endereco'])
  expect(daWeb({ servido: tarefaPara('') })).not.toContain('abrir_endereco')
  expect(daWeb({ servido: doContato(CLIENTE) })).toEqual([])
  expect(daWeb({ acesso: fechado })).toEqual([])
})

const recusa = { desfecho: 'recusado', motivo: 'desconhecida' }
const opcoes: [ferramenta: EscopoDaOpcao['ferramenta'], alvo: string, registros: object[]][] = [
  ['ler_planilha', 'precos', []],
  ['ler_planilha', ' Custos ', [{ ...recusa, tipo: 'planilha', consulta: 'custos' }]],
  ['consultar_banco', 'precos', [{ ...recusa, tipo: 'banco', consulta: 'precos' }]],
  ['chamar_api', 'precos', [{ ...recusa, endpoint: 'precos', motivo: 'endpoint-desconhecido' }]],
]
test.each(opcoes)(
  'a opção de %s em "%s" só vai ao relatório se ela não a alcança',
  (ferramenta, alvo, registros) => {
    const anotados: object[] = []
    const anotar = (registro: object) => void anotados.push(registro)
    montarKit({
      servido: daOpcao({ ferramenta, alvo, valores: {}, livres: [] }, CLIENTE),
      ganchos: { aoUsarConexao: anotar, aoChamarApi: anotar },
    })
    expect(anotados).toMatchObject(registros)
  },
)

test('numa opção do menu, nada além do recado ao gestor e da consulta dela passa por porta nenhuma', async () => {
  const { kit } = montarKit({ acesso: aberto, servido: planilha('precos') })
  const nossas = NOSSAS_FERRAMENTAS.map(({ nome }) => `mcp__talvim__${nome}`)
  expect(nossas.filter((nome) => !kit.proibidas.includes(nome))).toEqual([
    'mcp__talvim__avisar_gestor',
    'mcp__talvim__ler_planilha',
  ])
  for (const ferramenta of ['Read', 'Write', 'WebSearch', 'mcp__talvim__falar_com_obrela']) {
    expect(kit.proibidas).toContain(ferramenta)
    const uso = { toolUseID: 'uso', requestId: 'pedido', signal: new AbortController().signal }
    expect(await kit.canUseTool(ferramenta, { file_path: '/srv/precos.csv' }, uso)).toMatchObject({
      behavior: 'deny',
    })
  }
})
