import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ambienteDaqui } from '#main/plataforma/caminhos/caminhos'
import { caminhosDoPosix, montagensDeRede } from '#main/plataforma/caminhos/caminhos-do-posix'
import { irAoDisco, modoDoDisco, tentar } from './disco'
import { type Maquina, novaMaquina } from './maquina'

const nunca = () => new Promise<never>(() => {})
const maquina = () =>
  novaMaquina(
    caminhosDoPosix,
    () => ({ ...ambienteDaqui(), dados: '/home/gestor/.config/Talvim' }),
    async () => null,
  )

/** O relógio anda só quando o teste manda: uma máquina ocupada não muda o resultado. */
let agora = 0
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  vi.spyOn(performance, 'now').mockImplementation(() => agora)
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/** O computador dormiu `sono` ms a mais: os relógios só tocam quando ele acorda. */
async function passar(ms: number, sono = 0): Promise<void> {
  agora += ms + sono
  await vi.advanceTimersByTimeAsync(ms)
}

async function calar(caminho: string, esperaMs: number, esta: Maquina) {
  const visita = irAoDisco(caminho, nunca, esperaMs, esta)
  await passar(esperaMs)
  return visita
}

test('um disco que calou fica em paz por cinco minutos; uma espera curta não condena', async () => {
  const esta = maquina()
  const pendrive = '/media/gestor/FOTOS/x'
  expect(await calar(pendrive, 999, esta)).toMatchObject({ porque: 'orcamento' })
  expect(modoDoDisco(pendrive, esta)).toBe('ir')
  expect(await calar(pendrive, 1_000, esta)).toMatchObject({ porque: 'sem-resposta' })

  const tocar = vi.fn()
  await passar(5 * 60_000 - 1)
  expect(await irAoDisco(pendrive, tocar, 1_000, esta)).toMatchObject({ porque: 'quarentena' })
  expect(tocar).not.toHaveBeenCalled()
  expect(modoDoDisco('/media/gestor/OUTRO/x', esta)).toBe('ir')
  await passar(1)
  expect(modoDoDisco(pendrive, esta)).toBe('ir')
})

test('o disco dos nossos dados nunca fica de quarentena', async () => {
  const esta = maquina()
  expect(await calar('/home/gestor/x', 1_000, esta)).toMatchObject({ porque: 'sem-resposta' })
  expect(modoDoDisco('/home/gestor/x', esta)).toBe('ir')
})

test('o computador dormiu: a resposta que já chegou conta, e a que vem logo é esperada', async () => {
  const NOITE = 8 * 60 * 60_000
  const ler = () => {
    let responder = () => {}
    const leitura = new Promise((resolver) => {
      responder = () => resolver('lido')
    })
    return { visita: tentar(leitura, 2_000), responder }
  }
  const chegouJunto = ler()
  await passar(2_000)
  chegouJunto.responder()
  expect(await chegouJunto.visita).toEqual({ ok: true, valor: 'lido' })

  const chegouDepois = ler()
  await passar(2_000, NOITE)
  await passar(1_999)
  chegouDepois.responder()
  expect(await chegouDepois.visita).toEqual({ ok: true, valor: 'lido' })

  const nuncaChegou = ler()
  await passar(2_000, NOITE)
  await passar(2_000)
  expect(await nuncaChegou.visita).toEqual({ ok: false, motivo: 'prazo' })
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
