import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { falhasDeAcessibilidade } from '#apoio/acessibilidade'
import { demorada } from '#apoio/demorada'
import { type Abertura, type Bancada, montarBancada } from '#apoio/pagina'
import {
  configPadraoDeAtendimento,
  normalizarConfig,
  roteiroDeExemplo,
} from '#main/store/atendimento/atendimento'
import { montarMenu } from '#main/store/atendimento/ofertas'
import { normalizarGestor } from '#main/store/gestor/gestor'
import { type ConfigAtendimento, type OpcaoDoMenu, type Roteiro, roteiroVazio } from '#shared/atendimento'
import type { Atendentes } from '#shared/canais'
import type { ConexaoNaTela } from '#shared/conexoes'
import type { Ant } from '#shared/obrelas'
import type { ConfigPiloto } from '#shared/piloto'

let bancada: Bancada
beforeAll(async () => {
  bancada = await montarBancada()
})
afterAll(() => bancada.fechar())

const LIA: Ant = {
  id: 'lia',
  name: 'Lia',
  role: 'secretaria',
  avatar: '',
  tagline: '',
  skills: [],
  status: 'trabalhando',
  hired: true,
  schedule: configPadraoDeAtendimento().horarioHumano,
  acessoCliente: { numeros: [{ slot: 0, ler: true, responder: true }] },
}
const MUDA: Ant = { ...LIA, id: 'muda', name: 'Muda', status: 'pausada', acessoCliente: { numeros: [] } }

const CONSULTA: OpcaoDoMenu = {
  id: 'pedido',
  rotulo: 'Meu pedido',
  acao: {
    tipo: 'consultar',
    ferramenta: 'consultar_banco',
    alvo: 'pedido_por_cpf',
    parametros: [{ nome: 'cpf', origem: { de: 'resposta', pergunta: 'Qual é o seu CPF?' } }],
    instrucao: 'Diga só a situação.',
  },
}
const SEM_RESPOSTA: OpcaoDoMenu = { id: 'bolo', rotulo: 'Bolos', acao: { tipo: 'responder', texto: '' } }

const piloto = (ligadoEm: number[], liberados = 0): ConfigPiloto => ({
  ligadoEm,
  contatos: Array.from({ length: liberados }, (_, n) => ({
    numero: `551199000000${n}`,
    apelido: '',
    em: '',
    chatId: '',
  })),
  atualizadoEm: '',
})

const falhar = (): never => {
  throw new Error('sem resposta')
}

type Cenario = Abertura & { roteiro?: Partial<Roteiro>; numeros?: string[]; principal?: Atendentes }

/** O processo principal grava com a regra de verdade; `antesDeGravar` o atrasa ou o faz falhar. */
async function abrir({ roteiro, numeros = ['WhatsApp'], principal, ...abertura }: Cenario = {}) {
  const estado = {
    gravada: { ...configPadraoDeAtendimento(), roteiros: [{ ...roteiroDeExemplo(), ...roteiro }] },
    numeros: numeros.map((rotulo, slot) => ({ slot, rotulo, criadoEm: '' })),
    antesDeGravar: (): unknown => undefined,
  }
  const { pagina, avisar } = await bancada.abrir(
    {
      'contas:estado': () => ({ ativa: true, cliente: 'Padaria Sol' }),
      'ants:list': () => [LIA, MUDA],
      'whatsapp:numeros': () => estado.numeros,
      'piloto:obter': () => piloto([]),
      'atendimento:obter': () => estado.gravada,
      'atendimento:salvar': async (enviada) => {
        await estado.antesDeGravar()
        estado.gravada = normalizarConfig(enviada, '2025-08-05T14:30:00')
        await avisar('talvim:antsChanged')
        return estado.gravada
      },
      'atendimento:previa': (roteiro) => montarMenu(roteiro, { obrela: 'Lia', empresa: 'Padaria Sol' }, true),
      ...principal,
    },
    abertura,
  )
  onTestFinished(() => pagina.context().close())
  const ir = (tela: string) => pagina.getByTitle(tela, { exact: true }).click()
  await ir('Configurações')
  return {
    pagina,
    avisar,
    ir,
    estado,
    roteiroGravado: () => estado.gravada.roteiros[0],
    campo: (nome: string) => pagina.getByLabel(nome, { exact: true }),
    botao: (nome: string) => pagina.getByRole('button', { name: nome, exact: true }),
    tela: () => pagina.getByRole('main').innerText(),
    previa: pagina.getByRole('region', { name: 'Prévia' }),
  }
}

