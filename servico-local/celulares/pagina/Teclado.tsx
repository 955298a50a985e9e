/*
 * The writing area of a simulated phone: text, an optional file, or text to be treated as audio.
 * Sending empties the fields at once and then waits for `aoEnviar`; if that answers false, or the
 * file cannot be read, what was written comes back.
 */
import { type FormEvent, type KeyboardEvent, useRef, useState } from 'react'
import type { Escrito } from '../tipos'

/**
 * The limit is inclusive: 32 × 2^20 is 33,554,432 bytes, and a file of exactly that size is
 * accepted.
 */
const TETO_DO_ARQUIVO_EM_MB = 32

export function Teclado({ aoEnviar }: { aoEnviar: (escrito: Escrito) => Promise<boolean> }) {
  const [texto, setTexto] = useState('')
  const [ehAudio, setEhAudio] = useState(false)
  const [anexo, setAnexo] = useState<File>()
  const [problema, setProblema] = useState('')
  const seletor = useRef<HTMLInputElement>(null)

  const anexar = (campo: HTMLInputElement) => {
    const arquivo = campo.files?.[0]
    // Clearing the field lets the same file be picked twice in a row, as the browser reports only
    // changes. The file is taken out first because clearing empties the list.
    campo.value = ''
    if (!arquivo) return
    const cabe = arquivo.size <= TETO_DO_ARQUIVO_EM_MB * 2 ** 20
    setProblema(cabe ? '' : `O arquivo passa de ${TETO_DO_ARQUIVO_EM_MB} MB.`)
    if (cabe) setAnexo(arquivo)
  }
  const enviar = async (evento: FormEvent | KeyboardEvent) => {
    evento.preventDefault()
    // A file may go without a caption, but text made only of spaces does not count as a message.
    if (!anexo && !texto.trim()) return
    setProblema('')
    setTexto('')
    setAnexo(undefined)
    // Undefined means there was no file to send, while null means reading it failed; only null
    // stops the sending.
    const arquivo = anexo && (await lerAnexo(anexo))
    if (arquivo === null) setProblema('Não consegui ler este arquivo.')
    else if (await aoEnviar({ texto, ehAudio, arquivo })) return
    // `texto` is still the value from when sending began, and `novo` is whatever was typed during
    // the wait. If "oi" fails while " tudo" is being typed, the field ends up with "oi tudo".
    setTexto((novo) => texto + novo)
    setAnexo(anexo)
  }

  const rotulo = anexo ? 'Legenda' : ehAudio ? 'O que é dito no áudio' : 'Mensagem'
  return (
    <form className="teclado" onSubmit={enviar}>
      {problema && <p role="alert">{problema}</p>}
      {anexo && <p>📎 {anexo.name}</p>}
      <textarea
        aria-label={rotulo}
        placeholder={rotulo}
        rows={2}
        value={texto}
        onChange={({ target }) => setTexto(target.value)}
        onKeyDown={(evento) => evento.key === 'Enter' && !evento.shiftKey && enviar(evento)}
      />
      <input ref={seletor} type="file" hidden onChange={({ target }) => anexar(target)} />
      <button
        type="button"
        className="discreto"
        onClick={() => (anexo ? setAnexo(undefined) : seletor.current?.click())}
      >
        {anexo ? 'Tirar o arquivo' : 'Foto ou PDF'}
      </button>
      {!anexo && (
        <label>
          <input type="checkbox" checked={ehAudio} onChange={({ target }) => setEhAudio(target.checked)} />
          Como áudio
        </label>
      )}
      <button type="submit">Enviar</button>
    </form>
  )
}

const lerAnexo = (arquivo: File): Promise<Escrito['arquivo'] | null> =>
  new Promise((resolver) => {
    // The reader gives a data URL such as `data:image/png;base64,AAAA`; what follows the comma is
    // the content.
    const leitor = new FileReader()
    leitor.onload = () =>
      resolver({
        nome: arquivo.name,
        tipo: arquivo.type || 'application/octet-stream',
        base64: String(leitor.result).split(',')[1] ?? '',
      })
    leitor.onerror = () => resolver(null)
    leitor.readAsDataURL(arquivo)
  })
