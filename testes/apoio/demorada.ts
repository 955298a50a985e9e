/** Uma resposta que só vem quando o teste manda. */
export function demorada<Valor>() {
  let responder: (valor: Valor) => void = () => {}
  const resposta = new Promise<Valor>((resolver) => {
    responder = resolver
  })
  return { resposta, responder }
}
