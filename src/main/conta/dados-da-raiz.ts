import { copyFileSync, existsSync, mkdirSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { apagarArquivo, apagarTudo } from '#main/base/apagar'
import { type ArquivoLido, gravarArquivoDaMaquina, lerArquivo } from '#main/base/arquivos-do-cliente'
import { semFalhar } from '#main/base/erros'
import { renomear } from '#main/base/insistir'
import { pastaDeDados } from '#main/plataforma/aplicativo'
import { idDaContaAtiva, pastaDeClientes, pastaDoCliente } from './conta'

const ESTADO = 'talvim-state.json'
const COPIAS_DO_ESTADO = [`${ESTADO}.bak`, `${ESTADO}.tmp`]
const ARQUIVOS_DO_ESTADO = [ESTADO, ...COPIAS_DO_ESTADO]
const ARQUIVOS_DO_CLIENTE = [
  ...ARQUIVOS_DO_ESTADO,
  'talvim-resgate.json',
  'integracoes.json',
  'receitas.json',
  'tarefas.json',
  'cofre.json',
  'gestor-token.json',
  'agenda.json',
  'whatsapp-vinculo.json',
]
const PASTAS_DO_CLIENTE = ['anexos', 'recebidos']

/**
 * Versões antigas guardavam tudo na raiz: a primeira conta que abre leva uma cópia.
 * Responde se algo foi copiado.
 */
export function migrarDadosParaAPastaDaConta(): boolean {
  const id = idDaContaAtiva()
  if (id === null) return false
  const destino = pastaDoCliente()
  if (!raizPodeSerDe(id)) return false

  // O estado da raiz é mais velho que qualquer um da conta, e traria de volta o que ela já apagou.
  const temEstado = ARQUIVOS_DO_ESTADO.some((nome) => existsSync(join(destino, nome)))
  const candidatos = ARQUIVOS_DO_CLIENTE.filter((nome) => !(temEstado && ARQUIVOS_DO_ESTADO.includes(nome)))
  const arquivos = candidatos.filter((nome) =>
    copiarSeFalta(nome, destino, copyFileSync, `${nome} para a pasta do cliente`),
  )
  const pastas = PASTAS_DO_CLIENTE.filter((nome) =>
    copiarSeFalta(nome, destino, copiarPasta, `a pasta ${nome}`),
  )
  marcarDono(id)

  const copiados = arquivos.length + pastas.length
  if (copiados > 0) {
    console.log(
      `[config] itens copiados para a pasta da conta: ${copiados}. Os originais ficam na raiz até o dono conferir que está tudo no lugar e apagá-los.`,
    )
  }
  return copiados > 0
}

/** Sem isto, os dados que o gestor mandou apagar voltariam da raiz na próxima entrada da conta. */
export function apagarDadosDaRaiz(id: string): void {
  if (donoDaRaiz(lerArquivo(marcador())) !== id) return
  apagarCopiasDoEstado(pastaDeDados())
  for (const nome of [...ARQUIVOS_DO_CLIENTE, ...PASTAS_DO_CLIENTE]) {
    apagarTudo(join(pastaDeDados(), nome))
  }
}

/** Antes do resto: se o disco recusar no meio, o estado que saiu não pode voltar de uma cópia que ficou. */
export function apagarCopiasDoEstado(pasta: string): void {
  for (const nome of COPIAS_DO_ESTADO) apagarArquivo(join(pasta, nome))
}

const marcador = (): string => join(pastaDeClientes(), 'dono-da-raiz.json')

function raizPodeSerDe(id: string): boolean {
  const lido = lerArquivo(marcador())
  if (lido.estado === 'ausente') return true
  if (lido.estado === 'ilegivel') {
    console.error('[config] não consegui ler o dono da raiz; nada foi migrado:', lido.erro)
    return false
  }
  const dono = donoDaRaiz(lido)
  return dono === null || dono === id
}

function donoDaRaiz(lido: ArquivoLido): string | null {
  const id = lido.estado === 'lido' ? (lido.valor as { id?: unknown } | null)?.id : null
  return typeof id === 'string' ? id : null
}

function copiarSeFalta(
  nome: string,
  pasta: string,
  copiar: (origem: string, destino: string) => void,
  oQue: string,
): boolean {
  const origem = join(pastaDeDados(), nome)
  const destino = join(pasta, nome)
  if (!existsSync(origem) || existsSync(destino)) return false

  // Só ganha o nome final quando está inteiro: uma cópia cortada no meio valeria como feita para sempre.
  const parcial = `${destino}.copiando`
  try {
    apagarTudo(parcial)
    copiar(origem, parcial)
    renomear(parcial, destino)
    return true
  } catch (erro) {
    console.error(`[config] não consegui copiar ${oQue}:`, erro)
    // A metade copiada ocuparia o que resta de um disco cheio.
    semFalhar(() => apagarTudo(parcial), '[config] não apaguei a cópia cortada:')
    return false
  }
}

// O cpSync de alguns Node estraga nomes acentuados no Windows.
function copiarPasta(origem: string, destino: string): void {
  mkdirSync(destino)
  for (const item of readdirSync(origem, { withFileTypes: true })) {
    const copiar = item.isDirectory() ? copiarPasta : copyFileSync
    copiar(join(origem, item.name), join(destino, item.name))
  }
}

function marcarDono(id: string): void {
  const marca = { id, em: new Date().toISOString() }
  const gravacao = gravarArquivoDaMaquina(marcador(), marca, { compacto: true })
  if (!gravacao.ok) console.error('[config] não consegui marcar o dono da raiz:', gravacao.erro)
}
