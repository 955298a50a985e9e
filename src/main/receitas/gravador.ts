import { mensagemDoErro, semFalhar } from '#main/base/erros'
import { conferirEndereco, recusa } from '#main/navegador/enderecos'
import { abrirJanelaDeGravacao } from '#main/navegador/janelas'
import { navegacaoLigada, vezesQueParou } from '#main/navegador/navegacao'
import type { JanelaAVista } from '#main/plataforma/navegadores/leitura/janela-a-vista'
import { lerScript, nomeNaPagina } from '#main/plataforma/navegadores/scripts-das-paginas'
import { confirmarPelaTela } from '#main/tela/confirmacao'
import { avisarTela, trazerParaFrente } from '#main/tela/janela-principal'
import { diaLocal } from '#shared/dias'
import type { BotaoDaBarra, ElementoDescrito, RecadoDoGravador } from '#shared/na-pagina'
import {
  type ComecoDaGravacao,
  ehDeAntes,
  exigirNoAlto,
  falaDeSenha,
  type GravacaoEncerrada,
  type GravacaoNaTela,
  type ModoDaGravacao,
  type PassoDaReceita,
  type Receita,
  type RespostaAoSite,
  type RespostaDeReceita,
  type ResultadoDaReceita,
} from '#shared/receitas'
import { barraDaGravacao } from './barra'
import { dominioDe } from './dominios'
import { testarRascunho } from './execucoes'
import { DE_ANTES, NAO_ENCONTRADA, NAVEGACAO_DESLIGADA, RECADOS } from './frases'
import { ditoInteiro, passosLegiveis } from './legiveis'
import { continua, ehLeitura, passoDaLeitura, passoDaNavegacao, passoDoValor } from './passos-gravados'
import { acharRascunho, acharReceita, guardarRascunho } from './receitas'
import { Resposta } from './resposta'

type Gravacao = {
  nome: string
  /** Só na correção de uma receita salva. */
  receitaId: string | undefined
  /** A receita salva que esta gravação vai substituir. */
  noLugarDe: string | undefined
  passos: PassoDaReceita[]
  dominios: Set<string>
  camposDeSenha: Set<string>
  modo: ModoDaGravacao
  janela?: JanelaAVista
  /** O último elemento marcado, à espera de um nome. */
  marca?: ElementoDescrito
  /** O passo que espera o seu novo alvo. */
  remarcando?: number
  /** Ele apertou as teclas de voltar: a próxima página é uma de antes, e não a que o último passo abriu. */
  voltando?: boolean
  /** Fica na barra até o próximo gesto dele, também em outra página. */
  recado?: string | undefined
  /** Ele a moveu para o alto, porque ela cobria algo. */
  barraEmCima?: boolean
  /** Como o documento de agora a mostra. */
  barra?: string
  /** O que estava escrito na página antes do último gesto. */
  havia?: string
  /** O último clique foi em um campo de escrever. */
  noCampo?: boolean | undefined
  /** A de um passo a que o site ainda está respondendo. */
  respondendo?: { resposta: string[]; ateAcabar: Promise<void> }
  terminando?: 'perguntando' | 'esperando'
  /** O que a tela diz a ele, até a gravação acabar. */
  erro?: string
}

const NA_PAGINA = nomeNaPagina('receitas')
const TEMPO_DE_UM_CLIQUE_DUPLO = 500
/** Mais que isto não cabe no prazo de uma execução; só chega aqui a página que se preenche ou navega sozinha. */
const TETO_DE_PASSOS = 500
const PACIENCIA_COM_A_RESPOSTA = 10_000

const JA_ABERTA = 'já existe uma gravação aberta.'
const NAO_ABRIU = 'não consegui abrir a janela da gravação. Tente de novo.'
const SEM_O_DADO = 'Terminar sem o dado que você marcou?'
const NAO_SERIA_LIDO =
  'Ele ainda não tem nome, e não seria lido. Para ficar com ele, cancele e diga que dado é.'

