import type { PlatformPath } from 'node:path'

export type MotivoDaReserva = 'sistema' | 'programas' | 'appdata' | 'perfil' | 'app'
export type PastaReservada = { caminho: string; motivo: MotivoDaReserva }
export type DefeitoDeForma = 'relativo' | 'dispositivo' | 'servidor-sem-pasta' | 'administrativo'

export type AmbienteDosCaminhos = {
  variaveis: Record<string, string | undefined>
  casa: string
  /** Onde o aplicativo guarda os dados dele. */
  dados: string
  /** Onde o programa está instalado. */
  programa: string[]
}

/** O que muda de um sistema para outro nas regras de caminho; o resto do código é um só. */
export type Caminhos = {
  regras: PlatformPath
  semPrefixoLongo(caminho: string): string
  textoNormalizado(caminho: string): string
  fecharChave(absoluto: string): string
  defeitoDeForma(caminho: string): DefeitoDeForma | undefined
  /** Um caminho escrito assim pode querer dizer dois lugares, e ninguém adivinha qual. */
  formaAmbigua(caminho: string): boolean
  /** Alguma parte é um nome que cada programa abre em um lugar, ou que nem é de arquivo. */
  nomeEnganoso(absoluto: string): boolean
  /** Com quantas letras um caminho novo ainda abre nos programas do gestor. */
  tetoDoCaminho: number
  /** O disco deste computador em que o caminho fica; vazio quando não fica em nenhum. */
  disco(absoluto: string): string
  /** Como mostrar a raiz de um disco; vazio quando a chave não é uma raiz. */
  raiz(chave: string): string
  /** As chaves do que está montado aqui e mora em outro computador. */
  descobrirUnidadesDeRede(variaveis: AmbienteDosCaminhos['variaveis']): Promise<string[]>
  /** Ninguém entra nelas nem no que está dentro. */
  montarProtegidas(ambiente: AmbienteDosCaminhos): PastaReservada[]
  /** Só a própria pasta é recusada; o que está dentro pode ser liberado. */
  montarExatas(ambiente: AmbienteDosCaminhos): PastaReservada[]
  nomesDeSegredo: ReadonlySet<string>
  marcasDeNavegador: readonly string[]
}
