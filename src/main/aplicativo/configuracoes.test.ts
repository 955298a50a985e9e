import { expect, test } from 'vitest'
import { ligarAutenticador } from '#apoio/autenticador'
import { contaComWhatsApp } from '#apoio/conta-com-whatsapp'
import { oQueOGestorMandou } from '#main/gestor/mandou/consultar'
import { guardarTranscricao } from '#main/gestor/mandou/guardar'
import { confirmarToken, novaChave } from '#main/gestor/token/autenticador'
import { lembrarVinculado } from '#main/store/empresa/vinculados'
import { store } from '#main/store/store'
import { lembrarTelefoneDoLid } from '#main/whatsapp/telefone-do-lid'
import { gravarVinculo } from '#main/whatsapp/vinculo'
import { canaisDoAtendimento } from './atendimento'
import { canaisDoGestor } from './gestor'
import { canaisDoPiloto } from './piloto'

const RITA = '5541999990000@c.us'
const CAIO = '5541988880000@c.us'

const conta = contaComWhatsApp()
const salvarPiloto = canaisDoPiloto['piloto:salvar']

function escreveu(id: string, channelId: string): void {
  const from = { kind: 'sistema', id, name: 'Contato' } as const
  store.appendMessage({
    id: id + channelId,
    channelId,
    from,
    text: 'Oi',
    createdAt: new Date().toISOString(),
  })
}

test('encurtar o prazo com a pessoa tira o passe da lista que vai à tela', () => {
  store.passarParaHumano(RITA, { por: 'gestor' }, Date.now() - 20 * 60_000)
  const salvar = canaisDoAtendimento['atendimento:salvar']
  const salva = salvar(canaisDoAtendimento['atendimento:obter']())
  salvar({ ...salva, minutosComHumano: 15 })
  expect(conta.naTela('talvim:passes').map(({ passes }) => passes.length)).toEqual([1, 0])
})

test('só o contato do piloto que tem telefone e não tem chat é procurado, pelo número completo', async () => {
  const { whatsapp } = conta.servico
  whatsapp.vincular()
  whatsapp.cadastros.set('5541999990000', '554199990000@c.us').set('5541977770000', null)
  whatsapp.falhar('existe', { alvo: '5541966660000' })
  const contatos = [
    { numero: '(41) 99999-0000' },
    { numero: '41988880000', chatId: CAIO },
    { numero: '41977770000' },
    { numero: '41966660000' },
    { numero: '9999-0000' },
  ]
  const { config, recusados } = await salvarPiloto({ ligadoEm: [0], contatos })
  expect(config.contatos.map(({ chatId }) => chatId)).toEqual(['554199990000@c.us', CAIO, '', ''])
  expect([recusados, whatsapp.chamadas('existe').length]).toEqual([1, 3])
  expect(canaisDoPiloto['piloto:obter']()).toEqual(config)
})

test('o contato é procurado pelo número em teste, mesmo com o principal fora do WhatsApp', async () => {
  const { whatsapp } = conta.servico
  store.adicionarNumeroWhatsApp('Filial')
  whatsapp.vincular(1)
  whatsapp.cadastros.set('5541999990000', '554199990000@c.us')
  const { config } = await salvarPiloto({ ligadoEm: [1], contatos: [{ numero: '41999990000' }] })
  expect(config.contatos).toMatchObject([{ chatId: '554199990000@c.us' }])
})

test('uma busca demorada não atrasa o piloto nem traz de volta a lista que o gestor já trocou', async () => {
  const { whatsapp } = conta.servico
  whatsapp.vincular()
  const busca = whatsapp.segurar('existe')
  const antigo = salvarPiloto({ ligadoEm: [0], contatos: [{ numero: '41999990000' }] })
  await busca.chegou
  expect(store.pilotoLigadoEm(0)).toBe(true)
  const { config } = await salvarPiloto({ ligadoEm: [], contatos: [{ numero: '41988880000' }] })
  busca.soltar()
  expect([(await antigo).config, store.getConfigPiloto()]).toEqual([config, config])
  expect(config).toMatchObject({ ligadoEm: [], contatos: [{ chatId: CAIO }] })
})

