/*
 * Finds files by name inside one of the folders the agent may read and answers with their full
 * paths as plain text. The mask is checked first, then the folder, and the disk search starts
 * after both pass; a failed check ends the call with a sentence the model can act on. During the
 * search a visibility filter decides which entries may show up. The names that were found then
 * decide what kind of reading is noted on the `ferrolho`, before the answer is built.
 */
import { join, relative } from 'node:path'
import { z } from 'zod'
import { apareceNaBusca } from '#main/agents/guarda/arquivos-dos-contatos'
import { ferramenta } from '#main/agents/kit/ferramenta'
import { SO_DO_GESTOR } from '#main/agents/origens/contato-do-conteudo'
import { anotarLeitura, type Leitura } from '#main/agents/origens/ferrolho'
import { origemEfetiva } from '#main/agents/origens/registro-de-origens'
import { calaOQueOGestorDisse } from '#main/agents/origens/servido'
import { motivoNaoVerificado } from '#main/caminhos/caminho-nao-verificado'
import { chaveTexto } from '#main/caminhos/caminhos'
import { conferirCaminho } from '#main/caminhos/caminhos-da-ferramenta'
import { moldeDeBusca } from '#main/caminhos/recusas-de-caminho'
import { type Busca, buscarPorNome } from './busca-por-nome'
import { MAX_CURINGAS, MAX_PADRAO, testeDeNome } from './mascara'

export const procurarArquivo = ferramenta({
  nome: 'procurar_arquivo',
  tentativa: 'procurar um arquivo',
  quando: ({ acesso }) => acesso.pastasLeitura.length > 0,
  descricao:
    'Procura arquivos por NOME dentro de uma das pastas liberadas para você (é o jeito de achar um arquivo quando você não sabe o caminho). Devolve os caminhos completos; para ler o conteúdo use a Read depois.',
  campos: {
    pasta: z
      .string()
      .describe(
        'Caminho completo de uma pasta liberada para você (ou de uma subpasta dela), ex.: C:\\Empresa\\Financeiro',
      ),
    padrao: z.string().describe('Nome ou máscara do arquivo: "*.pdf", "contrato*", "*2026*". Não é regex.'),
    recursivo: z.boolean().default(true).describe('Procurar também nas subpastas (padrão: sim)'),
  },
  soLe: 'da-casa',
  async usar({ pasta, padrao, recursivo }, { fatos, ferrolho, obterAnt, obterAcesso, cwd, bases }) {
    const casaComONome = testeDeNome(padrao)
    if (!casaComONome) return padraoQueNaoServe(padrao)

    const acesso = obterAcesso()
    const lugar = await conferirCaminho(pasta, acesso.pastasLeitura, cwd, bases, moldeDeBusca(acesso))
    if (!lugar.ok) return lugar.recusa
    // `abs` is the path that is walked and shown, `chave` the one marks are looked up by. If `abs`
    // is C:\Atalho and `chave` is c:\real, the hit C:\Atalho\a.pdf is judged as c:\real\a.pdf but
    // listed as found.
    const { abs, chave } = lugar
    // Built once before the search, so all entries of one call are judged by the same facts.
    const quem = {
      ...fatos,
      calaOQueOGestorDisse: calaOQueOGestorDisse(obterAnt(), fatos),
      pastasEntrega: acesso.pastasEntrega,
      bases,
    }
    // As marcas estão no lugar de verdade, e a pasta pode ter vindo por um atalho.
    const chaveDe = (caminho: string) => chaveTexto(join(chave, relative(abs, caminho)))
    const busca = await buscarPorNome(abs, {
      casaComONome,
      recursivo,
      aparece: ({ caminho, ehPasta }) => apareceNaBusca({ chave: chaveDe(caminho), ehPasta }, quem),
    })
    // File names are content too, so the reading is noted before they are returned. An empty
    // result reveals no name and leaves the `ferrolho` as it was.
    if (busca.achados.length > 0) anotarLeitura(ferrolho, await deQuemSaoOsNomes(busca.achados.map(chaveDe)))
    return respostaDaBusca(busca, padrao, abs)
  },
})

/** O nome que ela deu a pedido do gestor é como a memória dela; qualquer outro, alguém de fora pode ter escolhido. */
async function deQuemSaoOsNomes(chaves: string[]): Promise<Leitura> {
  // One doubtful name settles the whole list: if the second of three keys fails the test, the
  // third is not looked up.
  for (const chave of chaves) {
    const { classe, contato } = (await origemEfetiva(chave)).origem
    if (classe !== 'limpo' || (contato && contato !== SO_DO_GESTOR)) return { especie: 'de-passagem' }
  }
  return { especie: 'lembranca' }
}

const padraoQueNaoServe = (padrao: string): string =>
  `O padrão "${padrao}" não serve: use o nome do arquivo com no máximo ${MAX_CURINGAS} curingas (* ou ?) e ${MAX_PADRAO} caracteres, ex.: "*.pdf" ou "contrato*2026*". Padrão maior que isso deixa o computador do cliente lento.`

function respostaDaBusca(busca: Busca, padrao: string, pasta: string): string {
  const { achados } = busca
  const aviso = porQueParou(busca)
  if (achados.length > 0) {
    const lista = [`${achados.length} arquivo(s) em ${pasta}:`, ...achados]
    // The warning closes the list in parentheses, so a partial list isn't taken for a complete
    // one.
    return [...lista, ...(aviso ? [`(${aviso})`] : [])].join('\n')
  }
  const nenhum = `Nenhum arquivo com o nome "${padrao}" em ${pasta}.`
  const sugestao = 'Tente uma máscara mais aberta (ex.: "*parte-do-nome*") ou outra pasta liberada.'
  return [nenhum, ...(aviso ? [aviso] : []), sugestao].join(' ')
}

function porQueParou({ truncado, naoVerificado }: Busca): string {
  // An unverified path takes precedence over `truncado`, because narrowing the name would not help
  // there.
  if (naoVerificado) return `A busca parou no meio. ${motivoNaoVerificado(naoVerificado, 'usar')}`
  return truncado ? 'A busca era grande e parou antes do fim: refine o nome ou aponte uma subpasta.' : ''
}
