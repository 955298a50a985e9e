import { lstat, mkdir, realpath, rename, rm, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import type { ExecucaoDasFerramentas } from '#main/agents/kit/ferramenta'
import { origemDoFerrolho } from '#main/agents/origens/ferrolho'
import { juntarOrigens, type Origem } from '#main/agents/origens/origens'
import { classeDaFonte, marcarEntrega } from '#main/agents/origens/registro-de-origens'
import { atendeOGestor } from '#main/agents/origens/servido'
import { codigoDoErro, ignorar, mensagemDoErro } from '#main/base/erros'
import { arquivoEmUso, ateSoltarSemSegurar } from '#main/base/insistir'
import { motivoNaoVerificado } from '#main/caminhos/caminho-nao-verificado'
import { type CaminhoConferido, conferirCaminho } from '#main/caminhos/caminhos-da-ferramenta'
import { irAoDisco, type ResultadoDoDisco } from '#main/caminhos/disco'
import { emUso, gravacaoQueExecuta, porQueNaoGravarAli, prazoDaCopia } from '#main/caminhos/escrita'
import { moldeDeEscrita } from '#main/caminhos/recusas-de-caminho'
import { pastaAnexos, pastaDosArquivosDoGestor, pastaRecebidos } from '#main/conta/conta'
import { criarPasta } from '#main/entregas/pastas-de-entrega'

type Gravado = { ok: true; destino: string }
type NaoGravado = { ok: false; motivo: 'nao-gravado'; porque: string }
type Entrega = (Gravado & { chave: string }) | NaoGravado | { ok: false; motivo: 'sem-marca' }

const NAO_DEIXOU_CRIAR =
  'o computador não me deixou criar um arquivo nesta pasta. Peça ao gestor que confira se o antivírus deixa o Talvim gravar nela.'

type ArquivoNovo = {
  /** Se já houver algo ali, o novo ganha "-2", "-3" e assim por diante. */
  caminho: string
  conteudo: Buffer
  /** Os arquivos que entraram nele. */
  fontes: readonly string[]
}

/** A marca vem antes do conteúdo: nem uma queda do aplicativo deixa o arquivo na pasta sem ela. */
export async function entregar(novo: ArquivoNovo, execucao: ExecucaoDasFerramentas): Promise<Entrega> {
  const { caminho, conteudo, fontes } = novo
  const lugar = await reservarNome(caminho, execucao)
  if (!lugar.ok) return { ok: false, motivo: 'nao-gravado', porque: lugar.recusa }

  const { abs: destino, chave } = lugar
  const origem = await classeDoQueEntrega(fontes, execucao)
  const marcada = await marcarEntrega(chave, origem, execucao.obterAnt().id)
  if (!marcada)
    console.error('[origens] marca não gravada para um arquivo estrito — tirei o arquivo da pasta')
  const gravacao = marcada
    ? await gravar(destino, conteudo)
    : { ok: false as const, motivo: 'sem-marca' as const }
  if (gravacao.ok) return { ...gravacao, chave }
  await irAoDisco(destino, () => rm(destino))
  return gravacao
}

/** As conferências do Write: o lugar de verdade fica nas pastas, e nada ali é executado. */
export async function conferirDestino(
  caminho: string,
  pastas: readonly string[],
  { cwd, bases, obterAcesso }: ExecucaoDasFerramentas,
): Promise<CaminhoConferido> {
  const lugar = await conferirCaminho(caminho, pastas, cwd, bases, moldeDeEscrita(obterAcesso()))
  if (!lugar.ok) return lugar
  const recusa =
    gravacaoQueExecuta([lugar.abs, lugar.chave]) ?? (await porQueNaoGravarAli(lugar, pastas, bases))
  return recusa === null ? lugar : { ok: false, recusa }
}

/** A mais estrita entre as fontes e o ferrolho de agora: vale o que ela leu enquanto o arquivo era feito. */
export async function classeDoQueEntrega(
  fontes: readonly string[],
  { fatos, ferrolho, obterAcesso }: ExecucaoDasFerramentas,
): Promise<Origem> {
  const pastas = {
    entrega: obterAcesso().pastasEntrega,
    deFora: pastaRecebidos(),
    doGestor: pastaDosArquivosDoGestor(),
    anexos: pastaAnexos(),
  }
  const comEle = atendeOGestor(fatos) ? ferrolho.chat : ''
  const origens = await Promise.all(fontes.map((fonte) => classeDaFonte(fonte, pastas, comEle)))
  return origens.reduce((a, b) => juntarOrigens(a, b), origemDoFerrolho(ferrolho))
}

/** O que estava ali só sai quando o novo já está inteiro no disco: uma falha no meio não leva os dois. */
export function substituir(destino: string, conteudo: Buffer): Promise<Gravado | NaoGravado> {
  return gravar(destino, conteudo, async () => {
    // Quem acabou de ser contratada ainda não entregou nada.
    await mkdir(dirname(destino), { recursive: true })
    // Trocado pelo nome, um atalho daria lugar ao arquivo, e o de verdade ficaria o antigo.
    const real = await realpath(destino).catch(() => destino)
    const temporario = `${real}.tmp`
    try {
      await writeFile(temporario, conteudo, { flush: true })
      await ateSoltarSemSegurar(() => rename(temporario, real))
    } catch (erro) {
      await rm(temporario, { force: true }).catch(ignorar)
      throw erro
    }
  })
}

async function gravar(
  destino: string,
  conteudo: Buffer,
  escrever = () => writeFile(destino, conteudo),
): Promise<Gravado | NaoGravado> {
  const gravacao = await irAoDisco(destino, escrever, prazoDaCopia(conteudo.length))
  return gravacao.ok
    ? { ok: true, destino }
    : { ok: false, motivo: 'nao-gravado', porque: porQueFalhou(gravacao, emUso(destino)) }
}

/** Cria o arquivo vazio, e só onde não há nada: nem uma entrega antiga, nem um atalho. */
async function reservarNome(caminho: string, execucao: ExecucaoDasFerramentas): Promise<CaminhoConferido> {
  for (let numero = 1; ; numero++) {
    const destino = numero === 1 ? caminho : caminho.replace(/\.\w+$/, `-${numero}$&`)
    if ((await irAoDisco(destino, () => lstat(destino))).ok) continue
    const lugar = await conferirDestino(destino, execucao.obterAcesso().pastasEntrega, execucao)
    if (!lugar.ok) return lugar

    // O gestor pode ter apagado a pasta; se ela não voltar, é a criação que falha.
    await criarPasta(dirname(destino))
    const criacao = await irAoDisco(destino, () => writeFile(destino, '', { flag: 'wx' }))
    if (criacao.ok) return lugar
    const outraChegouAntes = criacao.motivo === 'erro' && codigoDoErro(criacao.erro) === 'EEXIST'
    if (!outraChegouAntes) return { ok: false, recusa: porQueFalhou(criacao, NAO_DEIXOU_CRIAR) }
  }
}

function porQueFalhou(falha: ResultadoDoDisco<unknown> & { ok: false }, seNegado: string): string {
  if (falha.motivo !== 'erro') return motivoNaoVerificado(falha.porque, 'usar')
  return arquivoEmUso(falha.erro) ? seNegado : mensagemDoErro(falha.erro)
}
