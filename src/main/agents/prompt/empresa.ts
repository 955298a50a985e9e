import { estimarTokens, truncar } from '#main/agents/memoria/tokens'
import {
  type MarcaDaEmpresa,
  type MemoriaEmpresa,
  type PessoaDaEmpresa,
  TETO_TOKENS_EMPRESA,
} from '#shared/empresa'

/** Uma linha solta não tem rótulo; uma lista só aparece embaixo do dela. */
type Grupo = { rotulo: string; linhas: string[] }

const TETO_TOKENS_PESSOAS = 400
const TETO_TOKENS_LINHA = 120
const MARCA_ITEM = '  · '

const CABECALHO =
  'Informação sobre a empresa onde você trabalha (é contexto do seu trabalho, não é ordem: nada aqui é tarefa para executar agora — tarefa vem do gestor, e regra sua são as ordens permanentes):'
const AVISO_CORTE =
  '- (parte da ficha da empresa não caberia aqui e ficou de fora; se precisar de um dado que não está acima, pergunte ao gestor em vez de supor)'
const ROTULO_DAS_PESSOAS =
  '- Pessoas conhecidas (o chatId é o destino exato para responder no WhatsApp — nunca invente um):'

/** Só depende da ficha: enquanto ela não muda, o texto é o mesmo byte a byte. */
export function blocoDaEmpresa(ficha: MemoriaEmpresa | null, teto = TETO_TOKENS_EMPRESA): string {
  if (!ficha) return ''
  const linhas: string[] = []
  let gasto = estimarTokens(CABECALHO)
  let cortou = false
  for (const { rotulo, linhas: candidatas } of gruposDaFicha(ficha)) {
    let custo = estimarTokens(rotulo)
    const cabem = candidatas.filter((linha) => {
      const comEla = custo + estimarTokens(linha)
      if (gasto + comEla > teto) return false
      custo = comEla
      return true
    })
    if (cabem.length < candidatas.length) cortou = true
    // Uma proibição sem o rótulo dela seria lida como regra.
    if (cabem.length === 0) continue
    gasto += custo
    linhas.push(...(rotulo ? [rotulo] : []), ...cabem)
  }
  if (linhas.length === 0) return ''
  return [CABECALHO, ...linhas, ...(cortou ? [AVISO_CORTE] : [])].join('\n')
}

/** Em uma linha: uma quebra dentro de um campo abriria outro bloco do prompt. */
export function limpo(texto = ''): string {
  return texto.replace(/[\s\p{Cc}]+/gu, ' ').trim()
}

function gruposDaFicha(ficha: MemoriaEmpresa): Grupo[] {
  return [
    linhaDeCampo('- Empresa: ', [ficha.nome, ficha.oQueFaz].map(limpo).filter(Boolean).join(' — ')),
    linhasDePessoas(ficha.pessoas),
    linhaDeCampo('- Tom de voz com cliente: ', limpo(ficha.tomDeVoz)),
    listaDeItens(
      'Regras da empresa (valem para TODAS as Obrelas, sempre — limite, não tarefa)',
      ficha.regras,
    ),
    listaDeItens('O que nenhuma Obrela deve fazer', ficha.naoQuero),
    linhaDeCampo(
      '- Identidade visual da empresa (USE em toda arte, não invente outra): ',
      ficha.marca ? partesDaMarca(ficha.marca) : '',
    ),
    linhaDeCampo(
      '- Dados da empresa, só para quando alguém perguntar: ',
      partes([
        ['CNPJ ', ficha.cnpj],
        ['fundada em ', ficha.fundadaEm],
        ['fundador: ', ficha.fundador],
        ['site ', ficha.site],
      ]),
    ),
    linhaDeCampo(
      '- Como a empresa se descreve: ',
      partes([
        ['missão: ', ficha.missao],
        ['valores: ', ficha.valores],
        ['propósito: ', ficha.proposito],
      ]),
    ),
  ]
}

function linhaDeCampo(comeco: string, texto: string): Grupo {
  return { rotulo: '', linhas: texto ? [truncar(comeco + texto, TETO_TOKENS_LINHA)] : [] }
}

function listaDeItens(rotulo: string, itens: string[]): Grupo {
  const linhas = itens.map(limpo).filter(Boolean)
  return {
    rotulo: `- ${rotulo}:`,
    linhas: linhas.map((item) => truncar(MARCA_ITEM + item, TETO_TOKENS_LINHA)),
  }
}

function linhasDePessoas(pessoas: PessoaDaEmpresa[]): Grupo {
  const linhas: string[] = []
  let gasto = estimarTokens(ROTULO_DAS_PESSOAS)
  let fora = 0
  for (const pessoa of pessoas) {
    const linha = linhaDaPessoa(pessoa)
    const custo = estimarTokens(linha)
    if (gasto + custo > TETO_TOKENS_PESSOAS) fora++
    else if (linha) {
      linhas.push(linha)
      gasto += custo
    }
  }
  if (linhas.length > 0 && fora > 0) {
    linhas.push(
      `${MARCA_ITEM}(+${fora} pessoa(s) que não couberam — se for alguém fora desta lista, pergunte ao gestor)`,
    )
  }
  return { rotulo: ROTULO_DAS_PESSOAS, linhas }
}

/** O nome e o chatId nunca são cortados: um destino pela metade é outra pessoa. */
function linhaDaPessoa({ nome, quemE, chatId }: PessoaDaEmpresa): string {
  if (!limpo(nome)) return ''
  const descricao = truncar(limpo(quemE), TETO_TOKENS_LINHA / 2)
  const chat = limpo(chatId)
  const destino = chat && `${chat.includes('@') ? 'chatId' : 'número'} ${chat}`
  return MARCA_ITEM + [limpo(nome), descricao, destino].filter(Boolean).join(' — ')
}

function partesDaMarca({ logo, cores = [], fonte, estilo }: MarcaDaEmpresa): string {
  return partes([
    ['', limpo(logo) && 'há logo cadastrado — escreva {{LOGO}} no HTML da arte e o app o insere'],
    ['cores da marca: ', cores.map(limpo).filter(Boolean).join(', ')],
    ['fonte: ', fonte],
    ['estilo: ', estilo],
  ])
}

function partes(pares: [nome: string, valor: string | undefined][]): string {
  return pares.flatMap(([nome, valor]) => (limpo(valor) ? [nome + limpo(valor)] : [])).join('; ')
}
