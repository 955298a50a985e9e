export const JANELA_PADRAO_MS = 60 * 60_000
export const TETO_DE_CONTATOS = 500

/** Um limite que não é um número acima de zero desliga o freio. */
type OpcoesDoFreio = { limite: number; janelaMs: number }

/** "estourou" pede o aviso; "calado" é quem já foi avisado nesta janela. */
export type VereditoDoFreio = { tipo: 'liberado' | 'estourou' | 'calado'; quantas: number }

type Contagem = { marcas: number[]; avisadoEm: number | null }

export const TEXTO_DO_FREIO =
  'Recebi bastante coisa sua agora há pouco e não vou conseguir responder a tudo por aqui. Me diga em UMA mensagem o que você precisa que a nossa equipe assume daqui.'

/** Conta as mensagens de cada contato em uma janela que desliza. */
export class FreioPorContato {
  /** Quem escreveu por último é o último do mapa. */
  private readonly porContato = new Map<string, Contagem>()

  constructor(
    private opcoes: OpcoesDoFreio,
    private readonly agora: () => number = () => Date.now(),
  ) {}

  /** Quantos contatos ele guarda: é por aqui que se vê, nos testes, que a memória não cresce. */
  get observados(): number {
    return this.porContato.size
  }

  /** Uma vez por mensagem: duas cortariam pela metade o limite do gestor. */
  registrar(chatId: string): VereditoDoFreio {
    const { limite, janelaMs } = this.opcoes
    if (!Number.isFinite(limite) || limite <= 0) return { tipo: 'liberado', quantas: 0 }

    const agora = this.agora()
    const contagem = depoisDoCorte(this.porContato.get(chatId), agora - janelaMs)
    const quantas = contagem.marcas.push(agora)
    this.porContato.delete(chatId)
    this.porContato.set(chatId, contagem)
    this.podar(agora - janelaMs)

    if (quantas <= limite) return { tipo: 'liberado', quantas }
    if (contagem.avisadoEm !== null) return { tipo: 'calado', quantas }
    contagem.avisadoEm = agora
    return { tipo: 'estourou', quantas }
  }

  /** Também poda: com a loja parada, o telefone de quem escreveu ficaria aqui até a próxima mensagem. */
  ajustar(opcoes: OpcoesDoFreio): void {
    this.opcoes = opcoes
    this.podar(this.agora() - opcoes.janelaMs)
  }

  private podar(corte: number): void {
    for (const [chatId, { marcas }] of this.porContato) {
      const escreveuNaJanela = (marcas.at(-1) ?? corte) > corte
      if (escreveuNaJanela && this.porContato.size <= TETO_DE_CONTATOS) return
      this.porContato.delete(chatId)
    }
  }
}

function depoisDoCorte(contagem: Contagem | undefined, corte: number): Contagem {
  const { marcas = [], avisadoEm = null } = contagem ?? {}
  return {
    marcas: marcas.filter((marca) => marca > corte),
    avisadoEm: avisadoEm !== null && avisadoEm > corte ? avisadoEm : null,
  }
}