/** Uma por vez. Continua aberta depois de a janela fechar, até o gestor dizer que terminou. */
let aberta: Gravacao | undefined
/** Da que já terminou. */
let testando = false

export async function comecarGravacao(
  endereco: string,
  nome = '',
  { salva, noLugarDe }: { salva?: Receita; noLugarDe?: string } = {},
): Promise<ComecoDaGravacao> {
  if (!navegacaoLigada()) return recusa(NAVEGACAO_DESLIGADA)
  if (aberta) return recusa(JA_ABERTA)
  const paradas = vezesQueParou()
  const conferido = await conferirEndereco(endereco)
  if (!conferido.ok) return conferido
  // Enquanto o nome era resolvido, outro pedido pode ter chegado, ou o freio.
  if (aberta) return recusa(JA_ABERTA)
  if (paradas !== vezesQueParou()) return recusa(navegacaoLigada() ? NAO_ABRIU : NAVEGACAO_DESLIGADA)

  const url = conferido.url.href
  const gravacao: Gravacao = {
    nome,
    receitaId: salva?.id,
    noLugarDe,
    passos: salva ? [...salva.passos] : [{ acao: 'abrir', url }],
    dominios: new Set([...(salva?.dominios ?? []), dominioDe(url)]),
    camposDeSenha: new Set(),
    modo: 'clique',
    recado: salva ? undefined : RECADOS.jaEscolhido,
  }
  aberta = gravacao
  if (await abrirJanela(gravacao, url)) return { ok: true }
  if (aberta === gravacao) aberta = undefined
  return recusa(NAO_ABRIU)
}

export async function corrigirReceita(id: string): Promise<RespostaDeReceita> {
  const receita = acharReceita(id)
  if (!receita) return recusa(NAO_ENCONTRADA)
  if (ehDeAntes(receita.passos)) return recusa(DE_ANTES)
  const comeco = await comecarNoMesmoEndereco(receita, { salva: receita })
  return comeco.ok ? { ok: true, receita } : comeco
}

/** Salva, a nova fica no lugar dela, com o mesmo nome e a mesma senha guardada. */
export async function gravarDeNovo(id: string): Promise<ComecoDaGravacao> {
  const receita = acharReceita(id)
  return receita ? comecarNoMesmoEndereco(receita, { noLugarDe: id }) : recusa(NAO_ENCONTRADA)
}

async function comecarNoMesmoEndereco(
  { nome, passos }: Receita,
  para: Parameters<typeof comecarGravacao>[2],
): Promise<ComecoDaGravacao> {
  const endereco = passos.find(({ acao }) => acao === 'abrir')?.url
  return endereco
    ? comecarGravacao(endereco, nome, para)
    : recusa('esta automação não tem um endereço inicial gravado.')
}

export function gravacaoNaTela(): GravacaoNaTela {
  const rascunho = aberta ? undefined : acharRascunho()
  const { marca, modo = 'clique', janela, respondendo, terminando }: Partial<Gravacao> = aberta ?? {}
  const passos = aberta?.passos ?? rascunho?.passos ?? []
  const falta = respondendo && passos.at(-1)?.resposta === respondendo.resposta
  return {
    gravando: aberta !== undefined,
    passos: falta ? passos.slice(0, -1) : passos,
    leitura: marca ? { amostra: marca.amostra, alvo: marca.alvo, onde: ditoInteiro(marca.alvo) } : null,
    corrigindo: aberta?.remarcando ?? null,
    modo,
    janelaFechada: janela?.fechada ?? false,
    terminando: terminando === 'esperando',
    receitaId: aberta?.receitaId,
    nome: aberta?.nome ?? rascunho?.nome,
    erro: aberta?.erro,
    rascunho,
    testando,
  }
}

