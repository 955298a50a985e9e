import { parse } from 'node:path'
import { anotarLeitura } from '#main/agents/origens/ferrolho'
import {
  arquivoQueChegou,
  atendeOGestor,
  type ComServido,
  chatDaExecucao,
  contatoServido,
  palavrasDoPedido,
  poderesDa,
} from '#main/agents/origens/servido'
import { destinoConfirmado } from '#main/base/destinatario'
import { chaveTexto } from '#main/caminhos/caminhos'
import type { LugarConferido } from '#main/caminhos/caminhos-da-ferramenta'
import { store } from '#main/store/store'
import { citadosEm } from '#main/whatsapp/nomes-dados'
import { nomeProprio } from '#shared/mensagens'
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
  anotarRecebido(chave, execucao)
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
  anotarRecebido(chave, execucao)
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
  lugar: LugarConferido,
  execucao: ExecucaoGuardada,
): Promise<boolean> {
  if (!poderesDa(execucao).usaOQueEleDeu) return false
  const { arquivos, ferrolho } = execucao
  const guardado = await comoFoiGuardado(arquivos.anexos, lugar.chave, execucao)
  if (arquivos.anexosParaClientes().some((anexo) => chaveTexto(anexo) === guardado)) return true
  if (!atendeOGestor(execucao)) return false
  anotarLeitura(ferrolho, { especie: 'anexo-so-dele', nome: 'um anexo do gestor' })
  if (!elePede(lugar, execucao)) anotarLeitura(ferrolho, { especie: 'de-outra-pessoa' })
  return true
}

/** Está neste pedido, anexado ou pelo nome: outro papel dele, um estranho pode ter pedido. */
export function elePede({ abs }: Pick<LugarConferido, 'abs'>, execucao: ComServido): boolean {
  const nome = parse(nomeProprio(abs)).name
  if (citadosEm(palavrasDoPedido(execucao), [{ nome }]).length > 0) return true
  const { servido } = execucao
  const pedido = servido.tipo === 'gestor-na-tela' ? servido.mensagem : undefined
  const { anexos = [] } = store.listMessages().find(({ id }) => id === pedido) ?? {}
  return anexos.some((anexo) => chaveTexto(anexo) === chaveTexto(abs))
}

function anotarRecebido(chave: string, { ferrolho }: ExecucaoGuardada): void {
  const nome = 'um arquivo que chegou pelo WhatsApp'
  anotarLeitura(ferrolho, { especie: 'dito-nesta-conversa', nome, arquivo: chave })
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
