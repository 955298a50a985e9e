import { useId } from 'react'
import { podeResponderWhatsApp } from '#shared/acessos'
import type { GrupoGuardadoNaTela } from '#shared/grupos'
import { type Ant, nomeDaObrela } from '#shared/obrelas'
import { ACESSOS, CONTROLES } from '#shared/telas'
import { numero } from '../formatos/digitos'
import { diaCurto } from '../formatos/tempo'
import { Botao } from '../pecas/Botao'
import { Cartao } from '../pecas/Cartao'
import { Falha } from '../pecas/Lido'
import { useGestos } from '../pecas/useGestos'
import { useLeitura } from '../pecas/useLeitura'

const RESPONDE = 'ela responde no grupo o que já foi respondido ali'
const SO_GUARDA = `ela só guarda: para responder ali, falta “${ACESSOS.responder}” no número`

type Props = { ant: Ant; aoSairDaLista: () => void }

/** Os grupos do WhatsApp cujo histórico ela guarda; quem manda começar é o gestor, conversando com ela. */
export function GruposGuardados({ ant, aoSairDaLista }: Props) {
  const { grupos, falhou, reler, ocupado, parar } = useGruposGuardados({ ant, aoSairDaLista })
  return (
    <>
      {falhou && <Falha tentarDeNovo={reler}>Não consegui ler quais grupos ela está guardando.</Falha>}
      {grupos.length > 0 && (
        <Cartao
          embutido
          nivel={3}
          titulo={`Grupos que a ${nomeDaObrela(ant)} está guardando`}
          etiqueta={podeResponderWhatsApp(ant) ? RESPONDE : SO_GUARDA}
        >
          <ul className="painel-linhas">
            {grupos.map((grupo) => (
              <Grupo key={grupo.chatId} grupo={grupo} ocupado={ocupado} parar={parar} />
            ))}
          </ul>
        </Cartao>
      )}
    </>
  )
}

function useGruposGuardados({ ant, aoSairDaLista }: Props) {
  const { valor, falhou, reler } = useLeitura({
    ler: talvim.gruposGuardados.listar,
    rastro: '[equipe] não consegui ler os grupos guardados',
  })
  const { ocupado, fazer } = useGestos(reler)

  const parar = (chatId: string, apagar: boolean) =>
    fazer('parar', 'Não consegui parar de guardar o grupo.', async () => {
      if ((await talvim.gruposGuardados.parar(chatId, apagar)).ok) aoSairDaLista()
    })
  return { grupos: valor?.filter(({ obrelaId }) => obrelaId === ant.id) ?? [], falhou, reler, ocupado, parar }
}

type PropsDoGrupo = {
  grupo: GrupoGuardadoNaTela
  ocupado: boolean
  parar: (chatId: string, apagar: boolean) => unknown
}

function Grupo({ grupo: { chatId, nome, linhas, desde }, ocupado, parar }: PropsDoGrupo) {
  const idDoNome = useId()
  return (
    <li>
      <span className="painel-item">
        <strong id={idDoNome}>{nome}</strong> — {linhas === 1 ? '1 mensagem' : `${numero(linhas)} mensagens`}{' '}
        desde {diaCurto(desde)}
      </span>
      <span className="painel-acoes">
        <Botao
          className="link"
          title="Ela para de guardar. O que já foi guardado continua no computador."
          aria-describedby={idDoNome}
          travado={ocupado}
          fazer={() => parar(chatId, false)}
        >
          Parar
        </Botao>
        <Botao
          className="link perigo"
          title="Para de guardar e apaga do computador o que já foi guardado."
          aria-describedby={idDoNome}
          travado={ocupado}
          fazer={() => parar(chatId, true)}
        >
          {CONTROLES.pararEApagar}
        </Botao>
      </span>
    </li>
  )
}
