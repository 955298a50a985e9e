import { type ArquivoDeConexoes, lerComAsListas, todasAsLinhas } from './arquivo'
import { emMinusculas, type Linha, linhasDe, obrelasLiberadas } from './campos'
import { mudarPeloGestor } from './gravacao'

/** As conexões liberadas para ela ficam: contratada de novo, ela só precisa de nova licença para criar. */
export function tirarDasCriadoras(obrelaId: string): void {
  const id = emMinusculas(obrelaId)
  const lido = lerComAsListas()
  if (!lido.ok || !obrelasLiberadas(lido.arquivo.criadoras).includes(id)) return
  const falha = mudarPeloGestor((arquivo) => {
    arquivo.criadoras = obrelasLiberadas(arquivo.criadoras).filter((outra) => outra !== id)
    return null
  })
  if (falha) console.error(`[conexoes] não consegui tirar "${id}" de quem pode criar conexão: ${falha}`)
}

/** Responde como desfazer. Lança quando o arquivo não se deixa ler ou gravar: ela perderia as conexões em silêncio. */
export function levarConexoesParaOutroId(de: string, para: string): () => void {
  const lido = lerComAsListas()
  if (lido.ok && !trocarNoArquivo(structuredClone(lido.arquivo), de, para)) return () => {}
  mudarOuLancar((arquivo) => trocarNoArquivo(arquivo, de, para))
  // O arquivo como estava, e não a troca ao contrário, que levaria também o que já era do id novo.
  return () => mudarOuLancar((arquivo) => lido.ok && Object.assign(arquivo, lido.arquivo))
}

function mudarOuLancar(mudar: (arquivo: ArquivoDeConexoes) => unknown): void {
  const falha = mudarPeloGestor((arquivo) => {
    mudar(arquivo)
    return null
  })
  if (falha) throw new Error(falha)
}

/** Responde se havia algo dela. */
function trocarNoArquivo(arquivo: ArquivoDeConexoes, de: string, para: string): boolean {
  const linhas = linhasDe(todasAsLinhas(arquivo))
  const consultas = linhas.flatMap((linha) => linhasDe(linha.consultas))
  return [arquivo, ...linhas, ...consultas]
    .map((linha) => trocarId(linha, emMinusculas(de), para))
    .includes(true)
}

function trocarId(linha: Linha, de: string, para: string): boolean {
  const listas = ['obrelas', 'criadoras'].filter((lista) => obrelasLiberadas(linha[lista]).includes(de))
  for (const lista of listas) {
    linha[lista] = obrelasLiberadas(obrelasLiberadas(linha[lista]).map((id) => (id === de ? para : id)))
  }
  const criou = emMinusculas(linha.criadaPor) === de
  if (criou) linha.criadaPor = para
  return criou || listas.length > 0
}
