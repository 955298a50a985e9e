import { type FormEvent, type KeyboardEvent, useRef, useState } from 'react'
import type { Escrito } from '../tipos'

const TETO_DO_ARQUIVO_EM_MB = 32

export function Teclado({ aoEnviar }: { aoEnviar: (escrito: Escrito) => Promise<boolean> }) {
  const [texto, setTexto] = useState('')
  const [ehAudio, setEhAudio] = useState(false)
  const [problema, setProblema] = useState('')
  const seletor = useRef<HTMLInputElement>(null)

  const mandar = async (resto: Omit<Escrito, 'texto'>) => {
    setProblema('')
    setTexto('')
    if (!(await aoEnviar({ texto, ...resto }))) setTexto((novo) => texto + novo)
  }
  const enviar = (evento: FormEvent | KeyboardEvent) => {
    evento.preventDefault()
    if (texto.trim()) void mandar({ ehAudio })
  }
  const anexar = async (campo: HTMLInputElement) => {
    const arquivo = campo.files?.[0]
    campo.value = ''
    if (!arquivo) return
    if (arquivo.size > TETO_DO_ARQUIVO_EM_MB * 2 ** 20)
      return setProblema(`Não mandei: o arquivo passa de ${TETO_DO_ARQUIVO_EM_MB} MB.`)
    const base64 = await emBase64(arquivo)
    if (base64 === null) return setProblema('Não consegui ler este arquivo.')
    await mandar({
      arquivo: { nome: arquivo.name, tipo: arquivo.type || 'application/octet-stream', base64 },
    })
  }

  const rotulo = ehAudio ? 'O que é dito no áudio' : 'Mensagem'
  return (
    <form className="teclado" onSubmit={enviar}>
      {problema && <p role="alert">{problema}</p>}
      <textarea
        aria-label={rotulo}
        placeholder={rotulo}
        rows={2}
        value={texto}
        onChange={({ target }) => setTexto(target.value)}
        onKeyDown={(evento) => evento.key === 'Enter' && !evento.shiftKey && enviar(evento)}
      />
      <input ref={seletor} type="file" hidden onChange={({ target }) => anexar(target)} />
      <button type="button" className="discreto" onClick={() => seletor.current?.click()}>
        Foto ou PDF
      </button>
      <label>
        <input type="checkbox" checked={ehAudio} onChange={({ target }) => setEhAudio(target.checked)} />
        Como áudio
      </label>
      <button type="submit">Enviar</button>
    </form>
  )
}

const emBase64 = (arquivo: File): Promise<string | null> =>
  new Promise((resolver) => {
    const leitor = new FileReader()
    leitor.onload = () => resolver(String(leitor.result).split(',')[1] ?? '')
    leitor.onerror = () => resolver(null)
    leitor.readAsDataURL(arquivo)
  })
