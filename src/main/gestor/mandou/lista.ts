import { copyFileSync } from 'node:fs'
import { join } from 'node:path'
import { z } from 'zod'
import { apagarSobra, estaPreso, gravarArquivo, lerArquivo } from '#main/base/arquivos-do-cliente'
import { codigoDoErro, semFalhar } from '#main/base/erros'
import { chaveTexto } from '#main/caminhos/caminhos'
import { pastaDoGestor } from '#main/conta/conta'
import { store } from '#main/store/store'
import { notify } from '#main/tela/notificacoes'
import { TELAS } from '#shared/telas'
import { arquivoDoItem, formaDoItem, type ItemNaLista } from './itens'

/** `proximo` só cresce: o "nº 14" de uma conversa antiga nunca passa a abrir outra coisa. */
type Lista = { proximo: number; itens: readonly ItemNaLista[] }

/** `inteira`: veio dela mesma, e não de uma cópia. Só então um arquivo que ela não cita é uma sobra. */
type ListaAberta = Lista & { pasta: string; inteira: boolean }

const forma = z.object({ proximo: z.int().positive(), itens: z.array(formaDoItem) })

const USEI_A_COPIA = `Usei a cópia dela: confira em "${TELAS.equipe}" se falta algo.`
const PERDI_A_LISTA = 'A cópia também: mande de novo às Obrelas o que elas ainda precisarem.'

/** A pasta diz de que conta é a lembrança. */
let aberta: ListaAberta | undefined

/** `null` enquanto outro programa a prende: ela ainda é a boa, e ninguém pode tomá-la por vazia. */
export function lerLista(): ListaAberta | null {
  const pasta = pastaDoGestor()
  if (aberta?.pasta === pasta) return aberta
  try {
    aberta = abrir(pasta)
    return aberta
  } catch (erro) {
    console.error('[do-gestor] não li a lista:', codigoDoErro(erro))
    return null
  }
}

/** Responde se o disco aceitou; se não, nada mudou. */
export function gravarLista(mudanca: Partial<Lista>): boolean {
  const antes = lerLista()
  if (!antes) return false
  const nova = { ...antes, ...mudanca }
  const { proximo, itens } = nova
  const [arquivo, copia] = arquivosDaLista(nova.pasta)
  const gravacao = gravarArquivo(arquivo, { proximo, itens }, { compacto: true })
  if (!gravacao.ok) {
    console.error('[do-gestor] não gravei a lista:', codigoDoErro(gravacao.erro) ?? gravacao.motivo)
    return false
  }
  aberta = nova
  semFalhar(() => copyFileSync(arquivo, copia), '[do-gestor] a cópia da lista ficou para trás:')
  // A estragada, que ninguém mais lê, ainda teria o nome do que já saiu.
  apagarSobra(`${arquivo}.ilegivel`)
  return true
}

/** Lança quando o disco recusa, e aí os itens continuam no id antigo. Responde como desfazer. */
export function levarDoGestorParaOutroId(de: string, para: string): () => void {
  const lista = lerLista()
  if (lista && !lista.itens.some(({ donas }) => donas.includes(de))) return () => {}
  // Depois da troca, o que ainda falta apagar dela não seria achado.
  const faltaApagar = store.porApagar().some(({ antId }) => antId === de)
  const itens = lista?.itens.map((item) => ({
    ...item,
    donas: [...new Set(item.donas.map((dona) => (dona === de ? para : dona)))],
  }))
  if (!lista || faltaApagar || !gravarLista({ itens }))
    throw new Error('não levei o que o gestor mandou a ela')
  return () => gravarLista({ itens: lista.itens })
}

/** `chave` é a do caminho dele no disco. */
export const documentoNaLista = ({ pasta, itens }: ListaAberta, chave: string): ItemNaLista | undefined =>
  itens.find((item) => item.tipo === 'documento' && chaveTexto(join(pasta, arquivoDoItem(item))) === chave)

const arquivosDaLista = (pasta: string): [string, string] => [
  join(pasta, 'lista.json'),
  join(pasta, 'lista.json.bak'),
]

function abrir(pasta: string): ListaAberta {
  const [arquivo, copia] = arquivosDaLista(pasta)
  const lida = ler(arquivo)
  const guardada = lida ?? ler(copia)
  const nova = lida === undefined && guardada === undefined
  if (!lida && !nova)
    notify(
      'A lista do que você mandou pelo WhatsApp estava estragada',
      guardada ? USEI_A_COPIA : PERDI_A_LISTA,
    )
  const { proximo, itens } = guardada ?? { proximo: 1, itens: [] }
  return { pasta, itens, proximo: Math.max(proximo, maiorNumeroCitado() + 1), inteira: !!lida || nova }
}

/** `null` para a estragada, `undefined` para a que não existe. Lança quando outro programa a prende. */
function ler(arquivo: string): Lista | null | undefined {
  const lido = lerArquivo(arquivo)
  if (lido.estado === 'ausente') return undefined
  if (lido.estado === 'lido') return forma.safeParse(lido.valor).data ?? null
  if (estaPreso(lido.erro)) throw lido.erro
  return null
}

/** As conversas podem ter vindo de outro computador, sem a lista dele. */
function maiorNumeroCitado(): number {
  let maior = 0
  for (const { chegada, conteudoDeAudio = [] } of store.listMessages())
    maior = Math.max(maior, chegada?.audio ?? 0, chegada?.documento ?? 0, ...conteudoDeAudio)
  return maior
}
