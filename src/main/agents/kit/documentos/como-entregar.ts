import { anotarEntrega } from '#main/agents/guarda/leitura-marcada'
import { enviaNoWhatsApp } from '#main/agents/kit/condicoes'
import type { ExecucaoDasFerramentas } from '#main/agents/kit/ferramenta'
import { origemDoQueSai } from '#main/agents/kit/whatsapp/arquivo-que-sai'
import { ferrolhoLiberaPara } from '#main/agents/origens/ferrolho'
import { chatDaExecucao, lugarDa } from '#main/agents/origens/servido'
import { CONTROLES, TELAS } from '#shared/telas'

const NESTA_CONVERSA =
  'O gestor o recebe aqui, junto com a sua resposta. Pelo WhatsApp, só o mande se ele pedir, e a quem ele disser.'
const PARA_O_CONTATO =
  'Nesta tarefa nenhum arquivo sai pelo WhatsApp: se a pessoa precisa dele, use pedir_aprovacao dizendo qual é e para quem.'
/** Sem isto, ela responde que o arquivo está pronto, e ninguém o recebe. */
export const PARA_A_COLEGA = `O arquivo que você gravar nesta tarefa não vai com a sua resposta. Diga à colega o nome dele, e que o gestor o abre pelo botão "${CONTROLES.arquivos}", na conversa dele com você.`
const NAO_SAI = `Este arquivo não sai pelo WhatsApp: não tente mandar. Escreva na resposta o que ele diz, e que ele está no ${TELAS.obreleiro}, no computador.`
const O_APP_MANDA = 'Quem manda o arquivo ao gestor é o app, junto com a sua resposta.'
const MANDE_AGORA =
  'Agora envie ESTE arquivo ao gestor com whatsapp_enviar_arquivo. Não escreva o caminho na resposta: ele está no celular, e caminho de arquivo não se abre de lá.'

/** O passo seguinte ao de produzir um arquivo: nunca um envio que seria recusado. */
export async function comoEntregar(chave: string, execucao: ExecucaoDasFerramentas): Promise<string> {
  const { fatos, ferrolho } = execucao
  if (fatos.servido.tipo === 'colega') return PARA_A_COLEGA
  const lugar = lugarDa(fatos)
  if (lugar === 'obreleiro') return NESTA_CONVERSA
  if (lugar === 'contato') return PARA_O_CONTATO

  const envia = enviaNoWhatsApp(fatos)
  if (lugar === 'tarefa-para-o-celular') return envia ? MANDE_AGORA : NAO_SAI

  const origem = await origemDoQueSai(chave, execucao)
  const comEle = { ...ferrolho }
  if (origem) anotarEntrega(origem, comEle)
  if (ferrolhoLiberaPara(comEle, chatDaExecucao(fatos))) return envia ? MANDE_AGORA : O_APP_MANDA
  // O aplicativo o mandaria com a resposta: o que o prende, prende os dois.
  ferrolho.leituras = comEle.leituras
  return NAO_SAI
}
