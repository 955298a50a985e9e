import { useState } from 'react'
import type { FeedLimpo } from '#shared/chat'
import { MINUTOS_DO_FEED } from '#shared/numeros'
import { Legivel } from '../desenhos/Legivel'
import { avisarFalha, mostrarAviso } from '../pecas/avisos'
import { Botao } from '../pecas/Botao'

type Props = { vazio: boolean; aoLimpar: (limpo: FeedLimpo) => void }

/** O feed é só para ler: o que se faz nele é limpá-lo. */
export function BarraDoFeed({ vazio, aoLimpar }: Props) {
  const [limpando, setLimpando] = useState(false)

  async function limpar(): Promise<void> {
    const quemEspera = await talvim.whatsapp.esperandoResposta().then(quemFicaria, () => NAO_SEI_QUEM_ESPERA)
    const detalhe = quemEspera + O_QUE_SOME
    if (!(await talvim.ui.confirmar('Apagar as mensagens do feed de todos os números?', detalhe))) return
    setLimpando(true)
    const limpo = await talvim.whatsapp.limparFeed().catch(avisarFalha(NAO_LIMPEI))
    setLimpando(false)
    if (!limpo) return
    aoLimpar(limpo)
    if (!limpo.gravouNoDisco) mostrarAviso(NAO_GRAVOU)
  }

  return (
    <footer className="barra barra-feed">
      <p>
        Feed ao vivo dos últimos {MINUTOS_DO_FEED} minutos, só para ler: as respostas das Obrelas estão no
        celular. Para agir, fale com uma Obrela no canal dela ou clique em <Legivel>🙋</Legivel> e atenda você
        mesmo.
      </p>
      <Botao
        className="botao pequeno"
        title="Apaga as mensagens que estão aparecendo aqui (não apaga nada no WhatsApp)"
        travado={limpando || vazio}
        fazer={limpar}
      >
        {limpando ? 'Limpando...' : '🧹 Limpar feed da tela'}
      </Botao>
    </footer>
  )
}

const DEIXE_TERMINAR = 'Para deixar as Obrelas terminarem, cancele e limpe daqui a alguns minutos.\n\n'

const NAO_SEI_QUEM_ESPERA = `Não consegui ver se há clientes esperando resposta; se houver, ninguém mais vai responder a eles. ${DEIXE_TERMINAR}`

function quemFicaria(quantos: number): string {
  if (quantos === 0) return ''
  return quantos === 1
    ? `Um cliente está esperando resposta agora e ficaria sem nenhuma. ${DEIXE_TERMINAR}`
    : `${quantos} clientes estão esperando resposta agora e ficariam sem nenhuma. ${DEIXE_TERMINAR}`
}

const O_QUE_SOME = `Saem deste computador as mensagens do feed de todos os números e os arquivos que chegaram por elas. O que as Obrelas estiverem fazendo agora é interrompido.

As Obrelas também deixam de ver essas mensagens — o feed é o que elas leem. Os recados que elas já te deram continuam nos canais delas.

Isso não apaga nada no seu WhatsApp: só as cópias que estão neste computador.`

const NAO_LIMPEI = 'Não consegui limpar o feed: as mensagens continuam aqui. Tente de novo.'

const NAO_GRAVOU = `Tirei as mensagens da tela, e o disco ainda as guarda. Tento de novo sozinho; se este aviso voltar, escreva para ${CONTATO_DO_SUPORTE}.`
