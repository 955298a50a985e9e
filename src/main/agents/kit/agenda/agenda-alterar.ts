import { z } from 'zod'
import { alterarEvento } from '#main/agenda/agenda'
import { anotarComDados } from '#main/agenda/compromissos-com-dados'
import type { MudancasDoEvento } from '#main/agenda/eventos'
import { comFuso, fimQueAcompanha } from '#main/agenda/periodo'
import { mexeNaAgenda } from '#main/agents/kit/condicoes'
import { ferramenta } from '#main/agents/kit/ferramenta'
import {
  acharCompromisso,
  agendaDaExecucao,
  type Compromisso,
  comecoDe,
  emUmaLinha,
  mudarCompromisso,
  semAgenda,
} from './compromissos'
import { porQueOsHorariosNaoServem } from './horarios'

const soOHorario = (titulo: string, li: string): string =>
  `NÃO mudei "${titulo}": ele tem convidados, que recebem tudo o que se escreve nele, e nesta mesma tarefa eu já li ${li}. Assim eu só mudo o horário: para isso, chame de novo só com inicio e fim. Se ele quer mudar o título, o local ou a descrição, diga que é ele quem escreve, na própria agenda, e por quê.`

const semDuracao = (titulo: string): string =>
  `NÃO mudei "${titulo}": ele é de dia inteiro, e uma hora só não diz quanto ele passa a durar. Mande o começo e o fim.`

export const agendaAlterar = ferramenta({
  nome: 'agenda_alterar',
  quando: mexeNaAgenda,
  descricao:
    'Muda um compromisso que já existe. Mande só o que muda — o resto fica como está. Use o NÚMERO entre colchetes que veio em agenda_consultar; se você ainda não consultou, consulte primeiro.',
  campos: {
    numero: z
      .number()
      .int()
      .positive()
      .describe('O número entre colchetes do compromisso, vindo de agenda_consultar'),
    titulo: z.string().optional(),
    inicio: z.string().optional().describe('Novo começo, AAAA-MM-DDTHH:MM'),
    fim: z.string().optional().describe('Novo fim, AAAA-MM-DDTHH:MM'),
    local: z.string().optional(),
    descricao: z.string().optional(),
  },
  async usar({ numero, inicio, fim, ...textos }, execucao) {
    const { fuso, listados } = agendaDaExecucao(execucao)
    const achado = acharCompromisso(numero, listados)
    if (!achado.ok) return achado.motivo
    const recusa = porQueOsHorariosNaoServem({ inicio, fim }, { inicio: 'novo início', fim: 'novo fim' })
    if (recusa) return recusa

    const { id, titulo, convidados } = achado.compromisso
    const { alemDaAgenda } = execucao.ferrolho
    const mudaTexto = Object.values(textos).some((texto) => texto !== undefined)
    if (alemDaAgenda && mudaTexto && convidados.length > 0) return soOHorario(titulo, alemDaAgenda)

    const horarios = novosHorarios({ inicio, fim }, achado.compromisso, fuso)
    if (!horarios) return semDuracao(titulo)
    const mudancas = { ...textos, ...horarios }
    const alterado = await mudarCompromisso(titulo, () => alterarEvento(id, mudancas, fuso), execucao)
    if (!alterado.ok) return semAgenda(alterado.motivo)
    if (alemDaAgenda && (textos.titulo || textos.local)) anotarComDados(id)
    const evento = emUmaLinha(alterado.dados)
    // A pergunta de um cancelamento mostra o que está guardado aqui, e cada consulta deu a ele mais um número.
    for (const listado of listados) if (listado.id === id) Object.assign(listado, evento, { id })
    execucao.ganchos.aoMexerNaAgenda?.('alterou', evento.titulo)
    return `Pronto: "${evento.titulo}" agora está em ${comecoDe(evento, fuso)}.`
  },
})

/** Quem só muda de começo leva a duração; `null` quando não há uma que acompanhe a hora nova. */
function novosHorarios(
  { inicio, fim }: Pick<MudancasDoEvento, 'inicio' | 'fim'>,
  compromisso: Compromisso,
  fuso: string,
): MudancasDoEvento | null {
  const soDias =
    compromisso.diaInteiro && [inicio, fim].every((horario) => !horario || horario.endsWith('T00:00'))
  if (compromisso.diaInteiro && !soDias && !(inicio && fim)) return null
  return {
    inicio: inicio && comFuso(inicio, fuso),
    fim: fim ? comFuso(fim, fuso) : inicio && fimQueAcompanha(inicio, compromisso, fuso),
    diaInteiro: soDias,
  }
}
