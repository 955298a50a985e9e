import { chaveTexto } from './caminhos'
import { destinoConfirmado } from './destinatario'
import { atendeOGestor, type ExecucaoGuardada } from './execucao-guardada'
import { armarFerrolho } from './ferrolho'
import {
  anexoDeOutraTarefa,
  documentoDeOutra,
  documentoSemConferir,
  documentoSoComOGestor,
  documentosUmPorVez,
  documentoVencido,
  recebidoDeOutraConversa,
} from './recusas-de-arquivo'

/** `abs` é o caminho como foi escrito; `chave`, a do lugar de verdade. */
export type LugarConferido = { abs: string; chave: string }

/** O que o gestor mandou pelo WhatsApp: um por vez, e só para quem ele mandou. */
export async function porQueNaoAbrirDocumento(
  { abs, chave }: LugarConferido,
  execucao: ExecucaoGuardada,
): Promise<string | null> {
  const { arquivos, bases, arquivoQueChegou, ganchos } = execucao
  const pasta = bases.maquina.caminhos.regras.dirname(chave)
  if (!(await bases.contem(pasta, [arquivos.doGestor]))) return documentosUmPorVez(abs)

  const guardado = chaveTexto(comoFoiGuardado(arquivos.doGestor, chave, execucao))
  const acabouDeChegar = arquivoQueChegou.trim() !== '' && chaveTexto(arquivoQueChegou) === guardado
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
export function porQueNaoAbrirRecebido(
  { abs, chave }: LugarConferido,
  execucao: ExecucaoGuardada,
): string | null {
  const { arquivos, chatDaExecucao } = execucao
  const conversa = arquivos.conversaDoRecebido(comoFoiGuardado(arquivos.recebidos, chave, execucao))
  if (!atendeOGestor(execucao) && !destinoConfirmado(conversa, chatDaExecucao)) {
    return recebidoDeOutraConversa(abs)
  }
  armarPeloRecebido(chave, execucao)
  return null
}

/** O que ele anexou para outra Obrela pode ser confidencial; o que deu a esta pode ser para enviar. */
export function porQueNaoAbrirAnexo(
  { abs, chave }: LugarConferido,
  execucao: ExecucaoGuardada,
): string | null {
  if (atendeOGestor(execucao)) return null
  const { arquivos } = execucao
  const guardado = chaveTexto(comoFoiGuardado(arquivos.anexos, chave, execucao))
  const eDela = arquivos.anexosDadosAEla().some((anexo) => chaveTexto(anexo) === guardado)
  return eDela ? null : anexoDeOutraTarefa(abs)
}

function armarPeloRecebido(chave: string, { ferrolho, chatDaExecucao }: ExecucaoGuardada): void {
  armarFerrolho(ferrolho, {
    motivo: 'um arquivo que chegou pelo WhatsApp',
    liberaChat: chatDaExecucao,
    arquivoRecebido: chave,
  })
}

/** A pasta da conta pode estar atrás de um atalho; os registros dela guardam o caminho escrito. */
function comoFoiGuardado(pasta: string, chave: string, { bases }: ExecucaoGuardada): string {
  const { regras } = bases.maquina.caminhos
  return regras.join(pasta, regras.basename(chave))
}
