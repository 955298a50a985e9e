import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { z } from 'zod'
import { type ExecucaoDasFerramentas, ferramenta, porQueNaoPodeUsar } from '#main/agents/kit/ferramenta'
import { atendeOGestor } from '#main/agents/origens/servido'
import { conferirCaminho } from '#main/caminhos/caminhos-da-ferramenta'
import { irAoDisco } from '#main/caminhos/disco'
import { moldeDeLeitura } from '#main/caminhos/recusas-de-caminho'
import { logoDaEmpresa } from '#main/entregas/logo'
import { htmlParaPng } from '#main/navegador/arte'
import { arquivosPedidosNaArte, resolverTokens } from '#main/navegador/tokens-da-arte'
import { TELAS } from '#shared/telas'
import { comoEntregar } from './como-entregar'
import { entregar } from './entrega'
import { campoDoNome, nomeDeEntregaDeImagem } from './nome-da-imagem'

type Pedido = { html: string; largura: number; altura: number; nomeDoArquivo?: string }

const SEM_PASTA = `Não consigo entregar arte: esta Obrela não tem pasta de entrega. Diga isso ao gestor — quem resolve é ele, em ${TELAS.equipe}.`
const SEM_MARCA =
  'Montei a arte mas não deixei o arquivo na pasta: não consegui registrar de onde vem o conteúdo dela. Avise o gestor e não tente de novo nesta tarefa.'

const lado = z.number().int().min(64).max(4096)

export const montarArte = ferramenta({
  nome: 'montar_arte',
  tentativa: 'montar uma arte',
  quando: atendeOGestor,
  descricao: `Monta uma ARTE com TEXTO (post, story, banner, cartaz, cartão) escrevendo HTML+CSS, e o app renderiza em PNG do tamanho exato. USE ESTA, e não criar_imagem, sempre que a peça tiver texto, preço, nome, logo ou qualquer coisa que precise sair ESCRITA CERTA — o gerador de imagem erra letra.
Os tokens só valem como ENDEREÇO de imagem, exatamente assim: <img src="{{LOGO}}" style="height:56px"> ou background-image:url("{{LOGO}}"). Para uma imagem que você gerou, use "{{ARQUIVO:nome.png}}" do mesmo jeito. NUNCA escreva um token solto no meio do texto — ali ele não vira imagem nenhuma.
Não use rede: nada de fonte da web, CDN ou imagem da internet.`,
  campos: {
    html: z
      .string()
      .min(40)
      .describe(
        'A página inteira, com <style> embutido. Sem script, sem link externo. Use width/height fixos em px iguais aos que você passar abaixo.',
      ),
    largura: lado.describe('Largura em px (ex.: 1080)'),
    altura: lado.describe('Altura em px (ex.: 1080 no feed, 1920 no story)'),
    nomeDoArquivo: campoDoNome,
  },
  usar: montarArteParaAObrela,
})

async function montarArteParaAObrela(pedido: Pedido, execucao: ExecucaoDasFerramentas): Promise<string> {
  const { html, largura, altura, nomeDoArquivo = '' } = pedido
  const [pasta] = execucao.obterAcesso().pastasEntrega
  if (!pasta) return SEM_PASTA

  const logo = logoDaEmpresa()
  const fontes = await fontesDaArte(html, pasta, execucao)
  const resolvida = await resolverTokens(html, logo, fontes)
  const arte = await htmlParaPng(resolvida.html, largura, altura)
  if (!arte.ok) return naoMontei(arte.motivo)
  const impedida = porQueNaoPodeUsar('montar_arte', execucao)
  if (impedida) return impedida

  const caminho = join(pasta, nomeDeEntregaDeImagem(nomeDoArquivo, 'image/png'))
  const entrega = await entregar({ caminho, conteudo: arte.png, fontes }, execucao)
  if (!entrega.ok)
    return entrega.motivo === 'sem-marca'
      ? SEM_MARCA
      : naoMontei(`falhei ao montar a arte: ${entrega.porque}`)
  const tamanho = `${largura}×${altura}`
  const feito = `Arte montada (${tamanho}, ${sobreOLogo(logo, resolvida.usouLogo)})`
  execucao.ganchos.aoEntregarImagem(entrega.destino, feito)
  const proximo = await comoEntregar(entrega.chave, execucao)
  return artePronta(entrega.destino, tamanho, resolvida.naoResolvidos, proximo)
}

/** Os arquivos da pasta que a arte pede, menos o atalho que leva para fora das entregas dela. */
async function fontesDaArte(
  html: string,
  pasta: string,
  execucao: ExecucaoDasFerramentas,
): Promise<string[]> {
  const { cwd, bases } = execucao
  const acesso = execucao.obterAcesso()
  const lista = await irAoDisco(pasta, () => readdir(pasta))
  const disponiveis = lista.ok ? lista.valor.map((nome) => join(pasta, nome)) : []
  const lugares = await Promise.all(
    arquivosPedidosNaArte(html, disponiveis).map((arquivo) =>
      conferirCaminho(arquivo, acesso.pastasEntrega, cwd, bases, moldeDeLeitura(acesso)),
    ),
  )
  return lugares.flatMap((lugar) => (lugar.ok ? lugar.abs : []))
}

const naoMontei = (motivo: string): string => `Não consegui montar a arte: ${motivo}`

function sobreOLogo(logo: string, usouLogo: boolean): string {
  if (usouLogo) return 'com o logo'
  return logo ? 'SEM o logo (ela não usou o token em src/url)' : 'sem logo cadastrado'
}

function artePronta(destino: string, tamanho: string, naoResolvidos: string[], proximo: string): string {
  const linhas = [
    `Arte pronta: ${destino} (${tamanho} px)`,
    proximo,
    naoResolvidos.length > 0 &&
      `ATENÇÃO: ${naoResolvidos.join(', ')} não existe(m) — a arte saiu SEM essa parte. Se foi o logo, o gestor ainda não cadastrou um em ${TELAS.empresa}; diga isso a ele.`,
  ]
  return linhas.filter(Boolean).join('\n')
}
