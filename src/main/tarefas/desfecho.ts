import { contarNoCelular, contarQueNaoFicouPronta } from '#main/agents/entradas/tarefa-agendada'
import type { ResultadoDaTarefa } from '#main/agents/runtime/contratos'
import { semEsperar } from '#main/base/sem-esperar'
import { getRuntime } from '#main/equipe/runtimes'
import { servicoResponde } from '#main/integrations/conta-no-servico'
import { store } from '#main/store/store'
import { notificarSemVazar } from '#main/tela/notificacoes'
import type { DesfechoDaTarefa, Tarefa } from '#shared/tarefas'
import { TELAS } from '#shared/telas'
import { diaPerdido } from './horario'
import { listarTarefas, mudarTarefas } from './tarefas'

const PELA_METADE =
  'O Talvim fechou, ou o computador desligou, enquanto eu trabalhava nela. Pode ter ficado pela metade: confira o que já saiu antes de pedir de novo.'

const porQuePerdeu = ({ diaSemInternet, hora }: Tarefa, dia: string): string =>
  `Ela era do dia ${dia.split('-').slice(1).reverse().join('/')}, às ${hora}. ${diaSemInternet === dia ? 'Faltou internet neste computador' : 'O Talvim estava fechado, ou o computador desligado'}, e o dia acabou sem eu poder começar.`

export const temQuemFaca = ({ obrelaId }: Tarefa): boolean => store.getAnt(obrelaId)?.hired === true

/** Vazio quando a resposta fica só no aplicativo. */
export const chatDaEntrega = ({ noWhatsApp }: Tarefa): string => (noWhatsApp ? store.chatDoGestor() : '')

/** Na abertura: as que caíram com o aplicativo não se repetem sozinhas, e ele fica sabendo. */
export function contarAsQueCairam(): void {
  for (const tarefa of listarTarefas())
    if (tarefa.comecouEm) darPorPerdida(tarefa, tarefa.comecouEm, PELA_METADE, { interrompida: true })
}

/** O dia que acabou não se repõe. O de quando ninguém na equipe a fazia não faltou a ninguém. */
export function contarAsQuePerderamODia(agora: Date): void {
  for (const tarefa of listarTarefas()) {
    const diaDispensado = diaPerdido(tarefa, agora)
    if (!diaDispensado) continue
    if (!temQuemFaca(tarefa)) anotar(tarefa, (salva) => ({ ...salva, diaDispensado }))
    else darPorPerdida({ ...tarefa, diaDispensado }, agora.toISOString(), porQuePerdeu(tarefa, diaDispensado))
  }
}

function darPorPerdida(tarefa: Tarefa, em: string, resumo: string, como: { interrompida?: true } = {}): void {
  const ultima = { em, ok: false, resumo, atrasada: false, ...como }
  const { diaDispensado } = tarefa
  const mudar = (salva: Tarefa) => ({ ...salva, ultima, diaDispensado, comecouEm: undefined })
  // Sem a anotação no disco, ele leria isto de novo a cada minuto.
  if (anotar(tarefa, mudar)) contar(tarefa, ultima)
}

/** `texto` e `marcas` são os da falha: o que fica anotado é só o começo dela, sem telefones. */
type Contada = { texto?: string; marcas?: ResultadoDaTarefa['marcas']; jaNaTela?: boolean }

export function contar(tarefa: Tarefa, ultima: DesfechoDaTarefa, como: Contada = {}): void {
  if (temQuemFaca(tarefa))
    semEsperar(contarAteOCelular(tarefa, ultima, como), '[tarefas] não contei o que houve com ela:')
  if (!como.jaNaTela) avisar(tarefa, ultima)
}

/** O que não chega ao celular dele por falta de internet espera que ela volte. */
async function contarAteOCelular(tarefa: Tarefa, ultima: DesfechoDaTarefa, como: Contada): Promise<void> {
  const { texto = ultima.resumo, marcas } = como
  // O resultado já foi, ou `semEntrega` diz por que não.
  const soube = ultima.ok
    ? !ultima.semEntrega
    : await contarQueNaoFicouPronta(getRuntime(tarefa.obrelaId), comCelular(tarefa), texto, marcas)
  if (soube || !chatDaEntrega(tarefa) || (await servicoResponde())) return
  const porContar = { ...ultima, porContar: true as const }
  anotar(tarefa, (salva) => (salva.ultima?.em === ultima.em ? { ...salva, ultima: porContar } : salva))
}

export const temOQueContar = ({ ultima }: Tarefa): boolean => ultima?.porContar === true

/** Com a internet de volta, e uma vez só: se não era por ela que o aviso não saía, insistir não adianta. */
export function contarOQueFaltou(): void {
  for (const tarefa of listarTarefas()) {
    const { obrelaId, ultima } = tarefa
    if (!ultima?.porContar) continue
    const anotada = anotar(tarefa, (salva) => ({ ...salva, ultima: { ...ultima, porContar: undefined } }))
    if (anotada && temQuemFaca(tarefa)) void contarNoCelular(getRuntime(obrelaId), comCelular(tarefa), ultima)
  }
}

const comCelular = (tarefa: Tarefa) => ({ nome: tarefa.nome, chatDoGestor: chatDaEntrega(tarefa) })

/** Fora da janela, só o nome que ele deu à tarefa: o porquê pode repetir o que ela leu. */
function avisar({ nome, obrelaId }: Tarefa, { ok, semEntrega }: DesfechoDaTarefa): void {
  if (ok && !semEntrega) return
  const textos = {
    titulo: `A tarefa "${nome}" ${ok ? `ficou no ${TELAS.obreleiro}` : 'não ficou pronta'}`,
    corpo: semEntrega ?? `O motivo está na conversa com ${store.nomeDe(obrelaId)}, no ${TELAS.obreleiro}.`,
  }
  const vai = { tela: 'obreleiro', onde: obrelaId } as const
  notificarSemVazar({ noWindows: textos, naJanela: textos, vai })
}

/** Apagada e criada de novo enquanto rodava, ela tem o mesmo id e é outra. Responde se ficou no disco. */
export function anotar({ id, criadaEm }: Tarefa, mudar: (salva: Tarefa) => Tarefa): boolean {
  try {
    return mudarTarefas((tarefa) => tarefa.id === id && tarefa.criadaEm === criadaEm, mudar).length > 0
  } catch (erro) {
    console.error('[tarefas] não anotei como ela está:', erro)
    return false
  }
}
