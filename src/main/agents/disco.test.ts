import { readFile } from 'node:fs/promises'
import { setTimeout as esperar } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { ambienteDaqui, caminhosDoPosix } from '../plataforma/caminhos'
import { montagensDeRede } from '../plataforma/caminhos-do-posix'
import { irAoDisco, modoDoDisco, tentar } from './disco'
import { novaMaquina } from './maquina'

const nunca = () => new Promise<never>(() => {})
const maquina = () =>
  novaMaquina(
    caminhosDoPosix,
    () => ({ ...ambienteDaqui(), dados: '/home/gestor/.config/Talvim' }),
    async () => null,
  )

test('um disco que calou fica em paz por um tempo; uma espera curta não condena', async () => {
  const esta = maquina()
  const pendrive = '/media/gestor/FOTOS/x'
  expect(await irAoDisco(pendrive, nunca, 300, esta)).toMatchObject({ porque: 'orcamento' })
  expect(modoDoDisco(pendrive, esta)).toBe('ir')
  expect(await irAoDisco(pendrive, nunca, 1_000, esta)).toMatchObject({ porque: 'sem-resposta' })

  let tocou = false
  const tocar = () => {
    tocou = true
  }
  expect(await irAoDisco(pendrive, tocar, 1_000, esta)).toMatchObject({ porque: 'quarentena' })
  expect(tocou).toBe(false)
  expect(modoDoDisco('/media/gestor/OUTRO/x', esta)).toBe('ir')
})

test('o disco dos nossos dados nunca fica de quarentena', async () => {
  const esta = maquina()
  expect(await irAoDisco('/home/gestor/x', nunca, 1_000, esta)).toMatchObject({ porque: 'sem-resposta' })
  expect(modoDoDisco('/home/gestor/x', esta)).toBe('ir')
})

test('o computador dormiu: a resposta que já chegou conta, e a que vem logo é esperada', async () => {
  const leitura = tentar(readFile(import.meta.filename), 20)
  const emDoisPassos = tentar(
    readFile(import.meta.filename).then(() => esperar(5)),
    20,
  )
  const acordaEm = performance.now() + 1_200
  while (performance.now() < acordaEm);
  expect(await leitura).toMatchObject({ ok: true })
  expect(await emDoisPassos).toMatchObject({ ok: true })
})

test('a falha da operação volta como dado, mesmo quando ela nem começa', async () => {
  const estourar = () => {
    throw new Error('estourou')
  }
  expect(await irAoDisco('/tmp', estourar, 100, maquina())).toMatchObject({ motivo: 'erro' })
  expect(await irAoDisco('relativo', () => 1, 100, maquina())).toMatchObject({ porque: 'unc' })
})

test('uma pasta montada de outro computador é disco de rede', () => {
  const texto = [
    '24 1 8:1 / / rw,relatime shared:1 - ext4 /dev/sda1 rw',
    '90 24 0:50 / /srv/Arquivos\\040da\\040loja rw shared:9 - cifs //srv/dados rw',
  ].join('\n')
  const esta = maquina()
  esta.discosDeRede = montagensDeRede(texto)
  expect(esta.discosDeRede).toEqual(['/srv/Arquivos da loja'])
  expect(modoDoDisco('/srv/Arquivos da loja/x', esta)).toBe('rede')
  expect(modoDoDisco('/srv/Arquivos', esta)).toBe('ir')
})
