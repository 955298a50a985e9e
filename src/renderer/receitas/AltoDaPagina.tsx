import { escritosNoAlto, iguaisNoAlto, type PassoDaReceita } from '#shared/receitas'
import { avisarFalha } from '../pecas/avisos'

/** Só ele sabe se ali está o nome da loja ou o anúncio da semana. */
export function AltoDaPagina({ passos }: { passos: PassoDaReceita[] }) {
  const escritos = escritosNoAlto(passos)
  const iguais = iguaisNoAlto(passos)
  if (escritos.length === 0) return null

  const alternar = (texto: string) =>
    talvim.receitas
      .exigirNoAlto(iguais.includes(texto) ? iguais.filter((um) => um !== texto) : [...iguais, texto])
      .catch(avisarFalha('Não consegui mudar isso.'))

  return (
    <fieldset className="receitas-alto">
      <legend>O que precisa estar igual no alto da página?</legend>
      <p className="nota">Marque o que diz de quem ela é, como o nome da loja. Sem ele, a automação para.</p>
      {escritos.map((texto) => (
        <label key={texto}>
          <input type="checkbox" checked={iguais.includes(texto)} onChange={() => alternar(texto)} />
          <span>{texto}</span>
        </label>
      ))}
    </fieldset>
  )
}
