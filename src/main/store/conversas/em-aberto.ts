import { consertarCom, ehNumero, ligadoOuNada, texto, textoOuNada } from '#main/store/estado/conserto'

/** De quem ele espera a resposta, que uma Obrela não dá: de uma `pessoa`, ou do `gestor`, a quem ela perguntou. */
type Promessa = 'pessoa' | 'gestor'

/** Um cliente que ainda não teve resposta. O que ele escreveu não fica aqui. */
export type EmAberto = {
  /** O da linha da mensagem no feed, quando foi uma que o deixou à espera. */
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
  /** A Obrela que deixou a pergunta com o gestor. */
  obrelaId?: string
  /** Leu o menu e não escolheu nada: só entra na lista quando para de escrever, e sem aviso. */
  quieta?: true
  promessa?: Promessa
  /** A opção do menu que ele escolheu: lida de novo, ela também lhe responde, e nenhuma outra. */
  opcaoId?: string
  /** O que ele quer saber, nas palavras da Obrela que prometeu; ou o que a empresa lhe tinha perguntado. */
  assunto?: string
  /** Quando a conversa voltou da pessoa: é daqui que conta o prazo dela nesta lista. */
  voltouEm?: string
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
  quieta: ligadoOuNada,
  // O que foi escrito antes de o aplicativo abrir, nenhuma Obrela lembra.
  promessa: (valor) => (valor === 'gestor' ? valor : 'pessoa'),
  opcaoId: textoOuNada,
  assunto: textoOuNada,
  voltouEm: textoOuNada,
})
