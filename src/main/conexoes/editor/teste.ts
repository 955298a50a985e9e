import { once } from 'node:events'
import { stat } from 'node:fs/promises'
import { connect } from 'node:net'
import { apara } from '#main/base/texto'
import { verificarCaminho } from '#main/caminhos/caminho-real'
import { tentar } from '#main/caminhos/disco'
import { naoExiste } from '#main/caminhos/maquina'
import { resolverDestino } from '#main/conexoes/apis/destino'
import { abrirPlanilha } from '#main/conexoes/planilhas/busca'
import { portaDe, portaServe } from '#main/conexoes/registro/banco'
import { erroEmUmaLinha, type Linha } from '#main/conexoes/registro/campos'
import { interpretarPlanilha } from '#main/conexoes/registro/planilha'
import type { TesteDeConexao } from '#shared/conexoes'
import { acharLinha, type LinhaDoEditor, lerArquivoDeConexoes } from './linhas'
import type { ForaDasPastas } from './na-tela'

const PRAZO_TCP_TESTE_MS = 4_000

const passou = (mensagem: string): TesteDeConexao => ({ ok: true, mensagem })
const falhou = (mensagem: string): TesteDeConexao => ({ ok: false, mensagem })

/** Só vê se a conexão é alcançável: nenhum teste leva a credencial nem roda consulta. De uma planilha, lê as colunas. */
export async function testarConexaoDoGestor(
  id: string,
  foraDasPastas: ForaDasPastas,
): Promise<TesteDeConexao> {
  const lido = lerArquivoDeConexoes()
  if (!lido.ok) return falhou(lido.erro)
  const achada = acharLinha(lido.arquivo, id)
  if (!achada) return falhou('Não achei esta conexão no cadastro. Feche e abra a tela.')
  return achada.tipo === 'planilha' ? testarPlanilha(achada.linha, foraDasPastas) : testarSistema(achada)
}

/** Um banco ou um endpoint. */
export const testarSistema = (achada: LinhaDoEditor): Promise<TesteDeConexao> =>
  achada.tipo === 'api' ? testarEndpoint(apara(achada.linha.url)) : testarBanco(achada)

async function testarPlanilha(linha: Linha, foraDasPastas: ForaDasPastas): Promise<TesteDeConexao> {
  const arquivo = apara(linha.arquivo)
  const recusa = await verificarCaminho(arquivo, 'liberar')
  if (recusa) return falhou(`Não posso usar este arquivo: ${recusa}`)
  try {
    const noDisco = await stat(arquivo)
    if (noDisco.isDirectory()) return falhou('O caminho cadastrado é uma pasta, não um arquivo.')
    const achei = `Achei o arquivo (${Math.max(1, Math.round(noDisco.size / 1_024))} KB)`
    const aviso = foraDasPastas(linha)
    if (aviso) return falhou(`${achei}, mas ${aviso}`)
    const cadastro = interpretarPlanilha(linha)
    if (!cadastro.ok) return passou(`${achei}.`)
    const aberta = await abrirPlanilha(cadastro.valor.publico, arquivo)
    if (!aberta.ok) return falhou(`${achei}, mas ${aberta.recusa}.`)
    const { colunas } = aberta.visao
    return { ...passou(`${achei}. As colunas dela: ${colunas.join(', ')}.`), colunas }
  } catch (erro) {
    return naoExiste(erro)
      ? falhou('Não achei este arquivo. Ele pode ter sido movido ou renomeado.')
      : falhou(`Não consegui abrir o arquivo (${erroEmUmaLinha(erro)}).`)
  }
}

async function testarEndpoint(url: string): Promise<TesteDeConexao> {
  if (!URL.canParse(url)) return falhou('O endereço cadastrado não é uma URL válida.')
  const resolvido = await resolverDestino(new URL(url))
  if (!resolvido.ok) return falhou(`Não posso chamar este endereço: ${resolvido.detalhe}.`)
  const { host, ip } = resolvido.destino
  return passou(
    `O endereço responde no DNS e é internet pública (${host} → ${ip}). Não fiz a chamada de propósito: ela levaria a sua credencial e poderia criar ou alterar algo no seu sistema.`,
  )
}

// Sem as regras de destino: o banco de uma empresa costuma estar na rede dela.
async function testarBanco({ linha, nome }: LinhaDoEditor): Promise<TesteDeConexao> {
  const host = apara(linha.host)
  const porta = portaDe(linha)
  if (!host || !portaServe(porta)) return falhou('O cadastro está sem host ou sem porta válida.')

  const inicio = performance.now()
  const tomada = connect(porta, host)
  const alcance = await tentar(once(tomada, 'connect'), PRAZO_TCP_TESTE_MS)
  tomada.destroy()
  if (alcance.ok) {
    return passou(
      `O servidor ${host}:${porta} atendeu (${Math.round(performance.now() - inicio)} ms). Não conferi usuário e senha: para isso é preciso conversar no protocolo do ${apara(linha.dialeto) || 'banco'}. Conexão "${nome || '(sem nome)'}".`,
    )
  }
  const motivo =
    alcance.motivo === 'prazo'
      ? `ele não respondeu em ${PRAZO_TCP_TESTE_MS / 1_000}s (firewall ou host errado?)`
      : erroEmUmaLinha(alcance.erro)
  return falhou(`Não alcancei ${host}:${porta} — ${motivo}.`)
}
