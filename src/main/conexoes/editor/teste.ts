import { stat } from 'node:fs/promises'
import { NUMERO_DE_NINGUEM } from '#main/base/chats'
import { apara, cortar, umaLinha } from '#main/base/texto'
import { verificarCaminho } from '#main/caminhos/caminho-real'
import { porQueNaoSeLe } from '#main/caminhos/leitura'
import { naoExiste } from '#main/caminhos/maquina'
import { chamarEndpoint } from '#main/conexoes/apis/chamada'
import { resolverDestino } from '#main/conexoes/apis/destino'
import { perguntarAoBanco } from '#main/conexoes/bancos/consultas'
import { abrirPlanilha, type PlanilhaAberta } from '#main/conexoes/planilhas/abertura'
import { citarColunas } from '#main/conexoes/planilhas/filtro'
import { colunasSemDDD } from '#main/conexoes/planilhas/telefones'
import { interpretarBanco, portaDe, portaServe } from '#main/conexoes/registro/banco'
import type { Linha } from '#main/conexoes/registro/campos'
import { catalogo } from '#main/conexoes/registro/catalogo'
import type { EndpointCadastrado } from '#main/conexoes/registro/endpoint'
import { interpretarPlanilha } from '#main/conexoes/registro/planilha'
import type { TesteDeConexao } from '#shared/conexoes'
import { acharLinha, type LinhaDoEditor, lerArquivoDeConexoes } from './linhas'
import type { ForaDasPastas } from './na-tela'

const TETO_DE_CHAMADAS = 6
const TETO_DA_RESPOSTA = 400

const passou = (mensagem: string): TesteDeConexao => ({ ok: true, mensagem })
const falhou = (mensagem: string): TesteDeConexao => ({ ok: false, mensagem })

/** Faz o que uma consulta faz, menos em um endpoint que muda dados. De uma planilha, lê as colunas. */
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
  achada.tipo === 'api' ? testarEndpoint(achada) : testarBanco(achada)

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
    const { colunas, linhas, linhasEscondidas } = aberta.visao
    const achadas = { colunas, semDDD: colunasSemDDD(aberta.visao), aba: aberta.aba }
    if (aberta.truncado) return { ...falhou(`${achei}, mas ${soOComeco(linhas.length)}`), ...achadas }
    const conteudo = `Ela tem ${linhas.length} linha(s).${linhasEscondidas > 0 ? soVoceVe(linhasEscondidas) : ''} As colunas dela: ${citarColunas(colunas)}.`
    return { ...passou(`${achei}. ${conteudo}${aberta.outras && soUmaAba(aberta)}`), ...achadas }
  } catch (erro) {
    return naoExiste(erro)
      ? falhou('Não achei este arquivo. Ele pode ter sido movido ou renomeado.')
      : falhou(`Não consegui abrir o arquivo (${porQueNaoSeLe(erro)}).`)
  }
}

const soOComeco = (linhas: number): string =>
  `ele é maior do que a Obrela consegue ler: ela só procura nas primeiras ${linhas} linhas, e as do fim, que costumam ser as mais novas, ficam de fora. Divida a planilha, ou leve as linhas antigas para outro arquivo.`

const soVoceVe = (escondidas: number): string =>
  ` Os clientes não veem as que você escondeu no Excel: ${escondidas} linha(s).`

const soUmaAba = ({ aba, outras }: PlanilhaAberta): string =>
  ` A Obrela só lê a aba "${aba}". As outras (${umaLinha(outras, TETO_DA_RESPOSTA)}) ela não vê: escreva em "Aba" o nome da certa, ou cadastre a planilha uma vez para cada uma.`

async function testarEndpoint({ linha, nome }: LinhaDoEditor): Promise<TesteDeConexao> {
  const url = apara(linha.url)
  if (!URL.canParse(url)) return falhou('O endereço cadastrado não é uma URL válida.')
  const resolvido = await resolverDestino(new URL(url))
  if (!resolvido.ok) return falhou(`Não posso chamar este endereço: ${resolvido.detalhe}.`)
  const { host, ip } = resolvido.destino
  const alcancado = `O endereço responde no DNS e é internet pública (${host} → ${ip}).`

  const endpoint = catalogo().endpoints.get(nome)
  if (!endpoint) return passou(`${alcancado} Não fiz a chamada porque a conexão ainda não está valendo.`)
  if (endpoint.publico.escrita) {
    return passou(
      `${alcancado} Não fiz a chamada de propósito: ela levaria a sua credencial e poderia criar ou alterar algo no seu sistema.`,
    )
  }
  return chamarComoNinguem(endpoint, host)
}

/** Um campo por vez, se ele deixa: com vários, um que o sistema ignora passaria por respeitado. */
async function chamarComoNinguem(
  { publico, obrelas }: EndpointCadastrado,
  host: string,
): Promise<TesteDeConexao> {
  const { nome: endpoint, parametros } = publico
  const exigidos = parametros.filter(({ obrigatorio }) => obrigatorio)
  const umPorVez = exigidos.length === 0 && parametros.length > 0
  const tentativas = umPorVez ? parametros.map((campo) => [campo]) : [exigidos]

  const respostas: NonNullable<TesteDeConexao['respostas']> = []
  for (const campos of tentativas.slice(0, TETO_DE_CHAMADAS)) {
    const valores = Object.fromEntries(campos.map(({ nome }) => [nome, NUMERO_DE_NINGUEM]))
    const chamada = await chamarEndpoint({ obrelaId: obrelas[0] ?? '', comoGestor: true, endpoint, valores })
    if (!chamada.ok) return falhou(`Chamei ${host} e não deu certo: ${chamada.detalhe}.`)
    const { status, corpo } = chamada
    // A um número inventado, "não achei" e "valor inválido" também são respostas de quem funciona.
    if (status >= 400 && !(campos.length > 0 && [400, 404, 422].includes(status))) {
      const daSenha = [401, 403].includes(status) ? ' Ele não aceitou a credencial cadastrada.' : ''
      return falhou(`${host} respondeu com erro (HTTP ${status}).${daSenha}`)
    }
    const resumo = cortar(umaLinha(corpo), TETO_DA_RESPOSTA)
    respostas.push({ campos: campos.map(({ grafia }) => grafia), status, corpo: resumo })
  }
  const chamei = passou(`Chamei ${host} com o que está cadastrado, e ele respondeu.`)
  return parametros.length > 0 ? { ...chamei, respostas } : chamei
}

// Sem as regras de destino: o banco de uma empresa costuma estar na rede dela.
async function testarBanco({ linha }: LinhaDoEditor): Promise<TesteDeConexao> {
  if (!apara(linha.host) || !portaServe(portaDe(linha)))
    return falhou('O cadastro está sem host ou sem porta válida.')
  // O teste é do banco: ele vale antes de haver uma Obrela liberada, e com uma consulta por corrigir.
  const lido = interpretarBanco({ ...linha, obrelas: ['nenhuma'], consultas: [] })
  if (!lido.ok) return falhou(lido.problema)

  const { banco } = lido.valor
  const { destinoVisivel } = banco.publico
  const inicio = performance.now()
  const comando = { sql: 'select 1', valores: [], escrita: false, tetoLinhas: 1 }
  const resposta = await perguntarAoBanco(banco, comando)
  return resposta.ok
    ? passou(
        `O banco ${destinoVisivel} atendeu (${Math.round(performance.now() - inicio)} ms): entrei nele e fiz uma consulta.`,
      )
    : falhou(`Não consegui consultar ${destinoVisivel}: ${resposta.detalhe}.`)
}
