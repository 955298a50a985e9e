/** Para avaliar na página: promete o ícone dela como endereço `data:`, ou o texto vazio se não der para lê-lo. */
export const LER_ICONE = `(async () => {
  const icone = document.querySelector('link[rel="icon"]')
  const dados = icone && (await fetch(icone.href).then((resposta) => resposta.blob()).catch(() => null))
  if (!dados) return ''
  const leitor = new FileReader()
  await new Promise((leu) => {
    leitor.onloadend = leu
    leitor.readAsDataURL(dados)
  })
  return leitor.result ?? ''
})()`
