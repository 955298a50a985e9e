import { join } from 'node:path'
import { impedirCopiaDasAbas } from '#main/plataforma/navegadores/copia-das-abas'
import { gravarPreferencias } from '#main/plataforma/navegadores/lancamento'
import { apagarDoNavegador } from '#main/plataforma/navegadores/ocultos/sobras'
import { TETO_DO_PERFIL, tamanhoDoPerfil } from '#main/plataforma/navegadores/ocultos/vigia'
import { chamada } from '#main/plataforma/navegadores/scripts-das-paginas'

const ESQUEMAS_DE_PAGINA = ['http', 'https', 'ws', 'wss', 'about', 'blob', 'data']

/** Sem isto, um "mailto:" abre o programa de e-mail do gestor sem perguntar, e sem passar pelo filtro. */
const SO_DA_WEB = {
  policy: { url_blocklist: ['*'], url_allowlist: ESQUEMAS_DE_PAGINA.map((esquema) => `${esquema}:*`) },
}

/** O navegador já barra um "whatsapp:" ou um "mailto:", mas poria a página de erro no lugar da que está aberta. */
export const ficarNaWeb = (): Promise<string> => chamada('sites', 'ficarNaWeb', ESQUEMAS_DE_PAGINA)

/** Tudo o que um site enche à vontade; os cookies ficam em outro lugar. */
const GUARDADO_PELOS_SITES = [
  'IndexedDB',
  'Service Worker',
  'File System',
  'WebStorage',
  'Local Storage',
  'Session Storage',
  'blob_storage',
]

/** Nada do que se digita em um site pode ficar no disco: pode ser uma senha, no campo ou no endereço. */
export async function prepararPerfil(perfil: string, soDaWeb: boolean): Promise<void> {
  const preferencias = { history: { saving_disabled: true }, ...(soDaWeb && SO_DA_WEB) }
  const gravacao = gravarPreferencias(perfil, () => preferencias)
  if (!gravacao.ok) throw new Error('Não consegui preparar o perfil.', { cause: gravacao.erro })

  await impedirCopiaDasAbas(perfil)
  // O de um navegador que morreu com o aplicativo.
  await apagar(pastaDoCache(perfil))
}

/** Sem isto, no Linux e no mac ele ficaria fora da pasta da conta. */
export const pastaDoCache = (perfil: string): string => join(perfil, 'cache')

/** Com o navegador fechado. O cache guarda endereços inteiros, e o resto só cresceria. Nunca rejeita. */
export async function enxugarPerfil(perfil: string): Promise<void> {
  await apagar(pastaDoCache(perfil))
  // Na metade: perto do teto, uma página comum bastaria para o vigia fechar o navegador.
  if ((await tamanhoDoPerfil(perfil)) < TETO_DO_PERFIL / 2) return
  for (const pasta of GUARDADO_PELOS_SITES) await apagar(join(perfil, 'Default', pasta))
}

const apagar = (pasta: string): Promise<void> =>
  apagarDoNavegador(pasta).catch((erro: unknown) =>
    console.error('[navegador] não enxuguei um perfil:', erro),
  )
