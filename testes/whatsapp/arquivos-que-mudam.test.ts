import { copyFileSync, existsSync, mkdirSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import { esperar, lojaDeTeste, usar } from '#apoio/loja'

const loja = lojaDeTeste()

const PRECO = 'Sonho: R$ 6'
const naCasa = (...partes: string[]) => join(loja.app.casa, ...partes)
const arquivoDaLia = async (nome: string) => join((await loja.talvim.entregas.listar('lia')).pasta, nome)

beforeAll(async () => {
  loja.whatsapp.vincular()
  await loja.contratar('lia')
  mkdirSync(naCasa('Documents', 'Pedidos'), { recursive: true })
  const caminho = naCasa('Documents', 'Pedidos')
  await loja.contratar('dora', { pastas: [{ caminho, modo: 'ler-escrever' }], numeros: [] })
})

/** O que ela responde a quem pergunta o preço, depois de abrir o arquivo. */
async function responder(arquivo: string): Promise<string[]> {
  const cliente = loja.cliente('Rita')
  const pergunta = `Quanto é o sonho? ${cliente.chatId}`
  loja.roteiro(`| ${pergunta}`, [
    usar('Read', { file_path: arquivo }),
    usar('whatsapp_enviar', { para: cliente.chatId, texto: PRECO }),
  ])
  cliente.escrever(pergunta)
  await esperar(() => loja.servico.pedidos(`| ${pergunta}`).length).toBeGreaterThan(2)
  await loja.sossegar()
  return cliente.recebidas()
}

async function gravar(id: string, arquivo: string): Promise<string[]> {
  const pedido = `Grave em ${arquivo}`
  const respostas = loja.roteiro(pedido, [usar('Write', { file_path: arquivo, content: PRECO })])
  await loja.talvim.chat.send(id, pedido)
  await esperar(respostas).toHaveLength(1)
  await loja.sossegar()
  return respostas()
}

test('a tabela que ela fez serve aos clientes com o nome que ele lhe der, e a cópia não', async () => {
  const [precos, novo, copia] = await Promise.all(['precos.csv', '2027.csv', 'copia.csv'].map(arquivoDaLia))
  await gravar('lia', precos ?? '')
  renameSync(precos ?? '', novo ?? '')
  expect(await responder(novo ?? '')).toContain(PRECO)
  copyFileSync(novo ?? '', copia ?? '')
  expect(await responder(copia ?? '')).not.toContain(PRECO)
})

test('o OneDrive leva Documentos com o aplicativo fechado, e tudo continua', async () => {
  await loja.app.mandarSair()
  mkdirSync(naCasa('OneDrive'))
  renameSync(naCasa('Documents'), naCasa('OneDrive', 'Documentos'))
  writeFileSync(naCasa('config', 'user-dirs.dirs'), 'XDG_DOCUMENTS_DIR="$HOME/OneDrive/Documentos"')
  await loja.usarPagina(await loja.app.abrir())

  const novo = await arquivoDaLia('2027.csv')
  expect(novo).toContain('OneDrive')
  expect(await responder(novo)).toContain(PRECO)
  const { arquivos } = await loja.talvim.entregas.listar('lia')
  expect(arquivos.map(({ nome }) => nome).sort()).toEqual(['2027.csv', 'copia.csv'])

  const pasta = naCasa('OneDrive', 'Documentos', 'Pedidos')
  const liberadas = async () =>
    (await loja.talvim.ants.list()).find(({ id }) => id === 'dora')?.acessoCliente?.pastas
  await esperar(liberadas).toMatchObject([{ caminho: pasta }])
  await gravar('dora', join(pasta, 'segunda.txt'))
  expect(existsSync(join(pasta, 'segunda.txt'))).toBe(true)

  renameSync(pasta, `${pasta} de 2027`)
  expect(await gravar('dora', join(pasta, 'terça.txt'))).toEqual([
    expect.stringContaining('não está mais lá'),
  ])
  expect(existsSync(pasta)).toBe(false)
})
