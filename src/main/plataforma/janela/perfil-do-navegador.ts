import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { registroDe } from '#main/base/texto'
import { sistema } from '#main/plataforma/aplicativo'
import { gravarPreferencias } from '#main/plataforma/navegadores/lancamento'

export type Medidas = { largura: number; altura: number }

/** A cor do aplicativo, para a janela não piscar enquanto a página dele não chega. */
export const FUNDO = { r: 20, g: 12, b: 43 }
const COR_DO_FUNDO = `rgb(${FUNDO.r},${FUNDO.g},${FUNDO.b})`

// O navegador dá à janela o nome do que vem antes do "?", e o mostra como título até ler o resto.
const NOME_DA_JANELA = 'text/html;Talvim'
export const PAGINA_DE_ABERTURA = `data:${NOME_DA_JANELA}?,<title>Talvim</title><body style=background:${COR_DO_FUNDO};color:silver;font-family:sans-serif;text-align:center;padding-top:40vh>Abrindo o Talvim...`

const PREFERENCIAS = {
  intl: { accept_languages: 'pt-BR,pt', selected_languages: 'pt-BR,pt' },
  // O Edge oferece uma busca sobre todo texto selecionado, e a página não tem como impedir.
  edge_quick_search: { show_mini_menu: false },
}

const TEMA_DO_GTK = `@import url("resource:///org/gtk/libgtk/theme/Adwaita/gtk-contained-dark.css");
.background, menu { background-color: ${COR_DO_FUNDO}; }
`

/** Deixa o perfil pronto para a abertura e responde o ambiente com que o navegador deve rodar. */
export function prepararPerfil(perfil: string, medidas: Medidas): NodeJS.ProcessEnv {
  ajustarPreferencias(perfil, medidas)
  return { ...process.env, LANGUAGE: 'pt_BR', ...(sistema === 'linux' && pintarGtk(perfil)) }
}

// Só pelas preferências dele o navegador já abre a janela maximizada, com o tamanho de volta escolhido.
function ajustarPreferencias(perfil: string, { largura, altura }: Medidas): void {
  const lugar = { left: 60, top: 40, right: 60 + largura, bottom: 40 + altura, maximized: true }
  const tela = { work_area_left: 0, work_area_top: 0, work_area_right: 1440, work_area_bottom: 900 }
  const app_window_placement = { [`_${NOME_DA_JANELA}`]: { ...lugar, ...tela } }
  gravarPreferencias(perfil, ({ browser }) => ({
    ...PREFERENCIAS,
    browser: { ...registroDe(browser), app_window_placement },
  }))
}

// No Linux, até o primeiro desenho do navegador, o fundo da janela é o do tema do GTK.
function pintarGtk(perfil: string): NodeJS.ProcessEnv {
  const pasta = join(perfil, 'share', 'themes', 'Talvim', 'gtk-3.0')
  try {
    mkdirSync(pasta, { recursive: true })
    writeFileSync(join(pasta, 'gtk.css'), TEMA_DO_GTK)
    return { GTK_DATA_PREFIX: perfil, GTK_THEME: 'Talvim' }
  } catch {
    // Com o disco cheio a janela abre cinza, mas abre.
    return {}
  }
}
