export function TelaAindaVazia({ nome }: { nome: string }) {
  return (
    <section>
      <h1>{nome}</h1>
      <p className="secundario">Esta tela ainda não está pronta.</p>
    </section>
  )
}
