import { createHash } from 'node:crypto'
import { basename } from 'node:path'
import { formasDoMesmoNumero, numeroDoChatDireto } from '#main/base/chats'
import { gravacaoDoClienteTravada } from '#main/base/trava'
import { resolverCaminho } from '#main/caminhos/caminho-real'
import { dentroDe } from '#main/caminhos/caminhos'
import { pastaDoCliente } from '#main/conta/conta'
import { pastaDeEntregas } from '#main/entregas/pastas-de-entrega'
import { DE_ALGUM_CONTATO } from './contato-do-conteudo'
import {
  comOrigem,
  comoOrigem,
  gravarMarcas,
  lerMarcas,
  lerMarcasDasOutrasContas,
  type MarcaDeOrigem,
  type Marcas,
  type MarcasDasOutrasContas,
  semConversas,
} from './marcas-de-origem'
import { fechaAosContatos, juntarOrigens, maisEstrita, type Origem, SEM_MARCA } from './origens'
import { comRetrato, retratoDoArquivo, varrerMarcas } from './varredura-de-origens'

type PastasDaFonte = { entrega: readonly string[]; deFora: string; doGestor: string; anexos: string }
export type OrigemEfetiva = { origem: Origem; semMarca: boolean }

type Registro = {
  pasta: string
  marcas?: Marcas
  dasOutras?: MarcasDasOutrasContas
  varridoEm: number
  /** Onde ficavam as entregas na última varredura. */
  entregas?: string
}

const INTERVALO_DA_VARREDURA_MS = 60 * 60_000
const PREFIXO_HASH = 'h:'
const A_MAIS_ESTRITA: Origem = { classe: 'sistema-alem-de-arquivo', chat: '' }

let registro: Registro | undefined
let fila: Promise<unknown> = Promise.resolve()

/** `true`: a marca vale agora. Ela só aperta. */
export function marcarOrigem(chave: string, origem: Origem, antId: string): Promise<boolean> {
  return emSerie(false, async () => {
    const conta = registroDaConta()
    const marcas = await marcasEmDia(conta, chave, await retratoDoArquivo(chave))
    if (!marcas || !chave) return false

    const antes = doConteudo(marcas.get(chave))
    const nova = { ...origem, chat: origem.classe === 'externo' ? conversaNaMarca(origem.chat) : '' }
    const junta = antes ? juntarOrigens(comoOrigem(antes), nova) : nova
    const jaVale = antes && !antes.retrato && mesmaOrigem(comoOrigem(antes), junta)
    if (jaVale) return !gravacaoDoClienteTravada()

    // Sem retrato: a gravação ainda vem, e pode pôr outro arquivo no lugar deste.
    const marca = comOrigem({ em: new Date().toISOString(), antId }, junta)
    return trocarMarcas(conta, new Map(marcas).set(chave, marca))
  })
}

/** Para o que não é uma entrega, mas ganhou o nome de uma Obrela: ele também diria o que ela leu. */
export function marcarNome(chave: string, antId: string): Promise<boolean> {
  return emSerie(false, async () => {
    const conta = registroDaConta()
    const marcas = await marcasDaConta(conta)
    if (!marcas) return false
    if (marcas.has(chave)) return true
    const marca = comOrigem({ em: new Date().toISOString(), antId, soNome: true }, SEM_MARCA)
    return trocarMarcas(conta, new Map(marcas).set(chave, marca))
  })
}

/** Na dúvida, foi: o gestor continua vendo tudo, e um estranho deixa de ver um nome. */
export function nomeadoPorObrela(chave: string): Promise<boolean> {
  return emSerie(true, async () => {
    const conta = registroDaConta()
    const marcas = await marcasDaConta(conta)
    const { nomes, ilegivel } = await marcasDasOutrasContas(conta)
    if (!marcas || ilegivel || marcas.has(chave) || nomes.has(chave)) return true
    const retrato = await retratoDoArquivo(chave)
    return retrato !== '' && (nomes.has(retrato) || [...marcas.values()].some((m) => m.retrato === retrato))
  })
}

/** Marca antes de gravar. `false`: a marca não ficou, e sem ela o arquivo sairia para quem não devia. */
export async function marcarEntrega(chave: string, origem: Origem, antId: string): Promise<boolean> {
  if (await marcarOrigem(chave, origem, antId)) return true

  // Continua valendo o que valia, que pode ser uma marca antiga mais branda do que a falta dela.
  const { origem: antes } = await origemEfetiva(chave)
  const somada = juntarOrigens(antes, origem)
  // O que fecha a todos os contatos já guarda o que é de um deles.
  const contato = fechaAosContatos(antes.classe) ? antes.contato : somada.contato
  return mesmaOrigem(antes, { ...somada, contato }) && !maisEstrita(origem.classe, SEM_MARCA.classe)
}

