import { z } from 'zod'
import { alterarEvento, lerTextoDoEvento } from '#main/agenda/agenda'
import { anotarComDados } from '#main/agenda/compromissos-com-dados'
import { diaEm, quandoTermina } from '#main/agenda/descricao'
import type { MudancasDoEvento } from '#main/agenda/eventos'
import { comFuso, depoisDoDia, fimQueAcompanha } from '#main/agenda/periodo'
import { comAnotacao, linhasEscritas } from '#main/agenda/texto'
import { mexeNaAgenda } from '#main/agents/kit/condicoes'
import { ferramenta, porQueNaoPodeUsar } from '#main/agents/kit/ferramenta'
import { citarTextoDoCompromisso } from '#main/agents/terceiros/citacao'
import {
  acharCompromisso,
  agendaDaExecucao,
  type Compromisso,
  comecoDe,
  emUmaLinha,
  mudarCompromisso,
  semAgenda,
} from './compromissos'
import { campoJaPassou, porQueODiaNaoServe, porQueOsHorariosNaoServem } from './horarios'

type Pontas = { inicio?: string | undefined; fim?: string | undefined }
type Horarios = Pick<MudancasDoEvento, 'inicio' | 'fim' | 'diaInteiro'>

const FIM_DO_DIA = 'T23:59'

const soOHorario = (titulo: string, li: string): string =>
  `NÃO mudei "${titulo}": ele tem convidados, que recebem tudo o que se escreve nele, e nesta mesma tarefa eu já li ${li}. Assim eu só mudo o horário: para isso, chame de novo só com inicio e fim. Se ele quer mudar o título, o local ou a descrição, diga que é ele quem escreve, na própria agenda, e por quê.`

const semDuracao = (titulo: string): string =>
  `NÃO mudei "${titulo}": ele é de dia inteiro, e uma hora só não diz quanto ele passa a durar. Mande o começo e o fim.`

const deOutraPessoa = ({ titulo, organizador }: Compromisso): string =>
  `NÃO mudei "${titulo}": quem organiza é ${organizador}, e daqui só mudaria a cópia dele. Para os outros, o horário continuaria o mesmo. Diga isso a ele: o novo horário se combina com quem organiza. Se ele já sabe disso e quer mudar só a própria agenda, mande também soNaAgendaDele: true.`

