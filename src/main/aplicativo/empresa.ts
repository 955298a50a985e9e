import { sincronizarExpediente } from '#main/equipe/expediente'
import { store } from '#main/store/store'
import { avisarTela, win } from '#main/tela/janela-principal'
import { escolherArquivo } from '#main/tela/seletor/seletores'
import type { Atendentes } from '#shared/canais'
import type { MemoriaEmpresa } from '#shared/empresa'

export const canaisDaEmpresa = {
  'empresa:obter': () => store.getEmpresa(),
  'empresa:salvar': salvarEmpresa,
  'empresa:escolherLogo': escolherLogo,
} satisfies Atendentes

function salvarEmpresa(perfil: unknown): MemoriaEmpresa {
  const empresa = store.setEmpresa(perfil)
  avisarTela('talvim:antsChanged')
  // Com o perfil, quem está em expediente já pode se apresentar.
  sincronizarExpediente()
  return empresa
}

async function escolherLogo(): Promise<{ caminho: string } | null> {
  const caminho = await escolherArquivo({
    titulo: 'Escolha o arquivo do logo',
    filtros: [{ nome: 'Imagem', extensoes: ['png', 'jpg', 'jpeg', 'webp', 'svg'] }],
    dona: win,
  })
  return caminho ? { caminho } : null
}
