import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { apagarArquivo } from './apagar'
import { codigoDoErro } from './erros'
import { ateSoltar, renomear } from './insistir'
import { discoNaoDevolve, porDeLado } from './setor-ruim'
import { gravacaoDoClienteTravada } from './trava'

export type ArquivoLido =
  { estado: 'lido'; valor: unknown } | { estado: 'ausente' } | { estado: 'ilegivel'; erro: unknown }

type OpcoesDeGravacao = { segredo?: boolean; compacto?: boolean }
export type Gravacao = { ok: true } | { ok: false; motivo: 'travado' | 'falhou'; erro?: unknown }

/** Ausente e ilegível são respostas diferentes: quem guarda um portão recusa quando não consegue ler. */
export function lerArquivo(caminho: string): ArquivoLido {
  try {
    return { estado: 'lido', valor: JSON.parse(ateSoltar(() => lerTexto(caminho))) }
  } catch (erro) {
    return codigoDoErro(erro) === 'ENOENT' ? { estado: 'ausente' } : { estado: 'ilegivel', erro }
  }
}

/** Do ilegível: outro programa o prende, e ele ainda é o bom. O danificado não volta, e outro pode tomar o lugar dele. */
export const estaPreso = (erro: unknown): boolean =>
  codigoDoErro(erro) !== undefined && !discoNaoDevolve(erro)

export const lerTexto = (caminho: string): string => decodificar(readFileSync(caminho))

// O TextDecoder tira a marca de ordem de bytes que alguns editores põem no começo.
export const decodificar = (bytes: Buffer): string => new TextDecoder().decode(bytes)

export function gravarArquivo(caminho: string, valor: unknown, opcoes: OpcoesDeGravacao = {}): Gravacao {
  return gravacaoDoClienteTravada()
    ? { ok: false, motivo: 'travado' }
    : gravarArquivoDaMaquina(caminho, valor, opcoes)
}

/** Para o que é do computador, e não da conta aberta: grava também depois da trava da troca de conta. */
export function gravarArquivoDaMaquina(
  caminho: string,
  valor: unknown,
  { segredo = false, compacto = false }: OpcoesDeGravacao = {},
): Gravacao {
  const temporario = `${caminho}.tmp`
  try {
    mkdirSync(dirname(caminho), { recursive: true })
    // Um temporário que sobrou manteria as permissões antigas dele.
    apagarArquivo(temporario)
    writeFileSync(temporario, JSON.stringify(valor, null, compacto ? 0 : 2), {
      mode: segredo ? 0o600 : 0o666,
      flush: true,
    })
    // Copiado, e não movido: um fim no meio não pode parecer "nunca houve arquivo".
    if (lerArquivo(caminho).estado === 'ilegivel') porDeLado(caminho, `${caminho}.ilegivel`)
    renomear(temporario, caminho)
    return { ok: true }
  } catch (erro) {
    // Quem chamou vai dizer que não gravou: isto não pode passar a valer na próxima abertura.
    apagarSobra(temporario)
    return { ok: false, motivo: 'falhou', erro }
  }
}

export function apagarSobra(temporario: string): void {
  try {
    apagarArquivo(temporario)
  } catch {
    // O erro que interessa a quem chamou é o da gravação.
  }
}
