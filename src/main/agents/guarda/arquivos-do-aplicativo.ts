import { armarFerrolho } from '#main/agents/origens/ferrolho'
import {
  arquivoQueChegou,
  atendeOGestor,
  chatDaExecucao,
  contatoServido,
  poderesDa,
} from '#main/agents/origens/servido'
import { destinoConfirmado } from '#main/base/destinatario'
import { chaveTexto } from '#main/caminhos/caminhos'
import type { LugarConferido } from '#main/caminhos/caminhos-da-ferramenta'
import type { ExecucaoGuardada } from './execucao-guardada'
import {
  anexoDeOutraTarefa,
  anexoSoDoGestor,
  documentoDeOutra,
  documentoSemConferir,
  documentoSoComOGestor,
  documentosUmPorVez,
  documentoVencido,
  recebidoDeOutraConversa,
} from './recusas-de-arquivo'

/** O que o gestor mandou pelo WhatsApp: um por vez, e só para quem ele mandou. */
export async function porQueNaoAbrirDocumento(
  { abs, chave }: LugarConferido,
  execucao: ExecucaoGuardada,
): Promise<string | null> {
  const { arquivos, ganchos } = execucao
  const guardado = await comoFoiGuardado(arquivos.doGestor, chave, execucao)
  if (!guardado) return documentosUmPorVez(abs)

  const chegouAgora = arquivoQueChegou(execucao)
  const acabouDeChegar = chegouAgora !== '' && chaveTexto(chegouAgora) === guardado
  if (!acabouDeChegar) {
    if (!ganchos.situacaoDoArquivoDoGestor) return documentoSoComOGestor(abs)
    const { situacao, quem } = await ganchos.situacaoDoArquivoDoGestor(guardado)
    if (situacao === 'de-outra') return documentoDeOutra(abs, quem.trim() || 'outra Obrela')
    if (situacao === 'venceu') return documentoVencido(abs)
    if (situacao !== 'meu' && situacao !== 'orfao') return documentoSemConferir(abs)
  }
  armarPeloRecebido(chave, execucao)
  return null
}

/** Um contato só abre o que veio da conversa dele; o arquivo de que ninguém sabe o dono não abre. */
export async function porQueNaoAbrirRecebido(
  { abs, chave }: LugarConferido,
  execucao: ExecucaoGuardada,
): Promise<string | null> {
  const { arquivos } = execucao
  if (!atendeOGestor(execucao)) {
    const guardado = await comoFoiGuardado(arquivos.recebidos, chave, execucao)
    const conversa = guardado && arquivos.conversaDoRecebido(guardado)
    if (!destinoConfirmado(conversa, chatDaExecucao(execucao))) return recebidoDeOutraConversa(abs)
  }
  armarPeloRecebido(chave, execucao)
  return null
}

/** Com um cliente, nem por uma colega, só o que ele marcou. Uma colega que serve a ele abre o que ele deu a ela. */
export async function porQueNaoAbrirAnexo(
  { abs, chave }: LugarConferido,
  execucao: ExecucaoGuardada,
): Promise<string | null> {
  if (atendeOGestor(execucao)) return null
  const { arquivos } = execucao
  const comCliente = contatoServido(execucao) !== undefined
  const guardado = await comoFoiGuardado(arquivos.anexos, chave, execucao)
  const abertos = comCliente ? arquivos.anexosParaClientes() : arquivos.anexosDadosAEla()
  if (abertos.some((anexo) => chaveTexto(anexo) === guardado)) return null
  return comCliente ? anexoSoDoGestor(abs) : anexoDeOutraTarefa(abs)
}

/** Um papel que ele só deu a ela para ler não sai para um cliente, nem por uma colega. */
export async function anexoPodeSerContado(
  { chave }: LugarConferido,
  execucao: ExecucaoGuardada,
): Promise<boolean> {
  if (!poderesDa(execucao).usaOQueEleDeu) return false
  const { arquivos, ferrolho } = execucao
  const guardado = await comoFoiGuardado(arquivos.anexos, chave, execucao)
  if (arquivos.anexosParaClientes().some((anexo) => chaveTexto(anexo) === guardado)) return true
  if (!atendeOGestor(execucao)) return false
  ferrolho.anexoSoDele = true
  return true
}

function armarPeloRecebido(chave: string, execucao: ExecucaoGuardada): void {
  armarFerrolho(execucao.ferrolho, {
    motivo: 'um arquivo que chegou pelo WhatsApp',
    liberaChat: chatDaExecucao(execucao),
    arquivoRecebido: chave,
  })
}

/**
 * A chave do caminho escrito nos registros da conta, que pode estar atrás de um atalho. Vazia para o que não
 * está direto na pasta: ninguém guarda arquivos mais fundo.
 */
export async function comoFoiGuardado(
  pasta: string,
  chave: string,
  { bases }: Pick<ExecucaoGuardada, 'bases'>,
): Promise<string> {
  const { basename, dirname, join } = bases.maquina.caminhos.regras
  const onde = dirname(chave)
  const direto = (await bases.contem(onde, [pasta])) && !(await bases.contem(dirname(onde), [pasta]))
  return direto ? chaveTexto(join(pasta, basename(chave))) : ''
}
