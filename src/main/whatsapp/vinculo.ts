import { copyFileSync } from 'node:fs'
import { gravarArquivo, lerArquivo } from '#main/base/arquivos-do-cliente'
import { apara, registroDe } from '#main/base/texto'
import { gravacaoDoClienteTravada } from '#main/base/trava'
import { arquivoDoCliente } from '#main/conta/conta'

export type DecisaoDoVinculo = 'indefinido' | 'primeiro' | 'mesmo' | 'trocou'

const ARQUIVO = 'whatsapp-vinculo.json'
const MINIMO_DE_DIGITOS = 8

/** O número que estava no slot principal; `null` quando nunca houve, foi desconectado ou não deu para ler. */
export function lerVinculo(): string | null {
  const arquivo = arquivoDoCliente(ARQUIVO)
  for (const caminho of [arquivo, `${arquivo}.bak`]) {
    const leitura = lerArquivo(caminho)
    const { numero } = registroDe(leitura.estado === 'lido' && leitura.valor)
    // Desconectado de propósito: a cópia pode ainda guardar o número que saiu.
    if (numero === null) return null
    const lido = numeroDaConta(numero)
    if (lido) return lido
  }
  return null
}

/** Lança quando o disco recusa. */
export function gravarVinculo(numero: string | null): void {
  if (gravacaoDoClienteTravada()) return
  const arquivo = arquivoDoCliente(ARQUIVO)
  const gravacao = gravarArquivo(arquivo, { numero, em: new Date().toISOString() })
  if (!gravacao.ok) throw gravacao.erro
  try {
    // Com o número anterior na cópia, um arquivo que não se lê pareceria uma troca, que apaga tudo.
    copyFileSync(arquivo, `${arquivo}.bak`)
  } catch {
    // Sem a cópia, o arquivo novo ainda vale.
  }
}

export function numeroDaConta(id: unknown): string | null {
  const digitos = apara(id).replace(/\D/g, '')
  return digitos.length >= MINIMO_DE_DIGITOS ? digitos : null
}

export function decidirSobreVinculo(guardado: string | null, atual: string | null): DecisaoDoVinculo {
  if (!atual) return 'indefinido'
  if (!guardado) return 'primeiro'
  return guardado === atual ? 'mesmo' : 'trocou'
}
