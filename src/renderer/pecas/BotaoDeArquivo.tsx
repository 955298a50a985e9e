import { type ComponentProps, useRef } from 'react'

type Props = Omit<ComponentProps<'button'>, 'onClick'> & {
  aoEscolher: (arquivos: File[]) => unknown
  varios?: boolean
  /** Os tipos que o seletor mostra; sem nada, todos. */
  tipos?: string
}

export function BotaoDeArquivo({ aoEscolher, varios = false, tipos, ...botao }: Props) {
  const seletor = useRef<HTMLInputElement>(null)
  return (
    <>
      <input
        ref={seletor}
        type="file"
        multiple={varios}
        accept={tipos}
        hidden
        onChange={({ target }) => {
          aoEscolher([...(target.files ?? [])])
          // O mesmo arquivo pode ser escolhido de novo.
          target.value = ''
        }}
      />
      <button type="button" {...botao} onClick={() => seletor.current?.click()} />
    </>
  )
}