/** A cópia de segurança leva a origem que o original tinha antes da gravação. */
export async function marcarCopia(copia: string, origem: Origem, antId: string): Promise<void> {
  const { chave } = await resolverCaminho(copia)
  if (!(await marcarOrigem(chave, origem, antId)))
    console.error('[origens] não marquei a cópia de segurança (vale a ausência)')
}

/** O que vale para o arquivo agora, contando as marcas das outras contas deste computador. */
export function origemEfetiva(chave: string): Promise<OrigemEfetiva> {
  const seFalhar: OrigemEfetiva = { origem: A_MAIS_ESTRITA, semMarca: true }
  return emSerie(seFalhar, async () => {
    const conta = registroDaConta()
    const retrato = await retratoDoArquivo(chave)
    // A marca é do arquivo, e vai com ele quando o gestor troca o nome. Sem o retrato dos dois, vale o nome.
    const dele = [...((await marcasEmDia(conta, chave, retrato)) ?? [])]
      .filter(([nome, marca]) => (marca.retrato && retrato ? marca.retrato === retrato : nome === chave))
      .flatMap(([, marca]) => (marca.soNome ? [] : [comoOrigem(marca)]))
    const dasOutras = await marcasDasOutrasContas(conta)
    const ausencia: Origem = dasOutras.ilegivel ? A_MAIS_ESTRITA : SEM_MARCA
    let origem = dele.length > 0 ? dele.reduce((a, b) => juntarOrigens(a, b)) : ausencia
    for (const deLa of [dasOutras.origens.get(chave), dasOutras.origens.get(retrato)])
      if (deLa) origem = juntarOrigens(origem, deLa)
    return { origem, semMarca: dele.length === 0 }
  })
}

/** As chaves do que só este contato pode usar, na ordem em que foram gravadas. */
export function marcadosPara(chat: string): Promise<string[]> {
  return emSerie([], async () => {
    const contato = contatoNaMarca(chat)
    const marcas = [...((await marcasDaConta(registroDaConta())) ?? [])]
    return marcas.flatMap(([chave, marca]) =>
      !marca.soNome && contato !== DE_ALGUM_CONTATO && marca.contato === contato ? [chave] : [],
    )
  })
}

/** As origens marcadas na pasta, somadas e sem a conversa; `undefined` quando nada ali tem marca. */
export function origemSob(chave: string, soAbaixo = false): Promise<Origem | undefined> {
  return emSerie<Origem | undefined>(A_MAIS_ESTRITA, async () => {
    const conta = registroDaConta()
    let soma: Origem | undefined
    const contar = (nome: string, { classe, contato }: Origem) => {
      if (!dentroDe(nome, chave) || (soAbaixo && nome === chave)) return
      const semConversa = { classe, chat: '', contato }
      soma = soma ? juntarOrigens(soma, semConversa) : semConversa
    }
    for (const [nome, marca] of (await marcasDaConta(conta)) ?? [])
      if (!marca.soNome) contar(nome, comoOrigem(marca))
    for (const [nome, origem] of (await marcasDasOutrasContas(conta)).origens) contar(nome, origem)
    return soma
  })
}

/** Quando o gestor apaga o feed, o registro não pode continuar dizendo de que conversa veio cada arquivo. */
export function esquecerConversasDasMarcas(): Promise<number> {
  return emSerie(0, async () => {
    const conta = registroDaConta()
    const marcas = await marcasDaConta(conta)
    const comConversa = [...(marcas ?? [])].filter(([, { chat, contato }]) => chat || ehResumo(contato))
    if (!marcas || comConversa.length === 0) return 0

    const novas = new Map(marcas)
    for (const [chave, marca] of comConversa) novas.set(chave, comOrigem(marca, semConversas(marca)))
    return (await trocarMarcas(conta, novas)) ? comConversa.length : 0
  })
}

export function podarOrigens(agora: number = Date.now()): Promise<number> {
  return emSerie(0, async () => {
    const conta = registroDaConta()
    const entregas = pastaDeEntregas()
    const haUmaHora = agora - INTERVALO_DA_VARREDURA_MS
    if (conta.varridoEm > haUmaHora && conta.entregas === entregas) return 0
    // Antes de ler: uma leitura que falha também espera a próxima hora.
    Object.assign(conta, { varridoEm: agora, entregas })
    const marcas = await marcasDaConta(conta)
    if (!marcas) return 0
    const varredura = await varrerMarcas(marcas)
    const ficam = new Map(varredura.marcas)
    // A marca vem antes da gravação: o arquivo que ainda vai nascer não sumiu.
    const sumidas = varredura.sumidas.filter((chave) => {
      const marca = ficam.get(chave)
      return marca?.retrato || !(Date.parse(marca?.em ?? '') > haUmaHora)
    })
    for (const chave of sumidas) ficam.delete(chave)
    return (await trocarMarcas(conta, ficam)) ? sumidas.length : 0
  })
}

