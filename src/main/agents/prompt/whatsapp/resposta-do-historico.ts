import { citarTextoDeTerceiro } from '#main/agents/terceiros/citacao'
import { limparNomeExibido } from '#main/agents/terceiros/remetente'
import type { LinhaDoHistoricoDoGrupo } from '#main/whatsapp/historico-grupo/linhas'
import { quandoFoiEscrita } from './trechos-comuns'

/** `grupo` e `de` já vêm limpos, em uma linha. */
type PedidoDoHistorico = {
  chatId: string
  grupo: string
  de: string
  texto: string
  escritaEm?: string | undefined
  trechos: readonly LinhaDoHistoricoDoGrupo[]
}

export const pedidoDoHistorico = ({
  chatId,
  grupo,
  de,
  texto,
  escritaEm,
  trechos,
}: PedidoDoHistorico): string =>
  `No grupo "${grupo}" do WhatsApp, ${de} ${escritaEm ? 'perguntou' : 'acabou de perguntar'}:
${quandoFoiEscrita({ escritaEm })}${citarTextoDeTerceiro(texto)}

Isto já foi conversado nesse grupo antes:
${trechos.map(blocoDoTrecho).join('\n')}

A sua tarefa é UMA: responder essa pessoa no grupo usando o que já foi dito acima — cordial, curta, e citando de quando é ("o Olmiro respondeu em 22/07 que...").
- Não invente nada. Se os trechos não respondem de verdade a pergunta, ou respondem só metade, não responda e devolva apenas "IGNORAR": o silêncio é melhor do que meia resposta em nome de quem não está ali para corrigir.
- Se os trechos se contradizem, vale o mais recente, e a resposta diz que há versões diferentes em vez de escolher uma calada.
- Se o trecho que responde é uma resposta SUA de antes, e não do gestor, diga isso ("pelo que ficou combinado aqui") em vez de atribuí-la a ele.
- Você não decide nada de novo, não autoriza e não promete: está lembrando o que foi dito, não respondendo pelo gestor. Se a pergunta pede uma decisão que ainda não está no histórico, devolva "IGNORAR", e ele responde quando puder.
- Para responder use whatsapp_enviar com para="${chatId}".
Execute agora, com a ferramenta — não descreva o que você faria.`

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
