const PODE_FECHAR = 'Pode fechar esta aba e voltar ao Talvim.'
const NAO_FOI = 'Não foi desta vez'

/** Só textos fixos: nada do que veio no pedido volta para a página. */
export const PAGINAS = {
  conectada: paginaDeRetorno('Agenda conectada', PODE_FECHAR),
  cancelada: paginaDeRetorno('Autorização cancelada', 'Você pode fechar esta aba e voltar ao Talvim.'),
  deOutroPedido: paginaDeRetorno(
    NAO_FOI,
    'A resposta não corresponde ao pedido que o Talvim fez. Tente conectar de novo pelo aplicativo.',
  ),
  semCodigo: paginaDeRetorno(NAO_FOI, 'Não veio o código de autorização. Tente de novo pelo aplicativo.'),
  trocaFalhou: paginaDeRetorno(NAO_FOI, 'A agenda não foi conectada. Volte ao Talvim para ver o motivo.'),
}

function paginaDeRetorno(titulo: string, recado: string): string {
  return `<!doctype html>
<html lang="pt-BR">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${titulo} — Talvim</title>
<style>
  :root { color-scheme: light dark; font: 17px/1.5 system-ui, sans-serif }
  main { max-width: 30rem; margin: 30vh auto 0; padding: 0 1.5rem; text-align: center }
  h1 { margin: 0; font-size: 1.7rem }
</style>
<main><h1>${titulo}</h1><p>${recado}</p></main>
</html>`
}
