import { z } from 'zod'
import { horaLocal, quandoInteiro } from '#main/agenda/descricao'
import type { EventoDaAgenda, PedidoDeEvento } from '#main/agenda/eventos'
import { comFuso } from '#main/agenda/periodo'
import { mexeNaAgenda } from '#main/agents/kit/condicoes'
import { ferramenta, porQueNaoPodeUsar } from '#main/agents/kit/ferramenta'
import { agendaDaExecucao, anotarOQueEscreveu, emUmaLinha, mudarCompromisso, semAgenda } from './compromissos'
import { acharIgual, criarConferindo, outrosNaMesmaHora } from './conferencia'
import { campoJaPassou, porQueODiaNaoServe, porQueOsHorariosNaoServem } from './horarios'

const SEM_SALA =
  'O compromisso está na agenda, MAS a sala de vídeo não foi criada — a conta de agenda dele não gerou o link. Avise o gestor de que ele precisa abrir o compromisso e adicionar a videoconferência à mão. NÃO invente um link.'

const jaExiste = (titulo: string): string =>
  `NÃO marquei: já existe "${titulo}" nesse mesmo horário na agenda dele. Provavelmente é o compromisso que você já criou. Diga ao gestor que ele já está lá — não marque de novo, e não crie uma variação com outro título para contornar isto. Se ele quiser MESMO dois compromissos no mesmo horário, ele vai dizer.`

export const agendaCriar = ferramenta({
  nome: 'agenda_criar',
  tentativa: 'marcar um compromisso',
  quando: mexeNaAgenda,
  descricao:
    'Marca um compromisso novo na agenda do gestor. Os horários vão SEM fuso (AAAA-MM-DDTHH:MM) — o fuso deste computador é aplicado pelo aplicativo.',
  campos: {
    titulo: z.string().describe('O que é o compromisso, como ele vai ler na agenda'),
    inicio: z.string().describe('Começo, AAAA-MM-DDTHH:MM'),
    fim: z.string().describe('Fim, AAAA-MM-DDTHH:MM'),
    local: z.string().optional().describe('Onde é, se ele disse'),
    descricao: z.string().optional().describe('Detalhes, se ele deu'),
    videoconferencia: z
      .boolean()
      .optional()
      .describe(
        'true quando ele pedir reunião por vídeo (Meet, Teams, "chamada de vídeo", "online"). Cria a SALA de verdade e devolve o link. Nunca escreva um link na descrição: quem o gera é o provedor da agenda, e um link inventado leva a uma sala que não existe.',
      ),
    jaPassou: campoJaPassou,
  },
  async usar({ jaPassou, ...entrada }, execucao) {
    const { fuso } = agendaDaExecucao(execucao)
    const recusa =
      porQueOsHorariosNaoServem(entrada, { inicio: 'início', fim: 'fim' }) ??
      porQueODiaNaoServe(entrada.inicio, { jaPassou, fuso })
    if (recusa) return recusa
    const pedido = { ...entrada, inicio: comFuso(entrada.inicio, fuso), fim: comFuso(entrada.fim, fuso) }
    // Uma listagem que falha não impede de marcar.
    const igual = await acharIgual(pedido)
    if (igual.ok && igual.dados) return jaExiste(emUmaLinha(igual.dados).titulo)
    // Durante a listagem ele pode ter mandado parar, tirado o acesso ou trocado de conta.
    const impedida = porQueNaoPodeUsar('agenda_criar', execucao)
    if (impedida) return impedida

    const criado = await mudarCompromisso(pedido.titulo, () => criarConferindo(pedido, fuso), execucao)
    if (!criado.ok) return semAgenda(criado.motivo)
    const evento = criado.dados
    anotarOQueEscreveu(evento.id, execucao.ferrolho)
    execucao.ganchos.aoMexerNaAgenda('criou', evento.titulo, quandoInteiro(evento, fuso))
    const marquei = `Marquei "${evento.titulo}" para ${horaLocal(evento.inicio, fuso)}. ${comoFicou(pedido, evento)}`
    return marquei + (await outrosNaMesmaHora(evento, fuso))
  },
})

function comoFicou({ videoconferencia }: PedidoDeEvento, { linkDaChamada }: EventoDaAgenda): string {
  if (!videoconferencia) return 'Já está na agenda dele.'
  if (!linkDaChamada) return SEM_SALA
  return `A sala de vídeo está criada e o link já está no compromisso: ${linkDaChamada}`
}
