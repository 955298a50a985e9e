import { z } from 'zod'
import { listarEventos } from '#main/agenda/agenda'
import { descreverEventos, diaEm } from '#main/agenda/descricao'
import { TETO_DE_EVENTOS } from '#main/agenda/eventos'
import { janelaDeDatas, janelaDoPeriodo } from '#main/agenda/periodo'
import { mexeNaAgenda } from '#main/agents/kit/condicoes'
import { ferramenta } from '#main/agents/kit/ferramenta'
import { anotarLeitura } from '#main/agents/origens/ferrolho'
import { agendaDaExecucao, anotarOQueReleu, emUmaLinha, semAgenda } from './compromissos'

const FALTA_UMA_DATA = 'Para um intervalo, mande as duas datas: `de` e `ate`, em AAAA-MM-DD.'
const FIM_DA_LISTA = 'Não há mais compromissos nesse período.'
const COMO_APONTAR =
  'O número entre colchetes é como você aponta o compromisso em agenda_alterar e agenda_cancelar. Ele é interno: não repita ao gestor, fale pelo título e pelo horário.'

const listaCortada = (pular: number): string => {
  const ate = pular + TETO_DE_EVENTOS
  const mostrei = pular === 0 ? `os ${ate} primeiros` : `do ${pular + 1}º ao ${ate}º`
  return `(São mais de ${ate} compromissos nesse período; mostrei ${mostrei}. Para ver os seguintes, peça o mesmo período com pular: ${ate}.)`
}

const jaPassou = (hoje: string): string =>
  `(Esse período já passou: hoje é ${hoje}. Se ele falou de um dia que ainda vem, consulte de novo com o ano certo.)`

export const agendaConsultar = ferramenta({
  nome: 'agenda_consultar',
  tentativa: 'ver a sua agenda',
  quando: mexeNaAgenda,
  descricao:
    'Mostra os compromissos do gestor na agenda dele. Use a palavra do período (hoje, amanha, semana, mes) OU um intervalo de datas — nunca os dois.',
  campos: {
    periodo: z
      .enum(['hoje', 'amanha', 'semana', 'mes'])
      .optional()
      .describe('O período, quando ele pediu em palavras'),
    de: z.string().optional().describe('Data inicial AAAA-MM-DD, se o período não servir'),
    ate: z.string().optional().describe('Data final AAAA-MM-DD, inclusiva'),
    pular: z
      .number()
      .int()
      .min(0)
      .optional()
      .describe('Quantos compromissos do período você já viu, quando a lista veio cortada'),
  },
  async usar({ periodo = 'hoje', de, ate, pular = 0 }, execucao) {
    const { fuso, listados } = agendaDaExecucao(execucao)
    if (Boolean(de) !== Boolean(ate)) return FALTA_UMA_DATA
    const porDatas = de && ate ? janelaDeDatas(de, ate, fuso) : undefined
    if (porDatas?.ok === false) return porDatas.motivo
    const janela = porDatas?.janela ?? janelaDoPeriodo(periodo, new Date(), fuso)

    const lista = await listarEventos(janela.de, janela.ate, pular)
    if (!lista.ok) return semAgenda(lista.motivo)
    const { eventos, cortou } = lista.dados
    anotarLeitura(execucao.ferrolho, { especie: 'agenda', nome: 'a agenda do gestor' })
    if (!eventos.every(({ doGestor }) => doGestor))
      anotarLeitura(execucao.ferrolho, { especie: 'de-outra-pessoa' })
    anotarOQueReleu(
      eventos.map(({ id }) => id),
      execucao.ferrolho,
    )
    execucao.ganchos.aoConsultarAgenda(janela.rotulo, eventos.length)

    const primeiro = listados.length + 1
    const numerados = eventos.map((evento, i) => ({ ...emUmaLinha(evento), numero: primeiro + i }))
    listados.push(...numerados)
    const hoje = diaEm(new Date(), fuso)
    const acabou = pular > 0 && numerados.length === 0
    return [
      `Compromissos (${janela.rotulo}):\n${acabou ? FIM_DA_LISTA : descreverEventos(numerados, fuso)}`,
      ...(cortou ? [listaCortada(pular)] : []),
      ...(ate && ate < hoje ? [jaPassou(hoje)] : []),
      ...(numerados.length > 0 ? [COMO_APONTAR] : []),
    ].join('\n\n')
  },
})