test('salvar não mexe no que o gestor está escrevendo: nem no texto, nem no foco, nem na linha sem rótulo', async () => {
  const { pagina, campo, botao, tela, roteiroGravado } = await abrir()
  await botao('Adicionar opção').click()
  await campo('Palavras que pedem gente').fill('pessoa\n\nhumano ')
  await expect.poll(() => roteiroGravado()?.gatilhos.palavras).toEqual(['pessoa', 'humano'])
  await expect.poll(tela).toContain('salvo ✓')

  await pagina.keyboard.type('já')
  expect(await campo('Palavras que pedem gente').inputValue()).toBe('pessoa\n\nhumano já')
  expect(roteiroGravado()?.opcoes).toHaveLength(3)
  expect(await tela()).toContain('2 de 9 no menu · 1 linha sem texto (não entra no menu) · 1 incompleta')
  expect(await tela()).toContain('Atendimento configurado em 05/08, 14:30.')
})

test('o horário de fábrica das pessoas da equipe só vale depois que o gestor o aceita', async () => {
  const { pagina, campo, botao, tela, estado } = await abrir()
  expect(await tela()).toContain('Este horário ainda não vale')
  await campo('Máximo de pessoas esperando').selectOption('5')
  await expect.poll(() => estado.gravada).toMatchObject({ tetoDaFila: 5, horarioPorEscolher: true })
  await pagina.getByText('Atender pelo menu de opções').click()
  expect(await tela()).toContain('Quem pede uma pessoa lê que ela vai ser chamada, a qualquer hora.')

  await botao('Usar este horário').click()
  await expect.poll(() => estado.gravada.horarioPorEscolher).toBeUndefined()
  expect(await tela()).toContain('Está valendo: seg a sex, 08:00 às 18:00.')
  expect(await tela()).toContain('é atendido no horário da sua equipe: seg a sex, 08:00 às 18:00.')
})

test('a resposta atrasada não dá por salvo o que veio depois, e sair da tela salva o resto', async () => {
  const { campo, tela, ir, estado, roteiroGravado } = await abrir()
  const responder: (() => void)[] = []
  estado.antesDeGravar = () => new Promise<void>((resolver) => responder.push(resolver))
  await campo('Saudação').fill('Olá')
  await expect.poll(() => responder).toHaveLength(1)
  await campo('Saudação').fill('Olá, tudo bem?')
  responder[0]?.()
  await expect.poll(() => responder).toHaveLength(2)
  expect(await tela()).not.toContain('salvo ✓')

  await campo('Saudação').fill('Olá, tudo bem? Escolha:')
  await ir('Sobre')
  estado.antesDeGravar = () => undefined
  responder[1]?.()
  await expect.poll(() => roteiroGravado()?.saudacao).toBe('Olá, tudo bem? Escolha:')
})

test('o salvamento que falha é visto do fim da tela e se repete sozinho, e só no disco está salvo', async () => {
  const disco = demorada<true>()
  const { pagina, campo, estado } = await abrir({ principal: { 'gravacao:noDisco': () => disco.resposta } })
  estado.antesDeGravar = falhar
  await campo('Máximo de pessoas esperando').focus()
  await campo('Máximo de pessoas esperando').selectOption({ label: 'não usar fila' })
  const aviso = await pagina.getByText('Não consegui salvar. Continuo tentando...').boundingBox()
  expect(aviso?.y).toBeGreaterThanOrEqual(0)

  estado.antesDeGravar = () => undefined
  await expect.poll(() => estado.gravada.tetoDaFila).toBe(0)
  await pagina.getByText('salvando...').waitFor()
  disco.responder(true)
  await pagina.getByText('salvo ✓').waitFor()
})

