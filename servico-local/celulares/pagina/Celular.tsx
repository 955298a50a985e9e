import type { Escrito, FalaNaPagina, Pessoa } from '../tipos'
import { CELULAR_DA_EMPRESA, nomeDa, telefone } from './pessoas'
import { Teclado } from './Teclado'

type Props = {
  /** Sem ela, o celular é o da empresa. */
  pessoa: Pessoa | undefined
  /** Quem está do outro lado da conversa. */
  outro: Pessoa
  grupo: string | undefined
  falas: FalaNaPagina[]
  aplicativoLigado: boolean
  aoEnviar: (escrito: Escrito) => Promise<boolean>
}

const COMO_SER_RESPONDIDO =
  'Para ser respondido, é preciso uma Obrela com ordens permanentes e trabalhando: no horário dela, ou porque você clicou em Iniciar trabalho.'
const NEGRITO = /(?<!\S)\*([^*\n]+)\*/

export function Celular({ pessoa, outro, grupo, falas, aplicativoLigado, aoEnviar }: Props) {
  const titulo = pessoa ? `Celular de ${nomeDa(pessoa)}` : CELULAR_DA_EMPRESA
  return (
    <section className="celular" aria-label={titulo}>
      <header>
        <small>{titulo}</small>
        <h2>{grupo ?? (outro.nome || telefone(outro))}</h2>
      </header>
      {!aplicativoLigado && (
        <p className="aviso">
          O Talvim não está ligado a esta conta agora: a mensagem pode ficar sem resposta.
        </p>
      )}
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: é pelo foco que o teclado rola a conversa. */}
      <div className="conversa" role="log" aria-label="Conversa" tabIndex={0}>
        <div>
          {falas.length === 0 && (
            <p className="vazia">Nenhuma mensagem ainda. {pessoa && COMO_SER_RESPONDIDO}</p>
          )}
          {falas.map((fala) => (
            <Balao
              key={fala.id}
              fala={fala}
              minha={fala.autor?.numero === pessoa?.numero}
              autor={grupo && nomeDa(fala.autor ?? outro)}
            />
          ))}
        </div>
      </div>
      <Teclado aoEnviar={aoEnviar} />
    </section>
  )
}

function Balao({ fala, minha, autor }: { fala: FalaNaPagina; minha: boolean; autor: string | undefined }) {
  const { texto, audio, arquivo, em } = fala
  return (
    <div className={minha ? 'balao minha' : 'balao'}>
      {autor && !minha && <bdi className="autor">{autor}</bdi>}
      {arquivo && (
        <a href={arquivo.endereco} download={arquivo.nome}>
          {arquivo.ehImagem ? <img src={arquivo.endereco} alt={arquivo.nome} /> : `📄 ${arquivo.nome}`}
        </a>
      )}
      {audio && <i>🎤 {audio}</i>}
      {texto && <p>{comNegrito(texto)}</p>}
      <time dateTime={em}>{new Date(em).toLocaleTimeString('pt-BR', { timeStyle: 'short' })}</time>
    </div>
  )
}

const comNegrito = (texto: string) =>
  texto.split(NEGRITO).map((trecho, posicao) => (posicao % 2 ? <b key={posicao}>{trecho}</b> : trecho))
