import { setTimeout as esperar } from 'node:timers/promises'
import { mensagemDoErro } from '#main/base/erros'
import { primeirosCaracteres, umaLinha } from '#main/base/texto'
import { lerAssentada } from '#main/navegador/assentar'
import { conferirEndereco, type Recusa, recusa } from '#main/navegador/enderecos'
import { abrirJanelaDoZero } from '#main/navegador/janelas'
import { navegacaoLigada } from '#main/navegador/navegacao'
import { FECHADA, type JanelaDeLeitura } from '#main/plataforma/navegadores/leitura/janela-de-leitura'
import { chamada, chamadaQueFica } from '#main/plataforma/navegadores/scripts-das-paginas'
import { diaLocal } from '#shared/dias'
import type { FalhaDoTocador, OutraEscolha, RespostaDoTocador } from '#shared/na-pagina'
import {
  type AlvoDoPasso,
  type DadoLido,
  ehAperto,
  nomeDaEscolha,
  type PassoDaReceita,
  type Receita,
  type RespostaAoSite,
  type RespostaDoSite,
  type ResultadoDaReceita,
  ultimoAperto,
} from '#shared/receitas'
import { dominioDe, permitido } from './dominios'
import { CONFIRA, NAVEGACAO_DESLIGADA, TECLADO_NAO_SE_REPETE } from './frases'
import { ditoInteiro, lugarDoAlvo, nomeDoAlvo } from './legiveis'
import { ehLeitura, escritoComo } from './passos-gravados'
import { oQueHavia, Resposta } from './resposta'

type ReceitaATocar = Pick<Receita, 'dominios' | 'parametros' | 'passos'>
export type OpcoesDaExecucao = {
  valores?: Record<string, string>
  senha?: string
  /** Antes de cada passo; o que ela responde é por que ele não pode ser feito. */
  aoComecar?: (passo: number) => string | undefined
}

type Execucao = OpcoesDaExecucao & {
  receita: ReceitaATocar
  janela: JanelaDeLeitura
  nomes: OutraEscolha[]
  /** Ao gesto final. */
  resposta?: Resposta
  /** O que este passo apertou, ou o último aperto de todos, pode ter chegado ao site. */
  apertou?: boolean
}
/** O passo seguinte diz se, depois de digitar, ele ficou no campo para escolher uma sugestão. */
type NaVez = { passo: PassoDaReceita; seguinte: PassoDaReceita | undefined }
type Falha = NonNullable<ResultadoDaReceita['falhou']>
type Feito =
  | { ok: true; valor?: string; lugar?: string; linha?: string; resposta?: RespostaDoSite }
  | (Recusa & { unico?: boolean })

const NAVEGADOR_DAS_AUTOMACOES = 'receitas'
const PRAZO_DO_PASSO_MS = 20_000
const PRAZO_DA_RECEITA_MS = 3 * 60_000
const TETO_DO_VALOR = 400
const TETO_DE_AVISOS = 3
const SEGUNDOS_DA_ESPERA = 15
/** A gravação não registra esperas, e muita página só desenha o elemento depois de carregada. */
const PACIENCIA_COM_O_ALVO = 4_000
/** Quanto uma leitura precisa ficar igual para valer. */
const FIRMEZA = 700
const ENTRE_PROCURAS = 400
/** O que uma página busca ao abrir pode não ter fim, e quem a abriu já pode usá-la. */
const PACIENCIA_COM_A_ABERTURA = 5_000
const NAO_CARREGOU = 'a página não carregou no prazo.'
const SEM_O_QUADRO =
  'a página que estava encaixada nesta, na gravação, não apareceu. Se o site mudou, grave a automação de novo'
const NO_LUGAR_DA_SENHA = '••••'

const BAIXOU =
  'o site mandou baixar um arquivo, e uma automação não guarda arquivos: clique em "Corrigir" e tire este passo'

const perguntou = (pergunta: string): string =>
  `o site perguntou «${pergunta}», e na gravação ele não fez essa pergunta aqui. A automação não respondeu e parou`

const LINHAS_NA_FRASE = 5

/** Nada do que veio diz se ele fez o que se queria: quem sabe é o gestor. */
const respondeuOutraCoisa = ({ faltam, outras }: RespostaDoSite): string =>
  `o site não respondeu como na gravação: não apareceu ${citadas(faltam)}, ${outras.length > 0 ? `e sim ${citadas(outras)}` : 'nem nada no lugar'}`

const citadas = (linhas: string[]): string =>
  linhas
    .slice(0, LINHAS_NA_FRASE)
    .map((linha) => `«${linha}»`)
    .join(', ')

