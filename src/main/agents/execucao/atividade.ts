import { PREFIXO_MCP } from '#main/agents/guarda/concessoes'
import { campoDeTexto } from '#main/agents/guarda/entrada-da-ferramenta'
import { ehRespostaGuardada } from '#main/agents/guarda/respostas-guardadas'
import { nomeDoArquivo } from '#main/caminhos/caminhos'
import { store } from '#main/store/store'
import { nomeProprio } from '#shared/mensagens'

type Frase = { campos: string[]; com: (valor: string) => string; sem: string }

const lendo: Frase = {
  campos: ['file_path', 'notebook_path'],
  com: (arquivo) =>
    ehRespostaGuardada(arquivo) ? 'lendo o resto da resposta' : `lendo ${nomeProprio(arquivo) || arquivo}`,
  sem: 'lendo um arquivo',
}
const alterando: Frase = {
  campos: ['file_path', 'notebook_path'],
  com: (arquivo) => `alterando ${nomeDoArquivo(arquivo)}`,
  sem: 'alterando um arquivo',
}
const sempre = (frase: string): Frase => ({ campos: [], com: () => frase, sem: frase })

const FRASES = new Map<string, Frase>([
  ['Read', lendo],
  ['NotebookRead', lendo],
  [
    'Write',
    {
      campos: ['file_path'],
      com: (arquivo) => `gravando ${nomeDoArquivo(arquivo)}`,
      sem: 'gravando um arquivo',
    },
  ],
  ['Edit', alterando],
  ['MultiEdit', alterando],
  ['NotebookEdit', alterando],
  [
    'Grep',
    {
      campos: ['pattern'],
      com: (texto) => `procurando "${texto}" nos arquivos`,
      sem: 'procurando nos arquivos',
    },
  ],
  ['WebSearch', { campos: ['query'], com: (busca) => `pesquisando "${busca}"`, sem: 'pesquisando na web' }],
  ...nossas({
    procurar_arquivo: {
      campos: ['padrao'],
      com: (mascara) => `procurando o arquivo "${mascara}"`,
      sem: 'procurando um arquivo',
    },
    anotar_no_arquivo: {
      campos: ['arquivo'],
      com: (arquivo) => `anotando em ${nomeDoArquivo(arquivo)}`,
      sem: 'anotando em um arquivo',
    },
    whatsapp_enviar: sempre('enviando mensagem no WhatsApp'),
    whatsapp_enviar_arquivo: {
      campos: ['caminho'],
      com: (caminho) => `enviando ${nomeProprio(caminho) || 'um arquivo'} no WhatsApp`,
      sem: 'enviando um arquivo no WhatsApp',
    },
    reler_o_que_eu_disse: sempre('relendo o que já disse'),
    falar_com_obrela: {
      campos: ['obrela'],
      com: (colega) => `falando com ${store.nomeDe(colega)}`,
      sem: 'falando com uma colega',
    },
    consultar_banco: {
      campos: ['consulta'],
      com: (consulta) => `consultando "${consulta}" no banco`,
      sem: 'consultando o banco',
    },
    consultar_banco_livre: sempre('consultando o banco de dados'),
    ler_planilha: {
      campos: ['planilha'],
      com: (planilha) => `lendo a planilha "${planilha}"`,
      sem: 'lendo uma planilha',
    },
    chamar_api: {
      campos: ['endpoint'],
      com: (endpoint) => `consultando "${endpoint}"`,
      sem: 'consultando um sistema da empresa',
    },
  }),
])

/** A frase que a tela mostra enquanto a ferramenta roda. */
export function frasedoQueFaz(ferramenta: string, entrada: unknown): string {
  const frase = FRASES.get(ferramenta)
  if (!frase) return `usando ${ferramenta.replace(PREFIXO_MCP, '').replaceAll('_', ' ')}`
  const valor = campoDeTexto(entrada, ...frase.campos)
  return valor ? frase.com(valor) : frase.sem
}

function nossas(frases: Record<string, Frase>): [string, Frase][] {
  return Object.entries(frases).map(([curta, frase]) => [PREFIXO_MCP + curta, frase])
}
