import { useState } from 'react'
import type { ClienteSemResposta } from '#shared/mensagens'
import { CONTROLES } from '#shared/telas'
import { cortar } from '../formatos/cortar'
import { quandoCurto } from '../formatos/tempo'
import { Botao } from '../pecas/Botao'
import { Dobra } from '../pecas/Dobra'
import '../pecas/linhas.css'

const TETO_A_VISTA = 4
/** Um áudio ou uma lista comprida empurraria os outros clientes para fora da janela. */
const LETRAS_A_VISTA = 300
const LINHAS_A_VISTA = 8

export type GestosComQuemEspera = {
  assumir: (cliente: ClienteSemResposta) => void
  jaRespondi: (clientes: ClienteSemResposta[]) => void
}
type Props = GestosComQuemEspera & { clientes: ClienteSemResposta[] }

/** Quem escreveu e ninguém respondeu, até alguém cuidar disso. */
export function SemResposta({ clientes, ...gestos }: Props) {
  // Um clique errado tiraria da vista todos os que ainda esperam.
  async function jaRespondiATodos(): Promise<void> {
    const pergunta = `Você já respondeu aos ${clientes.length} clientes?`
    if (await talvim.ui.confirmar(pergunta, 'Eles saem da lista de quem ficou sem resposta.'))
      gestos.jaRespondi(clientes)
  }
  const porques = [...new Set(clientes.map(({ porque }) => porque))]
  return (
    <section className="sem-resposta obrela-esperam" aria-label="Clientes sem resposta">
      <strong>{titulo(clientes)}</strong>
      {porques.map((porque) => {
        const deles = clientes.filter((cliente) => cliente.porque === porque)
        const escondidos = deles.slice(TETO_A_VISTA)
        return (
          <div key={porque}>
            <p>{porque}</p>
            <Lista clientes={deles.slice(0, TETO_A_VISTA)} {...gestos} />
            {escondidos.length > 0 && (
              <Dobra
                titulo={escondidos.length === 1 ? 'Mais 1 cliente' : `Mais ${escondidos.length} clientes`}
              >
                <Lista clientes={escondidos} {...gestos} />
              </Dobra>
            )}
          </div>
        )
      })}
      {clientes.length > 1 && (
        <Botao className="link" fazer={jaRespondiATodos}>
          Já respondi a todos
        </Botao>
      )}
    </section>
  )
}

/** Ainda podem escolher, e por isso não há um alarme. */
export function NaoEscolheram({ clientes, ...gestos }: Props) {
  const quantos =
    clientes.length === 1
      ? '1 cliente escreveu e não escolheu'
      : `${clientes.length} clientes escreveram e não escolheram`
  return (
    <section className="obrela-quietos" aria-label="Clientes que não escolheram nada no menu">
      <Dobra titulo={`${quantos} nada no menu: leia no celular da empresa`}>
        <Lista clientes={clientes} {...gestos} />
      </Dobra>
    </section>
  )
}

function titulo(clientes: ClienteSemResposta[]): string {
  const um = clientes.length === 1
  if (clientes.every(({ aConferir }) => aConferir))
    return um ? '1 cliente a conferir' : `${clientes.length} clientes a conferir`
  return um ? '1 cliente sem resposta' : `${clientes.length} clientes sem resposta`
}

function Lista({ clientes, assumir, jaRespondi }: Props) {
  return (
    <ul className="painel-linhas">
      {clientes.map((cliente) => {
        const { id, nome, emGrupo, numero, chegouEm, escritaEm, assunto } = cliente
        return (
          <li key={id}>
            <span className="painel-item">
              <strong>{nome}</strong>{' '}
              <span className="secundario">
                escreveu {quandoCurto(escritaEm ?? chegouEm)}
                {numero && ` no número "${numero}"`}
                {escritaEm && ` · só chegou ${quandoCurto(chegouEm)}`}
              </span>
              {assunto && <span className="obrela-assunto">{assunto}</span>}
              <OQueEscreveu {...cliente} />
            </span>
            <span className="painel-acoes">
              {!emGrupo && (
                <Botao aria-label={`Assumir a conversa de ${nome}`} fazer={() => assumir(cliente)}>
                  🙋 {CONTROLES.assumir}
                </Botao>
              )}
              <Botao
                className="link"
                aria-label={`Já respondi a ${nome}`}
                fazer={() => jaRespondi([cliente])}
              >
                Já respondi
              </Botao>
            </span>
          </li>
        )
      })}
    </ul>
  )
}

function OQueEscreveu({ escreveu, escreveuAntes }: ClienteSemResposta) {
  const [inteiro, setInteiro] = useState(false)
  const tudo = escreveu.map((texto) => `“${texto}”`).join('\n')
  const comeco = cortar(tudo.split('\n').slice(0, LINHAS_A_VISTA).join('\n'), LETRAS_A_VISTA)
  return (
    <>
      {escreveuAntes && (
        <span className="obrela-assunto secundario">
          Antes disto escreveu mais: leia no celular da empresa.
        </span>
      )}
      {tudo && <span className="obrela-escreveu">{inteiro ? tudo : comeco}</span>}
      {comeco !== tudo && (
        <button type="button" className="link" aria-expanded={inteiro} onClick={() => setInteiro(!inteiro)}>
          {inteiro ? 'Ver menos' : 'Ler inteiro'}
        </button>
      )}
    </>
  )
}
