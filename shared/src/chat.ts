/** Um arquivo a anexar, como a tela o leu. */
export type AnexoNovo = { nome: string; dadosBase64: string }

export type AnexoSalvo = {
  nome: string
  caminho: string
  /** O que ele marcou; sem isso, vale o que estava marcado no de mesmo nome. */
  paraClientes?: boolean | undefined
}

export type Escrito = {
  texto: string
  anexos: AnexoSalvo[]
}

/** Por canal, o que o gestor escreve e ainda não enviou; sem `canal`, ele ainda não abriu uma conversa. */
export type RascunhoDaConversa = {
  escritos: Record<string, Escrito>
  canal?: { id: string; nome: string } | undefined
}

/** `nome` cabe na lista de canais; `nomeCompleto` traz também a especialidade. */
export type CanalDeGrupo = { id: string; nome: string; nomeCompleto: string; membros: string[] }

/** Quantas mensagens vêm de cada vez, e de cada lado de uma delas. Quando vêm menos, a conversa acaba ali. */
export const TRECHO = 100

/** O id de uma mensagem: as que vêm antes ou depois dela, ou ela com as vizinhas dos dois lados. */
export type OndeNaConversa = { antesDe: string } | { depoisDe: string } | { perto: string }

/** De canal para quantas mensagens o gestor ainda não viu. */
export type NaoLidas = Record<string, number>

/** Para quem uma Obrela trabalha agora; o que o gestor pediu vem antes dos clientes. */
export type ParaQuem = 'gestor' | 'outros'

/** O que a Obrela está fazendo agora, a pedido do gestor; nunca é gravado. */
export type Atividade = { canalId: string; oQue: string }

/** O que saiu das cópias do que terceiros escreveram. */
export type ContagemDoEsquecimento = {
  mensagensDeCanais: number
  resumos: number
  logs: number
  canaisOrfaos: number
  passesParaHumano: number
  atendimentos: number
}

/** `gravouNoDisco` falso: o feed saiu da tela, e a gravação ainda vai ser tentada de novo. */
export type FeedLimpo = {
  removidas: number
  naoLidas: NaoLidas
  /** `null` quando as cópias ficaram: não eram para sair, ou não deu para tirá-las. */
  terceiros: ContagemDoEsquecimento | null
  gravouNoDisco: boolean
}
