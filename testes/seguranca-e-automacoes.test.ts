import { expect, test, vi } from 'vitest'
import { defeitosDaTela } from '#apoio/aparencia'
import { bancadaDeTelas } from '#apoio/telas'
import { passosLegiveis } from '#main/receitas/legiveis'
import { configPadraoDeAtendimento } from '#main/store/atendimento/atendimento'
import { normalizarGestor } from '#main/store/gestor/gestor'
import type { Atendentes } from '#shared/canais'
import type { CredencialNaTela } from '#shared/cofre'
import type {
  AlvoDoPasso,
  GravacaoNaTela,
  PassoDaReceita,
  Receita,
  ResultadoDaReceita,
} from '#shared/receitas'

const abrirTela = bancadaDeTelas()

const EM = '2025-03-10T15:00:00.000Z'
const SENHAS: CredencialNaTela[] = [
  { id: 'b', apelido: 'banco', usuario: 'rosa', dominios: ['a.com', 'b.com'], criadaEm: EM, usadaEm: EM },
  { id: 'p', apelido: 'prefeitura', usuario: '', dominios: ['c.com'], criadaEm: EM },
]
const PASSOS: PassoDaReceita[] = [
  { acao: 'abrir', url: `https://a.com/${'comprido'.repeat(20)}` },
  {
    acao: 'digitar',
    alvo: { coisa: 'chave' },
    segredo: true,
    perguntas: [{ pergunta: `Confiar neste computador? ${'1234'.repeat(30)}`, aceita: true }],
  },
  { acao: 'ler', alvo: { coisa: 'saldo' }, nome: 'saldo' },
]
const SALDO: Receita = {
  id: 'saldo',
  nome: 'Saldo',
  dominios: ['a.com'],
  parametros: [],
  passos: PASSOS,
  criadaEm: EM,
  atualizadaEm: EM,
  credencialId: 'b',
}
const DEU_CERTO: ResultadoDaReceita = {
  ok: true,
  em: EM,
  dados: [{ nome: 'saldo', valor: '7'.repeat(300) }],
  avisos: [`Até logo! ${'1234'.repeat(30)}`],
  emVolta: `Carrinho (2) ${'1234'.repeat(90)}`,
  duracaoMs: 1240,
}
const PARADA: GravacaoNaTela = {
  gravando: false,
  passos: [],
  leitura: null,
  corrigindo: null,
  modo: 'clique',
  janelaFechada: false,
}

async function abrir(aba: string, principal: Atendentes, aberta?: Partial<GravacaoNaTela>) {
  let gravacao = aberta ? { ...PARADA, gravando: true, passos: PASSOS, ...aberta } : PARADA
  const { pagina, avisar } = await abrirTela('Configurações', {
    'atendimento:obter': configPadraoDeAtendimento,
    'cofre:listar': () => ({ danificado: false, credenciais: SENHAS }),
    'contas:idDaAtiva': () => 'padaria',
    'tarefas:listar': () => [],
    'receitas:listar': () => [SALDO],
    'receitas:gravando': () => gravacao,
    'receitas:passosLegiveis': (passos) => passosLegiveis(passos as PassoDaReceita[]),
    'receitas:encerrar': () => {
      const { passos } = gravacao
      gravacao = PARADA
      return { passos, dominios: ['a.com'] }
    },
    ...principal,
  })
  await pagina.getByRole('tab', { name: aba }).click()
  return {
    pagina,
    avisar,
    tela: () => expect.poll(() => pagina.getByRole('main').innerText()),
    campo: (nome: string) => pagina.getByLabel(nome, { exact: true }),
    botao: (name: string) => pagina.getByRole('button', { name, exact: true }),
  }
}

test('a chave mostra o que ficou gravado, e não aceita outro clique antes da resposta', async () => {
  let responder = (_ligada: boolean) => {}
  const ligar = vi.fn(() => new Promise<boolean>((resolver) => (responder = resolver)))
  const { pagina, tela, botao } = await abrir('Segurança', {
    'seguranca:navegacao': () => true,
    'seguranca:ligarNavegacao': ligar,
    'seguranca:pararNavegacao': () => true,
  })
  const chave = pagina.getByRole('checkbox', { name: 'Permitir' })
  await chave.press('Space')
  await chave.press('Space')
  await expect.poll(() => ligar.mock.calls).toEqual([[false]])
  responder(true)
  await botao('Parar a navegação agora').click()
  expect(await chave.isChecked()).toBe(true)
  await tela().toContain('Janelas de navegação encerradas.')
  await tela().not.toContain('Janelas de navegação encerradas.')
})

test('sem cofre, ele lê isso antes de digitar uma senha; desligada, a navegação não tem o que parar', async () => {
  const { tela, campo, botao } = await abrir('Segurança', {
    'seguranca:navegacao': () => false,
    'contas:podeLembrar': () => false,
  })
  await tela().toContain('sem ele o Talvim não guarda senha de site')
  expect(await campo('Senha').count()).toBe(0)
  await expect.poll(() => botao('Parar a navegação agora').isDisabled()).toBe(true)
})