test('a leitura do menu que falha pode ser repetida; a do piloto e a dos números não seguram a tela', async () => {
  let ler: () => ConfigAtendimento = falhar
  const { campo, botao, tela } = await abrir({
    principal: { 'atendimento:obter': () => ler(), 'piloto:obter': falhar, 'whatsapp:numeros': falhar },
  })
  await expect.poll(tela).toContain('Não consegui ler as configurações do atendimento.')
  ler = configPadraoDeAtendimento
  await botao('Tentar de novo').click()
  await campo('Saudação').waitFor()
  expect(await tela()).not.toMatch(/Modo piloto LIGADO|Daqui para baixo|Atendimento configurado em/)
})

test('a mudança do cadastro do gestor que não foi gravada não parece em vigor', async () => {
  const guardado = {
    config: normalizarGestor({ chatId: '777777@lid' }, '').contato,
    formas: [],
    ehDaEmpresa: false,
  }
  let ler = () => guardado
  const { pagina, tela } = await abrir({
    principal: { 'gestor:obter': () => ler(), 'gestor:salvar': falhar, 'gestor:chatsDoFeed': falhar },
  })
  await pagina.getByRole('tab', { name: 'Gestor' }).click()
  await expect.poll(tela).toContain('Não consegui ler quem escreveu agora.')
  await expect.poll(tela).toContain('Não consegui ler se a aprovação pelo autenticador está ligada')
  expect(await tela()).toContain('Muda não responde por WhatsApp')

  const chave = pagina.getByRole('checkbox', { name: 'As Obrelas me reconhecem' })
  await chave.click()
  await expect.poll(tela).toContain('A última mudança pode não ter sido gravada.')
  expect(await chave.isChecked()).toBe(false)

  ler = falhar
  await chave.click()
  await expect.poll(tela).toContain('Não consegui ler o seu cadastro neste computador.')
})

test('a opção que o processo principal não guardou é dita', async () => {
  const opcoes = Array.from({ length: 10 }, (_, n) => ({ ...CONSULTA, id: `o${n}` }))
  const { campo, botao, tela } = await abrir({ roteiro: { opcoes } })
  await campo('Saudação').fill('Oi')
  await expect.poll(tela).toContain('Uma opção desta tela não foi guardada neste computador.')
  expect(await tela()).toContain('10 nesta tela · o menu aceita 9')

  await botao('Remover a opção 10').click()
  await expect.poll(tela).not.toContain('não foi guardada')
  expect(await botao('Adicionar opção').isDisabled()).toBe(true)
})

test('cada número tem o seu roteiro, e o que sai da lista devolve a tela ao principal', async () => {
  const { campo, botao, tela, avisar, estado } = await abrir({ numeros: ['Empresa', 'Leads'] })
  await botao('Leads desligado').click()
  expect(await campo('Palavras que pedem gente').inputValue()).toContain('atendente')
  await campo('Saudação').fill('Olá, lead!')
  await campo('Quem atende').selectOption('lia')
  await botao('Empresa desligado').click()
  await campo('Saudação').fill('Olá, cliente!')
  await expect
    .poll(() => estado.gravada.roteiros)
    .toEqual([
      { ...roteiroDeExemplo(), saudacao: 'Olá, cliente!' },
      { ...roteiroVazio(1), saudacao: 'Olá, lead!', obrelaId: 'lia' },
    ])

  await botao('Leads desligado').click()
  estado.numeros.pop()
  await avisar('talvim:antsChanged')
  await expect.poll(() => campo('Saudação').inputValue()).toBe('Olá, cliente!')
  expect(await tela()).not.toContain('Daqui para baixo')
})

