import { expect, test, vi } from 'vitest'
import { contaComWhatsApp } from '#apoio/conta-com-whatsapp'
import { guardarAudio } from '#apoio/mandou'
import { ondeAindaEsta } from '#apoio/rastros'
import { pastaDoCliente } from '#main/conta/conta'
import * as armazem from '#main/gestor/mandou/armazem'
import * as ciclo from '#main/plataforma/ciclo/ciclo'
import { canaisDasContas } from './contas'
import { guardarOQueFalta } from './saida'

contaComWhatsApp()

test('um disco travado não prende a saída', async () => {
  vi.spyOn(armazem, 'esperarOArmazem').mockReturnValue(new Promise(() => {}))
  vi.useFakeTimers()
  const saida = guardarOQueFalta()
  await vi.advanceTimersByTimeAsync(5_000)
  vi.useRealTimers()
  await saida
})

// Fica por último: a trava não se solta até o fim do processo.
test('o áudio que ele mandou um instante antes de sair da conta fica guardado', async () => {
  vi.spyOn(ciclo, 'reabrir').mockImplementation(() => {})
  const pasta = pastaDoCliente()
  const guardado = guardarAudio('ziva', 'preço da farinha')
  expect(await canaisDasContas['contas:sair']()).toBe(true)
  await guardado
  expect(ondeAindaEsta(pasta, 'preço da farinha')).toHaveLength(1)
})
