import { consertarCom, ehNumero, ligadoOuNada, texto, textoOuNada } from '#main/store/estado/conserto'

/** Uma mensagem de um cliente que ainda não teve resposta. O que ele escreveu não fica aqui. */
export type EmAberto = {
  /** O da linha dela no feed. */
  id: string
  slot: number
  chatId: string
  nome: string
  chegouEm: string
  /** Só da que chegou atrasada. */
  escritaEm?: string
  /** A Obrela que já respondeu a parte dela; as colegas que a dividem ainda podem estar lendo. */
  respondeu?: string
  /** Por que ninguém respondeu; sem isto, ela ainda pode ser respondida. */
  porque?: string
  /** A Obrela em cuja conversa o gestor lê isto. */
  obrelaId?: string
  /** Ele já foi avisado. */
  contado?: true
  /** O menu não a responde, e o que ele disser depois também não. */
  paraAEquipe?: true
}

export const emAbertoDoDisco = consertarCom<EmAberto>({
  id: texto,
  slot: (valor) => (ehNumero(valor) ? valor : 0),
  chatId: texto,
  nome: texto,
  chegouEm: texto,
  escritaEm: textoOuNada,
  respondeu: textoOuNada,
  porque: textoOuNada,
  obrelaId: textoOuNada,
  contado: ligadoOuNada,
  paraAEquipe: ligadoOuNada,
})