test('remover um número salva antes o que estava pendente, sem trazer de volta o roteiro dele', async () => {
  const { campo, botao, tela, estado } = await abrir({
    numeros: ['Empresa', 'Leads'],
    principal: {
      'whatsapp:numeroRemover': () => {
        estado.numeros.pop()
        estado.antesDeGravar = () => undefined
        return true
      },
    },
  })
  estado.antesDeGravar = falhar
  await campo('Saudação').fill('Olá,    cliente!')
  await botao('Leads desligado').click()
  await campo('Saudação').fill('Olá, lead!')
  await expect.poll(tela).toContain('Não consegui salvar')

  await botao('Remover Leads').click()
  // Sem os espaços a mais: é a releitura que está na tela.
  await expect.poll(() => campo('Saudação').inputValue()).toBe('Olá, cliente!')
  expect(estado.gravada.roteiros).toEqual([{ ...roteiroDeExemplo(), saudacao: 'Olá, cliente!' }])
})

test('a lista mostra o valor em vigor que não é dela, e deixa voltar a ele', async () => {
  const gatilhos = { semCasar: 2, repetida: 0, palavras: [] }
  const { campo, estado } = await abrir({ roteiro: { ...roteiroVazio(0), obrelaId: 'demitida', gatilhos } })
  const escolhido = (nome: string) => campo(nome).locator('option:checked').innerText()
  expect(await escolhido('Quem atende')).toBe('Uma Obrela que saiu da equipe')
  expect(await escolhido('Repetiu a mesma pergunta')).toBe('nunca')
  expect(await escolhido('Conversa com uma pessoa volta em')).toBe('6 horas')

  await campo('Cliente sumiu — encerrar depois de').press('ArrowDown')
  await expect.poll(() => estado.gravada.minutosAteEncerrar).toBe(240)
  await campo('Cliente sumiu — encerrar depois de').press('ArrowUp')
  await expect.poll(() => estado.gravada.minutosAteEncerrar).toBe(180)
  expect(estado.gravada.roteiros).toMatchObject([{ obrelaId: 'demitida', gatilhos: { repetida: 0 } }])
})

test('a prévia numera só o que o cliente recebe, e a consulta guardada passa inteira pela edição', async () => {
  const { campo, botao, tela, previa, roteiroGravado } = await abrir({
    roteiro: { opcoes: [SEM_RESPOSTA, CONSULTA] },
  })
  await expect.poll(() => previa.innerText()).toContain('\n\n1 - Meu pedido\n\n')
  await campo('Saudação').fill('*Oi!* Sou a _*{obrela}*_, e 2*3*4 é *24')
  await expect.poll(() => previa.innerText()).toMatch(/^Oi! Sou a Lia, e 2\*3\*4 é \*24\n/)
  expect(await previa.locator('strong').allInnerTexts()).toEqual(['Oi!', 'Lia'])
  expect(await tela()).toContain('Uma opção ficou fora do menu')
  expect(await campo('Qual consulta').innerText()).toContain('pedido_por_cpf — não está cadastrada')

  await campo('Texto da opção 2').fill('Onde está o meu pedido')
  await botao('Subir a opção 2').dblclick()
  await botao('Subir a opção 1').press('Enter')
  await expect
    .poll(() => roteiroGravado()?.opcoes)
    .toEqual([{ ...CONSULTA, rotulo: 'Onde está o meu pedido' }, SEM_RESPOSTA])

  await botao('Remover a opção 1').dblclick()
  await expect.poll(() => roteiroGravado()?.opcoes).toEqual([SEM_RESPOSTA])
})

test('a caixa da resposta segue o texto, também no menu já salvo, até o gestor escolher por ela', async () => {
  const { pagina, campo, roteiroGravado } = await abrir()
  const espera = pagina.getByRole('checkbox', { name: /^Este texto espera uma resposta.*opção 2/ })
  const comTexto = async (texto: string) => {
    await campo('Resposta da opção 2').fill(texto)
    return espera.isChecked()
  }
  await espera.waitFor()
  expect([await espera.isChecked(), await comTexto('Rua do Sol, 8.'), await comTexto('Quantos?')]).toEqual([
    true,
    false,
    true,
  ])
  await espera.uncheck()
  expect(await comTexto('Quantos? Ligue para nós.')).toBe(false)
  const escolhida = { tipo: 'responder', texto: 'Quantos? Ligue para nós.', esperaResposta: false }
  await expect.poll(() => roteiroGravado()?.opcoes[1]?.acao).toEqual(escolhida)

  await campo('O que a opção 2 faz').selectOption('humano')
  await campo('O que a opção 2 faz').selectOption('responder')
  expect(await comTexto('Quantos?')).toBe(true)
})

