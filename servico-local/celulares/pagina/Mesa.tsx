/*
 * Lets one person play every side of a WhatsApp conversation: who writes, to which company number,
 * and in a direct chat or a group. The choices are local state, while numbers, groups and messages
 * come from the snapshot in `retrato`. On each render the choices are matched against that
 * snapshot, with a fallback when one no longer exists, and the resulting slot, chat and author
 * feed the `Celular` beside them. Its key joins those three values, so changing any of them mounts
 * a new phone. Actions go out through `fazer`.
 */
import { type FormEvent, useState } from 'react'
import { CAMINHOS } from '#shared/telas'
import type { Pessoa, Retrato } from '../tipos'
import { Celular } from './Celular'
import { Escolha } from './Escolha'
import { FormularioDePessoa } from './FormularioDePessoa'
import {
  CELULAR_DA_EMPRESA,
  chatDa,
  GESTOR,
  nomeDa,
  PRIMEIRA_CLIENTE,
  rotuloDoNumero,
  telefone,
  todasAsPessoas,
} from './pessoas'
import type { Fazer } from './useCelulares'

/** Quem escreve, com qual número da empresa e em que conversa; ao lado, o celular de quem escreve. */
export function Mesa({ retrato, fazer }: { retrato: Retrato; fazer: Fazer }) {
  // People added by hand live only in this state, since the snapshot knows only those who appear
  // in a message.
  const [novas, setNovas] = useState<Pessoa[]>([])
  const [quem, setQuem] = useState(PRIMEIRA_CLIENTE.numero)
  /** No celular dela, a conversa é com quem estava escolhido antes. */
  const [ehAEmpresa, setEhAEmpresa] = useState(false)
  // Holds a slot as text, to match the radio ids. Until it matches a linked number, the first
  // linked one is used.
  const [para, setPara] = useState('')
  /** A posição do grupo, e não o id: o recém-criado só chega no retrato seguinte. */
  const [onde, setOnde] = useState('')
  /** A última fala vista em cada conversa de cada número. */
  const [vistas, setVistas] = useState<Record<string, number>>({})

  // Keeps only numbers that have a phone linked. Rebuilding the object also tells TypeScript that
  // `aparelho` is present from here on.
  const vinculados = retrato.numeros.flatMap(({ aparelho, ...resto }) =>
    aparelho ? [{ ...resto, aparelho }] : [],
  )
  // If the chosen number gets disconnected, the table moves to the first one still linked.
  const empresa = vinculados.find(({ slot }) => String(slot) === para) ?? vinculados[0]
  // This early return has to stay below every `useState`, because React needs the same hooks in
  // the same order on each render.
  if (!empresa) return null

  const { slot, grupos, aparelho } = empresa
  // The company's own phone is left out because it is added to the list as a separate option with
  // the same id.
  const pessoas = todasAsPessoas(novas, retrato.falas).filter(({ numero }) => numero !== aparelho.numero)
  const pessoa = pessoas.find(({ numero }) => numero === quem) ?? PRIMEIRA_CLIENTE
  // No author means the company is the one writing, the same convention the messages follow.
  const autor = ehAEmpresa ? undefined : pessoa
  // The empty text must be tested first: `Number('')` is 0 and would open the first group instead
  // of the direct chat. A position past the end gives undefined, which also means the direct chat.
  const grupo = onde === '' ? undefined : grupos[Number(onde)]
  const chat = grupo?.id ?? chatDa(pessoa)
  const falasDe = (um: string) => retrato.falas.filter((fala) => fala.slot === slot && fala.chat === um)
  const ultimaVista = (um: string) => vistas[`${slot}|${um}`] ?? 0
  // Counts only what the company said after the last message seen. With 7 as the last seen and
  // company messages 6, 8 and 9, the result is 2.
  const naoLidas = (um: string) =>
    falasDe(um).filter(({ id, autor }) => !autor && id > ultimaVista(um)).length

  const ultima = falasDe(chat).at(-1)?.id ?? 0
  // Sets state during the render, so React renders again at once. The comparison stops the loop:
  // on the next pass the last message equals the last one seen. While the company's phone is open
  // nothing is marked, since the person has not looked at the chat.
  if (!ehAEmpresa && ultima > ultimaVista(chat)) setVistas({ ...vistas, [`${slot}|${chat}`]: ultima })

  // Choosing the company leaves `quem` as it was, because that person becomes the other side of
  // the conversation.
  const escolherQuem = (numero: string) => {
    setEhAEmpresa(numero === aparelho.numero)
    if (numero !== aparelho.numero) setQuem(numero)
  }
  const acrescentar = (nova: Pessoa) => {
    setNovas([...novas, nova])
    escolherQuem(nova.numero)
  }
  // Group positions belong to one number, so changing the number goes back to the direct chat.
  const escolherNumero = (numero: string) => {
    setPara(numero)
    setOnde('')
  }
  // The new group is expected at the end of the list: with two groups, at 0 and 1, it selects '2'.
  // Until a snapshot brings it, that position is empty and the direct chat stays on screen.
  const criarGrupo = async (nome: string) => {
    if (await fazer({ gesto: 'criarGrupo', slot, nome })) setOnde(String(grupos.length))
  }

  return (
    <div className="mesa">
      <div className="escolhas">
        <Escolha
          titulo="Quem escreve"
          opcoes={[
            ...pessoas.map((uma) => ({
              id: uma.numero,
              nome: nomeDa(uma),
              detalhe: telefone(uma) + (uma.numero === GESTOR.numero ? ' · você, o gestor' : ''),
              naoLidas: naoLidas(chatDa(uma)),
            })),
            {
              id: aparelho.numero,
              nome: CELULAR_DA_EMPRESA,
              detalhe: grupo ? `em ${grupo.nome}` : `para ${nomeDa(pessoa)}`,
            },
          ]}
          escolhida={ehAEmpresa ? aparelho.numero : pessoa.numero}
          aoEscolher={escolherQuem}
        >
          {autor?.numero === GESTOR.numero && (
            <p>
              O Talvim só reconhece o gestor pelo telefone cadastrado em {CAMINHOS.gestor}. Comece a mensagem,
              ou o áudio, pelo nome de uma Obrela.
            </p>
          )}
          <details>
            <summary>Outra pessoa</summary>
            <FormularioDePessoa botao="Acrescentar" aoEnviar={acrescentar} />
          </details>
        </Escolha>
        <Escolha
          titulo="Número da empresa"
          opcoes={vinculados.map((um) => ({
            id: String(um.slot),
            nome: rotuloDoNumero(um.slot),
            detalhe: telefone(um.aparelho),
          }))}
          escolhida={String(slot)}
          aoEscolher={escolherNumero}
        >
          <button type="button" className="discreto" onClick={() => fazer({ gesto: 'desvincular', slot })}>
            Desconectar pelo celular da empresa
          </button>
        </Escolha>
        <Escolha
          titulo="Onde"
          opcoes={[
            { id: '', nome: 'Conversa direta' },
            ...grupos.map(({ id, nome }, posicao) => ({
              id: String(posicao),
              nome,
              detalhe: 'grupo',
              naoLidas: naoLidas(id),
            })),
          ]}
          escolhida={grupo ? onde : ''}
          aoEscolher={setOnde}
        >
          {grupo && (
            <p>
              Em um grupo, a Obrela responde a quem começa pelo nome dela, como em “Lia, …”, ou se as ordens
              dela falam de grupos.
            </p>
          )}
          <NovoGrupo aoCriar={criarGrupo} />
        </Escolha>
      </div>
      <Celular
        key={`${slot}|${chat}|${autor?.numero}`}
        pessoa={autor}
        outro={ehAEmpresa ? pessoa : aparelho}
        grupo={grupo?.nome}
        falas={falasDe(chat)}
        aplicativoLigado={retrato.aplicativoLigado}
        aoEnviar={(escrito) => fazer({ gesto: 'escrever', slot, chat, autor, ...escrito })}
      />
    </div>
  )
}

/**
 * The name is read and the form cleared without waiting for the group to be created, as
 * `currentTarget` is only valid during the event.
 */
function NovoGrupo({ aoCriar }: { aoCriar: (nome: string) => void }) {
  const criar = (evento: FormEvent<HTMLFormElement>) => {
    evento.preventDefault()
    aoCriar(String(new FormData(evento.currentTarget).get('nome')))
    evento.currentTarget.reset()
  }
  return (
    <details>
      <summary>Novo grupo</summary>
      <form className="campos" onSubmit={criar}>
        <label>
          Nome do grupo
          <input name="nome" required autoComplete="off" />
        </label>
        <button type="submit">Criar</button>
      </form>
    </details>
  )
}
