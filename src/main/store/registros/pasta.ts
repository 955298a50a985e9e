import { constants, existsSync, readdirSync, statSync, writeFileSync } from 'node:fs'
import { type FileHandle, mkdir, open, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { gunzip, gzip } from 'node:zlib'
import { aosPoucos } from '#main/base/aos-poucos'
import { apagarArquivo } from '#main/base/apagar'
import { apagarSobra } from '#main/base/arquivos-do-cliente'
import { codigoDoErro, ignorar } from '#main/base/erros'
import { renomear } from '#main/base/insistir'
import { discoNaoDevolve } from '#main/base/setor-ruim'
import { gravacaoDoClienteTravada } from '#main/base/trava'
import type { ActionLog } from '#shared/mensagens'
import { arquivosDoMes, chaveDoRegistro, daLinha, mesAcabou, mesDoArquivo, paraLinha } from './meses'
import { limitesDoDia } from './relatorio'

// Quem grava é um por vez, e é o store que cuida disso. Quem lê não espera por ninguém.

const VAZIO = Buffer.alloc(0)
const TEMPORARIO = '.tmp'
const ILEGIVEL = '.ilegivel'

const comprimir = promisify(gzip)
const descomprimir = promisify(gunzip)

export const mesesGuardados = (pasta: string): string[] =>
  [...new Set(nomesEm(pasta).flatMap((nome) => mesDoArquivo(nome) ?? []))].sort()

export async function mesTem(pasta: string, mes: string, trechos: string[]): Promise<boolean> {
  const { partes } = await lerMes(pasta, mes)
  return partes.some((parte) => trechos.some((trecho) => parte.includes(trecho)))
}

/** O que pode ser do dia. Só lê os meses em que ele cai: perto da virada são dois. */
export async function lerDia(
  pasta: string,
  dia: string,
  porArquivar: (mes: string) => boolean,
): Promise<ActionLog[]> {
  const limites = limitesDoDia(dia)
  const datas = limites.map((iso) => `"at":"${iso.slice(0, '2026-03-10'.length)}`)
  const achados: ActionLog[] = []
  for (const mes of new Set(limites.map((iso) => iso.slice(0, '2026-03'.length)))) {
    const { partes, ponta, ilegiveis } = await lerMes(pasta, mes)
    const linhas = partes.flatMap((parte) => datas.flatMap((data) => linhasCom(data, parte)))
    // Do que foi posto de lado, ou cortado, não se sabe que dias tinha. A ponta que uma queda deixou ainda se arquiva.
    const faltaUmaParte = temIlegivel(pasta, mes) || (ponta.length > 0 && !porArquivar(mes))
    // Um dia em branco diria que ela não trabalhou.
    if (ilegiveis.length > 0 || (linhas.length === 0 && faltaUmaParte))
      throw new Error(`os registros de ${mes} estão estragados`)
    const lidas = await aosPoucos(linhas, (linha) => [daLinha(linha)])
    achados.push(...lidas.filter((registro) => registro !== null))
  }
  return achados
}

/** Resolve com tudo no disco, ou nada: a metade ocuparia o resto de um disco cheio. */
export async function acrescentar(pasta: string, mes: string, registros: ActionLog[]): Promise<void> {
  const linhas = await aosPoucos(registros, (registro) => [`${paraLinha(registro)}\n`])
  const novo = Buffer.from(linhas.join(''))
  const [solto] = arquivosDoMes(mes, pasta)
  await mkdir(pasta, { recursive: true })
  const lido = await lerArquivo(solto)
  const fim = lido?.inteiro.length ?? 0
  conferirTrava()
  if (!lido) moverParaOLado(solto)
  // A linha pela metade que uma gravação interrompida deixou é o começo da que vem agora.
  else if (!novo.subarray(0, lido.ponta.length).equals(lido.ponta)) marcarOCorte(solto)
  // O mês novo aparece de uma vez: vazio ou pela metade, ele passaria por um que o disco perdeu.
  const alvo = fim === 0 ? `${solto}${TEMPORARIO}` : solto
  try {
    await gravarDesde(fim, novo, alvo)
    if (alvo !== solto) renomear(alvo, solto)
  } finally {
    if (alvo !== solto) apagarSobra(alvo)
  }
}

async function gravarDesde(fim: number, novo: Buffer, arquivo: string): Promise<void> {
  // Sem o modo de acréscimo: nele o Windows não deixa cortar o arquivo.
  const aberto = await open(arquivo, constants.O_RDWR | constants.O_CREAT)
  try {
    await aberto.truncate(fim)
    await escrever(aberto, fim, novo).catch(async (erro: unknown) => {
      await aberto.truncate(fim).catch(ignorar)
      throw erro
    })
  } finally {
    await aberto.close()
  }
}

type Regravacao = {
  /** O que fica no lugar de um registro. */
  refazer: (registro: ActionLog) => ActionLog[]
  /** Da linha que ninguém lê não se tira um nome: ela sai inteira. */
  semEstragadas: boolean
}

const COMO_ESTAO: Regravacao = { refazer: (registro) => [registro], semEstragadas: false }

/** O mês que acabou sai daqui comprimido; aquele em que nada muda não é gravado. */
export async function regravarMes(
  pasta: string,
  mes: string,
  { refazer, semEstragadas } = COMO_ESTAO,
): Promise<void> {
  const { partes, ponta, ilegiveis } = await lerMes(pasta, mes)
  const linhas = partes.flatMap((parte) => parte.toString().split('\n').slice(0, -1))
  const vistos = new Set<string>()
  const novas = await aosPoucos(linhas, (linha) => {
    const registro = daLinha(linha)
    if (!registro) return semEstragadas ? [] : [linha]
    if (vistos.has(chaveDoRegistro(registro))) return []
    vistos.add(chaveDoRegistro(registro))
    return refazer(registro).map(paraLinha)
  })
  const [solto, comprimido] = arquivosDoMes(mes, pasta)
  const acabou = mesAcabou(mes, Date.now())
  const igual = novas.length === linhas.length && novas.every((linha, posicao) => linha === linhas[posicao])
  if (igual && ilegiveis.length === 0 && !(acabou && existsSync(solto))) return

  const texto = novas.map((linha) => `${linha}\n`).join('')
  const [fica, sai] = acabou ? [comprimido, solto] : [solto, comprimido]
  const temporario = `${fica}${TEMPORARIO}`
  try {
    await writeFile(temporario, acabou ? await comprimir(texto) : texto, { flush: true })
    // Sem espera daqui em diante: a conta pode estar sendo trocada, ou restaurada de um pacote.
    conferirTrava()
    for (const arquivo of ilegiveis) moverParaOLado(arquivo)
    if (ponta.length > 0) marcarOCorte(solto)
    if (novas.length > 0) renomear(temporario, fica)
    else apagarArquivo(fica)
    apagarArquivo(sai)
  } finally {
    apagarSobra(temporario)
  }
}

export const mesesPorComprimir = (pasta: string): string[] =>
  mesesGuardados(pasta).filter(
    (mes) => mesAcabou(mes, Date.now()) && existsSync(arquivosDoMes(mes, pasta)[0]),
  )

/** Os que uma queda deixou ainda podem guardar o que vai ser apagado. */
export const apagarTemporarios = (pasta: string): void => apagarTerminadosEm(TEMPORARIO, pasta)

export const apagarIlegiveis = (pasta: string): void => apagarTerminadosEm(ILEGIVEL, pasta)

async function lerMes(
  pasta: string,
  mes: string,
): Promise<{ partes: Buffer[]; ponta: Buffer; ilegiveis: string[] }> {
  const [solto, comprimido] = arquivosDoMes(mes, pasta)
  // O solto primeiro: comprimido entre uma leitura e a outra, ele vem repetido, e não falta.
  const recentes = await lerArquivo(solto)
  const antigas = await lerArquivo(comprimido, descomprimir)
  return {
    partes: [antigas, recentes].flatMap((lido) => lido?.inteiro ?? []),
    ponta: recentes?.ponta ?? VAZIO,
    ilegiveis: [...(recentes ? [] : [solto]), ...(antigas ? [] : [comprimido])],
  }
}

/** Sem dividir em linhas o mês inteiro, que seguraria as conversas. */
function linhasCom(trecho: string, parte: Buffer): string[] {
  const linhas: string[] = []
  for (let achado = parte.indexOf(trecho); achado !== -1; ) {
    const fim = parte.indexOf('\n', achado)
    linhas.push(parte.toString('utf8', parte.lastIndexOf('\n', achado) + 1, fim))
    achado = parte.indexOf(trecho, fim)
  }
  return linhas
}

const temIlegivel = (pasta: string, mes: string): boolean =>
  nomesEm(pasta).some((nome) => nome.startsWith(mes) && nome.endsWith(ILEGIVEL))

/** Gravado de novo, o arquivo termina em uma linha inteira, e já não diria que perdeu outras. */
const marcarOCorte = (solto: string): void => writeFileSync(`${solto}.${Date.now()}${ILEGIVEL}`, '')

/** Até a última linha inteira, e o que uma gravação interrompida deixou depois dela. */
type Lido = { inteiro: Buffer; ponta: Buffer }

/** `null`: está estragado, ou o disco o zerou. Preso por outro programa ele ainda é o bom, e isto lança. */
async function lerArquivo(arquivo: string, abrir?: (lido: Buffer) => Promise<Buffer>): Promise<Lido | null> {
  try {
    const lido = await readFile(arquivo)
    const conteudo = abrir ? await abrir(lido) : lido
    const fim = conteudo.lastIndexOf('\n') + 1
    const inteiro = conteudo.subarray(0, fim)
    // Comprimido, ele já não abriria.
    const zerado = !abrir && (fim === 0 || inteiro.includes(0))
    return zerado ? null : { inteiro, ponta: conteudo.subarray(fim) }
  } catch (erro) {
    const codigo = String(codigoDoErro(erro))
    if (codigo === 'ENOENT') return { inteiro: VAZIO, ponta: VAZIO }
    if (discoNaoDevolve(erro) || codigo.startsWith('Z_')) return null
    throw erro
  }
}

async function escrever(aberto: FileHandle, inicio: number, conteudo: Buffer): Promise<void> {
  for (let feito = 0; feito < conteudo.length; ) {
    const { bytesWritten } = await aberto.write(conteudo, feito, conteudo.length - feito, inicio + feito)
    feito += bytesWritten
  }
  await aberto.sync()
}

function conferirTrava(): void {
  if (gravacaoDoClienteTravada()) throw new Error('a conta está sendo fechada')
}

/** Mudar de nome não pede espaço nem leitura, e todo disco sabe. */
const moverParaOLado = (arquivo: string): void =>
  renomear(arquivo, `${arquivo}.${Math.trunc(statSync(arquivo).mtimeMs)}${ILEGIVEL}`)

function apagarTerminadosEm(fim: string, pasta: string): void {
  for (const nome of nomesEm(pasta)) if (nome.endsWith(fim)) apagarArquivo(join(pasta, nome))
}

const nomesEm = (pasta: string): string[] => (existsSync(pasta) ? readdirSync(pasta) : [])
