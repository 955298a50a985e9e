import { audioFalado, type Enviada, type Midia, type Recebida } from './mensagens'

/**
 * Sem `slot` vale o número com que o contato foi criado; `grupo` é o id que `criarGrupo` respondeu. Com `escritaEm`,
 * em milissegundos, a mensagem chega atrasada.
 */
export type Onde = { slot?: number; grupo?: string; escritaEm?: number; encaminhada?: boolean }

/** Uma pessoa do outro lado, com o celular na mão. */
export type Contato = {
  chatId: string
  escrever: (texto: string, onde?: Onde) => Recebida
  /** É o `tipo` que faz dele uma foto, um vídeo ou um documento. */
  mandarArquivo: (
    arquivo: { nome: string; tipo: string; conteudo: Buffer | string; legenda?: string },
    onde?: Onde,
  ) => Recebida
  mandarAudio: (transcricao: string, onde?: Onde & { segundos?: number }) => Recebida
  /** Os textos e as legendas que a empresa lhe mandou, por qualquer número. */
  recebidas: () => string[]
}

type Linha = {
  receber: (mensagem: Omit<Recebida, 'id' | 'midia'>) => Recebida
  enviadas: (para: string) => Enviada[]
}

export function criarContato(linha: Linha, quem: Pick<Recebida, 'de' | 'nome' | 'slot'>): Contato {
  const mandar = (texto: string, { slot = quem.slot, ...onde }: Onde = {}, arquivo?: Midia) =>
    linha.receber({ ...quem, ...onde, slot, texto, arquivo })
  return {
    chatId: quem.de,
    escrever: (texto, onde) => mandar(texto, onde),
    mandarArquivo: ({ nome, tipo, conteudo, legenda = '' }, onde) =>
      mandar(legenda, onde, { nome, tipo, conteudo: Buffer.from(conteudo) }),
    mandarAudio: (transcricao, onde) => mandar('', onde, audioFalado(transcricao, onde?.segundos)),
    recebidas: () => linha.enviadas(quem.de).map(({ texto }) => texto),
  }
}