type Porque = { escolha: OutraEscolha; faltou: string[] }

const FRASE_DA_FALHA: Record<FalhaDoTocador, (alvo: AlvoDoPasso, porque: Porque) => string> = {
  'outro-site': () => 'a página mudou de site no meio do passo.',
  'nao-achei': (alvo, { faltou }) => naoAchei(alvo, faltou),
  repetido: (alvo) =>
    `há mais de um desses na página, e não sei qual deles usar: ${ditoInteiro(alvo)}. Clique em "Corrigir" e marque-o de novo`,
  'sem-dia': ({ qual }) => `o site não está mostrando ${qual ? nomeDaEscolha(qual) : 'esse dia'}`,
  'outra-escolha': (_alvo, { escolha: { antes, agora } }) =>
    `na gravação, a página mostrava «${antes}», e agora ${agora ? `mostra «${agora}»` : 'não mostra'}. Se é este que você quer, clique em "Corrigir" e marque o passo de novo; se quer sempre o de antes, grave também o clique nele`,
  pergunta: () =>
    'há uma pergunta aberta por cima da página, que não havia na gravação: responda a ela no site',
  desligado: (alvo) => `o site não deixou usar isto: ${ditoInteiro(alvo)}. Está na página, mas apagado`,
  'pede-login': () => 'o site está pedindo o login: a sessão acabou, ou a entrada não foi aceita',
  vazio: () => 'achei o elemento, mas ele está vazio',
  'acao-desconhecida': () => 'ação desconhecida',
}

/** Diz as palavras que faltam, e nunca que saiu uma linha que está lá. */
function naoAchei(alvo: AlvoDoPasso, faltou: string[]): string {
  if (faltou.length > 0) return `não achei na página ${faltou.map((nome) => `«${nome}»`).join(' nem ')}`
  return ['não achei', nomeDoAlvo(alvo), lugarDoAlvo(alvo)].filter(Boolean).join(' ')
}

const JA_ESTAVA = 'isto já estava como você o deixou na gravação, e nada foi apertado'
const SO_ABRE = 'esta automação só abre uma página: grave nela também um clique ou uma leitura'
const AINDA_CARREGANDO = 'a página ainda estava carregando esse dado'
/** O que uma página mostra no lugar do dado que ainda vem, e que também pode ser o valor de verdade. */
const ZERO_OU_NADA = /^[^\p{L}1-9]*(R\$)?[^\p{L}1-9]*$/iu

/** Nunca rejeita, e nunca adivinha: o passo que não dá certo para tudo. */
export async function executarReceita(
  receita: ReceitaATocar,
  opcoes: OpcoesDaExecucao = {},
): Promise<ResultadoDaReceita> {
  const comeco = Date.now()
  const dados: DadoLido[] = []
  const linhas: string[] = []
  let execucao: Execucao | undefined
  let resposta: RespostaDoSite | undefined
  let emVolta: string | undefined
  const guardavel = (texto: string) => primeirosCaracteres(semASenha(texto, opcoes.senha), TETO_DO_VALOR)
  const terminar = (falhou?: Falha): ResultadoDaReceita => {
    const fim = new Date()
    const avisos = execucao?.janela.avisos.slice(-TETO_DE_AVISOS).map((aviso) => guardavel(umaLinha(aviso)))
    const duracaoMs = fim.getTime() - comeco
    const dita = falhou && execucao?.apertou ? comOQueJaFoi(falhou, receita) : falhou
    return {
      ok: !falhou,
      em: fim.toISOString(),
      dados,
      linhas,
      falhou: dita,
      avisos,
      resposta,
      emVolta,
      duracaoMs,
    }
  }
  if (!navegacaoLigada()) return terminar({ passo: 0, motivo: NAVEGACAO_DESLIGADA })
  if (receita.passos.length === 0)
    return terminar({ passo: 0, motivo: 'esta automação não tem passos gravados.' })

  let numero = 0
  let respostas: RespostaAoSite[] = []
  let semResposta: string | undefined
  /** A mesma pergunta, palavra por palavra, tem a mesma resposta; e cada uma responde uma vez. */
  const responder = (pergunta: string) => {
    const dada = respostas.find((resposta) => umaLinha(resposta.pergunta) === umaLinha(pergunta))
    respostas = respostas.filter((resposta) => resposta !== dada)
    if (!dada) semResposta = pergunta
    return dada
  }
  try {
    // A quem já entrou ou já respondeu ao aviso de cookies, um site não mostra o que a automação clica.
    const janela = await abrirJanelaDoZero(NAVEGADOR_DAS_AUTOMACOES, responder)
    execucao = { ...opcoes, receita, janela, nomes: [] }
    for (const passo of receita.passos) {
      // Um do meio só importa enquanto é a vez dele; o último, até o fim.
      if (receita.passos.slice(numero).some(ehAperto)) execucao.apertou = false
      numero++
      respostas = passo.perguntas ?? []
      if (Date.now() - comeco > PRAZO_DA_RECEITA_MS)
        return terminar({
          passo: numero,
          motivo: `passei de ${PRAZO_DA_RECEITA_MS / 60_000} minutos e parei aqui.`,
        })
      const motivo = opcoes.aoComecar?.(numero)
      if (motivo) return terminar({ passo: numero, motivo })
      const feito = await darPasso(execucao, { passo, seguinte: receita.passos[numero] })
      if (semResposta !== undefined)
        return terminar({ passo: numero, motivo: guardavel(perguntou(umaLinha(semResposta))) })
      if (!feito.ok) return terminar({ passo: numero, motivo: guardavel(feito.motivo), unico: feito.unico })
      if (feito.linha) linhas.push(guardavel(feito.linha))
      resposta = feito.resposta && respostaGuardavel(feito.resposta, guardavel)
      emVolta = feito.resposta && feito.lugar && guardavel(feito.lugar)
      if (resposta && resposta.faltam.length > 0)
        return terminar({ passo: numero, motivo: respondeuOutraCoisa(resposta) })
      if (passo.nome && feito.valor !== undefined)
        dados.push({
          nome: passo.nome,
          valor: guardavel(feito.valor),
          lugar: feito.lugar && guardavel(feito.lugar),
        })
    }
    return terminar(
      receita.passos.every(({ acao }) => acao === 'abrir') ? { passo: numero, motivo: SO_ABRE } : undefined,
    )
  } catch (erro) {
    console.error('[receitas] a automação não rodou:', erro)
    return terminar({ passo: numero, motivo: naoRodou(mensagemDoErro(erro)) })
  } finally {
    await execucao?.janela.fechar()
  }
}

