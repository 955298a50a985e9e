import { readdir } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { type ArquivoLido, gravarArquivo, lerArquivo } from '#main/base/arquivos-do-cliente'
import { ehRegistro } from '#main/base/texto'
import { irAoDisco } from '#main/caminhos/disco'
import { naoExiste } from '#main/caminhos/maquina'
import { type ClasseDeOrigem, ehClasseDeOrigem, type Origem, piorClasse } from './origens'

export type MarcaDeOrigem = {
  classe: ClasseDeOrigem
  em: string
  antId: string
  /** Só o resumo da conversa, nunca o número de ninguém. */
  chat?: string
  /** Reconhece o arquivo depois que o gestor troca o nome dele. */
  retrato?: string
}
export type Marcas = ReadonlyMap<string, MarcaDeOrigem>

/** A classe mais estrita de cada chave, e de cada retrato, nas outras contas deste computador. */
export type MarcasDasOutrasContas = { classes: ReadonlyMap<string, ClasseDeOrigem>; ilegivel: boolean }

const ARQUIVO = 'origens.json'

export const comoOrigem = ({ classe, chat = '' }: MarcaDeOrigem): Origem => ({ classe, chat })

export function comOrigem(marca: Omit<MarcaDeOrigem, 'classe' | 'chat'>, origem: Origem): MarcaDeOrigem {
  const { em, antId, retrato } = marca
  return {
    classe: origem.classe,
    em,
    antId,
    ...(origem.chat && { chat: origem.chat }),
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
  const classes = new Map<string, ClasseDeOrigem>()
  const raiz = dirname(pasta)
  const lista = await irAoDisco(raiz, () => readdir(raiz, { withFileTypes: true }))
  let ilegivel = !lista.ok && !(lista.motivo === 'erro' && naoExiste(lista.erro))

  for (const entrada of lista.ok ? lista.valor : []) {
    if (!entrada.isDirectory() || entrada.name === basename(pasta)) continue
    const lido = await lerRegistro(join(raiz, entrada.name))
    if (lido.estado === 'ausente') continue
    const marcas = lido.estado === 'lido' ? paraMarcas(lido.valor) : null
    ilegivel ||= !marcas
    for (const [chave, { classe, retrato }] of marcas ?? [])
      for (const nome of retrato ? [chave, retrato] : [chave])
        classes.set(nome, piorClasse(classe, classes.get(nome) ?? classe))
  }
  if (ilegivel)
    console.error(
      '[origens] o registro de outra conta desta máquina está ilegível — arquivo sem marca aqui vale o mais estrito',
    )
  return { classes, ilegivel }
}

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

function paraMarca({ classe, em, antId, chat, retrato }: Record<string, unknown>): MarcaDeOrigem | null {
  if (!ehClasseDeOrigem(classe)) return null
  const conversa = classe === 'externo' ? texto(chat) : ''
  return comOrigem(
    { em: texto(em), antId: texto(antId), retrato: texto(retrato) },
    { classe, chat: conversa },
  )
}

const texto = (valor: unknown): string => (typeof valor === 'string' ? valor : '')
