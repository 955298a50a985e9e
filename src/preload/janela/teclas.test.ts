/*
 * Checks `ehAtalhoDoNavegador` against a table: each row names a case, lists key combinations
 * separated by spaces and says whether they must be barred, and becomes one test. The platform
 * defaults to not being a mac.
 */
import { expect, test } from 'vitest'
import { ehAtalhoDoNavegador } from './teclas'

const casos: [caso: string, combinacoes: string, barra: boolean, noMac?: boolean][] = [
  ['fechar, recarregar e voltar', 'Ctrl+w Ctrl+Shift+W Ctrl+F4 F5 Ctrl+r Alt+ArrowLeft BrowserBack', true],
  ['as janelas do navegador', 'Ctrl+p F7 Shift+Escape Ctrl+n Ctrl+Shift+C Ctrl+Shift+Delete Alt+f', true],
  [
    'editar',
    'Ctrl+a Ctrl+C Ctrl+x Ctrl+Shift+V Ctrl+Shift+Z Ctrl+y Ctrl+Backspace Ctrl+Shift+ArrowLeft',
    false,
  ],
  ['escrever com AltGr ou pelo código da letra', 'Ctrl+Alt+/ Ctrl+Alt+w Alt+1 Shift+F Dead', false],
  ['o que é do sistema ou de quem enxerga mal', 'Alt+F4 Shift+F10 Alt+ArrowDown Escape Ctrl+= Ctrl+0', false],
  ['no mac, fechar e recarregar', 'Meta+w Meta+r', true, true],
  ['no mac, sair, colar e andar pelo texto', 'Meta+q Meta+v Alt+ArrowLeft Alt+c Ctrl+e', false, true],
]
for (const [caso, combinacoes, barra, noMac = false] of casos)
  test(`${barra ? 'barra' : 'deixa'} ${caso}`, () => {
    // Keeps the combinations that got the wrong answer, so a failure shows them all by name.
    const erradas = combinacoes
      .split(' ')
      .filter((texto) => ehAtalhoDoNavegador(tecla(texto), noMac) !== barra)
    expect(erradas).toEqual([])
  })

function tecla(combinacao: string) {
  // The last part is the key: "Ctrl+Shift+W" gives key "W" with `ctrlKey` and `shiftKey` true.
  const partes = combinacao.split('+')
  const com = (nome: string) => partes.includes(nome)
  return {
    key: partes.at(-1) ?? '',
    ctrlKey: com('Ctrl'),
    altKey: com('Alt'),
    shiftKey: com('Shift'),
    metaKey: com('Meta'),
  }
}
