import { audiosDaFala } from '#main/agents/memoria/audios-da-fala'
import { remember } from '#main/agents/memoria/conversas'
import { marcasDeFora, marcasParaOGestor } from '#main/agents/origens/ferrolho'
import {
  chatDaExecucao,
  gestorEstaFalando,
  gestorNaTela,
  lugarDa,
  marcasDoRecado,
  slotDaExecucao,
} from '#main/agents/origens/servido'
import {
  anotarEscrita,
  type Coleta,
  coletarConexao,
  type Efeito,
  nenhumSistemaRespondeu,
  novaColeta,
  type PedidoDeDecisao,
  sobreQuem,
} from '#main/agents/runtime/coleta'
import type { GanchosDaExecucao } from '#main/agents/runtime/contratos'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { citarEmUmaLinha } from '#main/agents/terceiros/citacao'
import { quemE } from '#main/agents/terceiros/quem-e'
import { destinoConfirmado } from '#main/base/destinatario'
import { semFalhar } from '#main/base/erros'
import { primeirosCaracteres } from '#main/base/texto'
import { nomeDoArquivo } from '#main/caminhos/caminhos'
import { store } from '#main/store/store'
import { ehAConversaDoGestor } from '#main/whatsapp/celular-dele'
import { type HillMessage, MARCA_RECADO, type TipoDeRegistro } from '#shared/mensagens'
import { SLOT_PADRAO } from '#shared/numeros'
import { falaNaConversaDoGestor, registrarFalaDelaNaConversaDoGestor } from './conversa-do-gestor'
import type { DoGestorNaExecucao } from './do-gestor'
import { lembrarDoQueEscreveu } from './lembrar-do-envio'
import { antesDeMudar, elaEscreveu, oQueHaDeNovo } from './novidades'
import { acharOQueElaDisse } from './o-que-ela-disse'
import { abrirDoCatalogo, situacaoDoDocumentoDoGestor } from './o-que-ele-mandou'
import { registrarColeta } from './registro-da-coleta'
import { comConsulta, linhaDaApi, linhaDaConexao, linhaDoCadastro } from './sistemas-no-relatorio'

const TAMANHO_NO_REGISTRO = 140
const NAO_REGISTREI = '[runtime] não consegui registrar o que a ferramenta fez:'

