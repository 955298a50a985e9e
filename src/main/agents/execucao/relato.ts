import { leu } from '#main/agents/origens/ferrolho'
import { contatoServido, pelaLinhaDoGestor } from '#main/agents/origens/servido'
import type { AlvoDaMudanca, Coleta, Efeito } from '#main/agents/runtime/coleta'
import type { Execucao } from '#main/agents/runtime/contratos'
import type { AntRuntime, Fala } from '#main/agents/runtime/runtime'
import { citarEmUmaLinha } from '#main/agents/terceiros/citacao'
import { emLista, umaLinha } from '#main/base/texto'
import { nomeDoArquivo } from '#main/caminhos/caminhos'
import { redigirIdentificadores } from '#main/store/retencao/redacao'
import { store } from '#main/store/store'

const TAMANHO_DA_CITACAO = 160

/**
 * O que a execução já mudou, em frases. Elas ficam no canal dela, que é memória: nenhuma leva o número
 * de um contato.
 */
export function oQueJaFiz(coleta: Coleta): string[] {
  const escritos = [...coleta.escritos.values()].map(({ arquivo }) => nomeDoArquivo(arquivo))
  const gerados = [...coleta.gerados].map(nomeDoArquivo)
  const incertos = arquivosIncertos(coleta)
  const enviados = [...coleta.arquivosEnviados.values()].map(({ nome }) => nome)
  const mensagens = coleta.whatsapp.size
  const frases = [
    escritos.length > 0 && `**gravei ${escritos.join(', ')}** (o arquivo está na pasta, pronto)`,
    gerados.length > 0 && `**gerei ${gerados.join(', ')}** (o arquivo está na pasta, pronto)`,
    incertos.length > 0 && `${incertos.join(', ')}: talvez alterado (a gravação não foi confirmada)`,
    mensagens > 0 && `enviei ${mensagens} ${mensagens === 1 ? 'mensagem' : 'mensagens'} no WhatsApp`,
    enviados.length > 0 && `**enviei ${enviados.join(', ')} pelo WhatsApp** (já saiu, não precisa repetir)`,
    coleta.colegas.size > 0 && `falei com ${[...coleta.colegas].join(', ')}`,
    ...comAsRepetidas(coleta.efeitos.map(fraseDoEfeito)),
    coleta.consultas > 0 &&
      `fiz ${coleta.consultas} ${coleta.consultas === 1 ? 'consulta' : 'consultas'} nos sistemas`,
  ]
  return [...new Set([...coleta.antes, ...frases.filter((frase) => frase !== false)])]
}

/** Chamada logo antes de o aplicativo fechar; diz se havia trabalho em andamento. */
export function avisarQueOAppFechou(runtime: Pick<AntRuntime, 'coletasEmVoo' | 'say' | 'log'>): boolean {
  if (runtime.coletasEmVoo.size === 0) return false
  runtime.log('falha', 'ninguem', 'Tarefa interrompida: o app foi fechado durante a execução.')
  // Quem ficou sem resposta, um cliente ou o gestor no celular, o aplicativo diz.
  const coletas = [...runtime.coletasEmVoo].filter(
    (coleta) => !(contatoServido(coleta) || noCelularDele(coleta)) || oQueJaFiz(coleta).length > 0,
  )
  if (coletas.length === 0) return true
  const feitos = coletas.flatMap(oQueJaFiz)
  const abertura =
    coletas.length > 1
      ? `O app foi fechado enquanto eu trabalhava em ${coletas.length} tarefas, e elas foram interrompidas.`
      : 'O app foi fechado enquanto eu trabalhava nesta tarefa, e ela foi interrompida.'
  runtime.say(
    feitos.length > 0 ? avisoComFeitos(abertura, feitos) : avisoSemFeitos(abertura),
    marcasDoRelato(coletas),
  )
  for (const { servido } of coletas)
    if (servido.tipo === 'gestor-na-tela' && servido.mensagem) store.terminarPedido(servido.mensagem)
  return true
}

/** Só o que ficou no canal dela. */
const noCelularDele = ({ servido }: Coleta): boolean =>
  servido.tipo === 'gestor-no-celular' && servido.mensagem !== undefined

export const marcasDoRelato = (coletas: Coleta[]): Fala => ({
  // O que ele pediu pelo WhatsApp não pode virar memória de quem atende um cliente.
  semMemoria: coletas.some((coleta) => pelaLinhaDoGestor(coleta)),
  // O título de um compromisso, ou o nome de um arquivo, pode ter vindo do que ela leu.
  deFora: true,
})

const avisoComFeitos = (abertura: string, feitos: string[]): string =>
  `
${abertura}

**O que já estava pronto ficou salvo:**
${emLista(feitos)}

Confira antes de pedir de novo — pode ser que já esteja do jeito que você queria.`.trim()

const avisoSemFeitos = (abertura: string): string =>
  `${abertura} **Não cheguei a fazer nada** — nenhum arquivo foi criado ou alterado. Pode me pedir de novo, e vale deixar o app aberto até eu responder.`

