import { numeroLegivel } from '#shared/numeros'
import { CAMINHOS } from '#shared/telas'
import { porQueFalhou } from './ferramentas-em-palavras'
import { semPromptCitado } from './prompts-citados'

const FALHA_DE_FERRAMENTA = /^A ferramenta (\S+) não funcionou: ?(.*)$/s
const CHAT_COM_TELEFONE = /(?<!\d)(\d{8,15})@(?:c\.us|s\.whatsapp\.net)\b/g
/** O destino que ela escreveu só com os números. */
const SO_O_NUMERO = /(?<=para |→ )55\d{10,11}(?![\d@])/g

/** Quem não tem nome no WhatsApp chega com o número no lugar dele. */
const NUMERO_COMO_NOME = /(?<=quem diz ser ")\d{12,15}(?=")/g

const FORMAS: readonly [forma: RegExp, dita: string][] = [
  [/^conversa direta — mensagem de /, 'Chegou uma mensagem de '],
  [/^grupo (.*?) — mensagem de /, 'No grupo $1, chegou uma mensagem de '],
  [
    /^Tarefa não coube nos passos; continuando .*/,
    'A tarefa era grande, e ela continuou de onde tinha parado.',
  ],
  [
    /para atendimento humano: pare de responder até alguém devolver/,
    'para uma pessoa: as Obrelas não respondem nela até alguém devolver',
  ],
  [/chamou você pelo nome e você (atendeu|terminou sem responder)\.$/, 'a chamou pelo nome, e ela $1.'],
  [
    / — chamaram você pelo nome (no grupo ".*"|em um grupo) e você não atendeu\.$/,
    ' — foi chamada pelo nome $1, e não atendeu.',
  ],
  [/^Gerou PDF: .*[\\/]/, 'Gerou PDF: '],
  [
    /^(?:Respondi você no WhatsApp|Ela terminou sem usar a ferramenta de envio, então o app entregou a resposta a você no WhatsApp): /,
    'Respondeu a você no WhatsApp: ',
  ],
  [
    /, mensagem \d+ de \d+ — a consulta liberada para esta opção era "(.*)" e respondi ao contato\.$/,
    ' — respondi. O texto pode ter dados de "$1", e por isso só fica no celular da empresa.',
  ],
  [
    /^Consulta recusada em (?:banco|planilha) ("[^"]*").* · recusa: varias-pessoas$/,
    'O que um cliente procurou está em linhas de mais de uma pessoa em $1, e ele não recebeu nenhuma.',
  ],
  [
    /^Consulta recusada em (?:banco|planilha) ("[^"]*").* · recusa: falta-dizer-de-quem$/,
    `Um cliente tem várias linhas em $1, e não recebeu nenhuma: em ${CAMINHOS.atendimento}, escolha nessa opção o que separa um cliente do outro.`,
  ],
  [
    /^Consulta recusada em (?:banco|planilha) ("[^"]*").* · recusa: sem-a-coluna-da-pessoa$/,
    `A coluna que separa um cliente do outro não está mais em $1: em ${CAMINHOS.atendimento}, escolha outra nessa opção.`,
  ],
  [
    /^(?:Consulta recusada em (?:banco|planilha)|A API) ("[^"]*").* · recusa: dois-cadastros$/,
    'O número de quem escreveu está em mais de um cadastro de $1, e só você sabe qual é o certo.',
  ],
  [
    /^Procurou e não achou em planilha ("[^"]*").* · recusa: mais-de-um$/,
    'Procurou na planilha $1 e só achou parecidos, que podiam ser de outra pessoa.',
  ],
  [
    /^(?:Procurou e não achou|Consulta recusada(?=.* · recusa: vazia$)) em planilha ("[^"]*").*/,
    'Procurou na planilha $1 e não achou nada.',
  ],
  // A quem já tem uma senha ela também não guarda outra.
  [
    /^Cadastro de conexão RECUSADO \(guardar-senha\) em ([^:]+): .*/,
    'Nenhuma senha nova foi guardada na conexão "$1".',
  ],
  [
    /^Cadastro de conexão RECUSADO \(.*?\) em ([^:]+): .*/,
    'Não conseguiu mexer no cadastro da conexão "$1".',
  ],
  [/^Cadastro de conexão \(guardar-senha\) em ([^:]+): .*/, 'A senha da conexão "$1" foi guardada.'],
  [
    /^Cadastro de conexão \(.*?\) em ([^:]+): .*/,
    `Mexeu no cadastro da conexão "$1". Confira em ${CAMINHOS.conexoes}.`,
  ],
  [/(?<=^Não conseguiu .*pastas que )o cliente liberou para (?:você|mim).*/s, 'você liberou para ela.'],
  [/quem diz ser "sem nome"/g, 'alguém sem nome'],
  [/quem diz ser "(\+[\d -]+)" \(\1\)/g, '$1'],
  // As aspas ficam: quem escreve escolhe o nome, que poderia se passar pelo resto da frase.
  [/quem diz ser (?=")/g, ''],
  [/(?<![\d-])[\d-]{8,}@g\.us\b/g, 'um grupo'],
  [/(?<!\d)\d{5,}@lid\b/g, 'um contato de número oculto'],
]

/** O registro guarda frases fixas, que a limpeza do WhatsApp reconhece; o gestor lê a mesma coisa dita a ele. */
export function emPalavras(resumo: string): string {
  const dito = FORMAS.reduce(
    (frase, [forma, dita]) => frase.replace(forma, dita),
    semPromptCitado(resumo)
      .replace(FALHA_DE_FERRAMENTA, (_tudo, nome: string, texto: string) => porQueFalhou(nome, texto))
      .replace(NUMERO_COMO_NOME, (digitos) => numeroLegivel(digitos)),
  )
  return dito
    .replace(CHAT_COM_TELEFONE, (_chat, digitos: string) => numeroLegivel(digitos))
    .replace(SO_O_NUMERO, (digitos) => numeroLegivel(digitos))
}
