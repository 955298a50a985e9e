import { guardarLogo } from '#main/entregas/logo'
import { sincronizarExpediente } from '#main/equipe/expediente'
import { store } from '#main/store/store'
import { avisarTela } from '#main/tela/janela-principal'
import type { Atendentes } from '#shared/canais'
import type { MemoriaEmpresa } from '#shared/empresa'

export const canaisDaEmpresa = {
  'empresa:obter': () => store.getEmpresa(),
  'empresa:salvar': salvarEmpresa,
  'empresa:guardarLogo': guardarLogo,
} satisfies Atendentes

function salvarEmpresa(perfil: unknown): MemoriaEmpresa {
  const empresa = store.setEmpresa(perfil)
  avisarTela('talvim:antsChanged')
  // Com o perfil, quem está em expediente já pode se apresentar.
  sincronizarExpediente()
  return empresa
}
