import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, afterEach, beforeEach, vi } from 'vitest'
import { configurarNavegacao } from '#main/navegador/navegacao'
import { ACESSO_DOS_TESTES } from '#main/plataforma/navegadores/lancamento'
import { fecharOsMarcados } from '#main/plataforma/navegadores/ocultos/freio'
import { encerrarGravacao } from '#main/receitas/gravador'
import * as tela from '#main/tela/janela-principal'
import type { AvisoDeGravacao } from '#shared/receitas'
import { computadorDeTeste } from './computador'
import { janelaAVista } from './fornecedor'
import { abrirInternet } from './internet'

/** O gravador de automações, diante de uma internet só do teste. */
export async function gravadorDeTeste() {
  process.argv.push(ACESSO_DOS_TESTES)
  const { raiz, apagar } = computadorDeTeste()
  const temporarios = join(raiz, 'temporarios')
  mkdirSync(temporarios)
  process.env.TMPDIR = temporarios
  const internet = await abrirInternet()
  /** O que a tela ouviu da gravação neste teste, e aonde foi por causa dela. */
  const avisos: AvisoDeGravacao[] = []
  const idas: unknown[] = []

  beforeEach(() => {
    configurarNavegacao(true)
    avisos.length = 0
    idas.length = 0
    vi.spyOn(tela, 'avisarTela').mockImplementation((evento, carga) => {
      if (evento === 'talvim:gravacao') avisos.push(carga as AvisoDeGravacao)
      else idas.push(carga)
    })
  })
  afterEach(async () => {
    encerrarGravacao()
    await fecharOsMarcados()
    vi.restoreAllMocks()
  })
  afterAll(async () => {
    await internet.fechar()
    apagar()
  })
  return { raiz, internet, avisos, idas, acharJanela: () => janelaAVista(temporarios) }
}
