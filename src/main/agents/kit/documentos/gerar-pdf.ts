import { z } from 'zod'
import { porQueNaoGravarPeloContato, serveA } from '#main/agents/guarda/arquivos-dos-contatos'
import { planilhaNoLugar } from '#main/agents/guarda/planilhas-cadastradas'
import { semCadastroDeConexoes } from '#main/agents/guarda/recusas-de-arquivo'
import { entregaArquivos } from '#main/agents/kit/condicoes'
import type { FatosDaExecucao } from '#main/agents/kit/fatos'
import {
  type ExecucaoDasFerramentas,
  ferramenta,
  lembrancaDaExecucao,
  porQueNaoPodeUsar,
} from '#main/agents/kit/ferramenta'
import { marcarCopia, marcarEntrega, origemEfetiva } from '#main/agents/origens/registro-de-origens'
import { contatoServido } from '#main/agents/origens/servido'
import { motivoNaoVerificado } from '#main/caminhos/caminho-nao-verificado'
import { chaveTexto } from '#main/caminhos/caminhos'
import { conferirCaminho, type LugarConferido } from '#main/caminhos/caminhos-da-ferramenta'
import { criarProtecaoDosOriginais, olharNoDisco } from '#main/caminhos/escrita'
import type { MoldeDeRecusa } from '#main/caminhos/recusas-de-caminho'
import { pastaAnexos } from '#main/conta/conta'
import { htmlParaPdf } from '#main/navegador/pdf'
import { pdfDoHtml } from '#shared/entregas'
import { comoEntregar } from './como-entregar'
import { classeDoQueEntrega, conferirDestino, substituir } from './entrega'

const MOLDE: MoldeDeRecusa = {
  fora: (arquivo) =>
    `Não converto ${arquivo}: só converto arquivo que está na minha pasta de entrega (ou nos anexos que o gestor mandou). Escreva o HTML lá e converta de novo.`,
  proibido: (arquivo, motivo) => `Não converto ${arquivo}. ${motivo}`,
  naoVerificado: (arquivo, porque) => `Não converti ${arquivo}. ${motivoNaoVerificado(porque, 'usar')}`,
}

const USE_SEMPRE = 'Use SEMPRE que pedirem relatório em PDF: escreva o HTML com Write e depois converta.'
const PARA_O_GESTOR_MANDAR =
  'Nesta tarefa ele não sai pelo WhatsApp: só vai a um contato quando o gestor pede.'

const NO_PAPEL =
  'O papel é A4 em pé; para uma tabela larga, ponha @page { size: A4 landscape } no estilo. O que deve ficar junto na mesma folha, como a foto e o preço de um produto, vai em um bloco só, com break-inside: avoid.'

/** Abaixo disto, as letras de uma tabela comum não se leem no papel. */
const ESCALA_LEGIVEL = 0.65

const SO_HTML = 'Só converto arquivo .html — escreva o relatório em HTML e converta ele.'
const SEM_MARCA =
  'Não deixei o PDF na pasta: não consegui registrar de onde vem o conteúdo dele, e sem esse registro ele sairia depois como se não tivesse dado da empresa. Avise o gestor.'
const NAO_FICA_NOS_ANEXOS =
  'Não deixei o PDF ao lado do HTML, na pasta dos anexos: ele carrega conteúdo que não pode sair de lá sem registro de origem. Copie o HTML para a sua pasta de entrega e converta lá.'

/** Também para a página que não existe: a diferença contaria o que foi gravado para outra pessoa. */
const SEM_PAGINA_DESTA_CONVERSA =
  'Não gerei o PDF: não há ali uma página desta conversa, ou ela abre um arquivo que não é. Escreva um HTML novo só com o que esta pessoa contou e converta ele.'

const protecaoDosPdfs = lembrancaDaExecucao(criarProtecaoDosOriginais)

export const gerarPdf = ferramenta({
  nome: 'gerar_pdf',
  tentativa: 'fazer um PDF',
  quando: entregaArquivos,
  descricao: ({ fatos }) =>
    `Converte em PDF um arquivo HTML que VOCÊ escreveu na sua pasta de entrega. ${contatoServido(fatos) === undefined ? USE_SEMPRE : PARA_O_GESTOR_MANDAR} O PDF nasce ao lado, com o mesmo nome, e é ele que se entrega, nunca o HTML; se já havia um PDF com esse nome, o app guarda antes uma cópia ".bak" dele. Imagem e fonte da internet não entram no PDF (a impressão roda sem rede). ${NO_PAPEL}`,
  campos: { caminho: z.string().describe('Caminho completo do .html na sua pasta de entrega') },
  usar: ({ caminho }, execucao) => converter(caminho, execucao),
})

