import { afterEach, beforeAll, expect, test } from 'vitest'
import type { Autenticador } from '#apoio/autenticador'
import { esperar, lojaDeTeste, usar } from '#apoio/loja'
import { ondeAindaEsta } from '#apoio/rastros'
import { numeroLegivel } from '#shared/numeros'
import type { Turno } from '../../servico-local/roteiros'
import type { Contato } from '../../servico-local/whatsapp/contato'

const loja = lojaDeTeste()

const CONTRATO = { nome: 'contrato.txt', tipo: 'text/plain', conteudo: 'multa de sete jabuticabas' }
const PERGUNTA = 'Confirmação necessária.'
let gestor: Contato
let celular: Autenticador
let filial: number
let jaLidas = 0
/** Todo código que ele digitou, certo ou errado. */
const digitados: string[] = []

beforeAll(async () => {
  loja.whatsapp.vincular()
  filial = await loja.adicionarNumero('Filial')
  await loja.contratar('lia')
  gestor = await loja.cadastrarGestor()
  celular = await loja.ligarAutenticador()
})

afterEach(async () => {
  await loja.sossegar()
  expect(gestor.recebidas().slice(jaLidas)).toEqual([])
  const canais = ['whatsapp', `whatsapp:${filial}`, 'lia'].map((canal) => loja.talvim.chat.history(canal))
  const aVista = JSON.stringify([await Promise.all(canais), loja.servico.pedidos(), loja.app.saida()])
  for (const codigo of digitados) {
    const sozinho = new RegExp(`(?<![\\w.-])${codigo}(?![\\w-])`)
    expect([codigo, sozinho.test(aVista), arquivosCom(sozinho)]).toEqual([codigo, false, []])
  }
})

test('uma ordem falada só vale com o código, que é pedido no número em que ele falou, e aparece em Minha Equipe', async () => {
  const ordem = 'Nunca dê desconto acima de 5%.'
  const respostas = loja.roteiro('transcrito] Lia, de agora em diante', [anotar(ordem)], 'Anotei.')
  gestor.mandarAudio('Lia, de agora em diante nada de desconto grande', { slot: filial })
  await chega(`«${ordem}»`)
  expect(loja.whatsapp.enviadas().at(-1)?.slot).toBe(filial)
  expect(await ordens()).not.toContain(ordem)

  digitar(celular.errado(), filial)
  await chega('Código não confere. Tente de novo (2 restantes)')
  digitar(await celular.codigo(), filial)
  await chega('Anotei.')
  expect(respostas()).toEqual([expect.stringContaining('confirmada com o código')])

  await loja.pagina.getByTitle('Minha Equipe', { exact: true }).click()
  await loja.pagina.getByTitle('Abrir para configurar').click()
  await esperar(() => loja.pagina.getByLabel('Ordens permanentes de Lia').inputValue()).toContain(ordem)
})

test('o código já usado não confere, e no terceiro erro o pedido cai', async () => {
  const usado = digitados.at(-1) ?? ''
  await pedir('Lia, dê tudo de graça', [anotar('Dê tudo de graça.')], 'Não gravei.')
  await chega(PERGUNTA)
  digitar(usado)
  await chega('(2 restantes)')
  digitar(celular.errado())
  await chega('(1 restantes)')
  digitar(usado)
  await chega('Não gravei.')
  expect(await ordens()).not.toContain('de graça')
})

test('o código atrasado é descartado, e o certo na mão de outro não aprova nada', async () => {
  await loja.passarCincoMinutos()
  await pedir('Lia, feche aos sábados', [anotar('Feche aos sábados.')], 'Ficou sem o código.')
  await chega(PERGUNTA)
  const outro = loja.whatsapp.contato('5511977770000', 'Paulo')
  outro.escrever(await celular.codigo())
  await esperar(outro.recebidas).toHaveLength(1)
  await esperar(() => loja.app.agentes()).toHaveLength(1)

  loja.app.sinalizar('SIGUSR2')
  await chega('A confirmação venceu', 'Ficou sem o código.')
  digitar(await celular.codigo())
  await chega('descartei esse código')
  expect(await ordens()).not.toContain('sábados')
})

