import { useState } from 'react'
import type { ClienteSemResposta } from '#shared/mensagens'
import { CONTROLES } from '#shared/telas'
import { cortar } from '../formatos/cortar'
import { quandoCurto } from '../formatos/tempo'
import { avisarFalha } from '../pecas/avisos'
import { Botao } from '../pecas/Botao'
import { Dobra } from '../pecas/Dobra'
import { useLeitura } from '../pecas/useLeitura'
import { usePasses } from '../pecas/usePasses'
import './quem-espera.css'

const TETO_A_VISTA = 5
/** Um áudio ou uma lista comprida empurraria os outros clientes para fora da janela. */
const LETRAS_A_VISTA = 200
const LINHAS_A_VISTA = 4

type Gestos = {
  assumir: (cliente: ClienteSemResposta) => void
  devolver: (cliente: ClienteSemResposta) => void
  jaRespondi: (clientes: ClienteSemResposta[]) => void
}
type Props = Gestos & { clientes: ClienteSemResposta[] }

/** Todos os que esperam por ele, seja qual for a Obrela. Os botões somem com a linha de quem sai. */
export function QuemEspera({ focarTitulo }: { focarTitulo: () => void }) {
  const { valor = [], reler } = useLeitura({
    ler: talvim.whatsapp.semResposta,
    relerCom: talvim.on.antsChanged,
    // Quem leu o menu só entra na lista quando para de escrever.
    aCada: 60_000,
    rastro: '[clientes] não consegui ler quem espera por ele',
  })
  const passes = usePasses()
  const gestos: Gestos = {
    assumir: ({ chatId, slot, nome }) => void passes.assumir(chatId, slot, nome),
    devolver: ({ chatId }) => {
      focarTitulo()
      passes.devolver(chatId)
    },
    jaRespondi: (clientes) => {
      focarTitulo()
      void talvim.whatsapp
        .jaRespondi(clientes.map(({ id }) => id))
        .then(reler, avisarFalha('Não consegui guardar isso. Tente de novo.'))
    },
  }
  // O aviso fala do mais novo, e entre os antigos há quem ele já respondeu sem dizer.
  const clientes = valor.toReversed()
  const esperam = clientes.filter(({ quieta }) => !quieta)
  const quietos = clientes.filter(({ quieta }) => quieta)
  return (
    <>
      {esperam.length > 0 && (
        <section className="cartao quem-espera" aria-label="Quem espera por você">
          <h2>
            {esperam.length === 1 ? '1 pessoa espera por você' : `${esperam.length} pessoas esperam por você`}
          </h2>
          <p className="nota">Respondeu pelo celular da empresa? Clique em "Já respondi".</p>
          <Lista clientes={esperam} {...gestos} />
        </section>
      )}
      {quietos.length > 0 && (
        <section aria-label="Quem não escolheu nada no menu">
          <Dobra
            titulo={
              quietos.length === 1
                ? '1 pessoa leu o menu e não escolheu nada'
                : `${quietos.length} pessoas leram o menu e não escolheram nada`
            }
          >
            <Lista clientes={quietos} {...gestos} />
          </Dobra>
        </section>
      )}
    </>
  )
}

function Lista({ clientes, ...gestos }: Props) {
  const [todos, setTodos] = useState(false)
  const escondidos = clientes.length - TETO_A_VISTA
  // Um clique errado tiraria da vista todos os que ainda esperam.
  async function jaRespondiATodos(): Promise<void> {
    const pergunta = `Você já respondeu às ${clientes.length} pessoas?`
    if (await talvim.ui.confirmar(pergunta, 'Elas saem da lista de quem espera por você.'))
      gestos.jaRespondi(clientes)
  }
  return (
    <div className="quem-espera-lista">
      <ul className="painel-linhas">
        {clientes.slice(0, todos ? undefined : TETO_A_VISTA).map((cliente) => (
          <Linha key={cliente.id} cliente={cliente} {...gestos} />
        ))}
      </ul>
      {clientes.length > 1 && (
        <p className="botoes">
          {escondidos > 0 && (
            <button type="button" className="link" aria-expanded={todos} onClick={() => setTodos(!todos)}>
              {todos ? 'Ver menos' : `Ver mais ${escondidos}`}
            </button>
          )}
          <Botao className="link" fazer={jaRespondiATodos}>
            Já respondi a todos
          </Botao>
        </p>
      )}
    </div>
  )
}

function Linha({ cliente, assumir, devolver, jaRespondi }: Gestos & { cliente: ClienteSemResposta }) {
  const { nome, emGrupo, numero, desde, porque, comVoceAte } = cliente
  return (
    <li>
      <div className="painel-item">
        <p>
          <strong>{nome}</strong>{' '}
          <span className="secundario">
            desde {quandoCurto(desde)}
            {numero && ` · ${numero}`}
          </span>
        </p>
        <OQueQuer {...cliente} />
        <p className="secundario">
          {comVoceAte ? `A conversa está com você, e volta às Obrelas ${quandoCurto(comVoceAte)}.` : porque}
        </p>
      </div>
      <div className="painel-acoes">
        {!emGrupo && (
          <Botao
            aria-label={`${comVoceAte ? 'Devolver' : 'Assumir'} a conversa de ${nome}`}
            fazer={() => (comVoceAte ? devolver : assumir)(cliente)}
          >
            {comVoceAte ? `↩️ ${CONTROLES.devolver}` : `🙋 ${CONTROLES.assumir}`}
          </Botao>
        )}
        <Botao className="link" aria-label={`Já respondi a ${nome}`} fazer={() => jaRespondi([cliente])}>
          Já respondi
        </Botao>
      </div>
    </li>
  )
}

function OQueQuer({ assunto, escreveu, leiaNoCelular }: ClienteSemResposta) {
  const [inteiro, setInteiro] = useState(false)
  const tudo = [...(assunto ? [assunto] : []), ...escreveu.map((texto) => `“${texto}”`)].join('\n')
  const comeco = cortar(tudo.split('\n').slice(0, LINHAS_A_VISTA).join('\n'), LETRAS_A_VISTA)
  return (
    <>
      {tudo && <p className="quem-espera-texto">{inteiro ? tudo : comeco}</p>}
      {comeco !== tudo && (
        <button type="button" className="link" aria-expanded={inteiro} onClick={() => setInteiro(!inteiro)}>
          {inteiro ? 'Ver menos' : 'Ler inteiro'}
        </button>
      )}
      {leiaNoCelular && <p>Leia tudo no celular da empresa.</p>}
    </>
  )
}
