import {
  type ClipboardEvent,
  type DragEvent,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  type RefObject,
  useRef,
  useState,
} from 'react'
import type { AnexoSalvo } from '#shared/chat'
import { COMO_ELA_LE, formatoFechado } from '#shared/formatos-fechados'
import { AntLoader } from '../desenhos/AntLoader'
import { BotaoDeArquivo } from '../pecas/BotaoDeArquivo'
import { soNoPrimeiroClique } from '../pecas/cliques'
import { UsarComClientes } from '../pecas/UsarComClientes'
import { arquivosColados, notaDosClientes } from './anexos'
import { Microfone } from './Microfone'
import type { Ditado } from './useDitado'
import type { Rascunho } from './useRascunho'
import './barra.css'

type Props = {
  caixa: RefObject<HTMLTextAreaElement | null>
  nome: string
  emGrupo: boolean
  rascunho: Rascunho
  ditado: Ditado
  trabalhando: boolean
  enviar: () => void
  /** Enviar também põe para trabalhar quem responde aqui. */
  parada: boolean
  parar: () => void
  /** O que ele precisa saber antes de escrever. */
  children: ReactNode
}

export function BarraDeEscrever(props: Props) {
  const { caixa, nome, emGrupo, rascunho, ditado, trabalhando, enviar, parada, parar, children } = props
  const { texto, setTexto, anexos, lendoAnexos, falha, anexar, remover, marcar } = rascunho
  const [arrastando, setArrastando] = useState(false)
  const botaoDeEnviar = useRef<HTMLButtonElement>(null)
  const escreveu = texto !== '' || anexos.length > 0

  /** O Enter seguinte já envia, mesmo de quem estava lendo a conversa. */
  function anexarEVoltar(arquivos: File[]): void {
    caixa.current?.focus()
    void anexar(arquivos)
  }
  function removerEVoltar(anexo: AnexoSalvo): void {
    caixa.current?.focus()
    remover(anexo)
  }
  function ditar(): void {
    // O ditado do Windows escreve onde está o foco.
    caixa.current?.focus()
    ditado.alternar()
  }
  function aoTeclar(tecla: KeyboardEvent): void {
    const comOutra = tecla.shiftKey || tecla.ctrlKey || tecla.altKey
    // Enter também confirma um acento ou uma palavra sugerida ainda em composição.
    if (tecla.key !== 'Enter' || comOutra || tecla.nativeEvent.isComposing) return
    tecla.preventDefault()
    // Ela voltaria a atender os clientes: quem diz isso é o botão, e ele o aperta.
    if (parada) botaoDeEnviar.current?.focus()
    else enviar()
  }
  function aoColar(colagem: ClipboardEvent): void {
    const arquivos = arquivosColados(colagem.clipboardData.files)
    if (arquivos.length === 0) return
    colagem.preventDefault()
    void anexar(arquivos)
  }
  function aoSoltar(solta: DragEvent): void {
    solta.preventDefault()
    setArrastando(false)
    anexarEVoltar([...solta.dataTransfer.files])
  }
  function aoArrastar(arrasto: DragEvent): void {
    if (!arrasto.dataTransfer.types.includes('Files')) return
    arrasto.preventDefault()
    setArrastando(true)
  }
  function aoSair({ currentTarget, relatedTarget }: DragEvent): void {
    if (!currentTarget.contains(relatedTarget as Node | null)) setArrastando(false)
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: soltar arquivos é um atalho do botão de anexar.
    <footer
      className={`barra ${arrastando ? 'barra-alvo' : ''}`}
      onDragOver={aoArrastar}
      onDragLeave={aoSair}
      onDrop={aoSoltar}
      onMouseDown={manterFoco}
    >
      {children}
      {falha && (
        <p className="erro" role="alert">
          {falha}
        </p>
      )}
      {(anexos.length > 0 || lendoAnexos) && (
        <ul className="barra-anexos">
          {anexos.map((anexo) => (
            <Anexo
              key={anexo.caminho}
              anexo={anexo}
              remover={() => removerEVoltar(anexo)}
              marcar={emGrupo ? undefined : (marcado) => marcar(anexo, marcado)}
            />
          ))}
          {lendoAnexos && <AntLoader label="Anexando" />}
        </ul>
      )}
      {anexos.length > 0 && <NotasDosAnexos nome={nome} emGrupo={emGrupo} rascunho={rascunho} />}
      <div className="barra-linha">
        <BotaoDeArquivo
          varios
          aoEscolher={anexarEVoltar}
          className="botao barra-sinal"
          title="Anexar arquivo"
          aria-label="Anexar arquivo"
        >
          📎
        </BotaoDeArquivo>
        <Microfone ditado={ditado} ditar={ditar} />
        <textarea
          ref={caixa}
          className="campo"
          rows={1}
          aria-label="Mensagem"
          placeholder={convite(nome, arrastando, ditado.ditando)}
          value={texto}
          onChange={(mudanca) => setTexto(mudanca.target.value)}
          onKeyDown={aoTeclar}
          onPaste={aoColar}
        />
        {trabalhando && (
          <button type="button" className="botao" onClick={soNoPrimeiroClique(parar)}>
            ⏹ Parar
          </button>
        )}
        {/* O que ele escreve enquanto ela trabalha pode corrigir o que ela faz. */}
        {(escreveu || !trabalhando) && (
          <button ref={botaoDeEnviar} type="button" className="botao primario" onClick={enviar}>
            {parada ? 'Iniciar e enviar' : 'Enviar'}
          </button>
        )}
      </div>
    </footer>
  )
}

/** O clique em um botão da barra deixa o foco na caixa de texto, onde o ditado escreve. */
function manterFoco(clique: MouseEvent): void {
  if ((clique.target as Element).closest('button')) clique.preventDefault()
}

function convite(nome: string, arrastando: boolean, ditando: boolean): string {
  if (arrastando) return 'Solte os arquivos aqui...'
  if (ditando) return 'Falando... o Windows escreve aqui (clique no microfone para parar)'
  return `Mensagem para ${nome}... (Enter envia · Shift+Enter pula linha · Ctrl+V cola arquivos)`
}

type DoAnexo = {
  anexo: AnexoSalvo
  remover: () => void
  marcar: ((paraClientes: boolean) => void) | undefined
}

function Anexo({ anexo: { nome, paraClientes }, remover, marcar }: DoAnexo) {
  return (
    <li>
      <span title={nome}>📎 {nome}</span>
      <button type="button" title="Remover" aria-label={`Remover ${nome}`} onClick={remover}>
        ×
      </button>
      {marcar && !formatoFechado(nome) && (
        <UsarComClientes anexo={nome} ligado={paraClientes === true} mudar={marcar} />
      )}
    </li>
  )
}

type DasNotas = { nome: string; emGrupo: boolean; rascunho: Rascunho }

function NotasDosAnexos({ nome: quem, emGrupo, rascunho: { anexos, paraClientes } }: DasNotas) {
  const fechados = anexos.filter(({ nome }) => formatoFechado(nome)).map(({ nome }) => nome)
  if (emGrupo)
    return (
      <p className="aviso" role="status">
        Em um grupo elas recebem só o texto. Para mandar arquivos, abra o canal de uma delas.
      </p>
    )
  return (
    <>
      {fechados.length > 0 && (
        <p className="aviso" role="status">
          Ela pode enviar, mas não consegue ler: {fechados.join(', ')}. Para ela ler, {COMO_ELA_LE}
        </p>
      )}
      {fechados.length < anexos.length && (
        <p className="nota" role="status">
          {notaDosClientes(quem, anexos, paraClientes)}
        </p>
      )}
    </>
  )
}
