import { atenderOGestorNoGrupo } from '#main/agents/entradas/colega'
import { handleManagerMessage } from '#main/agents/entradas/gestor'
import { eleEscreveu } from '#main/agents/execucao/novidades'
import { dividirPedido } from '#main/agents/origens/pedido-ao-grupo'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { semEsperar } from '#main/base/sem-esperar'
import { ultimaParte } from '#main/caminhos/caminhos'
import { postarNoGrupo } from '#main/colonia/conversa-entre-obrelas'
import { abrirTurnoDoGestor, coletas, fecharTurnoDoGestor } from '#main/conexoes/senha/coleta'
import { receberCredencialDoGestor } from '#main/conexoes/senha/resposta'
import { decidir, deixarDeFora, naoPerguntarMais } from '#main/decisoes/decidir'
import { mensagemCom, mudarDecisao } from '#main/decisoes/mostrar'
import { tudoOQueEspera } from '#main/decisoes/no-celular'
import { apagarAnexos, ehAnexoNosso, salvarAnexos } from '#main/entregas/anexos'
import { usarComClientes } from '#main/entregas/anexos-dos-clientes'
import { garantirPastasDoCanal, gruposExistentes } from '#main/entregas/pastas-de-entrega'
import { apagarOQueEleMandou } from '#main/equipe/do-gestor'
import { sincronizarExpediente } from '#main/equipe/expediente'
import { getRuntime, runtimes } from '#main/equipe/runtimes'
import { idDoGrupo, membrosDoGrupo } from '#main/store/conversas/ids-de-canal'
import { trecho } from '#main/store/conversas/mensagens'
import { novaMensagem } from '#main/store/conversas/nova-mensagem'
import { store } from '#main/store/store'
import { publicarMensagem } from '#main/tela/mensagens'
import type { Atendentes } from '#shared/canais'
import { obrelaChamada } from '#shared/chamada'
import type { CanalDeGrupo, ParaQuem } from '#shared/chat'
import { normalizarParaComparar } from '#shared/comparar'
import { aindaEspera } from '#shared/decisoes'
import { ANTES_DOS_ANEXOS, type HillMessage, O_GESTOR, O_TALVIM } from '#shared/mensagens'
import { type Ant, nomeComEspecialidade, nomeDaObrela, nomesDaObrela } from '#shared/obrelas'

export const canaisDaConversa = {
  'chat:send': enviarMensagem,
  'chat:anexar': salvarAnexos,
  'chat:history': (canal, onde) => trecho(store.listMessages(canal), onde),
  'chat:marcadas': (canal) =>
    store
      .listMessages(canal)
      .filter(({ favorite, pinned, decisao }) => favorite || pinned || aindaEspera(decisao)),
  'chat:delete': apagarMensagem,
  'chat:favorite': (id) => store.toggleMessageFlag(id, 'favorite'),
  'chat:pin': (id) => store.toggleMessageFlag(id, 'pinned'),
  'chat:grupos': listarGrupos,
  'chat:naoLidas': () => store.naoLidas(),
  'chat:marcarVisto': (canal) => store.marcarVisto(canal),
  'chat:trabalhando': paraQuemTrabalham,
  'chat:senhaPedida': (canal) => store.sigiloDoCanal(canal),
  'chat:enviarSenha': enviarSenha,
  'decisoes:responder': responderDecisao,
  'decisoes:deixarDeFora': deixarDeFora,
  'decisoes:naoPerguntarMais': naoPerguntarMais,
  'decisoes:aEspera': listarAEspera,
} satisfies Atendentes