export function modoDaGravacao(modo: ModoDaGravacao): true {
  if (!aberta) return true
  aberta.recado = undefined
  mudarModo(aberta, modo)
  largarRemarcacao(aberta)
  voltarAoSite(aberta)
  return true
}

/** A linha, ou o dia, que o gestor quer: no passo dado ou, sem um, no dado que espera o nome. */
export function escolherQual(passo: number | null, opcao: number): boolean {
  const passos = passosDeAgora()
  const marca = passo === null ? aberta?.marca : undefined
  const alvo = passo === null ? marca?.alvo : passos[passo]?.alvo
  const qual = alvo?.opcoes?.[opcao]
  if (!alvo || !qual) return false
  if (aberta && marca) aberta.marca = { ...marca, alvo: { ...alvo, qual } }
  return mudarPassos(passos.map((um, i) => (i === passo ? { ...um, alvo: { ...alvo, qual } } : um)))
}

/** O que ele marcou do alto da página. */
export const exigirIguais = (iguais: string[]): boolean => mudarPassos(exigirNoAlto(passosDeAgora(), iguais))

/** Os da gravação aberta ou, depois dela, os da que espera o teste. */
const passosDeAgora = (): PassoDaReceita[] => (aberta ?? acharRascunho())?.passos ?? []

function mudarPassos(passos: PassoDaReceita[]): true {
  const rascunho = aberta ? undefined : acharRascunho()
  if (aberta) aberta.passos = passos
  else if (rascunho) guardarRascunho({ ...rascunho, passos })
  avisar()
  return true
}

export function nomearLeitura(nome: string): boolean {
  const passo = aberta?.marca && passoDaLeitura(aberta.marca, nome)
  if (!aberta || !passo) return false
  aberta.marca = undefined
  return mudarPassos([...aberta.passos, passo])
}

export function remarcarPasso(indice: number): boolean {
  if (!aberta?.janela || aberta.janela.fechada || indice < 0) return false
  aberta.remarcando = indice
  mudarModo(aberta, 'leitura')
  avisar()
  voltarAoSite(aberta)
  return true
}

/** Menos o primeiro, que abre o site. */
export function tirarPasso(indice: number): boolean {
  const passos = passosDeAgora()
  if (!passos[indice] || indice === 0) return false
  if (aberta?.remarcando !== undefined) mudarModo(aberta, 'clique')
  if (aberta) aberta.remarcando = undefined
  return mudarPassos(passos.toSpliced(indice, 1))
}

/** O que ele gravou espera o teste no disco: fechar o Talvim não o leva. */
export async function terminarGravacao(): Promise<GravacaoEncerrada> {
  const gravacao = aberta
  if (!gravacao || gravacao.terminando) return semJanela(gravacao)
  gravacao.terminando = 'perguntando'
  try {
    const fica = gravacao.marca && !(await confirmarPelaTela(SEM_O_DADO, NAO_SERIA_LIDO))
    // Fechada antes de o site responder, a janela levaria com ela o que ele acabou de pedir.
    if (fica) return semJanela(gravacao)
    gravacao.terminando = 'esperando'
    avisar()
    await gravacao.respondendo?.ateAcabar
    if (aberta !== gravacao) return semJanela(gravacao)
    const { nome, receitaId, noLugarDe = receitaId } = gravacao
    const { parametros = [], credencialId } = acharReceita(noLugarDe ?? '') ?? {}
    guardarRascunho({ nome, ...semJanela(gravacao), parametros, credencialId, noLugarDe })
    return encerrarGravacao()
  } catch (erro) {
    gravacao.erro = mensagemDoErro(erro)
    return semJanela(gravacao)
  } finally {
    gravacao.terminando = undefined
    avisar()
  }
}

export function encerrarGravacao(): GravacaoEncerrada {
  const encerrada = aberta
  aberta = undefined
  void encerrada?.janela?.fechar()
  return semJanela(encerrada)
}

const semJanela = ({ passos = [], dominios }: Partial<Gravacao> = {}): GravacaoEncerrada => ({
  passos,
  dominios: [...(dominios ?? [])],
})

