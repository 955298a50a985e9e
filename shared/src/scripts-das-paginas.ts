import type { Aparecido, OrdemAoTocador, RespostaDoTocador } from './na-pagina'
import type { AlvoDoPasso } from './receitas'

/** As funções que o processo principal chama dentro das páginas: tudo o que entra e sai delas vai como JSON. */
export type ScriptsDasPaginas = {
  janela: NoMundoDaPagina & NoMundoAParte
  sites: NosSites
  papel: NoPapel
  receitas: {
    tocar(ordem: OrdemAoTocador): RespostaDoTocador
    enderecoNoQuadro(alvo: AlvoDoPasso): string | undefined
    oQueHavia(): string
    oQueApareceu(havia: string, ditas: string[], gravadas: string[]): Aparecido
  }
}

type NoMundoDaPagina = {
  aplicarModos(onde: { noMac: boolean; emDesenvolvimento: boolean }): void
  ligarPedidos(origem: string): void
}

type NoMundoAParte = {
  esperarPrimeiroDesenho(): Promise<void>
  abrirAoLado(endereco: string, largura: number, altura: number): void
  lerAparencia(cores: string[]): Promise<Aparencia>
  prender(): void
  soltar(): void
  esperarFoco(): Promise<void>
  mostrarAviso(nome: string, titulo: string, corpo: string): Promise<void>
  /** Os que fecharam desde a última vez, por quem for; sem nenhum, espera o primeiro. */
  esperarFechados(): Promise<string[]>
  fecharAviso(nome: string): Promise<void>
  /** Ele continua na tela, e ninguém mais espera que feche. */
  largarAviso(nome: string): Promise<void>
}

type NosSites = {
  extrair(tetos: TetosDaExtracao): {
    /** O que o documento é, como "text/html" ou "application/pdf". */
    tipo: string
    titulo: string
    texto: string
    links: { texto: string; url: string }[]
  }
  contarRelogios(nome: string): void
  ficarNaWeb(esquemas: string[]): void
  manterTitulo(titulo: string): void
}

type NoPapel = {
  vestir(margem: string, emBranco: boolean): Promise<void>
  encaixar(alturaDoPapel: number): number
  textoPerdido(noPapel: boolean, foto: string): Promise<string | null>
  reduzirFotos(densidade: number): Promise<void>
}

export type TetosDaExtracao = {
  titulo: number
  texto: number
  links: number
  rotulo: number
  endereco: number
}

/** As cores do tema e o ícone, como a página do aplicativo os mostra agora. */
export type Aparencia = { esquema: string; cores: [nome: string, cor: string][]; icone: string }

/** O que a pessoa fez em um diálogo: o nome do gesto, aquilo em que ele caiu, e os campos e a lista como estavam. */
export type Gesto = { nome: string; valor: string; campos: Record<string, string>; escolhidos: string[] }

/** Os nomes pelos quais a página e o processo principal se falam; a página os perde antes de começar. */
export const SAIDA = '__talvimSaida'
export const ENTRADA = '__talvimEntrada'
