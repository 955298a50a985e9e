import { join } from 'node:path'
import { z } from 'zod'
import { type ExecucaoDasFerramentas, ferramenta, porQueNaoPodeUsar } from '#main/agents/kit/ferramenta'
import { atendeOGestor } from '#main/agents/origens/servido'
import { gerarImagem, RESOLUCOES, type Resolucao } from '#main/integrations/imagens'
import { nomeProprio } from '#shared/mensagens'
import { TELAS } from '#shared/telas'
import { comoEntregar } from './como-entregar'
import { entregar } from './entrega'
import { frasePorFalhaDeImagem } from './falhas-de-imagem'
import { lerImagemParaEdicao } from './imagem-de-base'
import { campoDoNome, nomeDeEntregaDeImagem } from './nome-da-imagem'

type Pedido = { descricao: string; partirDe?: string[]; resolucao?: Resolucao; nomeDoArquivo?: string }

const TETO_DE_BASES = 4

const SEM_PASTA = `Não consigo entregar imagem: esta Obrela não tem pasta de entrega. Diga isso ao gestor — quem resolve é ele, em ${TELAS.equipe}.`
const NAO_GRAVEI =
  'Gerei a imagem mas não consegui gravá-la na pasta de entrega (problema no disco ou a pasta está numa unidade de rede). Avise o gestor e NÃO tente gerar de novo — a imagem já foi produzida e cobrada; o que falta é onde salvar.'
const SEM_MARCA =
  'Gerei a imagem, mas não a deixei na pasta: não consegui registrar de onde vem o conteúdo dela. Avise o gestor e NÃO tente gerar de novo nesta tarefa.'

export const criarImagem = ferramenta({
  nome: 'criar_imagem',
  tentativa: 'criar uma imagem',
  quando: atendeOGestor,
  // Sem dizer o que não fazer, o modelo responde a um pedido de post com uma página em HTML.
  descricao:
    'Produz FOTO, FUNDO ou ILUSTRAÇÃO; a peça que leva texto (post, banner, cartaz, cartão) é com montar_arte. Cria uma imagem a partir da descrição OU edita uma que já existe: passe os caminhos em partirDe (a foto que chegou pelo WhatsApp, um anexo ou uma imagem que você mesma entregou antes) e descreva a mudança. NUNCA entregue arte como HTML, SVG, CSS ou uma página para abrir no navegador e tirar print: isso não é uma imagem, e quem pediu não está no computador.',
  campos: {
    descricao: z
      .string()
      .min(3)
      .describe(
        'O que a imagem deve ter, ou a mudança a fazer. Quanto mais concreto (enquadramento, cores, texto que aparece, formato), melhor o resultado.',
      ),
    partirDe: z
      .array(z.string())
      .optional()
      .describe(
        `Caminhos de imagens de entrada, para EDITAR em vez de criar. Até ${TETO_DE_BASES}. Use o caminho exato que o app te deu — não invente caminho.`,
      ),
    resolucao: z
      .enum(RESOLUCOES)
      .optional()
      .describe(
        'Tamanho. Use 512 para RASCUNHO enquanto o gestor ainda está ajustando (custa um terço) e 1k ou 2k só na versão final. O padrão é 1k.',
      ),
    nomeDoArquivo: campoDoNome,
  },
  usar: criarImagemParaAObrela,
})

async function criarImagemParaAObrela(pedido: Pedido, execucao: ExecucaoDasFerramentas): Promise<string> {
  const { descricao, partirDe = [], resolucao, nomeDoArquivo: sugestao = '' } = pedido
  const [pasta] = execucao.obterAcesso().pastasEntrega
  if (!pasta) return SEM_PASTA

  const pedidas = partirDe.slice(0, TETO_DE_BASES)
  const lidas = await Promise.all(pedidas.map((caminho) => lerImagemParaEdicao(caminho, execucao)))
  const bases = lidas.filter((base) => base !== null)
  const ehEdicao = bases.length > 0
  const entradas = bases.map(({ base64, tipo }) => ({ base64, tipo }))
  const imagem = await gerarImagem(descricao, entradas, resolucao)
  if (!imagem.ok) return frasePorFalhaDeImagem(imagem.motivo, ehEdicao)
  const impedida = porQueNaoPodeUsar('criar_imagem', execucao)
  if (impedida) return impedida

  const caminho = join(pasta, nomeDeEntregaDeImagem(sugestao, imagem.tipo))
  const fontes = bases.map((base) => base.caminho)
  const entrega = await entregar(
    { caminho, conteudo: Buffer.from(imagem.base64, 'base64'), fontes },
    execucao,
  )
  if (!entrega.ok) {
    if (entrega.motivo === 'sem-marca') return SEM_MARCA
    console.error('[imagens] não consegui gravar a entrega:', caminho, entrega.porque)
    return NAO_GRAVEI
  }
  const { destino } = entrega
  const feito = `Imagem ${ehEdicao ? 'editada' : 'criada'} (${resolucao ?? 'tamanho padrão'})`
  execucao.ganchos.aoEntregarImagem(destino, feito)
  const proximo = await comoEntregar(entrega.chave, execucao)
  return imagemPronta(destino, fontes, pedidas.length - bases.length, proximo)
}

function imagemPronta(destino: string, bases: string[], recusadas: number, proximo: string): string {
  const linhas = [
    `Imagem pronta: ${destino}`,
    bases.length > 0 && `Base usada: ${bases.map(nomeProprio).join(', ')}`,
    proximo,
    recusadas > 0 &&
      `NÃO consegui abrir ${recusadas} imagem(ns) que você pediu como base — use só caminhos que o app te deu.`,
  ]
  return linhas.filter(Boolean).join('\n')
}