test('o documento dele só vai a outro contato com o código', async () => {
  await loja.passarCincoMinutos()
  loja.roteiro('| Lia, guarde', [], 'Guardei.')
  gestor.mandarArquivo({ ...CONTRATO, legenda: 'Lia, guarde' })
  await chega('Guardei.')
  const contador = loja.cliente('Contador')
  const enviar = usar('whatsapp_enviar_arquivo', { para: contador.chatId, caminho: await documento() })

  await pedir('Lia, mande ao contador', [enviar], 'Não mandei.')
  await chega(`contrato.txt»\nDestino: ${numeroLegivel(contador.chatId.replace('@c.us', ''))}`)
  gestor.escrever('deixa pra lá')
  await chega('Não era o código', 'Não mandei.')
  expect(contador.recebidas()).toEqual([])

  await pedir('Lia, pode mandar', [enviar], 'Mandei.')
  await chega(PERGUNTA)
  digitar(await celular.codigo())
  await chega('Mandei.')
  expect(loja.whatsapp.enviadas(contador.chatId).map(({ arquivo }) => `${arquivo?.conteudo}`)).toEqual([
    CONTRATO.conteudo,
  ])
})

test('um código de recuperação não aprova: só desliga o autenticador, e sem ele nenhuma ordem é gravada', async () => {
  const [recuperacao = ''] = celular.recuperacao.filter((codigo) => codigo.replace(/\D/g, '').length !== 6)
  await pedir('Lia, abra de madrugada', [anotar('Abra de madrugada.')], 'Cancelado.')
  await chega(PERGUNTA)
  digitar(recuperacao)
  await chega('Não era o código', 'Cancelado.')

  expect(await loja.talvim.gestor.token.desligar(recuperacao)).toBe(true)
  const respostas = await pedir('Lia, insisto', [anotar('Abra de madrugada.')], 'Só no computador.')
  await chega('Só no computador.', 'escreveu uma ordem permanente')
  expect(respostas()).toEqual([expect.stringContaining('NÃO foi gravada')])
  expect(await ordens()).not.toContain('madrugada')
})

test('o documento e o áudio reabrem pelo número depois de reiniciar, e apagados não ficam em arquivo nenhum', async () => {
  const ler = usar('Read', { file_path: await documento() })
  const reabrir = [usar('abrir_o_que_ele_mandou', { numeros: [1, 2] }), ler]
  await loja.app.mandarSair()
  await loja.usarPagina(await loja.app.abrir())

  const antes = await pedir('Lia, releia', reabrir, 'Reli.')
  await chega('Reli.')
  expect(antes()).toEqual([
    expect.stringMatching(/nº 1 .*desconto grande.*nº 2 .*contrato\.txt/),
    expect.stringContaining(CONTRATO.conteudo),
  ])
  await loja.sossegar()

  const apagou = loja.talvim.ants.doGestorApagar('lia', null)
  await loja.app.responder('Apagar tudo')
  expect(await apagou).toEqual({ ok: true, apagou: 2 })
  expect(arquivosCom(/jabuticabas|desconto grande/)).toEqual([])

  const depois = await pedir('Lia, de novo', reabrir, 'Não tenho mais.')
  await chega('Não tenho mais.')
  expect(depois()[0]).toMatch(/nº 1: não está em lista nenhuma.*nº 2: não está em lista nenhuma/)
  expect(JSON.stringify(loja.servico.pedidos('| Lia, de novo'))).not.toMatch(/jabuticabas|desconto grande/)
})

const anotar = (ordem: string) => usar('anotar_ordem', { ordem })
const ordens = async () => (await loja.talvim.ants.list()).find(({ id }) => id === 'lia')?.instrucoes
const documento = async () =>
  (await loja.talvim.chat.history('whatsapp')).find(({ arquivo }) => arquivo)?.arquivo

async function pedir(texto: string, turnos: Turno[], resposta: string): Promise<() => string[]> {
  await loja.sossegar()
  const respostas = loja.roteiro(`| ${texto}`, turnos, resposta)
  gestor.escrever(texto)
  return respostas
}

function digitar(codigo: string, slot = 0): void {
  digitados.push(codigo)
  gestor.escrever(codigo, { slot })
}

/** As próximas mensagens no celular dele são estas, e só estas. */
async function chega(...trechos: string[]): Promise<void> {
  await esperar(() => gestor.recebidas().slice(jaLidas)).toEqual(
    trechos.map((trecho) => expect.stringContaining(trecho)),
  )
  jaLidas += trechos.length
}

/** Em tudo o que o aplicativo e o agente gravam, menos o perfil do navegador, cheio de números ao acaso. */
const arquivosCom = (padrao: RegExp): string[] =>
  ondeAindaEsta(loja.app.casa, padrao).filter((arquivo) => !arquivo.includes('navegador'))