/** O resultado fica com ela, e a tela o recebe mesmo que ele tenha ido a outra e voltado. */
export async function testarGravacao(): Promise<ResultadoDaReceita> {
  testando = true
  avisar()
  return testarRascunho().finally(() => {
    testando = false
    avisar()
  })
}

async function abrirJanela(gravacao: Gravacao, url: string): Promise<boolean> {
  const janela = await abrirJanelaDeGravacao().catch((erro: unknown) =>
    console.error('[receitas] a janela da gravação não abriu:', mensagemDoErro(erro)),
  )
  if (!janela) return false
  gravacao.janela = janela
  const falha = await ligarGravador(gravacao, janela).catch(mensagemDoErro)
  if (aberta !== gravacao || janela.fechada) {
    await janela.fechar()
    return false
  }
  janela.aoFechar(() => aberta === gravacao && largarRemarcacao(gravacao))
  if (falha) {
    console.error('[receitas] o script da gravação não carregou:', falha)
    gravacao.erro = `a gravação não conseguiu carregar dentro da página (${falha}).${gravacao.receitaId ? '' : ' Feche a janela e tente de novo.'}`
  }
  avisar()
  janela.carregar(url)
  return true
}

async function ligarGravador(gravacao: Gravacao, janela: JanelaAVista): Promise<void> {
  janela.aoNavegar((destino) => aberta === gravacao && aoNavegar(gravacao, destino))
  janela.aoBarrarOutra(() => aberta === gravacao && mostrarRecado(gravacao, RECADOS.outraJanela))
  janela.aoBaixar(() => aberta === gravacao && esquecerDownload(gravacao))
  janela.aoResponder(
    (pergunta, resposta) => aberta === gravacao && guardarResposta(gravacao, { pergunta, ...resposta }),
  )
  const script = await lerScript('receitas')
  await janela.instalar(
    (saida) => `${script}\n${NA_PAGINA}.ligarGravador(${saida}, ${JSON.stringify(diaLocal(new Date()))})`,
    (texto) => aberta === gravacao && receber(gravacao, JSON.parse(texto)),
  )
}

function aoNavegar(gravacao: Gravacao, destino: string): void {
  const dominio = dominioDe(destino)
  if (!dominio) return
  gravacao.dominios.add(dominio)
  const anterior = gravacao.voltando ? undefined : gravacao.passos.at(-1)
  gravacao.voltando = false
  registrar(gravacao, passoDaNavegacao(anterior, destino, gravacao.camposDeSenha))
}

function receber(gravacao: Gravacao, recado: RecadoDoGravador): void {
  gravacao.voltando = recado.tipo === 'volta'
  switch (recado.tipo) {
    case 'volta':
      return
    case 'gesto':
      gravacao.havia = recado.havia
      gravacao.janela?.buscas.comecarGesto()
      mostrarRecado(gravacao, undefined)
      return
    case 'documento':
      mudarModo(gravacao, gravacao.modo)
      gravacao.barra = ''
      mostrarBarra(gravacao)
      return
    case 'barra':
      apertarNaBarra(gravacao, recado.botao)
      return
    case 'clique-do-enter':
      esquecerEnter(gravacao)
      gravacao.noCampo = false
      registrarGesto(gravacao, { acao: 'clicar', alvo: recado.elemento.alvo })
      return
    case 'clique':
      if (recado.elemento.ehSenha) return
      gravacao.noCampo = recado.noCampo
      registrarGesto(gravacao, { acao: 'clicar', alvo: recado.elemento.alvo })
      if (recado.elemento.repetido) mostrarRecado(gravacao, RECADOS.repetido)
      return
    case 'valor':
      if (recado.elemento.ehSenha) gravacao.camposDeSenha.add(recado.campo)
      registrarValor(gravacao, passoDoValor(recado))
      return
    case 'teclado':
      if (gravacao.passos.at(-1)?.acao !== 'teclado') registrar(gravacao, { acao: 'teclado' })
      mostrarRecado(gravacao, RECADOS.teclado)
      return
    case 'quadro':
      entrarNoQuadro(gravacao, recado)
      return
    case 'leitura':
      mostrarRecado(gravacao, undefined)
      marcar(gravacao, recado.elemento, recado.clicavel)
  }
}

