import type { Aparencia } from '#shared/scripts-das-paginas'

const FORMA_DE_COR = /^#[\da-f]{3,8}$/i
const SIMBOLOS: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
}

/** Todo texto de fora passa por aqui antes de entrar no desenho de um diálogo. */
export function escapar(texto: string): string {
  return texto.replace(/[&<>"']/g, (simbolo) => SIMBOLOS[simbolo] ?? simbolo)
}

export const documentoDoDialogo = (
  titulo: string,
  { esquema, cores, icone }: Aparencia,
  corpo: string,
  script: string,
): string => `<!doctype html>
<html lang="pt-BR" translate="no">
<meta charset="utf-8">
<meta http-equiv="content-security-policy"
  content="default-src 'none'; style-src 'unsafe-inline'; script-src 'unsafe-inline'; connect-src 'self'; img-src data:">
<title>${escapar(titulo)}</title>
${icone.startsWith('data:image/') ? `<link rel="icon" href="${escapar(icone)}">` : ''}
<style>${FOLHA}
:root { ${/^(dark|light)$/.test(esquema) ? `color-scheme: ${esquema};` : ''} ${coresDoTema(cores)} }</style>
<body>${corpo}</body>
<script>${script}</script>
</html>`

const coresDoTema = (cores: Aparencia['cores']): string =>
  cores
    .filter(([, cor]) => FORMA_DE_COR.test(cor))
    .map(([nome, cor]) => `--${nome}: ${cor};`)
    .join(' ')

// As cores daqui só valem quando não há janela de onde tirar o tema do aplicativo.
const FOLHA = `
:root {
  color-scheme: light dark;
  --fundo: light-dark(#ffffff, #1b1d22); --superficie: light-dark(#f6f4fb, #23262d);
  --elevada: light-dark(#eeeafa, #2e323c); --borda: light-dark(#d6cdec, #3d414d);
  --texto: light-dark(#211a38, #ecedf1); --secundario: light-dark(#5f577a, #a9adba);
  --acao: light-dark(#7451f2, #8b6cff); --sobre-acao: light-dark(#ffffff, #140a30);
}
* { box-sizing: border-box; }
html { background: var(--fundo); }
body {
  margin: 0; color: var(--texto); background: var(--fundo); cursor: default; user-select: none;
  font: 14px/1.5 "Segoe UI Variable Text", "Segoe UI", -apple-system, Inter, "Noto Sans", "Liberation Sans",
    system-ui, sans-serif;
}
button, input, select { font: inherit; color: inherit; }
button {
  min-height: 34px; padding: 5px 16px; border: 1px solid var(--borda); border-radius: 8px;
  background: var(--elevada); cursor: pointer;
}
button:hover:not(:disabled) { border-color: var(--acao); }
button:disabled { opacity: .5; cursor: default; }
button.principal { background: var(--acao); border-color: var(--acao); color: var(--sobre-acao); }
:focus-visible { outline: 2px solid var(--acao); outline-offset: 2px; }
.botoes { display: flex; flex-wrap: wrap; justify-content: flex-end; gap: 8px; }

.pergunta { padding: 22px 24px 18px; }
.pergunta .alto { display: flex; gap: 16px; }
.pergunta h1 { margin: 0; font-size: 16px; line-height: 1.4; overflow-wrap: anywhere; white-space: pre-wrap; text-wrap: balance; }
.pergunta p {
  margin: 8px 0 0; color: var(--secundario); overflow-wrap: anywhere; white-space: pre-wrap; user-select: text;
}
.pergunta .sinal {
  flex: none; width: 36px; height: 36px; border-radius: 50%; display: grid; place-items: center;
  background: var(--elevada); color: var(--acao); font-size: 20px; font-weight: 700;
}
.pergunta .botoes { margin-top: 22px; }

.seletor { height: 100vh; display: grid; grid-template: auto 1fr auto / 190px 1fr; }
.seletor h1 { position: absolute; width: 1px; height: 1px; margin: 0; overflow: hidden; clip-path: inset(50%); }
.seletor nav { grid-row: 1 / 3; padding: 12px 8px; overflow: auto; background: var(--superficie); }
.seletor nav button, .seletor .trilha button { border-color: transparent; background: none; text-align: left; }
.seletor nav button { display: block; width: 100%; padding: 5px 10px; overflow: hidden; text-overflow: ellipsis; }
.seletor nav button[aria-current], .seletor .trilha button:hover { background: var(--elevada); }
.seletor .alto { display: flex; align-items: center; gap: 8px; padding: 10px 12px; min-width: 0; }
.seletor .trilha { flex: 1; display: flex; min-width: 0; overflow: hidden; }
.seletor svg { display: block; }
.seletor .trilha button { padding: 4px 8px; white-space: nowrap; }
.seletor .trilha button + button::before { content: "›"; margin-right: 10px; color: var(--secundario); }
.seletor .lista { overflow: auto; padding: 4px 12px; }
.seletor .lista:has(:focus-visible) { outline: 2px solid var(--acao); outline-offset: -2px; }
.seletor [role="listbox"] { outline: none; }
.seletor .lista p { color: var(--secundario); }
.seletor [role="option"] {
  display: flex; align-items: center; gap: 10px; padding: 5px 10px; border-radius: 6px; white-space: nowrap;
  scroll-margin: 8px;
}
.seletor [role="option"] span { overflow: hidden; text-overflow: ellipsis; }
.seletor [role="option"]:hover { background: var(--superficie); }
.seletor [role="option"][aria-selected="true"] { background: var(--acao); color: var(--sobre-acao); }
.seletor footer { grid-column: 1 / 3; padding: 12px; border-top: 1px solid var(--borda); }
.seletor footer label { display: flex; align-items: center; gap: 10px; margin-bottom: 10px; }
.seletor input, .seletor select {
  min-height: 34px; padding: 5px 10px; border: 1px solid var(--borda); border-radius: 8px;
  background: var(--superficie);
}
.seletor label input { flex: 1; min-width: 0; }
.seletor .recado { margin: 0 0 10px; }
`
