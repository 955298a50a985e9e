import { utimes } from 'node:fs/promises'
import { comoFoiGuardado } from '#main/agents/guarda/arquivos-do-aplicativo'
import type { ExecucaoDasFerramentas } from '#main/agents/kit/ferramenta'
import { arquivoQueChegou } from '#main/agents/origens/servido'
import { mensagemDoErro } from '#main/base/erros'
import { chaveTexto } from '#main/caminhos/caminhos'
import { conferirCaminho } from '#main/caminhos/caminhos-da-ferramenta'
import { irAoDisco } from '#main/caminhos/disco'
import { lerArquivoAteOTeto } from '#main/caminhos/leitura'
import { moldeDeLeitura } from '#main/caminhos/recusas-de-caminho'
import { tipoDeFoto } from '#main/caminhos/tipo-de-arquivo'
import { pastaAnexos, pastaDosArquivosDoGestor, pastaRecebidos } from '#main/conta/conta'
import type { Imagem } from '#main/integrations/imagens'

type ImagemDeBase = Imagem & { caminho: string }

/** Folgado para a foto de um celular; quatro delas ainda cabem na memória. */
const TETO_DA_BASE = 25 * 1024 * 1024

/** `null`: não é uma imagem que ela possa ler. */
export async function lerImagemParaEdicao(
  caminho: string,
  execucao: ExecucaoDasFerramentas,
): Promise<ImagemDeBase | null> {
  const { cwd, bases } = execucao
  const acesso = execucao.obterAcesso()
  const alcance = [...acesso.pastasLeitura, pastaAnexos(), pastaRecebidos(), pastaDosArquivosDoGestor()]
  const lugar = await conferirCaminho(caminho, alcance, cwd, bases, moldeDeLeitura(acesso))
  if (!lugar.ok) return null
  const { abs, chave } = lugar
  // Pelo lugar de verdade: um atalho chamado "foto.png" mandaria qualquer arquivo ao serviço.
  const tipo = tipoDeFoto(chave)
  if (!tipo) return null
  if ((await bases.contem(chave, [pastaDosArquivosDoGestor()])) && !(await alcanceDoGestor(chave, execucao)))
    return null

  const lido = await lerArquivoAteOTeto(abs, TETO_DA_BASE)
  if (!lido.ok) {
    const porque = lido.motivo === 'erro' ? mensagemDoErro(lido.erro) : lido.porque
    console.error('[imagens] não consegui ler a base:', abs, porque)
    return null
  }
  // A limpeza dos recebidos passa a contar deste uso.
  if (await bases.contem(chave, [pastaRecebidos()]))
    await irAoDisco(abs, () => utimes(abs, new Date(), new Date()))
  return { caminho: abs, tipo, base64: lido.valor.toString('base64') }
}

/** Só na execução do próprio gestor: o que ele acabou de mandar, o que mandou a ela e o que não é de ninguém. */
async function alcanceDoGestor(chave: string, execucao: ExecucaoDasFerramentas): Promise<boolean> {
  const { fatos, ganchos } = execucao
  const guardado = await comoFoiGuardado(pastaDosArquivosDoGestor(), chave, execucao)
  if (!guardado || !ganchos.situacaoDoArquivoDoGestor) return false
  const chegouAgora = arquivoQueChegou(fatos)
  if (chegouAgora && chaveTexto(chegouAgora) === guardado) return true
  const { situacao } = await ganchos.situacaoDoArquivoDoGestor(guardado)
  return situacao === 'meu' || situacao === 'orfao'
}