function registrarValor(gravacao: Gravacao, passo: PassoDaReceita): void {
  const { passos, receitaId, noCampo } = gravacao
  const anterior = passos.at(-1)
  const ehDele = anterior?.acao !== 'clicar' || noCampo
  if (!receitaId && anterior && ehDele && continua(anterior, passo)) {
    passos.pop()
    passo.perguntas = anterior.perguntas
  }
  if (passo.enter) registrarGesto(gravacao, passo)
  else registrar(gravacao, passo)
}

/** Ele só aparece na lista com a resposta do site: quem o vê lá já pode terminar. */
function registrarGesto(gravacao: Gravacao, passo: PassoDaReceita): void {
  const { janela, havia, receitaId } = gravacao
  if (!janela || havia === undefined || receitaId) {
    registrar(gravacao, passo)
    return
  }
  const resposta: string[] = []
  const aparecido = new Resposta(janela, havia)
  const ateAcabar = aparecido.olharAte(janela.assentar(PACIENCIA_COM_A_RESPOSTA)).then((acabou) => {
    if (gravacao.respondendo?.resposta !== resposta) return
    gravacao.respondendo = undefined
    // Pela metade, seria o "Carregando…".
    if (acabou) resposta.push(...aparecido.outras)
    if (aberta === gravacao) avisar()
  })
  gravacao.respondendo = { resposta, ateAcabar }
  registrar(gravacao, { ...passo, resposta })
}

/** É do passo que ele acabou de fazer. Uma senha escrita na caixa não se guarda: a repetição para nela. */
function guardarResposta(gravacao: Gravacao, resposta: RespostaAoSite): void {
  const { passos, receitaId } = gravacao
  const passo = passos.at(-1)
  if (receitaId || !passo) return
  if (resposta.texto !== undefined && falaDeSenha(resposta.pergunta)) {
    mostrarRecado(gravacao, RECADOS.senhaNaCaixa)
    return
  }
  passos[passos.length - 1] = { ...passo, perguntas: [...(passo.perguntas ?? []), resposta] }
  avisar()
}

/** Quem o Enter aciona é o botão do formulário, que já vira um passo. */
function esquecerEnter({ passos, receitaId }: Gravacao): void {
  const anterior = passos.at(-1)
  if (!receitaId && anterior?.enter) passos[passos.length - 1] = { ...anterior, enter: undefined }
}

/** Repetido, ele daria certo sem nada ficar guardado. */
function esquecerDownload(gravacao: Gravacao): void {
  const { passos, receitaId } = gravacao
  if (!receitaId && passos.at(-1)?.acao === 'clicar') passos.pop()
  avisar()
  mostrarRecado(gravacao, RECADOS.download)
}

/**
 * Uma automação só age no documento principal: o que está em um quadro se lê abrindo a página dele. Fica gravado o
 * quadro, e não o endereço, que pode ser o da mensagem daquele dia.
 */
function entrarNoQuadro(
  gravacao: Gravacao,
  { endereco, alvo }: Extract<RecadoDoGravador, { tipo: 'quadro' }>,
): void {
  if (gravacao.modo === 'clique') mostrarRecado(gravacao, RECADOS.cliqueEmQuadro)
  else if (gravacao.receitaId || !/^https?:/.test(endereco)) mostrarRecado(gravacao, RECADOS.quadroFechado)
  else {
    registrar(gravacao, { acao: 'abrir', alvo })
    mostrarRecado(gravacao, RECADOS.quadroAberto)
    gravacao.janela?.carregar(endereco)
  }
}