/** Quem só lesse "a página não carregou" tentaria de novo, e pagaria duas vezes. */
function comOQueJaFoi({ motivo, ...falha }: Falha, { passos }: ReceitaATocar): Falha {
  const { nome, feito } = ultimoAperto(passos.slice(0, falha.passo)) ?? {}
  const noAperto = passos.slice(falha.passo - 1, falha.passo).some(ehAperto)
  const oQueJaFoi = noAperto
    ? `Mesmo assim, ${nome} pode ter dado certo. ${CONFIRA}`
    : // Só ele sabe se é um pedido ou a entrada no site.
      `${nome} já foi ${feito}, e será outra vez se você executar de novo`
  return { ...falha, motivo: `${motivo.replace(/\.$/, '')}. ${oQueJaFoi}` }
}

const respostaGuardavel = (
  { vieram, faltam, outras }: RespostaDoSite,
  guardavel: (texto: string) => string,
): RespostaDoSite => ({
  vieram: vieram.map(guardavel),
  faltam: faltam.map(guardavel),
  outras: outras.map(guardavel),
})

/** Um site pode repeti-la, e o que se lê aqui vai para o disco. Da página, o texto vem com os espaços reduzidos. */
function semASenha(texto: string, senha = ''): string {
  const formas = [senha, umaLinha(senha)].filter(Boolean)
  return formas.reduce((resto, forma) => resto.replaceAll(forma, NO_LUGAR_DA_SENHA), texto)
}

async function darPasso(execucao: Execucao, naVez: NaVez, deNovo = false): Promise<Feito> {
  const { passo } = naVez
  if (passo.acao === 'teclado') return recusa(TECLADO_NAO_SE_REPETE)
  if (passo.acao === 'aguardar') {
    const prazo = Math.min((passo.segundos ?? SEGUNDOS_DA_ESPERA) * 1000, PRAZO_DO_PASSO_MS)
    return prazo > 0 ? esperarAlvo(execucao, naVez, '', prazo) : recusa('não apareceu no prazo')
  }
  if (ehLeitura(passo)) return lerAlvo(execucao, naVez)

  const { janela } = execucao
  const feito = await (passo.acao === 'abrir' ? abrir(execucao, passo) : agir(execucao, naVez))
  if (!feito.ok) return feito
  // Sem isto, o próximo passo agiria no que está de saída, e o último nem chegaria ao site.
  const assentou = janela.assentar(
    PRAZO_DO_PASSO_MS,
    passo.acao === 'abrir' ? PACIENCIA_COM_A_ABERTURA : undefined,
  )
  const resposta = execucao.resposta && (await lerResposta(execucao.resposta, assentou))
  await assentou
  if (janela.mandouBaixar) return recusa(BAIXOU)
  const negou = await oQueOSiteNegou(execucao)
  // A página que abriu pela metade se abre outra vez, como faria qualquer um.
  if (negou && passo.acao === 'abrir' && !deNovo) return darPasso(execucao, naVez, true)
  return negou ?? { ...feito, resposta }
}

