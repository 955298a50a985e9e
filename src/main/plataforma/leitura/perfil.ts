import { rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { gravarArquivoDaMaquina, lerArquivo } from '#main/base/arquivos-do-cliente'
import { registroDe } from '#main/base/texto'

const ESQUEMAS_DE_PAGINA = ['http', 'https', 'ws', 'wss', 'about', 'blob', 'data']

const PREFERENCIAS = {
  // Sem isto, um "mailto:" abre o programa de e-mail do gestor sem perguntar, e sem passar pelo filtro.
  policy: { url_blocklist: ['*'], url_allowlist: ESQUEMAS_DE_PAGINA.map((esquema) => `${esquema}:*`) },
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
  history: { saving_disabled: true },
  translate: { enabled: false },
}

/** Nada do que se digita em um site pode ficar no disco: pode ser uma senha, no campo ou no endereço. */
export async function prepararPerfil(perfil: string): Promise<void> {
  const arquivo = join(perfil, 'Default', 'Preferences')
  const lido = lerArquivo(arquivo)
  const guardadas = lido.estado === 'lido' ? registroDe(lido.valor) : {}
  const gravacao = gravarArquivoDaMaquina(arquivo, { ...guardadas, ...PREFERENCIAS })
  if (!gravacao.ok) throw new Error('Não consegui preparar o perfil.', { cause: gravacao.erro })

  // Nenhuma opção desliga a cópia das abas, com o que havia nos campos; um arquivo no lugar da pasta, sim.
  const sessoes = join(perfil, 'Default', 'Sessions')
  await rm(sessoes, { recursive: true, force: true })
  await writeFile(sessoes, '')
  // O de um navegador que morreu com o aplicativo.
  await apagarCache(perfil)
}

/** Sem isto, no Linux e no mac ele ficaria fora da pasta da conta. */
export const pastaDoCache = (perfil: string): string => join(perfil, 'cache')

/** Com o navegador fechado: o cache guarda endereços inteiros. Nunca rejeita. */
export const apagarCache = (perfil: string): Promise<void> =>
  rm(pastaDoCache(perfil), { recursive: true, force: true, maxRetries: 3 }).catch((erro: unknown) =>
    console.error('[navegador] não apaguei o cache de um perfil:', erro),
  )
