import { citarEmUmaLinha } from '#main/agents/terceiros/citacao'
import { mesmoDestino } from '#main/base/destinatario'
import { Raia } from '#main/base/raia'

type Envio = { para: string; conteudo: string }
type Membro = {
  nome: string
  /** A mensagem dele começa pelo nome dela: o pedido é com ela, que faz primeiro. */
  chamada: boolean
  /** O nome dela aparece na mensagem. */
  citada: boolean
}
type Grupo = {
  partes: ParteNoGrupo[]
  /** Ocupada por quem está fazendo o que ele pediu, até a execução dela acabar. */
  vez: Raia
}

/**
 * O que cabe a uma Obrela em um pedido que o gestor fez a várias de uma vez. Elas leem e respondem lado a lado, mas
 * só uma por vez muda alguma coisa: a seguinte só começa sabendo o que já foi feito.
 */
export class ParteNoGrupo {
  /** A execução dela acabou, de que jeito for. */
  terminar = (): void => {}
  private readonly fim = new Promise<void>((resolver) => {
    this.terminar = resolver
  })
  private readonly envios = new Set<Envio>()
  private minhaVez: Promise<void> | undefined

  constructor(
    readonly membro: Membro,
    private readonly grupo: Grupo,
  ) {}

  esperarAVez(): Promise<void> {
    this.minhaVez ??= new Promise((comecar) => {
      void this.grupo.vez.entrar(() => {
        comecar()
        return this.fim
      })
    })
    return this.minhaVez
  }

  /** A quem está fora da empresa, o modelo não decide: só repete o destino quem o gestor também chamou. */
  porQueNaoMandar({ para, conteudo }: Envio): string | null {
    for (const { membro, envios } of this.colegas())
      for (const envio of envios)
        if (mesmoDestino(envio.para, para) && (!this.membro.citada || envio.conteudo === conteudo))
          return jaEscreveu(membro.nome, envio)
    return null
  }

  /** Antes de sair: a execução pode parar no meio do envio. Responde o que chamar se ele não sair. */
  anotarEnvio(envio: Envio): () => void {
    this.envios.add(envio)
    return () => this.envios.delete(envio)
  }

  colegas(): ParteNoGrupo[] {
    return this.grupo.partes.filter((parte) => parte !== this)
  }
}

/** Uma parte para cada membro, na ordem deles. */
export function dividirPedido(membros: Membro[]): ParteNoGrupo[] {
  const grupo: Grupo = { partes: [], vez: new Raia(Number.POSITIVE_INFINITY) }
  grupo.partes = membros.map((membro) => new ParteNoGrupo(membro, grupo))
  void grupo.partes.find(({ membro }) => membro.chamada)?.esperarAVez()
  return grupo.partes
}

const jaEscreveu = (quem: string, { para, conteudo }: Envio): string =>
  `NÃO enviei nada: por esta mesma mensagem do gestor ao grupo, ${quem} já escreveu a ${para}: ${citarEmUmaLinha(conteudo)}. A pessoa receberia duas vezes. Diga ao gestor que foi ${quem}; se ele quiser outra mensagem sua, ele pede a você.`
