import { eleEstaMandando } from '#main/agents/execucao/novidades'
import { criarCorrenteDeEntrega } from '#main/agents/fila/corrente'
import { chaveDaConversa } from '#main/base/conversa'
import { contarQueEscreveu } from '#main/decisoes/mostrar'
import { consumiuTokenDoGestor } from '#main/gestor/token/aprovacoes'
import type { EventoWhatsApp } from '#main/integrations/eventos-do-whatsapp'
import { aplicativoFechando } from '#main/plataforma/ciclo/ciclo'
import { aprenderLids, escritaPelaEmpresa, numerosDaEmpresaLidos } from '#main/whatsapp/numeros-da-empresa'
import { pilotoBloqueia } from '#main/whatsapp/piloto'
import { dizerPorQueParou, type PorQueParou } from '#main/whatsapp/por-que-parou'
import { deixarEmAberto } from './em-aberto'
import { entregarMensagem } from './entrega'
import { mostrarNoFeed } from './feed'
import { eraParaOAplicativo } from './gestor'
import { guardarNoHistorico } from './grupo'
import { buscarMidia, type Complemento } from './midia'
import { estaComHumano, porQueNaoSegue, slotDesconhecido } from './portoes'
import { lerRecebida, type Recebida } from './recebida'
import { contarDesfecho } from './sem-resposta'
import { largarAsOutrasCopias, mensagemNova } from './vistas'

const correnteDeEntrega = criarCorrenteDeEntrega((erro) =>
  console.error('[entrega] falha ao entregar mensagem às Obrelas:', erro),
)

/** O caminho de toda mensagem que chega, pelo relay ou pelo webhook. Não espera por nada. */
export function onWahaMessage(evento: EventoWhatsApp): void {
  const descartada = porQueNaoVaiAoFeed(evento)
  dizerPorQueParou(descartada)
  if (descartada) return
  const recebida = lerRecebida(evento)

  // Antes dos portões: o gestor vê até o que ninguém vai atender.
  mostrarNoFeed(recebida)
  contarDesfecho(recebida, receber(recebida))
}

function porQueNaoVaiAoFeed(evento: EventoWhatsApp): PorQueParou | undefined {
  if (slotDesconhecido(evento.slot)) return 'slot-desconhecido'
  if (!mensagemNova(evento)) return 'repetida'
  aprenderLids(evento)
  // Antes do código, que "sim 472" não responde, e do feed, que as Obrelas leem: os números são só dele.
  if (eraParaOAplicativo(evento)) return 'respondeu-ao-aplicativo'
  // Um código do autenticador não fica escrito em lugar nenhum.
  if (!consumiuTokenDoGestor(evento)) return undefined
  largarAsOutrasCopias(evento)
  return 'codigo-do-gestor'
}

function receber(recebida: Recebida): PorQueParou | undefined {
  // Antes do histórico do grupo: o que a empresa diz nele já é guardado por quem o disse.
  if (escritaPelaEmpresa(recebida.evento)) return 'numero-da-empresa'
  guardarNoHistorico(recebida)
  deixarEmAberto(recebida)
  contarQueEscreveu(recebida.chatId)

  // Ninguém terminaria o atendimento, e na troca de conta a chave já é a de outra empresa.
  if (aplicativoFechando()) return 'aplicativo-fechando'
  if (estaComHumano(recebida)) return 'com-humano'
  const piloto = pilotoBloqueia(recebida)
  if (piloto) return piloto

  // A mídia é pedida já; só a entrega espera pelas mensagens anteriores da conversa.
  const midia = buscarMidia(recebida)
  const entrega = correnteDeEntrega.encadear(chaveDaConversa(recebida), () => entregarNaVez(recebida, midia))
  if (recebida.doGestor && !recebida.emGrupo) eleEstaMandando(entrega)
  return undefined
}

async function entregarNaVez(recebida: Recebida, midia: Promise<Complemento>): Promise<void> {
  const [complemento] = await Promise.all([midia, numerosDaEmpresaLidos()])
  const completa = { ...recebida, ...complemento }
  const parou = porQueNaoSegue(completa, 'passou-para-humano') ?? (await entregarMensagem(completa))
  contarDesfecho(completa, parou)
}