/** O que a execução anota quando as ferramentas e a guarda contam o que aconteceu. */
export function ganchosDaExecucao(
  runtime: AntRuntime,
  coleta: Coleta,
  doGestor: DoGestorNaExecucao = {},
): GanchosDaExecucao {
  const { servido } = coleta
  const quem = { runtime, coleta, doGestor }
  const chat = chatDaExecucao(coleta)
  const leuAte = new Date().toISOString()
  const registrar = (tipo: TipoDeRegistro, resumo: string, detalhe?: string) =>
    semFalhar(() => runtime.log(tipo, sobreQuem(coleta), resumo, detalhe), NAO_REGISTREI)
  const registrarDoContato = (tipo: TipoDeRegistro, resumo: string) =>
    semFalhar(() => runtime.log(tipo, 'contato', resumo), NAO_REGISTREI)

  /** O envio que termina depois da execução não estava no que ela registrou. */
  const contarEnvio = (contar: (onde: Coleta) => void): void => {
    contar(coleta)
    if (runtime.coletasEmVoo.has(coleta)) return
    const atrasada = novaColeta(servido)
    contar(atrasada)
    semFalhar(() => registrarColeta(runtime, atrasada), NAO_REGISTREI)
  }

  /** Até quando esta pessoa foi lida por quem escreve a ela: o que sai agora não responde ao resto. */
  const leuDe = (destino: string): string => {
    if (gestorEstaFalando(servido))
      // O que ela perguntou enquanto o pedido dele esperava a vez, ele não tinha lido.
      return store.listMessages().find(({ id }) => id === servido.mensagem)?.createdAt ?? leuAte
    // Atendendo uma pessoa, ela não lê o que outra escreveu.
    return aPedidoDeOutro(destino) ? '' : leuAte
  }

  const ehEsteChat = (destino: string): boolean => destinoConfirmado(chat, destino)

  const aPedidoDeOutro = (destino: string): boolean => lugarDa(coleta) === 'contato' && !ehEsteChat(destino)

  const falaAEle = (texto: string): HillMessage => {
    const conteudoDeAudio = audiosDaFala(texto, doGestor)
    const marcas = { ...marcasParaOGestor(coleta.ferrolho), conteudoDeAudio, slot: SLOT_PADRAO }
    return falaNaConversaDoGestor(runtime, 'obrela', texto, marcas)
  }

  const lembrar = (destino: string, texto: string, slot: number, soAvisa?: boolean): void => {
    const trava = coleta.ferrolho
    const fala = ehAConversaDoGestor(destino) ? falaAEle(texto) : undefined
    if (fala && doGestor.catalogo && registrarFalaDelaNaConversaDoGestor(runtime, fala)) return
    if (fala && aPedidoDeOutro(destino)) {
      // É a isto que ele responde, talvez amanhã: fica no canal dela, e volta citado nas execuções dele.
      runtime.say(`${MARCA_RECADO}**Escrevi no seu WhatsApp**\n${texto}`, marcasDoRecado(trava, coleta))
      return
    }
    const conversa = { chatId: destino, slot }
    const daqui = ehEsteChat(destino)
    const { deContato, deFora } = marcasDeFora(trava, undefined)
    const marcas = {
      aPedidoDeOutro: aPedidoDeOutro(destino),
      deContato,
      deFora,
      leuAte: daqui ? leuAte : undefined,
      fala,
    }
    lembrarDoQueEscreveu(runtime, conversa, texto, soAvisa, marcas)
    if (lugarDa(coleta) !== 'contato') return
    runtime.colonia.contarRespostaNoFeed(conversa, runtime.ant, {
      de: 'obrela',
      leuAte: leuDe(destino),
      dividida: daqui && servido.tipo === 'contato',
    })
  }

  const comOQueLeu = (pedido: PedidoDeDecisao): PedidoDeDecisao => ({
    ...pedido,
    ...(pedido.para && { leuAte: leuDe(pedido.para.chatId) }),
  })

  return {
    leuAte,
    ...(doGestor.catalogo && {
      situacaoDoArquivoDoGestor: (chave) => situacaoDoDocumentoDoGestor(runtime, chave),
      abrirOQueOGestorMandou: (numeros) =>
        abrirDoCatalogo(runtime, numeros, (n) => {
          doGestor.audios = new Set(doGestor.audios).add(n)
        }),
      acharOQueElaDisse: (codigo) => acharOQueElaDisse(runtime, codigo, doGestor),
    }),
    audiosDaFala: (texto) => audiosDaFala(texto, doGestor),

    aoPedirAprovacao(assunto, mensagem, resposta, espera) {
      const trava = coleta.ferrolho
      const longe = gestorNaTela(coleta) ? undefined : { trava }
      const marcas = { ...marcasDoRecado(trava, coleta), espera }
      runtime.events.onNeedsApproval(
        `${assunto} — ${mensagem}`,
        marcas,
        longe,
        resposta && comOQueLeu(resposta),
      )
      const resumo = primeirosCaracteres(mensagem, TAMANHO_NO_REGISTRO)
      registrarDoContato('aprovacao-solicitada', `Pediu autorização para ${assunto}: ${resumo}`)
    },
    aoAutorizarEscrita(uso, arquivo, copia) {
      coleta.escritasAutorizadas.set(uso, { arquivo, copia })
    },
    aoNegar(uso, recusa) {
      coleta.negados.set(uso, recusa)
    },
    aoAnotarNoArquivo(escrita, anotado) {
      anotarEscrita(coleta, escrita)
      const conversa = { chatId: chat, slot: slotDaExecucao(coleta) }
      if (lugarDa(coleta) === 'contato')
        remember(runtime.conversas, conversa, { tipo: 'nota', texto: `[${anotado}]` })
    },
    aoGerarPdf(caminho, bytes, copiaDoAnterior) {
      coleta.gerados.add(caminho)
      const anterior = copiaDoAnterior ? ` Cópia do anterior em ${nomeDoArquivo(copiaDoAnterior)}.` : ''
      registrar(
        'arquivo-escrito',
        `Gerou PDF: ${nomeDoArquivo(caminho)} (${Math.round(bytes / 1024)} KB).${anterior}`,
      )
    },
    aoEntregarImagem(caminho, feito) {
      coleta.gerados.add(caminho)
      registrar('arquivo-escrito', `${feito}: ${nomeDoArquivo(caminho)}`)
    },
    aoFalarComColega(colega) {
      coleta.colegas.add(colega)
    },
    aoAnotarOrdem(ordem) {
      coleta.efeitos.push({ tipo: 'ordem', ordem })
    },
    aoDeixarParaEle(pedido) {
      coleta.aDecidir.push({
        ...comOQueLeu(pedido),
        ...(coleta.ferrolho && { trava: { ...coleta.ferrolho } }),
      })
    },
    antesDeMudar: () => antesDeMudar(quem),
    oQueHaDeNovo: (conversa) => oQueHaDeNovo(quem, conversa),
    aoSair: (conversa, texto) => elaEscreveu(quem, conversa, texto),
    aoPassarConversa() {
      coleta.efeitos.push({ tipo: 'passe' })
    },
    aoGuardarGrupo(guardar) {
      coleta.efeitos.push({ tipo: guardar ? 'grupo-guardado' : 'grupo-largado' })
    },
    aoNaoTerOQueContar() {
      if (nenhumSistemaRespondeu(coleta)) return false
      coleta.nadaAContar = true
      return true
    },
    aoTentarMudar(alvo) {
      const duvida: Efeito = { tipo: 'mudanca-sem-confirmacao', ...alvo }
      coleta.efeitos.push(duvida)
      return () => {
        coleta.efeitos = coleta.efeitos.filter((efeito) => efeito !== duvida)
      }
    },

    aoEnviarWhatsApp(destino, texto, slot = slotDaExecucao(coleta), sobre = {}) {
      contarEnvio(({ whatsapp }) => whatsapp.add(destino))
      if (ehEsteChat(destino)) coleta.ditoAoChat.push(texto)
      semFalhar(() => {
        lembrar(destino, texto, slot, sobre.soAvisa)
        const escrito = { oQue: { tipo: 'texto', texto }, para: { chatId: destino, slot }, ...sobre } as const
        if (lugarDa(coleta) !== 'contato') coleta.escreveu.push(comOQueLeu(escrito))
      }, '[whatsapp] não consegui lembrar do envio na memória curta:')
    },
    aoEnviarArquivoNoWhatsApp(destino, nome) {
      contarEnvio(({ arquivosEnviados }) => arquivosEnviados.set(`${nome} → ${destino}`, { nome, destino }))
    },
    aoFicarSemConfirmacao(destino) {
      if (ehEsteChat(destino)) coleta.envioSemSucesso = 'sem-confirmacao'
      registrarDoContato(
        'erro',
        `Envio pelo WhatsApp para ${quemE(destino)} sem confirmação do serviço: pode ter chegado, e não foi repetido.`,
      )
    },
    aoRecusarEnvio(motivo) {
      coleta.envioSemSucesso = 'barrado'
      coleta.porQueBarrado = motivo
      registrarDoContato('erro', `Envio pelo WhatsApp barrado — ${motivo}. Nada foi enviado.`)
    },
    aoPrenderEnvio(destino) {
      if (ehEsteChat(destino)) coleta.respostaPresa = true
    },

    aoPesquisarNaWeb(consulta, quantos) {
      registrar(
        'arquivo-lido',
        `Pesquisou na internet: ${citarEmUmaLinha(consulta)} — ${quantos} resultado(s).`,
      )
    },
    aoLerPagina(url, titulo) {
      registrar('arquivo-lido', `Abriu e leu uma página: ${url}${titulo && ` (“${titulo}”)`}`)
    },

    aoConsultarAgenda(periodo, quantos) {
      registrar('arquivo-lido', `Consultou a agenda (${periodo}): ${quantos} compromisso(s).`)
    },
    aoMexerNaAgenda(acao, titulo, quando) {
      coleta.efeitos.push({ tipo: 'agenda', acao, titulo, quando })
      registrar('tarefa-concluida', `Agenda — ${acao} “${citarEmUmaLinha(titulo)}”.`)
    },

    aoChamarApi(registro) {
      const { endpoint, metodo, desfecho, status = 0 } = registro
      coleta.respondeuUmSistema ||= desfecho === 'ok' && status < 500
      if (metodo === 'GET') coletarConexao(coleta, desfecho === 'ok')
      else coletarConexao(coleta, desfecho === 'ok' && status < 400, `API "${endpoint}"`)
      registrar(...linhaDaApi(registro))
    },
    aoUsarConexao(registro) {
      const { tipo, conexao, consulta, escrita, desfecho, motivo } = registro
      const respondeu = desfecho === 'ok' || motivo === 'vazia'
      coleta.respondeuUmSistema ||= respondeu
      coletarConexao(coleta, respondeu, escrita ? comConsulta(`${tipo} "${conexao}"`, consulta) : '')
      registrar(...linhaDaConexao(registro))
    },
    aoCadastrarConexao(registro) {
      const { conexao, consulta, desfecho } = registro
      if (desfecho === 'ok') coleta.efeitos.push({ tipo: 'cadastro', lugar: comConsulta(conexao, consulta) })
      registrar(...linhaDoCadastro(registro))
    },
  }
}