/** Em uma correção o gestor só caminha até o que quebrou: repetido no fim da receita, o caminho a estragaria. */
function registrar(gravacao: Gravacao, passo: PassoDaReceita | undefined): void {
  if (!passo || gravacao.receitaId || gravacao.passos.length >= TETO_DE_PASSOS) return
  gravacao.passos.push(passo)
  avisar()
}

function marcar(gravacao: Gravacao, marcado: ElementoDescrito, clicavel: ElementoDescrito): void {
  const { remarcando, passos } = gravacao
  const corrigeGesto = remarcando !== undefined && !ehLeitura(passos[remarcando])
  const elemento = corrigeGesto ? clicavel : marcado
  if (elemento.ilegivel) {
    mostrarRecado(gravacao, RECADOS.ilegivel)
    return
  }
  if (elemento.repetido) {
    mostrarRecado(gravacao, RECADOS.repetido)
    return
  }
  if (remarcando === undefined) {
    gravacao.marca = elemento
    avisar()
    // A pergunta pelo nome ficaria escondida atrás do site.
    levarAoTalvim()
    return
  }
  const passo = passos[remarcando]
  // O que ele marcou no alto da página continua valendo.
  if (passo) passos[remarcando] = { ...passo, alvo: { ...elemento.alvo, iguais: passo.alvo?.iguais } }
  gravacao.marca = undefined
  mudarModo(gravacao, 'clique')
  largarRemarcacao(gravacao)
  levarAoTalvim()
}

/** Esquecida de pé, ela trocaria o alvo do passo pela próxima leitura marcada. */
function largarRemarcacao(gravacao: Gravacao): void {
  gravacao.remarcando = undefined
  avisar()
}

function mostrarRecado(gravacao: Gravacao, recado: string | undefined): void {
  gravacao.recado = recado
  mostrarBarra(gravacao)
}

function mostrarBarra(gravacao: Gravacao): void {
  const barra = JSON.stringify(barraDaGravacao(gravacao))
  if (barra === gravacao.barra) return
  gravacao.barra = barra
  gravacao.janela?.rodar(`${NA_PAGINA}.mostrarBarra(${barra})`)
}

function apertarNaBarra(gravacao: Gravacao, botao: BotaoDaBarra): void {
  switch (botao) {
    case 'mover':
      gravacao.barraEmCima = !gravacao.barraEmCima
      mostrarBarra(gravacao)
      return
    case 'terminar':
    case 'passos':
      // Na hora, o segundo de um clique duplo cairia no Talvim.
      setTimeout(() => {
        if (aberta !== gravacao) return
        levarAoTalvim()
        if (botao === 'terminar') void terminarGravacao()
      }, TEMPO_DE_UM_CLIQUE_DUPLO).unref()
      return
    default:
      modoDaGravacao(botao)
  }
}

function mudarModo(gravacao: Gravacao, modo: ModoDaGravacao): void {
  gravacao.modo = modo
  gravacao.janela?.rodar(`${NA_PAGINA}.mudarModo(${JSON.stringify(modo)})`)
}

/** O clique na tela do Talvim cobriu o site. Trazido de volta na hora, ele levaria o segundo de um clique duplo. */
function voltarAoSite({ janela }: Gravacao): void {
  setTimeout(() => janela?.trazerParaFrente(), TEMPO_DE_UM_CLIQUE_DUPLO).unref()
}

/** Ele podia estar em outra tela. */
function levarAoTalvim(): void {
  trazerParaFrente()
  avisarTela('talvim:tela', { tela: 'configuracoes', onde: 'automacoes' })
}

const avisar = (): void =>
  semFalhar(() => {
    if (aberta) mostrarBarra(aberta)
    const agora = gravacaoNaTela()
    avisarTela('talvim:gravacao', { ...agora, legiveis: passosLegiveis(agora.passos) })
  }, '[receitas] não avisei a tela:')