test('outra ferramenta esvazia só o alvo, outra origem leva o valor, e outra ação leva a consulta toda', async () => {
  const { pagina, campo, botao, tela, roteiroGravado } = await abrir({ roteiro: { opcoes: [CONSULTA] } })
  const gravada = () => expect.poll(() => roteiroGravado()?.opcoes[0]?.acao)
  await botao('Adicionar campo').click()
  await pagina.keyboard.type('loja')
  await campo('Origem do campo 1').selectOption('fixo')
  await campo('Onde consultar').selectOption('ler_planilha')
  const loja = { nome: 'loja', origem: { de: 'resposta', pergunta: '' } }
  const naPlanilha = { ...CONSULTA.acao, ferramenta: 'ler_planilha', alvo: '' }
  await gravada().toEqual({
    ...naPlanilha,
    parametros: [{ nome: 'cpf', origem: { de: 'fixo', valor: '' } }, loja],
  })
  expect(await tela()).toContain('2 nesta opção · o app aceita 1')
  expect(await campo('Qual planilha').innerText()).toBe('Escolha a planilha...')

  await botao('Remover coluna 1').dblclick()
  await botao('Adicionar coluna').press('Enter')
  await gravada().toEqual({ ...naPlanilha, parametros: [loja] })

  await campo('O que a opção 1 faz').selectOption('humano')
  await campo('O que a opção 1 faz').selectOption('consultar')
  await gravada().toEqual({ ...CONSULTA.acao, alvo: '', parametros: [], instrucao: '' })

  await botao('Ver Conexões').first().press('Enter')
  expect(await pagina.getByRole('tab', { selected: true }).and(pagina.locator(':focus')).innerText()).toBe(
    'Conexões',
  )
})

test('de uma planilha ele escolhe a coluna, e a que ela não tem é dita', async () => {
  const planilha: ConexaoNaTela = {
    ...{ id: 'p', nome: 'ordens', tipo: 'planilha', descricao: '', modo: 'leitura', obrelas: ['lia'] },
    ...{ somenteGestor: false, temCredencial: false, consultas: [] },
  }
  const acao = { ...CONSULTA.acao, ferramenta: 'ler_planilha', alvo: 'ordens' } as const
  const { pagina, campo, botao, tela, roteiroGravado } = await abrir({
    roteiro: { opcoes: [{ ...CONSULTA, acao }] as OpcaoDoMenu[] },
    principal: {
      'conexoes:listar': () => ({ conexoes: [planilha], problemas: [], criadoras: [] }),
      'conexoes:revisar': ({ linhasDe }) => ({
        ...{ ok: true, problemas: [], criadoras: [] },
        conexoes: [{ ...planilha, ...(linhasDe && { linhasDe }) }],
      }),
      'conexoes:testar': () => ({ ok: true, mensagem: '', colunas: ['Cliente', 'Telefone', 'Aparelho'] }),
    },
  })
  await expect.poll(tela).toContain('A planilha ordens não tem a coluna cpf.')
  await campo('Nome da coluna 1').selectOption('Telefone')
  await campo('Origem da coluna 1').selectOption('contato')
  await expect
    .poll(() => roteiroGravado()?.opcoes[0]?.acao)
    .toMatchObject({ parametros: [{ nome: 'Telefone', origem: { de: 'contato' } }] })
  expect(await tela()).not.toContain('não tem a coluna')

  // O que ele diz aqui fica na planilha, e não nesta opção.
  await botao('Tem dados de cada cliente, pela coluna Cliente').click()
  await expect.poll(tela).toContain('Tem dados de cada cliente, pela coluna Cliente: ele só recebe os dele')
  await botao('Remover coluna 1').click()
  await expect.poll(tela).toContain('esta opção não diz de qual')
  expect(await falhasDeAcessibilidade(pagina)).toEqual([])
})