/** Só depois da gravação se sabe qual arquivo ficou com o nome, e o gestor pode trocá-lo na mesma hora. */
export function retratarEscritos(): Promise<void> {
  return emSerie(undefined, async () => {
    const conta = registroDaConta()
    const marcas = await marcasDaConta(conta)
    if (!marcas) return
    const novas = new Map(marcas)
    for (const [chave, marca] of marcas)
      if (!marca.retrato) novas.set(chave, comRetrato(marca, await retratoDoArquivo(chave)))
    await trocarMarcas(conta, novas)
  })
}

/** De onde vem o conteúdo de um arquivo que vai entrar em outro. O que o gestor mandou pode voltar a ele, em `chat`. */
export async function classeDaFonte(caminho: string, pastas: PastasDaFonte, chat: string): Promise<Origem> {
  // As marcas estão no lugar de verdade: por um atalho, o arquivo pareceria não ter nenhuma.
  const { chave } = await resolverCaminho(caminho)
  const ficaEm = async (candidatas: readonly string[]) => {
    const reais = await Promise.all(candidatas.map((pasta) => resolverCaminho(pasta)))
    return reais.some((pasta) => dentroDe(chave, pasta.chave))
  }
  if (await ficaEm(pastas.entrega)) return (await origemEfetiva(chave)).origem
  if (await ficaEm([pastas.doGestor])) return { classe: 'externo', chat: conversaNaMarca(chat) }
  if (await ficaEm([pastas.deFora])) return { classe: 'externo', chat: '' }
  if (await ficaEm([pastas.anexos])) return { classe: 'limpo', chat: '' }
  // Uma pasta da empresa pode guardar o que uma colega fez com dados mais restritos.
  const marcada = await origemSob(chave)
  return marcada ? juntarOrigens(SEM_MARCA, marcada) : SEM_MARCA
}

/** O registro nunca guarda o número: só um resumo, diferente em cada conta. */
export function conversaNaMarca(chat: string): string {
  const conversa = chat.trim().toLowerCase()
  if (!conversa || conversa.startsWith(PREFIXO_HASH)) return conversa
  const resumo = createHash('sha256')
    .update(`${basename(pastaDoCliente())}|${conversa}`)
    .digest('hex')
  return PREFIXO_HASH + resumo.slice(0, 32)
}

/** O mesmo resumo com ou sem o nono dígito. De quem não se sabe o chat, o que ele contou fica só com o gestor. */
export function contatoNaMarca(chat: string): string {
  const numero = numeroDoChatDireto(chat.trim().toLowerCase())
  const [forma = ''] = numero ? formasDoMesmoNumero(numero).sort() : [chat]
  return conversaNaMarca(forma) || DE_ALGUM_CONTATO
}

const doConteudo = (marca: MarcaDeOrigem | undefined) => (marca?.soNome ? undefined : marca)

const mesmaOrigem = (a: Origem, b: Origem): boolean =>
  a.classe === b.classe && a.chat === b.chat && a.contato === b.contato

const ehResumo = (contato = ''): boolean => contato.startsWith(PREFIXO_HASH)

/** Uma operação por vez, para duas gravações nunca se misturarem; a que falha dá a resposta mais estrita. */
function emSerie<T>(seFalhar: T, operacao: () => Promise<T>): Promise<T> {
  const vez = fila.then(operacao).catch((erro: unknown) => {
    console.error('[origens] falha:', erro)
    return seFalhar
  })
  fila = vez
  return vez
}

function registroDaConta(): Registro {
  const pasta = pastaDoCliente()
  if (registro?.pasta !== pasta) registro = { pasta, varridoEm: 0 }
  return registro
}

async function marcasDaConta(conta: Registro): Promise<Marcas | undefined> {
  conta.marcas ??= (await lerMarcas(conta.pasta)) ?? undefined
  return conta.marcas
}

/** Se o arquivo marcado com este nome já não é o que está aqui, acha-se onde ele foi parar antes de responder. */
async function marcasEmDia(conta: Registro, chave: string, retrato: string): Promise<Marcas | undefined> {
  const marcas = await marcasDaConta(conta)
  const marcado = marcas?.get(chave)?.retrato
  if (!marcas || !marcado || marcado === retrato) return marcas
  const varredura = await varrerMarcas(marcas)
  await trocarMarcas(conta, varredura.marcas)
  return varredura.marcas
}

async function marcasDasOutrasContas(conta: Registro): Promise<MarcasDasOutrasContas> {
  conta.dasOutras ??= await lerMarcasDasOutrasContas(conta.pasta)
  return conta.dasOutras
}

async function trocarMarcas(conta: Registro, marcas: Marcas): Promise<boolean> {
  if (gravacaoDoClienteTravada()) return false
  const mudou =
    marcas.size !== conta.marcas?.size ||
    [...marcas].some(([chave, marca]) => conta.marcas?.get(chave) !== marca)
  if (!mudou) return true
  if (!(await gravarMarcas(conta.pasta, marcas))) return false
  conta.marcas = marcas
  return true
}
