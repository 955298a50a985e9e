import { expect, test, vi } from 'vitest'
import { defeitosDaTela } from '#apoio/aparencia'
import { bancadaDeTelas } from '#apoio/telas'
import { passosLegiveis } from '#main/receitas/legiveis'
import { configPadraoDeAtendimento } from '#main/store/atendimento/atendimento'
import { normalizarGestor } from '#main/store/gestor/gestor'
import type { Atendentes } from '#shared/canais'
import type { CredencialNaTela } from '#shared/cofre'
import type { GravacaoNaTela, PassoDaReceita, Receita, ResultadoDaReceita } from '#shared/receitas'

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
  terminando: false,
  testando: false,
}

async function abrir(aba: string, principal: Atendentes, aberta?: Partial<GravacaoNaTela>) {
  let gravacao = aberta ? { ...PARADA, gravando: true, passos: PASSOS, ...aberta } : PARADA
  /** Como o processo principal: guarda o que mudou, e conta à tela. */
  const mudar = async (mudanca: Partial<GravacaoNaTela>) => {
    gravacao = { ...gravacao, ...mudanca }
    await avisar('talvim:gravacao', { ...gravacao, legiveis: passosLegiveis(gravacao.passos) })
  }
  const { pagina, avisar, ir } = await abrirTela('Configurações', {
    'atendimento:obter': configPadraoDeAtendimento,
    'cofre:listar': () => ({ danificado: false, credenciais: SENHAS }),
    'contas:idDaAtiva': () => 'padaria',
    'tarefas:listar': () => [],
    'receitas:listar': () => [SALDO],
    'receitas:gravando': () => gravacao,
    'receitas:passosLegiveis': (passos) => passosLegiveis(passos as PassoDaReceita[]),
    ...principal,
  })
  await pagina.getByRole('tab', { name: aba }).click()
  return {
    pagina,
    avisar,
    ir,
    mudar,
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

test('ele vê como ela vai achar o que marcou, e o passo que espera o novo alvo', async () => {
  const { pagina, mudar, tela, botao } = await abrir('Automações', {}, { nome: 'Outra', corrigindo: 2 })
  const esperando = botao('marque o elemento na página…')
  await esperando.waitFor()
  const alvo = { coisa: '(dinheiro)' }
  await mudar({ leitura: { amostra: 'R$ 7', alvo, onde: 'o valor, junto de «Saldo»' } })
  await tela().toContain('Você marcou: "R$ 7"')
  await tela().toContain('Ela vai ler: o valor, junto de «Saldo».')
  expect(await defeitosDaTela(pagina)).toEqual([])
  await mudar({ corrigindo: null })
  await esperando.waitFor({ state: 'detached' })
})

const RASCUNHO: Receita = { ...SALDO, id: ':1', noLugarDe: 'saldo' }

test('só um teste que deu certo abre o salvar; recusada, a gravação continua na tela', async () => {
  const salvar = vi.fn(() => ({ ok: false, motivo: 'o disco está cheio.' }) as const)
  const amarrar = vi.fn(() => true)
  const { pagina, mudar, tela, campo, botao } = await abrir(
    'Automações',
    { 'receitas:salvar': salvar, 'receitas:credencial': amarrar, 'receitas:executar': () => DEU_CERTO },
    { gravando: false, nome: 'Saldo', rascunho: RASCUNHO },
  )
  const salvarTravado = () => botao('Salvar automação').isDisabled()
  await botao('Executar').click()
  await tela().toMatch(/Deu certo — 1 dado\(s\) em 1\.2s\s+saldo = 7{140}$/m)
  expect(await salvarTravado()).toBe(true)
  await campo('Senha que ela digita').last().selectOption('prefeitura')
  await expect.poll(() => amarrar.mock.calls).toEqual([[':1', 'p']])

  await mudar({ rascunho: { ...RASCUNHO, ultima: { ...DEU_CERTO, dados: [] } } })
  await tela().toContain('Nada foi lido do site')
  await botao('Salvar automação').click()
  await tela().toContain('O disco está cheio.')
  expect(salvar.mock.calls).toMatchObject([[{ id: 'saldo', nome: 'Saldo', credencialId: 'b' }]])
  expect(await salvarTravado()).toBe(false)
  expect(await defeitosDaTela(pagina)).toEqual([])
})

test('ele sabe o que o teste refaz, e o que deixou correndo para ir parar tudo o espera na volta', async () => {
  const passos = [
    { acao: 'abrir', url: 'https://a.com/' },
    { acao: 'clicar', alvo: { coisa: 'Enviar pedido' } },
  ]
  const rascunho = { ...RASCUNHO, passos }
  const aceitar = vi.fn(() => true)
  const { pagina, mudar, tela, botao } = await abrir(
    'Automações',
    { 'receitas:aceitarResposta': aceitar },
    { gravando: false, nome: 'Pedido', passos, rascunho },
  )
  await tela().toContain('O teste faz tudo de verdade: «Enviar pedido» será clicado outra vez.')
  await mudar({ testando: true })
  for (const name of ['Segurança', 'Automações']) await pagina.getByRole('tab', { name }).click()
  await tela().toContain('Repetindo os passos...')
  expect(await botao('Executar agora (teste)').isDisabled()).toBe(true)
  const falhou = { passo: 2, motivo: 'não achei na página «Rosa abriu»', unico: true }
  await mudar({ testando: false, rascunho: { ...rascunho, ultima: { ...DEU_CERTO, ok: false, falhou } } })
  await tela().toContain('só mudou o que há ao lado dele')
  expect(await defeitosDaTela(pagina)).toEqual([])
  await botao('Está certo assim').click()
  await expect.poll(() => aceitar.mock.calls).toEqual([[':1']])
})

test('o "Terminei" da outra janela o leva até a gravação, e quem já está nela não perde o que digita', async () => {
  const { pagina, avisar, ir } = await abrir('Automações', {}, { gravando: false, rascunho: RASCUNHO })
  const aqui = { tela: 'configuracoes', onde: 'automacoes' } as const
  await ir('Minha Equipe')
  await avisar('talvim:tela', aqui)
  await pagina.getByText('O que ela faz, passo a passo').waitFor()
  await expect.poll(() => pagina.evaluate('document.activeElement.id')).toBe('automacoes')
  await pagina.evaluate('document.activeElement.dataset.marca = "a mesma"')
  await avisar('talvim:tela', aqui)
  expect(await pagina.locator('[data-marca]').count()).toBe(1)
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
