import { citarTextoDeTerceiro } from '#main/agents/terceiros/citacao'
import { limparNomeExibido } from '#main/agents/terceiros/remetente'
import { quandoCurto } from '#main/base/tempo'
import { enumerar } from '#main/base/texto'
import type { LinhaDoHistoricoDoGrupo } from '#main/whatsapp/historico-grupo/linhas'
import { quandoFoiEscrita } from './trechos-comuns'

/** Um tempo em que ninguém guardou o que se disse no grupo. */
type Lacuna = readonly [de: string, ate: string]

/** `grupo` e `de` já vêm limpos, em uma linha. */
export type PedidoDoHistorico = {
  chatId: string
  grupo: string
  de: string
  texto: string
  escritaEm?: string | undefined
  /** O que a busca achou no histórico, sem a própria pergunta. */
  trechos: readonly LinhaDoHistoricoDoGrupo[]
  /** As que vieram depois de algum deles. */
  lacunas: readonly Lacuna[]
}

export const pedidoDoHistorico = ({
  chatId,
  grupo,
  de,
  texto,
  escritaEm,
  trechos,
  lacunas,
}: PedidoDoHistorico): string =>
  `No grupo "${grupo}" do WhatsApp, ${de} ${escritaEm ? 'perguntou' : 'acabou de perguntar'}:
${quandoFoiEscrita({ escritaEm })}${citarTextoDeTerceiro(texto)}

Isto já foi conversado nesse grupo antes:
${trechos.map(blocoDoTrecho).join('\n')}
${lacunas.length > 0 ? oQueNaoLeu(lacunas) : ''}
A sua tarefa é UMA: responder essa pessoa no grupo usando o que já foi dito acima — cordial, curta, e citando de quando é ("o Olmiro respondeu em 22/07 que...").
- Não invente nada. Se os trechos não respondem de verdade a pergunta, ou respondem só metade, não responda e devolva apenas "IGNORAR": o silêncio é melhor do que meia resposta em nome de quem não está ali para corrigir.
- Se os trechos se contradizem, vale o mais recente, e a resposta diz que há versões diferentes em vez de escolher uma calada.
- Se o trecho que responde é uma resposta SUA de antes, e não do gestor, diga isso ("pelo que ficou combinado aqui") em vez de atribuí-la a ele.
- Você não decide nada de novo, não autoriza e não promete: está lembrando o que foi dito, não respondendo pelo gestor. Se a pergunta pede uma decisão que ainda não está no histórico, devolva "IGNORAR", e ele responde quando puder.
- Para responder use whatsapp_enviar com para="${chatId}".
Execute agora, com a ferramenta — não descreva o que você faria.`

const oQueNaoLeu = (lacunas: readonly Lacuna[]): string => `
Isto pode não ser tudo: você não leu o que foi dito nesse grupo ${enumerar(lacunas.map(periodo))}. O gestor pode ter corrigido ali o que está acima. Ao citar algo de antes, diga também desde quando você não leu tudo, e que vale confirmar com ele.
`

const periodo = ([de, ate]: Lacuna): string =>
  `de ${quandoCurto(de, Date.now())} a ${quandoCurto(ate, Date.now())}`

const blocoDoTrecho = (trecho: LinhaDoHistoricoDoGrupo): string =>
  `${diaDoTrecho(trecho.at)} — ${quemDisse(trecho)}:
${citarTextoDeTerceiro(`${limparNomeExibido(trecho.quem)}: ${trecho.texto}`)}`

function diaDoTrecho(at: string): string {
  const data = new Date(at)
  return Number.isNaN(data.getTime()) ? 'data desconhecida' : data.toLocaleDateString('pt-BR')
}

function quemDisse({ dela, doPatrao }: LinhaDoHistoricoDoGrupo): string {
  if (dela) return 'VOCÊ disse'
  return doPatrao ? 'O GESTOR disse' : 'um colega disse'
}