/** Um gesto é provado pelo passo seguinte, que acha o que ele abriu; o final, só pelo que o site responde. */
const ehOGestoFinal = ({ passo, seguinte }: NaVez): boolean => !seguinte && ehAperto(passo)

async function lerResposta(resposta: Resposta, assentou: Promise<boolean>): Promise<RespostaDoSite> {
  const acabou = await resposta.olharAte(assentou)
  if (acabou && resposta.faltam.length > 0) await resposta.olharAte(esperar(PACIENCIA_COM_O_ALVO))
  const { vieram, faltam, outras } = resposta
  return { vieram, faltam, outras }
}

async function agir(execucao: Execucao, naVez: NaVez): Promise<Feito> {
  const valor = valorDoPasso(execucao, naVez.passo)
  if (typeof valor !== 'string') return valor
  const feito = await esperarAlvo(execucao, naVez, valor, PACIENCIA_COM_O_ALVO)
  if (feito.ok && naVez.passo.enter) await execucao.janela.apertarEnter()
  return feito
}

/** O que o gesto pediu a outros, como a quem conta as visitas, não diz se ele valeu. */
async function oQueOSiteNegou({ janela }: Execucao): Promise<Recusa | undefined> {
  if (janela.fechada) return recusa(naoRodou(FECHADA))
  if (janela.naoCarregou) return recusa(NAO_CARREGOU)
  const negadas = janela.negadas
  if (negadas.length === 0) return undefined
  const { getDomain } = await import('tldts')
  const site = getDomain(janela.endereco())
  const negada = negadas.find(({ url }) => getDomain(url) === site)
  return negada && recusa(`o site ${negada.porque} a este passo`)
}

async function abrir({ receita, janela }: Execucao, passo: PassoDaReceita): Promise<Feito> {
  const url = passo.url ?? (await enderecoNoQuadro(janela, passo.alvo))
  if (url === undefined) return recusa(SEM_O_QUADRO)
  if (!permitido(url, receita.dominios))
    return recusa(`${dominioDe(url) || url} não está entre os domínios desta automação.`)
  const conferido = await conferirEndereco(url)
  if (!conferido.ok) return conferido
  janela.comecarGesto()
  if (!(await janela.carregar(conferido.url.href, PRAZO_DO_PASSO_MS))) return recusa(NAO_CARREGOU)
  return permitido(janela.endereco(), receita.dominios) ? { ok: true } : levouParaFora(janela.endereco())
}

/** Enquanto um quadro carrega, ele ainda diz o endereço de antes. */
async function enderecoNoQuadro(
  janela: JanelaDeLeitura,
  alvo: AlvoDoPasso = { coisa: '' },
): Promise<string | undefined> {
  const script = await chamada('receitas', 'enderecoNoQuadro', alvo)
  const comeco = performance.now()
  for (;;) {
    const avaliacao = await janela.avaliar(script, PRAZO_DO_PASSO_MS)
    const endereco = avaliacao.ok && typeof avaliacao.valor === 'string' ? avaliacao.valor : ''
    const esperou = performance.now() - comeco
    if (/^https?:/.test(endereco) && !janela.carregandoQuadros) return endereco
    if (esperou >= PRAZO_DO_PASSO_MS || (!endereco && esperou >= PACIENCIA_COM_O_ALVO && janela.sossegada))
      return undefined
    await esperar(ENTRE_PROCURAS)
  }
}

function valorDoPasso({ receita, valores = {}, senha }: Execucao, passo: PassoDaReceita): string | Recusa {
  if (passo.segredo) return senha || recusa('esta automação precisa da senha guardada, e ela não veio.')
  const { valor = '', alvo } = passo
  const qual = alvo?.qual
  if (qual && 'dia' in qual) {
    const dia = qual.dia === 'hoje' ? diaLocal(new Date()) : qual.dia
    return passo.acao === 'digitar' ? escritoComo(dia, valor) : dia
  }
  if (!valor.startsWith(':')) return valor
  const nome = valor.slice(1)
  const dado = Object.hasOwn(valores, nome) ? valores[nome] : undefined
  const padrao = receita.parametros.find((parametro) => parametro.nome === nome)?.padrao
  return dado ?? padrao ?? recusa(`falta o valor de "${nome}".`)
}