test('o que se danificou é dito onde ele o refaz, e nas automações que dependiam dele', async () => {
  const danificado = { ativo: true, danificado: true, semChave: true, desde: '', recuperacaoRestantes: 0 }
  const { pagina, tela, botao } = await abrir('Segurança', {
    'seguranca:navegacao': () => true,
    'cofre:listar': () => ({ danificado: true, credenciais: [] }),
    'gestor:obter': () => ({
      config: normalizarGestor({}, '').contato,
      formas: [],
      ehDaEmpresa: false,
    }),
    'gestor:tokenEstado': () => danificado,
    'gestor:tokenNovaChave': () => ({ segredo: 'ABCD', grupos: 'ABCD', uri: 'otpauth://totp/Talvim' }),
  })
  await tela().toContain('As senhas que estavam guardadas aqui se danificaram.')
  await pagina.getByRole('tab', { name: 'Automações' }).click()
  await tela().toContain('Cadastre-as de novo em Configurações')
  await pagina.getByRole('tab', { name: 'Gestor' }).click()
  await tela().toContain('O cadastro do seu autenticador está danificado, e precisa ser refeito.')
  await botao('Ligar aprovação pelo autenticador').click()
  await tela().toContain('Cadastre esta chave')
})

test('a senha recusada fica no formulário, a guardada sai dele, e só se apaga com um sim', async () => {
  const recusa = { ok: false, erro: 'o cofre não abriu.' }
  const guardar = vi.fn().mockReturnValueOnce(recusa).mockReturnValue({ ok: true, id: 'n' })
  const apagar = vi.fn(() => true)
  const confirmar = vi.fn().mockReturnValueOnce(false).mockReturnValue(true)
  const { pagina, tela, campo, botao } = await abrir('Segurança', {
    'seguranca:navegacao': () => true,
    'cofre:guardar': guardar,
    'cofre:apagar': apagar,
    'ui:confirmar': confirmar,
  })
  await tela().toContain('rosa · a.com, b.com · usada em 10/03/2025')
  await tela().toContain('\nc.com · nunca usada')

  await campo('Nome').fill('l ')
  await campo('Sites onde vale').fill(' a.com ,, b.com ')
  await campo('Senha').fill(' com espaço ')
  expect(await botao('🔒 Guardar senha').isDisabled()).toBe(true)
  await campo('Nome').fill('loja')
  await campo('Senha').press('Enter')
  await tela().toContain(recusa.erro)
  expect(await defeitosDaTela(pagina)).toEqual([])
  await botao('🔒 Guardar senha').click()
  await expect.poll(() => campo('Senha').inputValue()).toBe('')
  const entrada = { apelido: 'loja', usuario: '', senha: ' com espaço ', dominios: ['a.com', 'b.com'] }
  expect(guardar.mock.calls).toEqual([[entrada], [entrada]])

  await botao('Apagar').first().click()
  await botao('Apagar').last().click()
  await expect.poll(() => apagar.mock.calls).toEqual([['p']])
})

test('o passo que espera o novo alvo só deixa de esperar quando um aviso diz isso', async () => {
  const { pagina, avisar, tela, botao } = await abrir('Automações', {}, { nome: 'Outra', corrigindo: 2 })
  const esperando = botao('marque o elemento na página…')
  await esperando.waitFor()
  const aviso = {
    passos: PASSOS,
    legiveis: passosLegiveis(PASSOS),
    leitura: { amostra: 'R$ 7', alvo: { coisa: '(dinheiro)' } },
  }
  await avisar('talvim:gravacao', aviso)
  await tela().toContain('Você marcou: "R$ 7"')
  expect(await esperando.count()).toBe(1)
  expect(await defeitosDaTela(pagina)).toEqual([])

  await avisar('talvim:gravacao', { ...aviso, corrigindo: null })
  await esperando.waitFor({ state: 'detached' })
})

test('só o teste destes passos, com esta senha, abre o salvar; recusada, a gravação continua na tela', async () => {
  const testar = vi.fn(() => DEU_CERTO).mockReturnValueOnce({ ...DEU_CERTO, dados: [] })
  const salvar = vi.fn(() => ({ ok: false, motivo: 'o disco está cheio.' }) as const)
  const { pagina, tela, campo, botao } = await abrir(
    'Automações',
    { 'receitas:executar': () => DEU_CERTO, 'receitas:testar': testar, 'receitas:salvar': salvar },
    { nome: 'Saldo', receitaId: 'saldo' },
  )
  const salvarTravado = () => botao('Salvar automação').isDisabled()
  await botao('Terminei').click()
  // Ela espera por ele enquanto ele vai a outra aba.
  for (const name of ['Segurança', 'Automações']) await pagina.getByRole('tab', { name }).click()
  await botao('Executar').click()
  await tela().toMatch(/Deu certo — 1 dado\(s\) em 1\.2s\s+saldo = 7{140}$/m)
  expect(await salvarTravado()).toBe(true)

  await botao('Executar agora (teste)').click()
  await expect.poll(salvarTravado).toBe(false)
  await tela().toContain('Nada foi lido do site')
  await campo('Senha que ela digita').last().selectOption('prefeitura')
  expect(await salvarTravado()).toBe(true)
  await botao('Executar agora (teste)').click()
  await botao('Salvar automação').click()
  await tela().toContain('O disco está cheio.')

  const rascunho = { nome: 'Saldo', dominios: ['a.com'], passos: PASSOS }
  expect(testar.mock.calls).toEqual([
    [rascunho, 'b'],
    [rascunho, 'p'],
  ])
  expect(salvar.mock.calls).toEqual([[{ ...rascunho, id: 'saldo', credencialId: 'p' }]])
  expect(await salvarTravado()).toBe(false)
  expect(await defeitosDaTela(pagina)).toEqual([])
})

