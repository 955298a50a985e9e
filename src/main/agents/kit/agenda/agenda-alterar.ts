import { z } from 'zod'
import { alterarEvento, lerEvento, lerTextoDoEvento } from '#main/agenda/agenda'
import { soOTextoDe } from '#main/agenda/compromissos-com-dados'
import { pontasDe, quandoInteiro } from '#main/agenda/descricao'
import type { MudancasDoEvento } from '#main/agenda/eventos'
import { comAnotacao, linhasEscritas, type TextoDoCompromisso } from '#main/agenda/texto'
import { mexeNaAgenda } from '#main/agents/kit/condicoes'
import { type ExecucaoDasFerramentas, ferramenta, porQueNaoPodeUsar } from '#main/agents/kit/ferramenta'
import { foraDoConvite } from '#main/agents/origens/ferrolho'
import { citarTextoDoCompromisso } from '#main/agents/terceiros/citacao'
import { cortar } from '#main/base/texto'
import {
  acharCompromisso,
  agendaDaExecucao,
  anotarOQueEscreveu,
  anotarOQueReleu,
  type Compromisso,
  emUmaLinha,
  mudarCompromisso,
  semAgenda,
} from './compromissos'
import { naoSei, outrosNaMesmaHora } from './conferencia'
import { campoJaPassou } from './horarios'
import { novosHorarios } from './novos-horarios'

/** Um convite pode trazer um texto sem fim. */
const TETO_DO_TEXTO = 8_000

const soOHorario = (titulo: string, li: string): string =>
  `NÃO mudei "${titulo}": ele tem convidados, que recebem tudo o que se escreve nele, e nesta mesma tarefa eu já li ${li}. Assim eu só mudo o horário: para isso, chame de novo só com inicio e fim. Se ele quer mudar o título, o local ou a descrição, diga que é ele quem escreve, na própria agenda, e por quê.`

const deOutraPessoa = ({ titulo, organizador }: Compromisso): string =>
  `NÃO mudei "${titulo}": quem organiza é ${organizador}, e daqui só mudaria a cópia dele. Para os outros, o horário continuaria o mesmo. Diga isso a ele: o novo horário se combina com quem organiza. Se ele já sabe disso e quer mudar só a própria agenda, mande também soNaAgendaDele: true.`

const oQueEstaEscrito = (titulo: string, linhas: string): string =>
  linhas === ''
    ? `NÃO mudei "${titulo}": não há nada escrito nele que eu possa tirar.`
    : `NÃO mudei "${titulo}". Para apagar uma linha, copie-a inteira em tirarDaDescricao; se ela só muda, mande também em descricao como ela fica. Está escrito nele:

${citarTextoDoCompromisso(linhas)}`

const semConfirmacao = (comoEsta: string, local: string): string =>
  `A agenda não confirmou a mudança. Li de novo: ${comoEsta}${local && ` Local: "${local}".`} Se é o que ele pediu, ela valeu, e é isso que você diz a ele; se não é, não valeu, e você pode pedir de novo. O que está escrito nele você vê chamando só com o numero.`

export const agendaAlterar = ferramenta({
  nome: 'agenda_alterar',
  tentativa: 'mudar um compromisso',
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
    const novos = novosHorarios(pedido, compromisso, fuso)
    if (!novos.ok) return novos.motivo
    const mudaHorario = Boolean(pedido.inicio || pedido.fim)
    if (mudaHorario && soNaCopiaDele(compromisso) && !pedido.soNaAgendaDele) return deOutraPessoa(compromisso)

    const { titulo, local, descricao: acrescentar = '', tirarDaDescricao: tirar = '' } = pedido
    const anota = Boolean(acrescentar || tirar)
    const mudaTexto = anota || titulo !== undefined || local !== undefined
    const comDados = foraDoConvite(execucao.ferrolho)
    if (comDados && mudaTexto && compromisso.convidados.length > 0)
      return soOHorario(compromisso.titulo, comDados)

    const { id, avisaOutros } = compromisso
    const mudancas: MudancasDoEvento = { titulo, local, ...novos.horarios }
    const soMostra = !mudaTexto && !mudaHorario
    if (anota || soMostra) {
      const lido = await lerTextoDoEvento(id)
      if (!lido.ok) return semAgenda(lido.motivo)
      mudancas.texto = soMostra ? undefined : comAnotacao(lido.dados, { acrescentar, tirar })
      if (!mudancas.texto) return mostrarOTexto(compromisso, lido.dados, execucao)
      // Durante a leitura ele pode ter mandado parar ou tirado o acesso.
      const impedida = porQueNaoPodeUsar('agenda_alterar', execucao)
      if (impedida) return impedida
    }

    const mudar = () => alterarEvento(id, mudancas, fuso, avisaOutros)
    const alterado = await mudarCompromisso(compromisso.titulo, mudar, execucao)
    const incerta = !alterado.ok && alterado.podeTerValido
    if (mudaTexto && (alterado.ok || incerta))
      anotarOQueEscreveu(titulo || local ? id : soOTextoDe(id), execucao.ferrolho)
    const agora = incerta ? await lerEvento(id) : alterado
    if (!agora.ok)
      return semAgenda(incerta ? naoSei(`se "${compromisso.titulo}" mudou`).motivo : agora.motivo)
    const evento = emUmaLinha(agora.dados)
    // A pergunta de um cancelamento mostra o que está guardado aqui, e cada consulta deu a ele mais um número.
    for (const listado of listados) if (listado.id === id) Object.assign(listado, evento, { id })
    if (!incerta) execucao.ganchos.aoMexerNaAgenda('alterou', evento.titulo, quandoInteiro(evento, fuso))
    const [comeco, termino] = pontasDe(evento, fuso)
    const outros = mudaHorario ? await outrosNaMesmaHora(evento, fuso) : ''
    const comoEsta = `"${evento.titulo}" agora está em ${comeco}. Vai até ${termino}.${outros}`
    if (incerta) return semConfirmacao(comoEsta, evento.local)
    return [`Pronto: ${comoEsta}`, ...paraQuemMudou(evento)].join(' ')
  },
})

function mostrarOTexto(
  { id, titulo }: Compromisso,
  texto: TextoDoCompromisso,
  { ferrolho }: ExecucaoDasFerramentas,
): string {
  anotarOQueReleu([soOTextoDe(id)], ferrolho)
  return oQueEstaEscrito(titulo, cortar(linhasEscritas(texto).join('\n'), TETO_DO_TEXTO))
}

const soNaCopiaDele = ({ organizador, avisaOutros }: Compromisso): boolean =>
  organizador !== '' && !avisaOutros

/** O que um "pronto" esconderia. */
function paraQuemMudou(evento: Compromisso): string[] {
  const frases: [vale: boolean, frase: string][] = [
    [
      soNaCopiaDele(evento),
      `Mudou SÓ na agenda dele: quem organiza é ${evento.organizador}, a quem eu não avisei, e para os outros nada mudou. Diga isso a ele.`,
    ],
    [evento.avisaOutros, 'Mudou também para os convidados, que recebem o aviso por e-mail em nome dele.'],
    [evento.daSerie, 'Ele se repete, e só esta data mudou.'],
  ]
  return frases.filter(([vale]) => vale).map(([, frase]) => frase)
}
