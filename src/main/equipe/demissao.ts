import { deixarAFila } from '#main/agents/entradas/whatsapp/fila'
import { CONTATO_DO_SUPORTE } from '#main/base/ajustes'
import { semFalhar } from '#main/base/erros'
import { semEsperar } from '#main/base/sem-esperar'
import { tirarDasCriadoras } from '#main/conexoes/registro/equipe'
import { cancelarColeta } from '#main/conexoes/senha/coleta'
import { conferirDecisoes } from '#main/decisoes/validade'
import { buscarCatalogo } from '#main/integrations/catalogo'
import { apagarParticao } from '#main/navegador/janelas'
import { store } from '#main/store/store'
import { confirmar } from '#main/tela/confirmacao'
import { avisarTela } from '#main/tela/janela-principal'
import { notify } from '#main/tela/notificacoes'
import { type Ant, nomeDaObrela } from '#shared/obrelas'
import { CAMINHOS, TELAS } from '#shared/telas'
import { apagarOQueEleMandou } from './do-gestor'
import { excecaoManual, getRuntime, largarTudo, runtimes } from './runtimes'

const O_MENU_PAROU = `O menu de atendimento que ela assinava parou de responder aos clientes: escolha outra Obrela em "Quem atende", em ${CAMINHOS.atendimento}.`

type OQueFica = { mensagens: number; temResumo: boolean }

/** Responde a equipe como ficou; quem ainda está no catálogo pode ser contratada de novo. */
export async function demitir(id: string): Promise<Ant[]> {
  const ant = store.getAnt(id)
  if (!ant) return store.listAnts()
  const catalogo = await buscarCatalogo()
  // Sem resposta do serviço não se sabe, e na dúvida ninguém sai de vez.
  const estaNoCatalogo = catalogo?.some((publicada) => publicada.id === id) ?? true
  if (!estaNoCatalogo && !(await confirmarDemissaoDeVez(ant))) return store.listAnts()

  apagarOQueEleMandou({ antId: id })
  const { conversas = [], comecadas = [] } = runtimes.get(id) ?? {}
  const noMeio = [...comecadas]
  pararDeTrabalhar(id)
  cancelarColeta(id, `${nomeDaObrela(ant)} saiu da equipe antes de você informar a senha.`)
  semFalhar(
    () => tirarDasCriadoras(id),
    '[equipe] não consegui tirar a demitida da lista de quem cria conexão:',
  )
  const antes = oQueFica(id)
  const assinavaOMenu = store
    .getConfigAtendimento()
    .roteiros.some(({ ativo, obrelaId }) => ativo && obrelaId === id)
  const demitida = store.dispensar(id, estaNoCatalogo)
  conferirDecisoes()
  // Contratada de novo, ela ainda conhece os clientes.
  if (estaNoCatalogo) {
    for (const [chave, linhas] of conversas) getRuntime(id).conversas.set(chave, linhas)
    for (const [chave, comecada] of noMeio) getRuntime(id).comecadas.set(chave, comecada)
  } else semEsperar(apagarParticao(id), '[navegador] não apaguei os logins de quem saiu de vez:')
  avisarTela('talvim:antsChanged')
  const perdido = oQueSePerdeu(antes, oQueFica(id))
  if (perdido) avisarQueSePerdeu(ant, perdido)
  else if (demitida)
    notify(
      // O título de quando é contratada: a notícia de que voltou toma o lugar desta.
      `Sua equipe: ${nomeDaObrela(ant)}`,
      `${nomeDaObrela(ant)} saiu da sua equipe. A conversa de vocês e o que ela lembra ficaram salvos.${assinavaOMenu ? ` ${O_MENU_PAROU}` : ''}`,
    )
  return store.listAnts()
}

/** Interrompida antes de sair da lista: depois ninguém mais a alcança, e ela seguiria atendendo. */
function pararDeTrabalhar(id: string): void {
  const runtime = runtimes.get(id)
  if (runtime) {
    deixarAFila(runtime)
    largarTudo(runtime, 'demissao')
    // Os pedidos que esperavam a vez ainda leem este registro.
    runtime.atualizarAnt({ ...runtime.ant, hired: false })
  }
  runtimes.delete(id)
  excecaoManual.delete(id)
}

function confirmarDemissaoDeVez(ant: Ant): Promise<boolean> {
  const nome = nomeDaObrela(ant)
  return confirmar(`Demitir ${nome} de vez`, {
    titulo: 'Demitir de vez',
    mensagem: `${nome} não está mais no catálogo do Talvim.`,
    detalhe: oQueADemissaoLeva(nome, oQueFica(ant.id).mensagens),
    tipo: 'aviso',
  })
}

function oQueADemissaoLeva(nome: string, mensagens: number): string {
  const quantas = mensagens === 1 ? '1 mensagem' : `${mensagens} mensagens`
  return [
    `Demitir agora tira ${nome} da sua lista de vez — ela não vai aparecer no ${TELAS.book} para você contratar de novo.`,
    mensagens > 0 &&
      `A conversa de vocês (${quantas}) deixa de aparecer no ${TELAS.obreleiro} junto com ela.`,
    'Os relatórios do que ela fez continuam guardados. As ordens permanentes que você escreveu saem com ela: copie antes o que quiser manter.',
  ]
    .filter(Boolean)
    .join('\n\n')
}

const oQueFica = (id: string): OQueFica => ({
  mensagens: store.listMessages(id).length,
  temResumo: store.getResumo(id) !== null,
})

/** Confere a promessa feita na tela; vazio quando ela foi cumprida. */
function oQueSePerdeu(antes: OQueFica, depois: OQueFica): string {
  const mensagens = Math.max(0, antes.mensagens - depois.mensagens)
  const perdeuResumo = antes.temResumo && !depois.temResumo
  if (mensagens === 0 && !perdeuResumo) return ''
  return `${mensagens} mensagem(ns)${perdeuResumo ? ' e a memória consolidada dela' : ''}`
}

function avisarQueSePerdeu(ant: Ant, perdido: string): void {
  const nome = nomeDaObrela(ant)
  console.error(`[equipe] demitir ${ant.id} apagou o que o diálogo promete guardar: ${perdido}`)
  const resumo = `Demitir ${nome} apagou ${perdido} — a confirmação na tela promete que isso fica salvo.`
  store.relatar('sistema', 'erro', 'ninguem', resumo)
  notify(
    'A demissão apagou mais do que eu avisei',
    `Prometi que a conversa de ${nome} continuaria salva, mas ${perdido} saiu deste computador. Isto é defeito nosso, não escolha sua — me avise (${CONTATO_DO_SUPORTE}).`,
  )
}
