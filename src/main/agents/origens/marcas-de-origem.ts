import { readdir } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { type ArquivoLido, gravarArquivo, lerArquivo } from '#main/base/arquivos-do-cliente'
import { ehRegistro } from '#main/base/texto'
import { irAoDisco } from '#main/caminhos/disco'
import { naoExiste } from '#main/caminhos/maquina'
import { DE_ALGUM_CONTATO } from './contato-do-conteudo'
import { type ClasseDeOrigem, ehClasseDeOrigem, juntarOrigens, type Origem } from './origens'

export type MarcaDeOrigem = {
  classe: ClasseDeOrigem
  em: string
  antId: string
  /** Só o resumo da conversa, nunca o número de ninguém. */
  chat?: string
  /** O resumo do contato que é dono do arquivo. */
  contato?: string
  /** Fora das entregas só o nome é de uma Obrela: o conteúdo vale pelo lugar em que está. */
  soNome?: true
  /** Reconhece o arquivo depois que o gestor troca o nome dele. */
  retrato?: string
}
export type Marcas = ReadonlyMap<string, MarcaDeOrigem>

export type MarcasDasOutrasContas = {
  /** A origem mais estrita de cada chave, e de cada retrato, nas outras contas deste computador. */
  origens: ReadonlyMap<string, Origem>
  /** As chaves e os retratos do que as Obrelas delas nomearam. */
  nomes: ReadonlySet<string>
  ilegivel: boolean
}

const ARQUIVO = 'origens.json'

export const comoOrigem = ({ classe, chat = '', contato }: MarcaDeOrigem): Origem => ({
  classe,
  chat,
  contato,
})

export function comOrigem(
  marca: Omit<MarcaDeOrigem, 'classe' | 'chat' | 'contato'>,
  origem: Origem,
): MarcaDeOrigem {
  const { em, antId, retrato, soNome } = marca
  return {
    classe: origem.classe,
    em,
    antId,
    ...(origem.chat && { chat: origem.chat }),
    ...(origem.contato && { contato: origem.contato }),
    ...(soNome && { soNome }),
    ...(retrato && { retrato }),
  }
}

/** `null`: o registro existe e não pôde ser lido; quem recebe isso não grava por cima. */
export async function lerMarcas(pasta: string): Promise<Marcas | null> {
  const lido = await lerRegistro(pasta)
  if (lido.estado === 'ausente') return new Map()
  const marcas = lido.estado === 'lido' ? paraMarcas(lido.valor) : null
  if (!marcas)
    console.error('[origens] registro ilegível — tratando como "sem marca" (estrito) e sem gravar por cima')
  return marcas
}

export const registroDasMarcas = (marcas: Marcas) => ({ versao: 1, arquivos: Object.fromEntries(marcas) })

export async function gravarMarcas(pasta: string, marcas: Marcas): Promise<boolean> {
  const caminho = join(pasta, ARQUIVO)
  const valor = registroDasMarcas(marcas)
  const gravacao = await irAoDisco(caminho, () => gravarArquivo(caminho, valor, { compacto: true }))
  return gravacao.ok && gravacao.valor.ok
}

/** As pastas de entrega são as mesmas para todas as contas: outra pode ter feito o arquivo. */
export async function lerMarcasDasOutrasContas(pasta: string): Promise<MarcasDasOutrasContas> {
  const origens = new Map<string, Origem>()
  const nomes = new Set<string>()
  const raiz = dirname(pasta)
  const lista = await irAoDisco(raiz, () => readdir(raiz, { withFileTypes: true }))
  let ilegivel = !lista.ok && !(lista.motivo === 'erro' && naoExiste(lista.erro))

  for (const entrada of lista.ok ? lista.valor : []) {
    if (!entrada.isDirectory() || entrada.name === basename(pasta)) continue
    const lido = await lerRegistro(join(raiz, entrada.name))
    if (lido.estado === 'ausente') continue
    const marcas = lido.estado === 'lido' ? paraMarcas(lido.valor) : null
    ilegivel ||= !marcas
    for (const [chave, marca] of marcas ?? [])
      for (const nome of marca.retrato ? [chave, marca.retrato] : [chave]) {
        nomes.add(nome)
        // Os resumos de lá não se comparam com os daqui: o mesmo contato tem outro.
        if (!marca.soNome) origens.set(nome, juntarOrigens(semConversas(marca), origens.get(nome) ?? LIMPO))
      }
  }
  if (ilegivel)
    console.error(
      '[origens] o registro de outra conta desta máquina está ilegível — arquivo sem marca aqui vale o mais estrito',
    )
  return { origens, nomes, ilegivel }
}

const LIMPO: Origem = { classe: 'limpo', chat: '' }

/** O arquivo de um contato que já não se reconhece não vira de todos. */
export const semConversas = ({ classe, contato }: MarcaDeOrigem): Origem => ({
  classe,
  chat: '',
  contato: contato && DE_ALGUM_CONTATO,
})

async function lerRegistro(pasta: string): Promise<ArquivoLido> {
  const caminho = join(pasta, ARQUIVO)
  const leitura = await irAoDisco(caminho, () => lerArquivo(caminho))
  return leitura.ok ? leitura.valor : { estado: 'ilegivel', erro: leitura }
}

export function paraMarcas(bruto: unknown): Marcas | null {
  if (!ehRegistro(bruto)) return null
  const { arquivos = {} } = bruto
  if (!ehRegistro(arquivos)) return null
  return new Map(
    Object.entries(arquivos).flatMap(([chave, valor]) => {
      const marca = ehRegistro(valor) ? paraMarca(valor) : null
      return marca ? [[chave, marca] as const] : []
    }),
  )
}

function paraMarca(bruta: Record<string, unknown>): MarcaDeOrigem | null {
  const { classe, em, antId, chat, contato, soNome, retrato } = bruta
  if (!ehClasseDeOrigem(classe)) return null
  const conversa = classe === 'externo' ? texto(chat) : ''
  // Um dono que não se lê continua sendo o dono.
  const dono = contato === undefined ? undefined : texto(contato) || DE_ALGUM_CONTATO
  return comOrigem(
    { em: texto(em), antId: texto(antId), retrato: texto(retrato), soNome: soNome === true || undefined },
    { classe, chat: conversa, contato: dono },
  )
}

const texto = (valor: unknown): string => (typeof valor === 'string' ? valor : '')