const oQueEstaEscrito = (titulo: string, linhas: string[]): string =>
  linhas.length === 0
    ? `NÃO mudei "${titulo}": não há nada escrito nele que eu possa tirar.`
    : `NÃO mudei "${titulo}". Para apagar ou trocar uma linha, copie-a inteira em tirarDaDescricao. Está escrito nele:

${citarTextoDoCompromisso(linhas.join('\n'))}`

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
    fim: z
      .string()
      .optional()
      .describe(
        'Novo fim, AAAA-MM-DDTHH:MM. Em um compromisso de dia inteiro, o último dia, que também conta: até o dia 20 é AAAA-MM-20T00:00',
      ),
    local: z.string().optional(),
    descricao: z
      .string()
      .optional()
      .describe('O que ACRESCENTAR ao que já está escrito no compromisso, que fica como está'),
    tirarDaDescricao: z
      .string()
      .optional()
      .describe(
        'Para apagar o que está escrito nele, a linha inteira, como está lá; para trocar, mande também a nova em descricao. Se você ainda não a viu, chame antes só com o numero: eu mostro o que está escrito e não mudo nada',
      ),
    jaPassou: campoJaPassou,
    soNaAgendaDele: z
      .boolean()
      .optional()
      .describe(
        'true só quando ele já sabe que o compromisso é de outra pessoa e quer mudar o horário só na própria agenda',
      ),
  },
  async usar({ numero, ...pedido }, execucao) {
    const { fuso, listados } = agendaDaExecucao(execucao)
    const achado = acharCompromisso(numero, listados)
    if (!achado.ok) return achado.motivo
    const { compromisso } = achado
    const { id, avisaOutros } = compromisso
    const { titulo, local, jaPassou, soNaAgendaDele } = pedido
    const nota = { acrescentar: pedido.descricao ?? '', tirar: pedido.tirarDaDescricao ?? '' }
    const anota = Boolean(nota.acrescentar || nota.tirar)
    const mudaTexto = anota || titulo !== undefined || local !== undefined

    const pontas = pontasPedidas(pedido, compromisso)
    const recusa = porQueOsHorariosNaoServem(pontas, { inicio: 'novo início', fim: 'novo fim' })
    if (recusa) return recusa
    const { alemDaAgenda } = execucao.ferrolho
    if (alemDaAgenda && mudaTexto && compromisso.convidados.length > 0)
      return soOHorario(compromisso.titulo, alemDaAgenda)
    const horarios = novosHorarios(pontas, compromisso, fuso)
    if (!horarios) return semDuracao(compromisso.titulo)
    const estavaEm = compromisso.diaInteiro ? compromisso.inicio : diaEm(new Date(compromisso.inicio), fuso)
    const diaErrado = pontas.inicio && porQueODiaNaoServe(pontas.inicio, { jaPassou, fuso, estavaEm })
    if (diaErrado) return diaErrado
    const mudaHorario = Boolean(pontas.inicio || pontas.fim)
    if (mudaHorario && soNaCopiaDele(compromisso) && !soNaAgendaDele) return deOutraPessoa(compromisso)

    const mudancas: MudancasDoEvento = { titulo, local, ...horarios }
    if (anota || !(mudaTexto || mudaHorario)) {
      const lido = await lerTextoDoEvento(id)
      if (!lido.ok) return semAgenda(lido.motivo)
      mudancas.texto = anota ? comAnotacao(lido.dados, nota) : undefined
      if (!mudancas.texto) return oQueEstaEscrito(compromisso.titulo, linhasEscritas(lido.dados))
      // Durante a leitura ele pode ter mandado parar ou tirado o acesso.
      const impedida = porQueNaoPodeUsar('agenda_alterar', execucao)
      if (impedida) return impedida
    }

    const mudar = () => alterarEvento(id, mudancas, fuso, avisaOutros)
    const alterado = await mudarCompromisso(compromisso.titulo, mudar, execucao)
    if (!alterado.ok) return semAgenda(alterado.motivo)
    if (alemDaAgenda && mudaTexto) anotarComDados(id)
    const evento = emUmaLinha(alterado.dados)
    // A pergunta de um cancelamento mostra o que está guardado aqui, e cada consulta deu a ele mais um número.
    for (const listado of listados) if (listado.id === id) Object.assign(listado, evento, { id })
    execucao.ganchos.aoMexerNaAgenda?.('alterou', evento.titulo)
    return [
      `Pronto: "${evento.titulo}" agora está em ${comecoDe(evento, fuso)}.`,
      `Vai até ${quandoTermina(evento, fuso)}.`,
      ...paraQuemMudou(evento),
    ].join(' ')
  },
})

const soNaCopiaDele = ({ organizador, avisaOutros }: Compromisso): boolean =>
  organizador !== '' && !avisaOutros

function paraQuemMudou(evento: Compromisso): string[] {
  const { organizador, avisaOutros, daSerie } = evento
  return [
    ...(soNaCopiaDele(evento)
      ? [
          `Mudou SÓ na agenda dele: quem organiza é ${organizador}, a quem eu não avisei, e para os outros nada mudou. Diga isso a ele.`,
        ]
      : []),
    ...(avisaOutros ? ['Mudou também para os convidados, que recebem o aviso por e-mail em nome dele.'] : []),
    ...(daSerie ? ['Ele se repete, e só esta data mudou.'] : []),
  ]
}

/** No dia inteiro, o último dia também conta: "até dia 20" vai até a noite do 20. */
function pontasPedidas({ inicio, fim }: Pontas, { diaInteiro }: Compromisso): Pontas {
  const soDias = diaInteiro && (!inicio || inicio.endsWith('T00:00'))
  return { inicio, fim: soDias ? fim?.replace(/T00:00$/, FIM_DO_DIA) : fim }
}

/** Quem só muda de começo leva a duração; `null` quando não há uma que acompanhe a hora nova. */
function novosHorarios({ inicio, fim }: Pontas, compromisso: Compromisso, fuso: string): Horarios | null {
  const soDias =
    compromisso.diaInteiro && (!inicio || inicio.endsWith('T00:00')) && (!fim || fim.endsWith(FIM_DO_DIA))
  if (compromisso.diaInteiro && !soDias && !(inicio && fim)) return null
  const novoFim = fim && (soDias ? depoisDoDia(fim, fuso) : comFuso(fim, fuso))
  return {
    inicio: inicio && comFuso(inicio, fuso),
    fim: novoFim || (inicio && fimQueAcompanha(inicio, compromisso, fuso)),
    diaInteiro: soDias,
  }
}