/** Responde a mensagem dele já guardada; o que as Obrelas disserem chega à tela depois. */
function enviarMensagem(
  canal: string,
  texto: string,
  anexos: string[] = [],
  paraClientes: string[] = [],
): HillMessage {
  const mascarada = entregarAColeta(canal, texto, anexos)
  if (mascarada) return mascarada

  if (!ehConversaDoGestor(canal)) throw new Error('Não enviei a mensagem: esta conversa não existe mais.')
  if (!texto.trim() && anexos.length === 0) throw new Error('Não enviei a mensagem: ela está vazia.')
  if (!anexos.every(ehAnexoNosso))
    throw new Error('Não enviei a mensagem: um dos arquivos não foi anexado por aqui. Anexe-o de novo.')
  semEsperar(garantirPastasDoCanal(canal), '[entregas] não consegui preparar as pastas da conversa:')
  // Aqui quem lê é ela, e os números do celular são só dele.
  store.queimarNumeros(texto)
  const mensagem = store.appendMessage(
    novaMensagem({
      channelId: canal,
      from: O_GESTOR,
      text: comNomesDosAnexos(texto, anexos),
      anexos: anexos.length > 0 && anexos,
    }),
  )
  for (const anexo of paraClientes) usarComClientes(canal, anexo, true)
  // No primeiro minuto do horário, ela ainda não saberia que já é hora.
  sincronizarExpediente()
  const membros = membrosDoGrupo(canal)
  eleEscreveu({ id: mensagem.id, texto, comMais: anexos.length > 0, para: membros ?? [canal] })
  store.comecarPedido(mensagem.id)
  const atendido = membros ? perguntarAoGrupo(membros, mensagem, texto) : perguntarAObrela(mensagem, texto)
  semEsperar(
    atendido.finally(() => store.terminarPedido(mensagem.id)),
    '[chat] falha inesperada no turno do gestor:',
  )
  return mensagem
}

/** O id dela pode ter mudado desde que ele respondeu. */
async function responderDecisao(id: string, sim: boolean): Promise<void> {
  const { channelId } = mensagemCom(id) ?? {}
  if (!channelId || !store.getAnt(channelId)) throw new Error('Isto já não está à espera.')
  await decidir(getRuntime(channelId), id, sim)
}

/** Por canal, o que só ele decide. O que um cliente quer saber está na lista de quem espera. */
function listarAEspera(): Record<string, string[]> {
  const porCanal: Record<string, string[]> = {}
  for (const { id, channelId, espera } of tudoOQueEspera())
    if (!espera) porCanal[channelId] = [...(porCanal[channelId] ?? []), id]
  return porCanal
}

/** A pergunta promete que ela sai do computador: sai também o que veio com ela. */
async function apagarMensagem(id: string): Promise<true> {
  const { channelId, anexos = [], chegada } = store.listMessages().find((uma) => uma.id === id) ?? {}
  // O que esperava nela não sai mais, nem se o resto demorar.
  mudarDecisao(id, undefined, 'Você apagou isto.')
  // Antes dela: se o disco não soltar um deles, ele ainda tem o que apagar de novo.
  await apagarAnexos(anexos)
  const item = chegada?.audio ?? chegada?.documento
  if (channelId && item) apagarOQueEleMandou({ antId: channelId, n: item })
  store.deleteMessage(id)
  // Até sair também dos relatórios antigos, ela continua na tela dele.
  if (!(await store.terminarNosMeses()))
    throw new Error('A mensagem ainda está neste computador: o disco não deixou gravar. Tente de novo.')
  return true
}

/** A que chega tarde não vira mensagem, nem a senha da próxima conexão a ser pedida. */
function enviarSenha(canal: string, pedida: string, senha: string): HillMessage | null {
  return store.sigiloDoCanal(canal) === pedida ? entregarAColeta(canal, senha, []) : null
}

function entregarAColeta(canal: string, texto: string, anexos: string[]): HillMessage | null {
  const coleta = coletas.get(canal)
  return coleta ? receberCredencialDoGestor(coleta, texto, anexos) : null
}

/** Só dentro deste turno ela pode fazer o aplicativo pedir uma senha. */
function perguntarAObrela({ id, channelId: canal, anexos = [] }: HillMessage, texto: string): Promise<void> {
  const runtime = getRuntime(canal)
  const turno = abrirTurnoDoGestor(canal)
  return handleManagerMessage(runtime, texto, { anexos, turno, mensagem: id }).finally(() =>
    fecharTurnoDoGestor(canal, turno),
  )
}