async function converter(caminho: string, execucao: ExecucaoDasFerramentas): Promise<string> {
  const { fatos, cwd, bases } = execucao
  const pastasQuePodemSair = [...fatos.acesso.pastasEntrega, pastaAnexos()]
  const html = await conferirCaminho(caminho, pastasQuePodemSair, cwd, bases, MOLDE)
  if (!html.ok) return html.recusa
  const nomeDoPdf = pdfDoHtml(html.abs)
  if (!nomeDoPdf) return SO_HTML
  const recusa = await porQueNaoConverter(html, fatos)
  if (recusa) return recusa
  const destino = await conferirDestino(nomeDoPdf, pastasQuePodemSair, execucao)
  if (!destino.ok) return destino.recusa

  const impressao = await htmlParaPdf(html.abs, execucao.obterAcesso().pastasEntrega)
  if (!impressao.ok) return naoGerei(impressao.motivo)
  const impedida = porQueNaoPodeUsar('gerar_pdf', execucao)
  if (impedida) return impedida
  const { pdf, escala, carregados } = impressao
  // Antes de gravar: um PDF que não pode ficar nunca chega ao disco, nem apaga o que estava ali.
  const comPlanilha = await porQueNaoLevarPlanilha(carregados, execucao)
  if (comPlanilha) return comPlanilha
  const lugar = await prepararOLugar(destino, carregados, execucao)
  if (!lugar.ok) return lugar.recusa
  const gravacao = await substituir(destino.abs, pdf)
  if (!gravacao.ok) return naoGerei(gravacao.porque)

  execucao.ganchos.aoGerarPdf(destino.abs, pdf.length, lugar.copia)
  const tamanho = `${Math.round(pdf.length / 1024)} KB`
  const aviso = escala < ESCALA_LEGIVEL ? letrasMiudas(escala) : ''
  return `PDF gerado: ${destino.abs} (${tamanho}). ${aviso}${await comoEntregar(destino.chave, execucao)}`
}

const letrasMiudas = (escala: number): string =>
  `ATENÇÃO: a página é mais larga que o papel e saiu reduzida a ${Math.round(escala * 100)}%, com letras miúdas demais para ler. Antes de entregar, deite o papel com @page { size: A4 landscape } ou, se ele já está deitado, use menos colunas, e converta de novo. `

async function porQueNaoConverter(
  { abs, chave }: LugarConferido,
  fatos: FatosDaExecucao,
): Promise<string | null> {
  const noDisco = await olharNoDisco(abs)
  if (noDisco.estado === 'nao-verificado') return MOLDE.naoVerificado(abs, noDisco.porque)
  const falta = noDisco.estado === 'ausente'
  if (contatoServido(fatos) === undefined)
    return falta ? `Não achei ${abs}. Escreva o HTML primeiro, depois converta.` : null
  return falta || !serveA(fatos, (await origemEfetiva(chave)).origem) ? SEM_PAGINA_DESTA_CONVERSA : null
}

/** Em um `<iframe>`, a planilha sairia impressa com as colunas que o gestor escolheu esconder. */
async function porQueNaoLevarPlanilha(carregados: string[], { obterAcesso, bases }: ExecucaoDasFerramentas) {
  const { planilhas, conexoesLegiveis } = obterAcesso()
  // O primeiro é o próprio HTML: sozinho, ele não traz planilha nenhuma.
  const [, embutido] = carregados
  if (embutido && !conexoesLegiveis) return semCadastroDeConexoes(embutido)
  for (const arquivo of carregados) {
    const planilha = await planilhaNoLugar(chaveTexto(arquivo), planilhas, bases.maquina)
    if (planilha)
      return naoGerei(
        `a página abre o arquivo da planilha cadastrada "${planilha.nome}". Leia os dados com ler_planilha e escreva-os no HTML.`,
      )
  }
  return null
}

/** Guarda o PDF que já estava ali e marca o novo, quando ele pode ficar. */
async function prepararOLugar(
  { abs, chave }: LugarConferido,
  carregados: string[],
  execucao: ExecucaoDasFerramentas,
): Promise<{ ok: true; copia: string | null } | { ok: false; recusa: string }> {
  const { fatos } = execucao
  const antes = await origemEfetiva(chave)
  const deOutro = porQueNaoGravarPeloContato(abs, antes.origem, { ...fatos, ferrolho: execucao.ferrolho })
  if (deOutro !== null) return { ok: false, recusa: deOutro }
  const origem = await classeDoQueEntrega(carregados, execucao)
  if (!serveA(fatos, origem)) return { ok: false, recusa: SEM_PAGINA_DESTA_CONVERSA }
  const naEntrega = await execucao.bases.contem(chave, fatos.acesso.pastasEntrega)
  // Nos anexos não há marcas: tudo o que está ali vale por limpo.
  if (!naEntrega && origem.classe !== 'limpo') return { ok: false, recusa: NAO_FICA_NOS_ANEXOS }

  const { copia, erro } = await protecaoDosPdfs(execucao)(abs, chave)
  if (erro !== undefined) return { ok: false, recusa: erro }
  if (!naEntrega) return { ok: true, copia }
  const antId = execucao.obterAnt().id
  if (copia !== null) await marcarCopia(copia, antes.origem, antId)
  const marcado = await marcarEntrega(chave, origem, antId)
  return marcado ? { ok: true, copia } : { ok: false, recusa: SEM_MARCA }
}

const naoGerei = (motivo: string): string => `Não consegui gerar o PDF: ${motivo}`