test('sem o nome da empresa, a prévia leva a Minha Empresa, e só se o cliente o leria', async () => {
  const { pagina, campo } = await abrir({ principal: { 'empresa:obter': () => null } })
  const aviso = pagina.getByText('porque falta o nome da sua')
  await aviso.waitFor()
  await campo('Saudação').fill('Oi!')
  await aviso.waitFor({ state: 'detached' })
  await campo('Saudação').fill('Oi, é da {empresa}!')
  await aviso.getByRole('button').click()
  await pagina.getByRole('heading', { name: 'Minha Empresa', level: 1 }).waitFor()
})

const AVISOS =
  /Isto ainda não vai funcionar|Enquanto o menu estiver vazio|está pausada agora|Menu vazio: ninguém/g
const IMPEDIDO = 'Isto ainda não vai funcionar'
const roteiros: [caso: string, roteiro: Partial<Roteiro>, frase: string, avisos: string[]][] = [
  ['desligado', { ativo: false }, 'nada disto vale ainda', []],
  ['sem Obrela', {}, 'Falta escolher, em "Quem atende"', [IMPEDIDO]],
  ['de uma demitida', { obrelaId: 'demitida' }, 'não está mais na sua equipe', [IMPEDIDO]],
  [
    'de quem não responde nesse número',
    { obrelaId: 'muda' },
    'Muda não está liberada para ler e responder no número "WhatsApp"',
    ['está pausada agora', IMPEDIDO],
  ],
  [
    'que roda',
    { obrelaId: 'lia' },
    'pelo prazo de 6 horas',
    ['Enquanto o menu estiver vazio', 'Menu vazio: ninguém'],
  ],
]
for (const [caso, roteiro, frase, avisos] of roteiros) {
  test(`o menu vazio ${caso} diz o que vai acontecer`, async () => {
    const { tela } = await abrir({ roteiro: { ativo: true, opcoes: [], ...roteiro } })
    await expect.poll(tela).toContain(frase)
    expect((await tela()).match(AVISOS) ?? []).toEqual(avisos)
  })
}

const aparencias: [tema: string, largura: number, liberados: number, faixa: string][] = [
  ['violeta', 1200, 0, 'nenhum contato do WhatsApp chega às Obrelas'],
  ['noite', 700, 1, 'Só 1 número chega'],
  ['dia', 700, 2, 'Só 2 números chegam'],
]
for (const [tema, largura, liberados, faixa] of aparencias) {
  test(`com todos os avisos e ${liberados} no piloto, a tela cabe em ${largura} px e é acessível no tema ${tema}`, async () => {
    const comprida = { ...CONSULTA, rotulo: 'a'.repeat(300) }
    const { pagina, botao, tela } = await abrir({
      largura,
      guardado: { 'talvim.tema': tema },
      numeros: ['Empresa', 'Leads'],
      roteiro: {
        ativo: true,
        obrelaId: 'muda',
        saudacao: 'b'.repeat(400),
        avisoLgpd: '',
        opcoes: [SEM_RESPOSTA, comprida],
      },
      principal: { 'piloto:obter': () => piloto([1], liberados) },
    })
    await botao('Empresa atende').waitFor()
    await expect.poll(tela).toContain(faixa)
    // A saudação está exatamente no teto: só o rótulo é cortado.
    expect((await tela()).match(/Cabem [^:]*/g)).toEqual(['Cabem 60 caracteres, e este texto tem 300'])
    expect(await falhasDeAcessibilidade(pagina)).toEqual([])
    expect(await pagina.getByRole('main').evaluate((main) => main.scrollWidth - main.clientWidth)).toBe(0)
  })
}