test('de quem escreveu há pouco, a tela sabe quem está liberado e quem é o gestor, mesmo desligado', async () => {
  escreveu(RITA, 'whatsapp')
  escreveu(CAIO, 'whatsapp:1')
  await salvarPiloto({ ligadoEm: [], contatos: [{ chatId: CAIO }] })
  const liberados = canaisDoPiloto['piloto:numerosDoFeed']().map(({ chatId, liberado }) => [chatId, liberado])
  expect(Object.fromEntries(liberados)).toEqual({ [RITA]: false, [CAIO]: true })

  const { numeroRecusado, recusadoDaEmpresa, ...salvo } = canaisDoGestor['gestor:salvar']({
    ativo: false,
    numero: '41999990000',
  })
  expect([numeroRecusado, salvo.formas]).toEqual([false, ['5541999990000', '554199990000']])
  expect(canaisDoGestor['gestor:obter']()).toEqual(salvo)
  const semTelefone = '201234567890123@lid'
  escreveu(semTelefone, 'whatsapp')
  lembrarTelefoneDoLid(semTelefone, CAIO)
  expect(canaisDoGestor['gestor:chatsDoFeed']()).toMatchObject([
    { chatId: semTelefone, numero: '5541988880000', ehVoce: false },
    { chatId: RITA, ehVoce: true },
  ])
})

test('algo só chega ao celular dele se ele é reconhecido e o número principal da empresa está conectado', () => {
  const falta = () => canaisDoGestor['gestor:faltaNoCelular']()?.gesto
  const salvar = (mudanca: object) =>
    canaisDoGestor['gestor:salvar']({ ...store.getContatoDoGestor(), ...mudanca })
  gravarVinculo(null)
  expect(falta()).toBe('Cadastrar o celular')
  salvar({ ativo: true, numero: '41999990000' })
  expect(falta()).toBe('Conectar o WhatsApp')
  gravarVinculo('5541977770000')
  expect(falta()).toBeUndefined()
  lembrarVinculado(0, '5541999990000')
  expect(falta()).toBe('Cadastrar o celular')
  lembrarVinculado(0, null)
  salvar({ ativo: false })
  expect(falta()).toBe('Cadastrar o celular')
})

test('com o autenticador ligado só um código troca quem é o gestor, e quem vem depois não herda o que ele mandou', async () => {
  const salvar = (mudanca: object, codigo?: string) =>
    canaisDoGestor['gestor:salvar']({ ...store.getContatoDoGestor(), ...mudanca }, codigo)
  salvar({ ativo: true, numero: '41999990000' })
  const celular = await ligarAutenticador({ novaChave, confirmar: confirmarToken })
  await guardarTranscricao('ziva', {
    texto: 'A senha do cofre mudou.',
    slot: 0,
    em: new Date().toISOString(),
  })

  for (const mesmo of [{ numero: '+55 (41) 99999-0000' }, { numero: '9999' }, { nome: 'Rita', ativo: false }])
    expect(salvar(mesmo).precisaToken).toBeUndefined()
  const [antes, avisos] = [store.getContatoDoGestor(), conta.naTela('talvim:antsChanged').length]
  for (const outro of [{ numero: '41988880000' }, { chatId: CAIO }, { numero: '' }])
    expect(salvar(outro, celular.errado())).toMatchObject({ precisaToken: true, config: antes })
  expect(conta.naTela('talvim:antsChanged')).toHaveLength(avisos)
  expect(await oQueOGestorMandou('ziva', 30)).toHaveLength(1)

  const codigo = await celular.codigo()
  expect(salvar({ numero: '41988880000' }, codigo).config.numero).toBe('5541988880000')
  expect(salvar({ numero: '41977770000' }, codigo).precisaToken).toBe(true)
  expect(await oQueOGestorMandou('ziva', 30)).toEqual([])
})
