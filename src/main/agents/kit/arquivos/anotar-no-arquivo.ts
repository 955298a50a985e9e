import { z } from 'zod'
import { abreComoPlanilha, semFormulaDeFora } from '#main/agents/guarda/formulas'
import { anotaEmArquivo } from '#main/agents/kit/condicoes'
import { substituir } from '#main/agents/kit/documentos/entrega'
import { type ExecucaoDasFerramentas, ferramenta } from '#main/agents/kit/ferramenta'
import { ferrolhoLiberaPara } from '#main/agents/origens/ferrolho'
import { nomeadoPorObrela } from '#main/agents/origens/registro-de-origens'
import { chatDaExecucao } from '#main/agents/origens/servido'
import { citarEmUmaLinha } from '#main/agents/terceiros/citacao'
import { escrever, lerEscrita, letrasQueFaltam, precisaDaMarca } from '#main/base/codificacao'
import { arquivoEmUso } from '#main/base/insistir'
import { Raia } from '#main/base/raia'
import { cortar } from '#main/base/texto'
import { motivoNaoVerificado } from '#main/caminhos/caminho-nao-verificado'
import { resolverCaminho } from '#main/caminhos/caminho-real'
import { nomeDoArquivo } from '#main/caminhos/caminhos'
import { emUso } from '#main/caminhos/escrita'
import { lerArquivoAteOTeto, porQueNaoSeLe } from '#main/caminhos/leitura'
import { naoExiste } from '#main/caminhos/maquina'
import { ondeEsta } from '#main/caminhos/pastas-do-gestor'
import { aspasComoAntes, fecharLinhas } from '#main/conexoes/planilhas/aspas'
import { lerSeparadoPorTexto } from '#main/conexoes/planilhas/csv'
import { separadorDoTexto } from '#main/conexoes/planilhas/separador'

type Anotacao = { arquivo: string; texto: string; noLugarDe: string | undefined }
type Mudanca = { ok: true; texto: string } | { ok: false; porque: string }

const TETO = 10 * 1_024 * 1_024
const TETO_NA_MEMORIA = 600
const NOME_DO_SEPARADOR = new Map([
  [',', 'por vírgula'],
  ['\t', 'por tabulação'],
])

/** As Obrelas dividem o mesmo caderno: cada uma escreve sobre o que a outra deixou. */
const umaPorVez = new Raia(Number.POSITIVE_INFINITY)

export const anotarNoArquivo = ferramenta({
  nome: 'anotar_no_arquivo',
  tentativa: 'anotar em um arquivo',
  quando: anotaEmArquivo,
  descricao:
    'Acrescenta texto no fim de um arquivo SEM abri-lo, e você continua podendo responder a quem escreveu. Com no_lugar_de, troca um trecho: serve para o arquivo que o Edit recusa por não ser UTF-8, como o .csv salvo pelo Excel.',
  campos: {
    arquivo: z.string().describe('Caminho completo'),
    texto: z.string().describe('Em um .csv, a linha inteira, com as colunas separadas por ;'),
    no_lugar_de: z.string().min(1).optional().describe('O trecho exato que sai'),
  },
  usar: ({ arquivo, texto, no_lugar_de }, execucao) =>
    umaPorVez.entrar(async () => {
      // O caderno que ficou no OneDrive continua sendo o mesmo: os pedidos não se dividem em dois.
      const onde = (await ondeEsta(arquivo)) ?? arquivo
      // Com um NUL, o arquivo passaria por binário, e ninguém mais anotaria nele.
      const semNul = texto.replaceAll('\0', '')
      return anotar({ arquivo: onde, texto: semNul, noLugarDe: no_lugar_de }, execucao)
    }),
})

async function anotar(anotacao: Anotacao, execucao: ExecucaoDasFerramentas): Promise<string> {
  const { arquivo, noLugarDe } = anotacao
  const modo = noLugarDe === undefined ? 'acrescenta' : 'troca'
  const gravacao = await execucao.prepararGravacao(modo, { file_path: arquivo }, execucao.obterAcesso())
  if (!gravacao.ok) return gravacao.recusa
  const { abs, copia, jaExistia } = gravacao

  const lido = await lerArquivoAteOTeto(abs, TETO)
  if (!lido.ok && lido.motivo !== 'erro') return naoAnotei(abs, motivoNaoVerificado(lido.porque, 'usar'))
  if (!lido.ok && !naoExiste(lido.erro))
    return naoAnotei(abs, arquivoEmUso(lido.erro) ? emUso(abs) : porQueNaoSeLe(lido.erro))
  const antes = lerEscrita(lido.ok ? lido.valor : Buffer.alloc(0))
  if (!antes) return naoAnotei(abs, NAO_E_TEXTO)
  const faltam = letrasQueFaltam(anotacao.texto, antes)
  if (faltam.length > 0) return naoAnotei(abs, semEstasLetras(faltam))
  const mudanca = await mudar(antes.texto, abs, anotacao)
  if (!mudanca.ok) return naoAnotei(abs, mudanca.porque)

  const { servido } = execucao.fatos
  const depois = abreComoPlanilha(abs)
    ? semFormulaDeFora(antes.texto, mudanca.texto, { servido, colonia: execucao.colonia })
    : mudanca.texto
  const comMarca = antes.comMarca || precisaDaMarca(abs, antes.texto, depois)
  const gravado = await substituir(abs, escrever(depois, { ...antes, comMarca }))
  if (!gravado.ok) return naoAnotei(abs, gravado.porque)
  const soCresceu = jaExistia && copia === null
  execucao.ganchos.aoAnotarNoArquivo(
    { arquivo: abs, copia, soCresceu },
    await paraAMemoria(anotacao, abs, execucao),
  )
  return `Anotado em ${abs}.`
}

