import { createHash } from 'node:crypto'
import { chmodSync, lstatSync, mkdirSync, openSync } from 'node:fs'
import { connect, createServer, type Server } from 'node:net'
import { tmpdir } from 'node:os'
import { isAbsolute, join } from 'node:path'
import { setTimeout as esperar } from 'node:timers/promises'
import { apagarArquivo } from '#main/base/apagar'
import { codigoDoErro, mensagemDoErro } from '#main/base/erros'
import { pastaDeDados, sistema } from '#main/plataforma/aplicativo'

/** O que diz quem tem a trava. */
type Dono = 'aberto' | 'saindo'
type Disputa = Server | 'ja-aberto' | 'endereco-nao-serve'

/** Uma instância travada não pode prender quem tenta abrir o aplicativo de novo. */
const PRAZO_DA_RESPOSTA = 2_000
/** Mais do que a saída mais demorada. */
const PRAZO_DA_TRAVA = 15_000
const INTERVALO_DA_TRAVA = 100
/** Em bytes. Um caminho maior é cortado sem aviso, e a trava nasceria em outra pasta. */
const TETO_DO_ENDERECO = 100

/** A trava é um endereço local em que só um escuta; `undefined` quando o aplicativo já está aberto. */
export async function tomarTrava(responder: () => Dono): Promise<Server | undefined> {
  reservarPastaDeDados()
  for (const endereco of enderecosDaTrava()) {
    const disputa = await disputar(endereco, responder)
    if (disputa === 'ja-aberto') return undefined
    if (disputa !== 'endereco-nao-serve') return disputa
  }
  throw new Error(`Não consegui usar a pasta ${pastaDeDados()}. Confira se você pode gravar nela.`)
}

// No Windows a pasta já herda do perfil do usuário a regra de que só ele entra.
function reservarPastaDeDados(): void {
  mkdirSync(pastaDeDados(), { recursive: true, mode: 0o700 })
  try {
    if (sistema !== 'windows') chmodSync(pastaDeDados(), 0o700)
  } catch (erro) {
    console.warn('[ciclo] a pasta de dados não ficou só do dono:', mensagemDoErro(erro))
  }
}

/** Dentro da pasta de dados outro usuário não a alcança; a segunda é para o disco que não guarda uma trava. */
function enderecosDaTrava(): string[] {
  const nome = `talvim-${createHash('sha256').update(pastaDeDados()).digest('hex').slice(0, 16)}`
  if (sistema === 'windows') return [`\\\\.\\pipe\\${nome}`]
  const naPasta = join(pastaDeDados(), 'trava')
  const cabe = Buffer.byteLength(naPasta) <= TETO_DO_ENDERECO
  // No mac a pasta temporária também é só do usuário.
  if (sistema === 'mac') return [...(cabe ? [naPasta] : []), join(tmpdir(), nome)]
  return [cabe ? naPasta : `/proc/self/fd/${openSync(pastaDeDados(), 'r')}/trava`, `\0${nome}`]
}

async function disputar(endereco: string, responder: () => Dono): Promise<Disputa> {
  const limite = Date.now() + PRAZO_DA_TRAVA
  while (Date.now() < limite) {
    const sobra = arquivoDaTrava(endereco)
    // Pergunta antes: há sistemas que deixam dois escutarem no mesmo nome.
    const dono = await chamarDono(endereco)
    if (dono === 'aberto') return 'ja-aberto'
    if (dono === 'ninguem') {
      // O arquivo sobra quando o processo é morto; se já é outro, é de quem abriu neste meio-tempo.
      if (sobra && sobra === arquivoDaTrava(endereco)) apagarArquivo(endereco)
      const escuta = await escutar(endereco, responder)
      if (escuta !== 'ocupado') return escuta
    }
    // Quem fecha e abre em seguida encontra o anterior ainda saindo, já sem janela para mostrar.
    await esperar(INTERVALO_DA_TRAVA)
  }
  throw new Error('Não consegui saber se ele já está aberto. Tente de novo.')
}

/** O que distingue este arquivo de outro que nasça no mesmo lugar. */
function arquivoDaTrava(endereco: string): string | undefined {
  if (sistema === 'windows' || !isAbsolute(endereco)) return undefined
  const achado = lstatSync(endereco, { throwIfNoEntry: false })
  return achado && `${achado.ino} ${achado.ctimeMs}`
}

function chamarDono(endereco: string): Promise<Dono | 'ninguem'> {
  const conexao = connect(endereco)
  return new Promise<Dono | 'ninguem'>((resolver) => {
    conexao.setTimeout(PRAZO_DA_RESPOSTA, () => resolver('aberto'))
    conexao.on('data', (dito) => resolver(String(dito) === 'saindo' ? 'saindo' : 'aberto'))
    conexao.on('error', () => resolver('ninguem'))
    conexao.on('close', () => resolver('ninguem'))
  }).finally(() => conexao.destroy())
}

function escutar(endereco: string, responder: () => Dono): Promise<Disputa | 'ocupado'> {
  const servidor = createServer((conexao) => conexao.on('error', () => {}).end(responder()))
  return new Promise((resolver) => {
    servidor.on('error', (erro) =>
      resolver(codigoDoErro(erro) === 'EADDRINUSE' ? 'ocupado' : 'endereco-nao-serve'),
    )
    servidor.listen(endereco, () => resolver(servidor.unref()))
  })
}
