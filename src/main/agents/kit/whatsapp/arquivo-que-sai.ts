/*
 * Decides whether a file may go out by WhatsApp and, as a separate step, loads its bytes. A path
 * is first resolved against the folders this task may send from, then judged by the folder it fell
 * in: the delivery folder passes at once, while what came in by message must be shown to be the
 * manager's. The order of those checks carries the rule. Refusals come back as values whose text
 * tells the model what to do or what to say to the manager.
 */
import { readFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { comoFoiGuardado } from '#main/agents/guarda/arquivos-do-aplicativo'
import type { SituacaoDoDocumento } from '#main/agents/guarda/execucao-guardada'
import { origemDoLugar } from '#main/agents/guarda/leitura-marcada'
import type { ExecucaoDasFerramentas } from '#main/agents/kit/ferramenta'
import type { OrigemEfetiva } from '#main/agents/origens/registro-de-origens'
import { arquivoQueChegou } from '#main/agents/origens/servido'
import { motivoNaoVerificado } from '#main/caminhos/caminho-nao-verificado'
import { chaveTexto, nomeDoArquivo } from '#main/caminhos/caminhos'
import { conferirCaminho, type LugarConferido } from '#main/caminhos/caminhos-da-ferramenta'
import { irAoDisco } from '#main/caminhos/disco'
import { olharNoDisco, prazoDaCopia } from '#main/caminhos/escrita'
import { porQueNaoSeLe } from '#main/caminhos/leitura'
import type { MoldeDeRecusa } from '#main/caminhos/recusas-de-caminho'
import { pastaAnexos, pastaDosArquivosDoGestor } from '#main/conta/conta'
import { nomeProprio } from '#shared/mensagens'
import { TETO_ARQUIVO_WHATSAPP } from '#shared/numeros'
import { TELAS } from '#shared/telas'

export type ArquivoQueSai = LugarConferido & {
  /** O que quem recebe lê. */
  nome: string
  /** Foi o gestor que o mandou a ela pelo WhatsApp. */
  doGestor: boolean
}

type Recusa = { ok: false; recusa: string }

const MIB = 1024 * 1024

/**
 * Wording handed to conferirCaminho for a path that is outside the folders, forbidden or
 * impossible to verify. The last entry also serves lerArquivoQueSai, so an unverified disk reads
 * the same at both steps.
 */
const MOLDE: MoldeDeRecusa = {
  fora: (arquivo) =>
    `Não envio ${arquivo}: esse arquivo não está entre os que eu posso mandar (minha pasta de entrega ou os anexos que o gestor mandou no chat). Não fique procurando alternativa nem peça a ninguém para mover o arquivo: diga ao gestor, na sua resposta, que você o manda quando ele o anexar na conversa com você no ${TELAS.obreleiro}, no computador.`,
  proibido: (arquivo, motivo) => `Não envio ${arquivo}. ${motivo} Diga isso ao gestor na sua resposta.`,
  naoVerificado: (arquivo, porque) => `Não enviei ${arquivo}. ${motivoNaoVerificado(porque, 'usar')}`,
}

/** Só sai o que ela fez, o que o gestor anexou e o que ele mandou a ela pelo WhatsApp. */
export async function conferirArquivoQueSai(
  caminho: string,
  execucao: ExecucaoDasFerramentas,
): Promise<({ ok: true } & ArquivoQueSai) | Recusa> {
  const { fatos, ganchos, cwd, bases } = execucao
  const documentosDele = pastaDosArquivosDoGestor()
  const chegouAgora = arquivoQueChegou(fatos)
  const pastaDoQueChegou = chegouAgora ? [dirname(chegouAgora)] : []
  // Being inside one of these folders is just the first gate; the branches below still tell apart
  // the files within them. The manager's documents folder joins the list when there is a hook able
  // to say whose a document is.
  const pastas = [
    ...fatos.acesso.pastasEntrega,
    pastaAnexos(),
    ...pastaDoQueChegou,
    ...(ganchos.situacaoDoArquivoDoGestor ? [documentosDele] : []),
  ]
  const lugar = await conferirCaminho(caminho, pastas, cwd, bases, MOLDE)
  if (!lugar.ok) return lugar
  const { abs, chave } = lugar
  // Comes first so that a file in the delivery folder skips the questions about how it arrived.
  if (await bases.contem(chave, fatos.acesso.pastasEntrega))
    return { ...lugar, nome: nomeDoArquivo(abs), doGestor: false }

  const nome = nomeProprio(abs)
  // Must precede the documents folder check: a file that has just arrived goes out even when it
  // lies in that folder and its situation is not 'meu'.
  if (await acabouDeChegar(chave, execucao)) return { ...lugar, nome, doGestor: true }
  if (await bases.contem(chave, [documentosDele])) {
    // documento stays undefined when the key has no stored match or there is no hook to ask. Both
    // end in a refusal, so a missing answer does not let the file out.
    const guardado = await comoFoiGuardado(documentosDele, chave, execucao)
    const documento = guardado ? await ganchos.situacaoDoArquivoDoGestor?.(guardado) : undefined
    if (documento?.situacao === 'meu') return { ...lugar, nome, doGestor: true }
    return recusar(`Não envio ${abs}: ${porQueODocumentoDeleNaoSai(documento)}`)
  }
  // What is still here from the arrival folder is not the file that just came. Without this step
  // it would fall through to the last return, which is meant for the manager's attachments.
  if (await bases.contem(chave, pastaDoQueChegou))
    return recusar(
      `Não envio ${abs}: dos arquivos que chegaram por mensagem, eu só posso reenviar o que o gestor mandou AGORA, nesta conversa. Documento que outra pessoa mandou não sai daqui, e não existe caminho alternativo — se ele quiser mandar outro, ele mesmo reenvia para mim.`,
    )
  return { ...lugar, nome, doGestor: false }
}

/** Enviar um arquivo vale por lê-lo; ausente no que não foi uma Obrela que fez. */
export async function origemDoQueSai(
  chave: string,
  { fatos, bases }: ExecucaoDasFerramentas,
): Promise<OrigemEfetiva | undefined> {
  return (await bases.contem(chave, fatos.acesso.pastasEntrega)) ? origemDoLugar(chave) : undefined
}

/**
 * Looks before reading because the size decides both the refusal and the time allowed for the
 * read. Folders are not checked here; that belongs to conferirArquivoQueSai.
 */
export async function lerArquivoQueSai(abs: string): Promise<{ ok: true; conteudo: Buffer } | Recusa> {
  const noDisco = await olharNoDisco(abs)
  if (noDisco.estado === 'nao-verificado') return recusar(MOLDE.naoVerificado(abs, noDisco.porque))
  if (noDisco.estado === 'ausente')
    return recusar(
      `Não achei o arquivo ${abs}. Confira o nome (use procurar_arquivo na sua pasta de entrega) e tente de novo.`,
    )
  const { info } = noDisco
  if (!info.isFile()) return recusar(`${abs} é uma pasta, não um arquivo. Escolha o arquivo.`)
  // A file exactly at the limit passes. The figure shown divides by 1024 * 1024, so 26738688 bytes
  // reads as 25.5 MB.
  if (info.size > TETO_ARQUIVO_WHATSAPP)
    return recusar(
      `Não enviei: o arquivo tem ${(info.size / MIB).toFixed(1)} MB e o limite do WhatsApp aqui é ${TETO_ARQUIVO_WHATSAPP / MIB} MB. Mande um recorte menor, ou avise o gestor que o arquivo está na sua pasta de entrega.`,
    )

  // The file can change after the look above, so the read reports its own failures: a disk that
  // could not be verified, or an ordinary read error.
  const lido = await irAoDisco(abs, () => readFile(abs), prazoDaCopia(info.size))
  if (lido.ok) return { ok: true, conteudo: lido.valor }
  if (lido.motivo === 'nao-verificado') return recusar(MOLDE.naoVerificado(abs, lido.porque))
  return recusar(`Não consegui abrir ${abs} para enviar: ${porQueNaoSeLe(lido.erro)}`)
}

const recusar = (recusa: string): Recusa => ({ ok: false, recusa })

/**
 * Compares the stored form of the key in the arrival folder with the text key of the path that
 * arrived, so a neighbour in the same folder does not match. With no arrival in this request the
 * answer is false.
 */
async function acabouDeChegar(chave: string, execucao: ExecucaoDasFerramentas): Promise<boolean> {
  const chegou = arquivoQueChegou(execucao.fatos)
  if (!chegou) return false
  return (await comoFoiGuardado(dirname(chegou), chave, execucao)) === chaveTexto(chegou)
}

function porQueODocumentoDeleNaoSai(documento: SituacaoDoDocumento | undefined): string {
  // A name made of blanks trims to an empty text and takes the fallback too.
  const quem = documento?.quem.trim() || 'outra Obrela'
  switch (documento?.situacao) {
    case 'de-outra':
      return `esse documento o gestor mandou pelo WhatsApp para ${quem}, não para mim — quem tem esse documento é ${quem}. Diga isso a ele; não peça que ele mande de novo, e não existe caminho alternativo por mim.`
    case 'venceu':
      return 'esse documento o gestor me mandou pelo WhatsApp, mas já passou dos dias da minha memória — não está mais comigo. Diga isso a ele; se ainda precisar, ele pode mandar de novo.'
    case 'nao-sei':
      return 'não consegui conferir agora se esse documento que o gestor mandou pelo WhatsApp está na minha lista. Não invente um motivo e não peça que ele mande de novo; diga isso a ele.'
    case 'orfao':
      return 'esse documento está na pasta dos documentos que o gestor mandou pelo WhatsApp, mas não entrou na minha lista "O que o gestor te mandou pelo WhatsApp" — e eu só reenvio os documentos dessa lista. Diga isso a ele como está, sem dar um motivo para ele não ter entrado (daqui não dá para saber qual foi); não existe caminho alternativo por mim.'
    // Also takes an undefined documento. 'meu' does not get here, because conferirArquivoQueSai
    // returns before asking for a reason.
    default:
      return 'dos documentos que o gestor mandou pelo WhatsApp, eu só reenvio os da lista "O que o gestor te mandou pelo WhatsApp", numa tarefa com ele, e este não está nela. Diga isso a ele; não existe caminho alternativo por mim.'
  }
}
