import { algumComDados, anotarComDados, deOutraPessoa } from '#main/agenda/compromissos-com-dados'
import type { EventoDaAgenda, Recusa } from '#main/agenda/eventos'
import { type ExecucaoDasFerramentas, lembrancaDaExecucao } from '#main/agents/kit/ferramenta'
import { mudarLaFora } from '#main/agents/kit/mudanca-la-fora'
import { anotarLeitura, type Ferrolho, foraDoConvite, oMaisEstrito } from '#main/agents/origens/ferrolho'
import { limparTextoDeTerceiro } from '#main/agents/terceiros/citacao'
import { fusoDoComputador } from '#main/base/fuso'
import { CAMINHOS } from '#shared/telas'

export type Compromisso = Omit<EventoDaAgenda, 'local' | 'linkDaChamada'>

type Achado = { ok: true; compromisso: Compromisso } | { ok: false; motivo: string }

/** O modelo nunca vê o id do provedor: o número de um compromisso é a posição dele em `listados`, a partir de 1. */
export const agendaDaExecucao = lembrancaDaExecucao(() => ({
  fuso: fusoDoComputador(),
  listados: [] as Compromisso[],
}))

export const semAgenda = (motivo: string): string =>
  `${motivo}

Repasse esse motivo ao gestor COMO ESTÁ. Não invente compromissos, não diga que marcou algo, não invente outra explicação para a falha e não mande ele falar com outra Obrela — nenhuma colega cadastra, autoriza ou conserta a agenda dele. Quem conecta a conta da agenda (Google ou Outlook) é ele, na tela, em ${CAMINHOS.conexoes}; só fale em conectar de novo se o motivo disser isso.`

/** O que ela tinha lido ao escrever em um compromisso vale como lido por quem o reler, em outra tarefa. */
export function anotarOQueEscreveu(onde: string, ferrolho: Ferrolho): void {
  if (foraDoConvite(ferrolho)) anotarComDados(onde)
  if (oMaisEstrito(ferrolho, 'pede')) anotarComDados(deOutraPessoa(onde))
}

export function anotarOQueReleu(onde: string[], ferrolho: Ferrolho): void {
  const nome = 'um compromisso escrito com dados da empresa'
  if (algumComDados(onde)) anotarLeitura(ferrolho, { especie: 'compromisso-com-dados', nome })
  if (algumComDados(onde.map(deOutraPessoa))) anotarLeitura(ferrolho, { especie: 'de-outra-pessoa' })
}

export function mudarCompromisso<Resposta extends { ok: true } | Recusa>(
  titulo: string,
  pedir: () => Promise<Resposta>,
  execucao: ExecucaoDasFerramentas,
): Promise<Resposta> {
  const ficouIncerta = (resposta: { ok: true } | Recusa) => !resposta.ok && resposta.podeTerValido === true
  return mudarLaFora({ alvo: { oQue: 'compromisso', nome: titulo }, pedir, ficouIncerta }, execucao)
}

export function acharCompromisso(numero: number, listados: Compromisso[]): Achado {
  const compromisso = listados[numero - 1]
  if (compromisso) return { ok: true, compromisso }
  const motivo =
    listados.length === 0
      ? 'Você ainda não consultou a agenda nesta tarefa, então não há a que o número se refira. Chame agenda_consultar primeiro e use o número que aparece entre colchetes.'
      : `Não existe compromisso [${numero}] nesta conversa. Os números válidos vão de 1 a ${listados.length} e são os que apareceram entre colchetes em agenda_consultar. Na dúvida, consulte de novo e confira antes.`
  return { ok: false, motivo }
}

/** Qualquer um manda um convite: com uma quebra de linha, o título dele forjaria outro compromisso ou uma fala nossa. */
export function emUmaLinha(evento: EventoDaAgenda): EventoDaAgenda {
  const limpar = (texto: string) => limparTextoDeTerceiro(texto, true)
  const { titulo, local, convidados, organizador } = evento
  return {
    ...evento,
    titulo: limpar(titulo),
    local: limpar(local),
    convidados: convidados.map(limpar),
    organizador: limpar(organizador),
  }
}
