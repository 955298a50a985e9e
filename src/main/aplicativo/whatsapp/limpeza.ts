import { esquecerConversasDasMarcas } from '#main/agents/origens/registro-de-origens'
import { CONTATO_DO_SUPORTE } from '#main/base/ajustes'
import { semEsperar } from '#main/base/sem-esperar'
import { contarQuemFicouNoMeio } from '#main/chegada/em-aberto'
import { largarOQueEsperaAVez } from '#main/chegada/limpezas'
import { esquecerMensagensVistas } from '#main/chegada/vistas'
import { largarDecisoes } from '#main/decisoes/validade'
import { apagarRecebidos } from '#main/entregas/recebidos'
import { descartarAtendimentosDoNumero, descartarWhatsAppEmAndamento } from '#main/equipe/descarte'
import { apagarOQueEleMandou } from '#main/equipe/do-gestor'
import { descartarBacklog } from '#main/integrations/relay'
import type { MotivoDoEsquecimento } from '#main/store/retencao/retencao'
import { store } from '#main/store/store'
import { avisarTela } from '#main/tela/janela-principal'
import { notify, revogarNotificacoes } from '#main/tela/notificacoes'
import { avisarPassesMudaram } from '#main/whatsapp/passes'
import type { Atendentes } from '#shared/canais'
import type { ContagemDoEsquecimento, FeedLimpo } from '#shared/chat'
import { canalDoNumero } from '#shared/numeros'
import { type AlcanceDaLimpeza, linhaDaLimpeza } from './textos'

const NAO_GRAVEI = `O disco está cheio, ou o antivírus segura o arquivo. Tento de novo sozinho; se o aviso voltar, escreva para ${CONTATO_DO_SUPORTE}.`

/** O mesmo motivo em dois alcances: limpar a tela não faz a equipe esquecer ninguém. */
export const canaisDaLimpeza = {
  'whatsapp:limparFeed': () => limparFeedLocalDoWhatsApp('pedido-do-gestor', 'so-o-feed'),
  // Sem tela que o peça: esquece os contatos sem desconectar o celular.
  'whatsapp:esquecerTerceiros': async () => {
    const limpo = limparFeedLocalDoWhatsApp('pedido-do-gestor', 'feed-e-copias')
    return { ...limpo, gravouNoDisco: (await limparRelatoriosAntigos()) && limpo.gravouNoDisco }
  },
} satisfies Atendentes

/** Antes de dizer ao gestor que algo saiu. O que o disco recusa é tentado de novo, e ele sabe. */
export async function limparRelatoriosAntigos(): Promise<boolean> {
  // O estado que não gravou já foi avisado.
  const estadoGravado = store.estadoDaGravacao().gravado
  const limpos = await store.terminarNosMeses()
  if (estadoGravado && !limpos) notify('Limpei na tela, mas não no disco', NAO_GRAVEI)
  return limpos
}

/** Primeiro para o que ainda poderia escrever, depois apaga. Sem nenhuma espera: nada chega no meio. */
export function limparFeedLocalDoWhatsApp(
  motivo: MotivoDoEsquecimento,
  alcance: AlcanceDaLimpeza,
): FeedLimpo {
  // Quem só limpa a tela continua com os mesmos clientes: a próxima queda perderia mensagens, e a que o serviço
  // repetisse seria respondida outra vez.
  if (alcance === 'feed-e-copias') {
    descartarBacklog()
    esquecerMensagensVistas()
    largarDecisoes('limpeza')
  }
  largarOQueEsperaAVez()
  descartarWhatsAppEmAndamento()
  const removidas = store.limparFeedWhatsApp(() => true)
  const arquivos = apagarRecebidos()
  if (motivo !== 'pedido-do-gestor') {
    apagarOQueEleMandou()
    esquecerDeOndeVieramOsArquivos(motivo)
  }
  const notificacoes = revogarNotificacoes()
  const terceiros = alcance === 'feed-e-copias' ? apagarAsCopias(motivo) : null
  contarQuemFicouNoMeio(terceiros ? 'O celular do número principal mudou' : 'Você limpou o feed')
  console.log(linhaDaLimpeza({ motivo, alcance, removidas, arquivos, terceiros, notificacoes }))

  avisarTela('talvim:feedEncolheu')
  if (terceiros) {
    avisarTela('talvim:antsChanged')
    avisarPassesMudaram()
  }
  return { removidas, naoLidas: store.naoLidas(), terceiros, gravouNoDisco: conferirODisco() }
}

/** Senão quem os responderia seria o próximo celular vinculado a este slot. Os outros números seguem atendendo. */
export function largarOsClientesDoNumero(slot: number): void {
  largarOQueEsperaAVez(slot)
  descartarAtendimentosDoNumero(slot)
  largarDecisoes('sem-numero', slot)
}

export function limparNumeroExtra(slot: number): void {
  largarOsClientesDoNumero(slot)
  apagarOQueEleMandou({ slot })
  store.limparCanal(canalDoNumero(slot))
  esquecerDeOndeVieramOsArquivos('desconexao')
  revogarNotificacoes()
  avisarTela('talvim:feedEncolheu')
}

function esquecerDeOndeVieramOsArquivos(motivo: MotivoDoEsquecimento): void {
  const relatar = (marcas: number) => {
    if (marcas > 0)
      console.log(`[origens] ${motivo}: ${marcas} marca(s) de arquivo esqueceram a conversa de origem`)
  }
  semEsperar(esquecerConversasDasMarcas().then(relatar), '[origens] as marcas não esqueceram as conversas:')
}

function apagarAsCopias(motivo: MotivoDoEsquecimento): ContagemDoEsquecimento | null {
  try {
    return store.esquecerConteudoDeTerceiros(motivo)
  } catch (erro) {
    console.error('[whatsapp] não consegui apagar as cópias de conteúdo de terceiro:', erro)
    notify(
      'Não consegui apagar tudo',
      `O feed saiu, mas não o que as Obrelas guardaram dele. Tente desconectar de novo; se insistir, escreva para ${CONTATO_DO_SUPORTE}.`,
    )
    return null
  }
}

function conferirODisco(): boolean {
  const { gravado, erro } = store.estadoDaGravacao()
  if (gravado) return true
  console.error(
    '[whatsapp] a limpeza saiu da memória mas NÃO chegou ao disco:',
    erro ?? 'motivo desconhecido',
  )
  notify('Limpei na tela, mas não no disco', NAO_GRAVEI)
  return false
}
