import type { EmAberto } from '#main/store/conversas/em-aberto'
import type { CelularDoGestor } from '#main/store/gestor/celular'
import type { ConfigAtendimento, PontoDoMenu } from '#shared/atendimento'
import type { MemoriaEmpresa } from '#shared/empresa'
import type { ContatoDoGestor } from '#shared/gestor'
import type { Resumo } from '#shared/memoria'
import type { ActionLog, HillMessage } from '#shared/mensagens'
import type { NumeroWhatsApp } from '#shared/numeros'
import type { Ant } from '#shared/obrelas'
import type { PasseParaHumano } from '#shared/passes'
import type { ConfigPiloto } from '#shared/piloto'

export type Mapa<T> = Record<string, T>
export type ConversaDoGestor = { obrelaId: string; em: string }
export type RecuperacaoPorContar = {
  daCopia: boolean
  /** A assinatura do resgate que já havia. */
  resgateDeAntes: string
  /** Dá para ler o arquivo que ficou de lado. */
  legivel: boolean
}

/** Os que a mensagem de um cliente causou sem o gestor, cada um em um resumo de quem o causou e de quem o recebeu. */
export type AvisosDoDia = { dia: string; quais: string[] }

/** O que saiu do estado, ou mudou nele, e ainda tem de sair ou mudar nos meses do registro. */
export type MudancaNosMeses =
  | { tipo: 'esquecer'; aPedidoDoGestor: boolean }
  | { tipo: 'apagar'; mensagem: HillMessage }
  | { tipo: 'trocar-id'; de: string; para: string }

/** Do que o gestor mandou. Cada campo estreita o alvo; `slot` é o número da empresa por onde veio. */
export type AlvoDoApagamento = {
  antId?: string | undefined
  n?: number | undefined
  slot?: number | undefined
}

/** O que chegou depois de `ate` fica. */
export type PorApagar = AlvoDoApagamento & { ate: number }

/** A ordem das chaves é a do arquivo: a equipe vem primeiro para se salvar de um arquivo cortado. */
export type State = {
  ants: Ant[]
  messages: HillMessage[]
  logs: ActionLog[]
  vistoEm: Mapa<string>
  numerosWhatsApp: NumeroWhatsApp[]
  /** A abertura já pôs as marcas de leitura que o estado de uma versão antiga não tem. */
  leituraIniciada: boolean
  resumos: Mapa<Resumo>
  resumosDoWhatsApp: Mapa<Resumo>
  demitidas: string[]
  empresa: MemoriaEmpresa | null
  passesParaHumano: Mapa<PasseParaHumano>
  atendimento: ConfigAtendimento | null
  pontosDoMenu: Mapa<PontoDoMenu>
  emAberto: EmAberto[]
  avisosDoDia: AvisosDoDia
  piloto: ConfigPiloto | null
  gestor: ContatoDoGestor | null
  conversaDoGestor: ConversaDoGestor | null
  celularDoGestor: CelularDoGestor
  porApagar: PorApagar[]
  /** A abertura já passou para o gestor as pastas que, em uma versão antiga, vinham do catálogo. */
  acessosMigrados: boolean
  navegacaoWeb: boolean
  /** Os slots de números removidos que o serviço não desconectou. */
  slotsPorDesconectar: number[]
  /** Quando uma abertura não achou a equipe em lugar nenhum. */
  equipePerdidaEm: string | null
  /** Até o gestor ler o aviso, que uma queda pode adiar para a próxima abertura. */
  recuperacaoPorContar: RecuperacaoPorContar | null
  mudancasNosMeses: MudancaNosMeses[]
}

/** Sem protótipo: um id como "constructor" não pode achar o que ninguém gravou. */
export const mapaVazio = <T>(): Mapa<T> => Object.create(null)
