import { useMemo } from 'react'
import type { NaoLidas } from '#shared/chat'
import { canalDoNumero, MINUTOS_DO_FEED, SLOT_PADRAO } from '#shared/numeros'
import { valeNoNumero } from '#shared/passes'
import type { Passes } from '../pecas/usePasses'
import { BarraDoFeed } from './BarraDoFeed'
import { ComVoce } from './ComVoce'
import { CorpoDaConversa } from './CorpoDaConversa'
import { chaveDoChat, comQuemE } from './contato'
import { Fixadas } from './Fixadas'
import type { Acoes } from './Mensagem'
import { TopoDaConversa } from './TopoDaConversa'
import { useAcoes } from './useAcoes'
import { useConversa } from './useConversa'
import type { Numeros } from './useNumeros'
import { WhatsAppConnect } from './WhatsAppConnect'
import './conversa.css'

type Props = {
  slot: number
  passes: Passes
  numeros: Numeros
  contar: (naoLidas: NaoLidas) => void
}

/** O que chega a um número da empresa, e quem o gestor atende por ele. */
export function CanalDoWhatsApp({ slot, passes, numeros, contar }: Props) {
  const conversa = useConversa(canalDoNumero(slot), contar)
  const { mensagens, rolagem } = conversa
  const { assumir, devolver } = passes
  const daConversa = useAcoes(conversa, rolagem.focarLista)
  const acoes = useMemo(
    (): Acoes => ({
      ...daConversa,
      assumir: (de) => assumir(de.id, slot, comQuemE(de)),
      devolver,
    }),
    [daConversa, slot, assumir, devolver],
  )
  const comVoce = useMemo(() => {
    const daqui = passes.passes.filter((passe) => valeNoNumero(passe, slot))
    return new Set(daqui.map(({ chatId }) => chaveDoChat(chatId)))
  }, [passes.passes, slot])

  function devolverPelaFaixa(chatId: string): void {
    // A linha some com o botão apertado.
    rolagem.focarLista()
    devolver(chatId)
  }
  return (
    <section className="conversa" aria-label="WhatsApp ao vivo">
      <WhatsAppConnect
        slot={slot}
        monitor={numeros.monitor}
        aoLer={numeros.anotar}
        ultimaMensagem={mensagens.at(-1)?.createdAt}
        aoLimpar={conversa.esvaziar}
      />
      <ComVoce
        sabemos={passes.sabemos}
        passes={passes.passes.filter((passe) => (passe.slot ?? SLOT_PADRAO) === slot)}
        devolver={devolverPelaFaixa}
      />
      <Fixadas fixadas={conversa.fixadas} desafixar={acoes.fixar} />
      <TopoDaConversa conversa={conversa} />
      <CorpoDaConversa
        conversa={conversa}
        acoes={acoes}
        comVoce={comVoce}
        vazia={
          // Elas somem com o tempo: dizer "ainda" negaria o que ele viu chegar.
          <p className="secundario">
            Nenhuma mensagem agora. As que chegam ficam aqui por {MINUTOS_DO_FEED} minutos.
          </p>
        }
      />
      <BarraDoFeed
        vazio={mensagens.length === 0}
        aoLimpar={({ naoLidas }) => {
          conversa.esvaziar()
          contar(naoLidas)
        }}
      />
    </section>
  )
}