/** O texto de uma execução que parou sem resposta, com o que ela deixou pronto. */
export const comOQueJaFiz = (paraOGestor: string, feitos: readonly string[]): string =>
  feitos.length === 0
    ? paraOGestor
    : `
${paraOGestor}

**O que eu já fiz antes de parar** (está salvo, não se perdeu):
${emLista(feitos)}

Confira antes de repetir: se faltou só uma parte, me peça essa parte.`.trim()

/** Vai embaixo do que ela disse. */
export const oQueMudouNaAgenda = ({ efeitos }: Coleta): string[] =>
  efeitos.flatMap((efeito) => {
    if (efeito.tipo === 'agenda') return `✓ ${fraseDoEfeito(efeito)}`
    return efeito.tipo === 'mudanca-sem-confirmacao' && efeito.oQue === 'compromisso'
      ? `❓ ${fraseDoEfeito(efeito)}`
      : []
  })

const MEXEU =
  /\b(?:(?:re)?marquei|(?:re)?marcad[oa]|agendei|agendad[oa]|cancelei|cancelad[oa]|criei|criad[oa])\b/i
const NA_AGENDA = /\b(?:agenda|reuni[ãa]o|compromisso|lembrete|calend[áa]rio)\b/i

const AVISO_DA_AGENDA =
  '⚠️ **Aviso do Talvim:** nada foi alterado na sua agenda nesta tarefa — nenhuma ferramenta de agenda foi usada. Confira antes de contar com o que está escrito acima e, se precisar, peça de novo.'

/** Só acrescenta, e fora do texto: o engano, se for do aplicativo, não vira memória dela. */
export function conferirAfirmacaoDaAgenda(runtime: Pick<AntRuntime, 'log'>, execucao: Execucao): Execucao {
  const { texto, naAgenda = [], travaDeSaida } = execucao
  const usouAAgenda = naAgenda.length > 0 || (travaDeSaida && leu(travaDeSaida, 'agenda'))
  if (usouAAgenda || !MEXEU.test(texto) || !NA_AGENDA.test(texto)) return execucao
  runtime.log(
    'erro',
    'ninguem',
    'Ela afirmou ter mexido na agenda e nenhuma ferramenta de agenda rodou nesta tarefa. O app avisou o gestor na resposta — nada foi marcado.',
  )
  return { ...execucao, naAgenda: [AVISO_DA_AGENDA] }
}

/** Autorizados e ainda sem resposta: uma ferramenta que respondeu com erro não gravou. */
function arquivosIncertos({ escritasAutorizadas, escritos }: Coleta): string[] {
  const semResposta = [...escritasAutorizadas.values()].filter(
    ({ arquivo, desfecho }) => !desfecho && !escritos.has(arquivo.toLowerCase()),
  )
  return [...new Set(semResposta.map(({ arquivo }) => nomeDoArquivo(arquivo)))]
}

const NA_AGENDA_ELA = { criou: 'pus na agenda', alterou: 'mudei na agenda', cancelou: 'tirei da agenda' }

function fraseDoEfeito(efeito: Efeito): string {
  switch (efeito.tipo) {
    case 'agenda':
      return `${NA_AGENDA_ELA[efeito.acao]} ${citar(efeito.titulo)}, ${efeito.quando}`
    case 'ordem':
      return `anotei a ordem permanente ${citar(efeito.ordem)}`
    case 'passe':
      return 'passei uma conversa do WhatsApp para uma pessoa'
    case 'grupo-guardado':
      return 'passei a guardar o histórico de um grupo do WhatsApp'
    case 'grupo-largado':
      return 'parei de guardar o histórico de um grupo do WhatsApp'
    case 'mudanca-sem-confirmacao':
      return fraseDaDuvida(efeito)
    case 'dados':
      return `mudei dados em ${efeito.lugar}`
    case 'cadastro':
      return `mexi no cadastro da conexão ${efeito.lugar}`
  }
}

function fraseDaDuvida(alvo: AlvoDaMudanca): string {
  switch (alvo.oQue) {
    case 'envio':
      return 'fiz um envio pelo WhatsApp que ficou sem confirmação (pode ter chegado: não repita sem conferir)'
    case 'colega':
      return `pedi algo a ${alvo.nome} e a resposta não tinha chegado (pode ter sido feito: não repita sem conferir)`
    default:
      return `${alvo.oQue} ${citar(alvo.nome)}: talvez alterado (a mudança não foi confirmada: não repita sem conferir)`
  }
}

const citar = (texto: string): string =>
  citarEmUmaLinha(umaLinha(redigirIdentificadores(texto).texto, TAMANHO_DA_CITACAO))

function comAsRepetidas(frases: string[]): string[] {
  const vezes = new Map<string, number>()
  for (const frase of frases) vezes.set(frase, (vezes.get(frase) ?? 0) + 1)
  return [...vezes].map(([frase, quantas]) => (quantas > 1 ? `${frase} (${quantas} vezes)` : frase))
}