/** Sem isto, a mensagem seguinte dele a faria anotar o mesmo pedido outra vez. O que ela não lhe diria não volta aqui. */
async function paraAMemoria(
  { texto }: Anotacao,
  abs: string,
  { fatos, ferrolho }: ExecucaoDasFerramentas,
): Promise<string> {
  const nome = nomeDoArquivo(abs)
  if (ferrolhoLiberaPara(ferrolho, chatDaExecucao(fatos)))
    return `anotei em ${nome}: ${citarEmUmaLinha(cortar(texto, TETO_NA_MEMORIA))}`
  // Até o nome, quando foi ela que o escolheu.
  const { chave } = await resolverCaminho(abs)
  return `anotei algo em ${(await nomeadoPorObrela(chave)) ? 'um arquivo que eu fiz' : nome}`
}

async function mudar(antes: string, arquivo: string, { texto, noLugarDe }: Anotacao): Promise<Mudanca> {
  const fimDeLinha = antes.includes('\r\n') ? '\r\n' : '\n'
  const comoOArquivo = (trecho: string) => trecho.replace(/\r?\n/g, fimDeLinha)
  const emCelulas = abreComoPlanilha(arquivo)
  if (noLugarDe !== undefined) {
    const [inicio = '', fim, ...outros] = antes.split(comoOArquivo(noLugarDe))
    if (fim === undefined) return { ok: false, porque: 'o trecho em no_lugar_de não está nele.' }
    if (outros.length > 0)
      return { ok: false, porque: 'o trecho em no_lugar_de aparece mais de uma vez. Mande um maior.' }
    const depois = inicio + comoOArquivo(texto) + fim
    return { ok: true, texto: emCelulas ? aspasComoAntes(antes, depois) : depois }
  }
  const escritas = texto.replace(/[\r\n]+$/, '')
  const [acima, linhas] = emCelulas ? await fecharLinhas(antes, escritas) : [antes, escritas]
  const porque = emCelulas && acima.trim() ? await foraDasColunas(acima, linhas) : undefined
  if (porque) return { ok: false, porque }
  const emLinhaNova = acima && !acima.endsWith('\n') ? fimDeLinha : ''
  return { ok: true, texto: acima + emLinhaNova + comoOArquivo(linhas) + fimDeLinha }
}

/** Ela escreve sem ver as colunas, e o valor cairia na do telefone. */
async function foraDasColunas(antes: string, novas: string): Promise<string | undefined> {
  const separador = separadorDoTexto(antes)
  const [esperadas, dela] = await Promise.all([colunasDe(antes), colunasDe(`sep=${separador}\n${novas}`)])
  const colunas = Math.max(...esperadas)
  if (esperadas.length === 0 || dela.every((quantas) => quantas === colunas)) return undefined
  const separadas = NOME_DO_SEPARADOR.get(separador) ?? 'por ponto e vírgula'
  return `cada linha dele tem ${colunas} coluna(s), separadas ${separadas}, e a sua não. Se as suas ordens não dizem quais são, responda antes a quem escreveu, veja-as com Read e anote de novo.`
}

async function colunasDe(texto: string): Promise<number[]> {
  const grade = await lerSeparadoPorTexto(Buffer.from(texto), false)
  return grade.ok ? grade.linhas.slice(0, LINHAS_QUE_BASTAM).map(({ length }) => length) : []
}

const LINHAS_QUE_BASTAM = 1_000

const naoAnotei = (arquivo: string, porque: string): string => `NÃO anotei em ${arquivo}: ${porque}`

const NAO_E_TEXTO = 'não é um arquivo de texto que eu consiga mudar sem estragar. Diga isso ao gestor.'

const semEstasLetras = (letras: string[]): string =>
  `ele foi salvo em um formato antigo, que não tem ${letras.join(' ')}. Escreva sem isso e tente de novo.`
