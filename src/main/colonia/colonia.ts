import { ondeFoiEscrita } from '#main/agents/entradas/whatsapp/onde'
import { trabalhosComOGestor } from '#main/agents/kit/equipe/trabalhos'
import { conversasComContatos } from '#main/agents/memoria/contexto'
import type { MarcasDeFora } from '#main/agents/origens/ferrolho'
import type { ColegaDaEquipe, Colonia, TrabalhosDaColega } from '#main/agents/runtime/contratos'
import type { RuntimeDe } from '#main/agents/runtime/runtime'
import { quemE } from '#main/agents/terceiros/quem-e'
import { ehGrupo } from '#main/base/chats'
import { quandoCurto } from '#main/base/tempo'
import { comecoDe } from '#main/base/texto'
import { coletarSegredoDeConexao } from '#main/conexoes/senha/coleta'
import { retirar } from '#main/decisoes/decidir'
import { pedirDecisoes } from '#main/decisoes/pedir'
import { pedirTokenDoGestor } from '#main/gestor/token/aprovacoes'
import { novaMensagem } from '#main/store/conversas/nova-mensagem'
import { store } from '#main/store/store'
import { avisarTela } from '#main/tela/janela-principal'
import { publicarMensagem } from '#main/tela/mensagens'
import { notificarSemVazar } from '#main/tela/notificacoes'
import { passarConversaParaHumano } from '#main/whatsapp/passes'
import { type HillMessage, MARCA_RECADO } from '#shared/mensagens'
import { comoEstaAgora, especialidadeDaObrela, nomeDaObrela } from '#shared/obrelas'
import { TELAS } from '#shared/telas'
import { contatosConhecidos, escritasNoFeed, textosDosContatos } from './contatos-conhecidos'
import { conversaEntreObrelas, porQueNaoChamar } from './conversa-entre-obrelas'
import { aprenderComAsColegas, contarEnvioAEquipe, contarRespostaNoFeed } from './envios'
import { ultimasWhatsApp } from './feed'
import { guardarHistoricoDoGrupo, listarGruposDoWhatsApp } from './grupos'
import { salvarOrdem } from './ordens'
import { quemEsperaParaEla, situacaoDaConversa } from './situacao'

const TETO_NO_AVISO = 180

/** O que o aplicativo faz por uma Obrela enquanto ela trabalha; o mesmo objeto serve a todas. */
export function montarColonia(runtimeDe: RuntimeDe): Colonia {
  return {
    listarEquipe,
    trabalhosDaEquipe,
    ultimasWhatsApp: (quantidade, slots, obrelaId = '', soDoChat) =>
      ultimasWhatsApp(quantidade, slots, obrelaId, soDoChat, (chegada) =>
        situacaoDaConversa(runtimeDe, obrelaId, chegada),
      ),
    conversasComContatos: (obrelaId, slots) => [
      ...conversasComContatos(runtimeDe(obrelaId), slots),
      ...quemEsperaParaEla(runtimeDe(obrelaId), slots),
    ],
    contatosConhecidos: () => contatosConhecidos(runtimeDe),
    textosDosContatos: () => textosDosContatos(runtimeDe),
    avisarGestor,
    // A resposta que espera com ela responde também a isto.
    deixarEsperandoOGestor: (obrelaId, { quem = '', ...conversa }, assunto, chegouEm) => {
      const porque = `${store.nomeDe(obrelaId)} perguntou isto a você: responda a ela, e ela leva a resposta.`
      const nome = ehGrupo(conversa.chatId) ? `${quem} · ${ondeFoiEscrita(conversa.chatId)}` : undefined
      avisarTela('talvim:antsChanged')
      const promessa = { promessa: 'gestor', porque, assunto, obrelaId, chegouEm, nome } as const
      return store.deixarPrometido(conversa, promessa)
    },
    salvarOrdem: (obrelaId, ordem) => salvarOrdem(obrelaId, ordem, runtimeDe),
    pedirDecisoes: (obrelaId, pedidos, como) => pedirDecisoes(runtimeDe(obrelaId), pedidos, como),
    retirarPedido: retirar,
    listarGruposDoWhatsApp,
    guardarHistoricoDoGrupo,
    contarEnvioAEquipe: contarEnvioAEquipe(runtimeDe),
    aprenderComAsColegas: aprenderComAsColegas(runtimeDe),
    contarRespostaNoFeed,
    falarCom: conversaEntreObrelas(runtimeDe),
    porQueNaoChamar,
    passarParaHumano,
    coletarSegredoDeConexao,
    pedirTokenDoGestor,
  }
}

function listarEquipe(): ColegaDaEquipe[] {
  return store
    .listAnts()
    .filter((ant) => ant.hired)
    .map((ant) => ({
      id: ant.id,
      nome: nomeDaObrela(ant),
      ...(ant.apelido && { outroNome: ant.name }),
      papel: especialidadeDaObrela(ant) || ant.role,
      tagline: ant.tagline,
    }))
}

const trabalhosDaEquipe = (): TrabalhosDaColega[] =>
  store
    .listAnts()
    .filter((ant) => ant.hired)
    .map((ant) => ({
      id: ant.id,
      nome: nomeDaObrela(ant),
      comOGestor: trabalhosComOGestor(ant),
      parada: comoEstaAgora(ant),
    }))

/** O recado fica no canal dela, e só volta nas execuções do gestor, citado: é por isso que ele leva a marca. */
export function deixarRecado(
  obrelaId: string,
  assunto: string,
  mensagem: string,
  marcas: MarcasDeFora & Pick<HillMessage, 'pede'>,
): HillMessage {
  const from = { kind: 'ant', id: obrelaId, name: store.nomeDe(obrelaId) } as const
  const text = `${MARCA_RECADO}**${assunto}**\n${mensagem}`
  const porCausaDe = marcas.sobre && quemE(marcas.sobre, escritasNoFeed())
  // Até o nome, quem escreve escolhe.
  const deContatos = marcas.citaContatos && ({ deFora: true, deContato: true } as const)
  const recado = novaMensagem({ channelId: obrelaId, from, text, ...marcas, ...deContatos, porCausaDe })
  publicarMensagem(recado)
  return recado
}

function avisarGestor(obrelaId: string, assunto: string, mensagem: string, marcas: MarcasDeFora): void {
  deixarRecado(obrelaId, assunto, mensagem, marcas)
  const quem = store.nomeDe(obrelaId, 'Obrela')
  notificarSemVazar({
    noWindows: { titulo: `${quem} tem um recado para você`, corpo: `Abra o ${TELAS.obreleiro} para ler.` },
    naJanela: { titulo: `${quem}: ${assunto}`, corpo: comecoDe(mensagem, TETO_NO_AVISO) },
    vai: { tela: 'obreleiro', onde: obrelaId },
    sobre: marcas.espera,
  })
}

function passarParaHumano(obrelaId: string, chatId: string, motivo: string, slot?: number) {
  const passagem = passarConversaParaHumano({
    chatId,
    obrelaId,
    por: 'obrela',
    motivo,
    slot,
  })
  if (!passagem.ok) return { passou: false, frase: passagem.erro }
  const ate = quandoCurto(passagem.passe.devolveEm, Date.now()).replace('hoje ', '')
  const frase = `Pronto: esta conversa está com uma pessoa da empresa e você não vai mais receber as mensagens dela (nem no feed) até ${ate}, ou até o gestor devolver. O Talvim mostrou um aviso no computador do gestor, e não no celular dele. Não escreva mais para este contato agora — quem responde é a pessoa.`
  return { passou: true, frase }
}