test('ele sabe o que o teste refaz, e o que deixou correndo para ir parar tudo o espera na volta', async () => {
  const passos = [
    { acao: 'abrir', url: 'https://a.com/' },
    { acao: 'clicar', alvo: { coisa: 'Enviar pedido' } },
  ]
  const motivo = 'a janela foi fechada. Mesmo assim, «Enviar pedido» pode ter dado certo.'
  let acabar = (_resultado: ResultadoDaReceita) => {}
  const testar = () => new Promise<ResultadoDaReceita>((resolver) => (acabar = resolver))
  const { pagina, tela, botao } = await abrir(
    'Automações',
    { 'receitas:testar': testar },
    { nome: 'Pedido', passos },
  )
  const sairEVoltar = async () => {
    for (const name of ['Segurança', 'Automações']) await pagina.getByRole('tab', { name }).click()
  }
  await botao('Terminei').click()
  await tela().toContain('O teste faz tudo de verdade: «Enviar pedido» será clicado outra vez.')
  await botao('Executar agora (teste)').click()
  await sairEVoltar()
  await tela().toContain('Repetindo os passos...')
  expect(await botao('Executar agora (teste)').isDisabled()).toBe(true)
  acabar({ ...DEU_CERTO, ok: false, falhou: { passo: 2, motivo } })
  await tela().toContain('pode ter dado certo')
  await sairEVoltar()
  await tela().toContain('pode ter dado certo')
  expect(await defeitosDaTela(pagina)).toEqual([])
})

test('sem nome nada abre; a senha só é perguntada à automação que digita uma', async () => {
  const gravar = vi.fn()
  const amarrar = vi.fn(() => true)
  const { tela, campo, botao } = await abrir('Automações', {
    'receitas:listar': () => [SALDO, { ...SALDO, id: 'aberta', passos: PASSOS.slice(0, 1) }],
    'receitas:gravar': gravar,
    'receitas:credencial': amarrar,
  })
  await campo('Nome').last().fill('  ')
  await botao('● Gravar').click()
  await tela().toContain('Dê um nome à automação')
  expect(gravar).not.toHaveBeenCalled()

  await campo('Senha que ela digita').selectOption('— escolha a senha guardada —')
  await expect.poll(() => amarrar.mock.calls).toEqual([['saldo', null]])
})

test('o endereço vale sem https://, e o que ele digitou espera por ele enquanto liga a navegação', async () => {
  const gravar = vi.fn(() => ({ ok: false, motivo: 'a navegação está desligada.' }) as const)
  const { pagina, campo, botao } = await abrir('Automações', {
    'receitas:gravar': gravar,
    'seguranca:navegacao': () => false,
  })
  await campo('Nome').last().fill('Papel')
  await campo('Endereço para começar').fill('www.papelbom.com.br')
  await pagina.getByRole('tab', { name: 'Segurança' }).click()
  await pagina.getByRole('tab', { name: 'Automações' }).click()
  await botao('● Gravar').click()
  await expect.poll(() => gravar.mock.calls).toEqual([['https://www.papelbom.com.br', 'Papel']])
})

test('o dado que ele marcou e não nomeou não se perde no "Terminei"', async () => {
  const encerrar = vi.fn(() => ({ passos: PASSOS, dominios: ['a.com'] }))
  const confirmar = vi.fn().mockReturnValueOnce(false).mockReturnValue(true)
  const leitura = { amostra: 'R$ 7', alvo: PASSOS[2]?.alvo as AlvoDoPasso }
  const { avisar, tela, botao } = await abrir(
    'Automações',
    { 'receitas:encerrar': encerrar, 'ui:confirmar': confirmar },
    { nome: 'Outra', leitura },
  )
  await tela().toContain('Você marcou: "R$ 7"')
  // Na barra da janela da gravação.
  await avisar('talvim:gravacao', {
    passos: PASSOS,
    legiveis: passosLegiveis(PASSOS),
    leitura,
    terminar: true,
  })
  await expect.poll(() => confirmar.mock.calls.length).toBe(1)
  await tela().toContain('Você marcou: "R$ 7"')
  expect(encerrar).not.toHaveBeenCalled()
  await botao('Terminei').click()
  await expect.poll(() => encerrar.mock.calls.length).toBe(1)
})
