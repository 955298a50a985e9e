import type { QuemEscreveu } from '#shared/contatos'
import type { LugarNaTela } from '#shared/telas'

/** A identidade do gestor no WhatsApp; `atualizadoEm` vazio é nunca configurado. */
export type ContatoDoGestor = {
  ativo: boolean
  nome: string
  numero: string
  chatId: string
  modo: 'unico' | 'separado'
  canal: 'obreleiro' | 'whatsapp' | 'ambos'
  desde: string
  ate: string
  soUrgencia: boolean
  atualizadoEm: string
}

/**
 * `formas` são as grafias do número dele que valem na comparação; nenhuma quando não há número. Com `ehDaEmpresa`,
 * o que está gravado é um WhatsApp da própria empresa, e enquanto for ninguém o reconhece por ele.
 */
export type GestorNaTela = { config: ContatoDoGestor; formas: string[]; ehDaEmpresa: boolean }

/** Por que nada chega ao celular dele agora, para depois de dois-pontos; `gesto` é o botão que leva aonde isso se resolve. */
export type FaltaNoCelular = { porque: string; gesto: string; vai: LugarNaTela }

/** Com `precisaToken` nada foi gravado: trocar a identidade pede um código do autenticador. */
export type GestorSalvo = GestorNaTela & {
  numeroRecusado: boolean
  recusadoDaEmpresa: boolean
  precisaToken?: true
}

/**
 * `escreveu` é o começo da última mensagem: o nome, qualquer um copia. `ehVoce` vale também com o cadastro desligado.
 */
export type CandidatoAGestor = QuemEscreveu & { escreveu: string; ehVoce: boolean; ehDaEmpresa: boolean }

export const TETO_CARACTERES_NOME_DO_GESTOR = 40

/** Por quanto tempo a Obrela que ele chamou pelo nome continua com ele. */
export const MINUTOS_DA_CONVERSA_DO_GESTOR = 45
