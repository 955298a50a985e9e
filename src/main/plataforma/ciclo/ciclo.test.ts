import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'

test('quem abre traz para a frente o que está aberto, mas toma o lugar do que está saindo', async () => {
  const casa = mkdtempSync(join(tmpdir(), 'talvim-'))
  onTestFinished(() => rmSync(casa, { recursive: true, force: true }))
  vi.stubEnv('XDG_CONFIG_HOME', casa)
  vi.spyOn(process, 'exit').mockReturnValue(undefined as never)
  const [primeiro, segundo] = [await outroProcesso(), await outroProcesso()]
  const trazerParaFrente = vi.fn()
  primeiro.aoAbrirDeNovo(trazerParaFrente)

  expect(await primeiro.tomarInstanciaUnica()).toBe(true)
  expect(await segundo.tomarInstanciaUnica()).toBe(false)

  let navegadorFechou = false
  primeiro.aoEncerrar(async () => {
    await new Promise((fechou) => setTimeout(fechou, 300))
    navegadorFechou = true
  })
  primeiro.sair()
  expect([await segundo.tomarInstanciaUnica(), navegadorFechou]).toEqual([true, true])
  expect(trazerParaFrente).toHaveBeenCalledTimes(1)
})

test('quem solta a trava não grava mais nada na conta, que já pode ser de outro processo', async () => {
  const casa = mkdtempSync(join(tmpdir(), 'talvim-'))
  onTestFinished(() => rmSync(casa, { recursive: true, force: true }))
  const acabar = vi.spyOn(process, 'exit').mockReturnValue(undefined as never)
  const { aoEncerrar, sair } = await outroProcesso()
  const { gravarArquivo } = await import('#main/base/arquivos-do-cliente')
  const gravar = () => gravarArquivo(join(casa, 'tarefas.json'), [])

  const enquantoFecha = new Promise((responder) => aoEncerrar(async () => responder(gravar())))
  acabar.mockClear()
  sair()
  expect(await enquantoFecha).toEqual({ ok: true })
  await vi.waitFor(() => expect(acabar).toHaveBeenCalled())
  expect(gravar()).toEqual({ ok: false, motivo: 'travado' })
})

function outroProcesso() {
  vi.resetModules()
  return import('./ciclo')
}