/** Guardada em outro canal, a mensagem ficaria sem ninguém que a lesse, ou inventaria um grupo na lista. */
function ehConversaDoGestor(canal: string): boolean {
  const membros = membrosDoGrupo(canal)
  if (!membros) return store.getAnt(canal) !== undefined
  if (gruposExistentes().includes(canal)) return true
  return membros.length > 1 && canal === idDoGrupo(membros) && membros.every((id) => store.getAnt(id))
}

function comNomesDosAnexos(texto: string, anexos: string[]): string {
  const nomes = anexos.map(ultimaParte)
  return nomes.length > 0 ? texto + ANTES_DOS_ANEXOS + nomes.join(', ') : texto
}

/** Cada uma responde quando termina, sem esperar as outras; o que se faz uma vez só, elas dividem. */
async function perguntarAoGrupo(
  membros: string[],
  { id: mensagem, channelId: canal }: HillMessage,
  texto: string,
): Promise<void> {
  const doGrupo = membros.flatMap((membro) => store.getAnt(membro) ?? [])
  if (!doGrupo.some(({ hired }) => hired)) return avisarQueOGrupoEstaVazio(canal)
  // Quem está parada não lê: dividido com ela, o pedido ficaria à espera de ninguém.
  const leem = doGrupo.filter(({ id }) => getRuntime(id).isRunning())
  const partes = leem.length > 1 ? dividirPedido(leem.map((ant) => membroPara(texto, ant))) : []
  // Também a demitida: calada, ela pareceria ter recebido o que ele lhe pediu.
  const respostas = doGrupo.map((ant) => {
    const parte = partes[leem.indexOf(ant)]
    const resposta = atenderOGestorNoGrupo(getRuntime(ant.id), texto, { mensagem, parte }).then(
      ({ texto, leuDeSistema, conteudoDeAudio, trava }) =>
        postarNoGrupo(canal, ant.id, texto, { semMemoria: leuDeSistema, conteudoDeAudio, trava }),
    )
    semEsperar(resposta, `[chat] ${ant.id} não respondeu ao grupo:`)
    return resposta
  })
  await Promise.allSettled(respostas)
}

function membroPara(texto: string, ant: Ant) {
  const chamada = obrelaChamada(texto, store.listAnts())?.obrelaId === ant.id
  const dito = ` ${normalizarParaComparar(texto)} `
  const citada = nomesDaObrela(ant).some((nome) => dito.includes(` ${normalizarParaComparar(nome)} `))
  return { nome: nomeDaObrela(ant), chamada, citada }
}

function avisarQueOGrupoEstaVazio(canal: string): void {
  const text = 'Ninguém deste grupo está mais na sua equipe, então a mensagem fica sem resposta.'
  publicarMensagem(novaMensagem({ channelId: canal, from: O_TALVIM, text, semMemoria: true }))
}

function listarGrupos(): CanalDeGrupo[] {
  return gruposExistentes().map((canal) => {
    const membros = membrosDoGrupo(canal) ?? []
    const nomes = membros.map((id) => store.nomeDe(id))
    const nomesCompletos = membros.map((id) => {
      const ant = store.getAnt(id)
      return ant ? nomeComEspecialidade(ant) : id
    })
    return { id: canal, nome: nomes.join(' + '), nomeCompleto: nomesCompletos.join(' + '), membros }
  })
}

function paraQuemTrabalham(canal: string): ParaQuem | null {
  const trabalhos = doCanal(canal).map((runtime) => runtime.paraQuemTrabalha())
  return trabalhos.find((paraQuem) => paraQuem === 'gestor') ?? trabalhos.find(Boolean) ?? null
}

function doCanal(canal: string): AntRuntime[] {
  const id = canal.trim()
  return (membrosDoGrupo(id) ?? [id]).flatMap((membro) => runtimes.get(membro) ?? [])
}
