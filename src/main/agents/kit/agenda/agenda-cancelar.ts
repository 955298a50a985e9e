import { z } from 'zod'
import { quandoInteiro } from '#main/agenda/descricao'
import { recusa } from '#main/agenda/eventos'
import { type FrasesSemCodigo, porQueOGestorNaoAprovou } from '#main/agents/kit/codigo-do-gestor'
import { podeCancelarAgenda } from '#main/agents/kit/condicoes'
import { type ExecucaoDasFerramentas, ferramenta, porQueNaoPodeUsar } from '#main/agents/kit/ferramenta'
import { cortar } from '#main/base/texto'
import {
  acharCompromisso,
  agendaDaExecucao,
  type Compromisso,
  mudarCompromisso,
  semAgenda,
} from './compromissos'
import { cancelarConferindo } from './conferencia'

/** A linha da pergunta tem teto, e o resto dela vem depois do título. */
const TETO_DO_TITULO = 50

const SEM_CODIGO: FrasesSemCodigo = {
  falhou:
    'NÃO cancelei nada: não consegui pedir a confirmação por código agora. Diga isso a ele, nesta conversa.',
  'ja-em-andamento':
    'NÃO cancelei nada, e o gestor NÃO foi perguntado: já existe uma confirmação esperando resposta dele. Diga exatamente isso — não diga que ele deixou de confirmar — e peça que ele repita depois de resolver a outra.',
  recusado:
    'NÃO cancelei nada: o código do autenticador não foi confirmado. A agenda dele está como estava. Diga isso com franqueza e não tente de novo por conta própria.',
}

export const agendaCancelar = ferramenta({
  nome: 'agenda_cancelar',
  tentativa: 'cancelar um compromisso',
  quando: podeCancelarAgenda,
  descricao:
    'Cancela um ou VÁRIOS compromissos de uma vez. Confirme com o gestor antes: isso não tem volta. Mande TODOS os números que ele pediu numa chamada só, usando os números entre colchetes de agenda_consultar — não cancele um, consulte de novo e cancele o próximo.',
  campos: {
    numeros: z
      .array(z.number().int().positive())
      .min(1)
      .describe('Os números entre colchetes dos compromissos a cancelar, TODOS de uma vez (ex.: [1,2,3])'),
  },
  async usar({ numeros }, execucao) {
    const { listados } = agendaDaExecucao(execucao)
    // Pelo id: o compromisso que apareceu em duas consultas tem dois números.
    const porId = new Map<string, Compromisso>()
    for (const numero of numeros) {
      const achado = acharCompromisso(numero, listados)
      if (!achado.ok) return `Não cancelei nada. ${achado.motivo}`
      porId.set(achado.compromisso.id, achado.compromisso)
    }
    const compromissos = [...porId.values()]
    const recusa = execucao.fatos.ordemComToken && (await pedirOCodigo(compromissos, execucao))
    return recusa || cancelarUmAUm(compromissos, execucao)
  },
})

function pedirOCodigo(compromissos: Compromisso[], execucao: ExecucaoDasFerramentas): Promise<string | null> {
  const { fuso } = agendaDaExecucao(execucao)
  const linhas = compromissos.map((um) => {
    const serie = um.daSerie ? ', só esta data' : ''
    const aviso = avisaOCancelamento(um) ? ' (avisa os convidados)' : ''
    return `${cortar(um.titulo, TETO_DO_TITULO)} — ${quandoInteiro(um, fuso)}${serie}${aviso}`
  })
  return porQueOGestorNaoAprovou(
    {
      oQue: { acao: 'cancelar-agenda', compromissos: linhas },
      frases: SEM_CODIGO,
      etiquetaDaFalha: '[token] falha ao pedir o código para cancelar compromisso:',
    },
    execucao,
  )
}

async function cancelarUmAUm(compromissos: Compromisso[], execucao: ExecucaoDasFerramentas): Promise<string> {
  const { fuso } = agendaDaExecucao(execucao)
  const feitos: Compromisso[] = []
  const falhas: string[] = []
  const duvidas: string[] = []
  for (const compromisso of compromissos) {
    const { titulo } = compromisso
    // Não tem volta: se ele mandou parar ou tirou o acesso durante uma espera, o resto fica na agenda.
    const motivo = porQueNaoPodeUsar('agenda_cancelar', execucao)
    const cancelado = motivo
      ? recusa(motivo)
      : await mudarCompromisso(
          titulo,
          () => cancelarConferindo(compromisso, avisaOCancelamento(compromisso)),
          execucao,
        )
    if (cancelado.ok) {
      execucao.ganchos.aoMexerNaAgenda('cancelou', titulo, quandoInteiro(compromisso, fuso))
      feitos.push(compromisso)
    } else if (cancelado.podeTerValido) duvidas.push(cancelado.motivo)
    else falhas.push(`"${titulo}" (${cancelado.motivo})`)
  }
  if (feitos.length === 0) return semAgenda([...falhas, ...duvidas].join('; '))
  const naoCancelei = `NÃO consegui cancelar: ${falhas.join('; ')}. Diga isso ao gestor — não afirme que a agenda ficou limpa.`
  return [
    `Cancelei ${feitos.length} compromisso(s): ${feitos.map(({ titulo }) => `"${titulo}"`).join(', ')}.`,
    falhas.length === 0 ? 'Saíram da agenda.' : naoCancelei,
    ...duvidas,
    ...oQueContinua(feitos),
  ].join(' ')
}

/** O que "saíram da agenda" esconderia. */
function oQueContinua(cancelados: Compromisso[]): string[] {
  const titulosDe = (quais: (um: Compromisso) => boolean) =>
    [...new Set(cancelados.filter(quais).map(({ titulo }) => `"${titulo}"`))].join(', ')
  const daSerie = titulosDe((um) => um.daSerie)
  const avisados = titulosDe(avisaOCancelamento)
  return [
    daSerie &&
      `Saíram SÓ as datas que você apontou do que se repete: ${daSerie}. As outras datas continuam na agenda. Diga isso a ele: a série inteira é ele quem apaga, na própria agenda.`,
    avisados && `Os convidados recebem por e-mail o aviso do cancelamento, em nome dele: ${avisados}.`,
    ...cancelados.map(
      ({ titulo, organizador }) =>
        organizador &&
        `"${titulo}" saiu SÓ da agenda dele: quem organiza é ${organizador}, a quem eu não avisei, e para os outros ele continua marcado. Diga isso a ele.`,
    ),
  ].filter(Boolean)
}

/** Sair do compromisso de outra pessoa não o cancela para ninguém. */
const avisaOCancelamento = ({ organizador, avisaOutros }: Compromisso): boolean => avisaOutros && !organizador