/** Só se tenta de novo o que com certeza não foi feito: um clique repetido pode ser um pedido a mais. */
async function esperarAlvo(execucao: Execucao, naVez: NaVez, valor: string, prazo: number): Promise<Feito> {
  const comeco = performance.now()
  for (;;) {
    const { feito, tentar } = await tocar(execucao, naVez, valor)
    const esperou = performance.now() - comeco
    // O elemento pode vir com o que a página ainda busca.
    if (!tentar || (esperou >= prazo && (execucao.janela.sossegada || esperou >= PRAZO_DO_PASSO_MS)))
      return feito
    await esperar(ENTRE_PROCURAS)
  }
}

/** Só vale o que já não muda: antes dos dados, muita página mostra um zero ou os da visita anterior. */
async function lerAlvo(execucao: Execucao, naVez: NaVez): Promise<Feito> {
  const { janela } = execucao
  let lugar: string | undefined
  const ler = async () => {
    const { feito, tentar } = await tocar(execucao, naVez, '')
    // Ao lado do valor pode haver um relógio.
    if (feito.ok) lugar = feito.lugar
    return { feito: feito.ok ? { ...feito, lugar: undefined } : feito, tentar }
  }
  const { feito } = await lerAssentada(janela, ler, {
    prazo: PRAZO_DO_PASSO_MS,
    firme: ({ feito: lido, tentar }) => {
      if (!lido.ok) return tentar ? PACIENCIA_COM_O_ALVO : 0
      return ZERO_OU_NADA.test(lido.valor ?? '') ? PACIENCIA_COM_O_ALVO : FIRMEZA
    },
  })
  if (!feito.ok) return feito
  return janela.sossegada || !ZERO_OU_NADA.test(feito.valor ?? '')
    ? { ...feito, lugar }
    : recusa(AINDA_CARREGANDO)
}

async function tocar(
  execucao: Execucao,
  { passo, seguinte }: NaVez,
  valor: string,
): Promise<{ feito: Feito; tentar: boolean }> {
  const { receita, janela, nomes } = execucao
  const parar = (feito: Feito) => ({ feito, tentar: false })
  const endereco = janela.endereco()
  if (!permitido(endereco, receita.dominios)) return parar(levouParaFora(endereco))
  const { acao, alvo = { coisa: '' }, segredo = false } = passo
  const ordem = {
    acao,
    alvo,
    valor,
    segredo,
    // Quem clica a seguir pode estar escolhendo uma sugestão, que some quando se sai do campo.
    ficaNoCampo: passo.enter || seguinte?.acao === 'clicar',
    host: new URL(endereco).hostname,
    hoje: diaLocal(new Date()),
    nomes,
  }
  const script = await chamadaQueFica('receitas', 'tocar', ordem)
  // Antes do gesto: uma caixa do site pode vir no meio dele.
  if (ehOGestoFinal({ passo, seguinte }))
    execucao.resposta = new Resposta(janela, await oQueHavia(janela), passo.resposta)
  if (!ehLeitura(passo)) janela.comecarGesto()
  if (ehAperto(passo)) execucao.apertou = !janela.fechada
  const avaliacao = await janela.avaliar(script, PRAZO_DO_PASSO_MS)
  if (!avaliacao.ok) return parar(recusa(naoRodou(avaliacao.erro)))

  const resposta = avaliacao.valor as RespostaDoTocador
  if (ehAperto(passo)) execucao.apertou = resposta.ok && !resposta.parado
  if (resposta.ok) {
    nomes.unshift(...(resposta.nomes ?? []))
    // Um gesto que não se fez não prova nada, e nenhum passo vem depois dele.
    return parar(resposta.parado && !seguinte ? recusa(JA_ESTAVA) : resposta)
  }
  if (resposta.falha === 'excecao') return parar(recusa(resposta.erro || 'não deu.'))
  const pagina = resposta.pagina && ` — a página era «${resposta.pagina}»`
  const { escolha = { antes: '', agora: '' }, faltou = [], unico } = resposta
  const motivo = FRASE_DA_FALHA[resposta.falha](alvo, { escolha, faltou }) + pagina
  return { feito: { ...recusa(motivo), unico }, tentar: true }
}

const naoRodou = (mensagem: string): string => `não consegui rodar na página: ${mensagem}`

const levouParaFora = (endereco: string): Recusa =>
  recusa(
    `a página levou para ${dominioDe(endereco) || 'uma página em branco'}, fora dos domínios desta automação.`,
  )
