import { useState } from 'react'
import { CampoLongo } from '../pecas/Campo'

const LISTA_VAZIA =
  'Lista vazia: quem escrever "atendente" não vai para uma pessoa por causa da palavra, só pelas contagens acima.'

type Props = { palavras: string[]; onMudar: (palavras: string[]) => void }

export function CampoPalavras({ palavras, onMudar }: Props) {
  const [digitado, setDigitado] = useState('')
  const daLista = palavras.join('\n')
  // Enquanto der a mesma lista, fica o texto dele: sem a linha em branco não haveria como começar outra palavra.
  const texto = palavrasDe(digitado).join('\n') === daLista ? digitado : daLista

  function digitar(novo: string): void {
    setDigitado(novo)
    onMudar(palavrasDe(novo))
  }
  return (
    <CampoLongo
      rotulo="Palavras que pedem gente"
      etiqueta="uma por linha"
      rows={3}
      placeholder={'atendente\nhumano\npessoa'}
      dica={!daLista.trim() && <span className="aviso">{LISTA_VAZIA}</span>}
      valor={texto}
      mudar={digitar}
    />
  )
}

const palavrasDe = (texto: string): string[] =>
  texto
    .split('\n')
    .map((linha) => linha.trim())
    .filter(Boolean)
