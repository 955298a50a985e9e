import { aindaEspera } from '#shared/decisoes'
import { OS_GRUPOS_GUARDADOS_FICAM } from '#shared/grupos'
import { type HillMessage, textoNaTela } from '#shared/mensagens'
import { MINUTOS_DO_FEED, SLOT_PADRAO } from '#shared/numeros'
import { TELAS } from '#shared/telas'
import { nomeDoAutor } from './contato'

const TRECHO = 80
const O_QUE_SOME =
  'Ela sai desta conversa e do computador, sem como voltar — e a Obrela deixa de lembrar dela. O que já foi respondido, anotado ou entregue por causa dela fica. Isso não apaga nada no WhatsApp de ninguém.'
const NAO_SAI_MAIS = 'O que espera a sua resposta nela não vai sair nem ser gravado.'
const OS_ANEXOS_TAMBEM = 'O que você anexou nela também sai do Talvim.'

const O_QUE_O_PRINCIPAL_LEVA = `As Obrelas param de receber mensagens até você conectar um número de novo, e o que veio deste WhatsApp sai deste computador:

• o feed dos últimos ${MINUTOS_DO_FEED} minutos que aparece aqui;
• os telefones e contatos citados nos recados das Obrelas e nas conversas em grupo (o recado fica, o contato sai);
• o resumo de memória de cada Obrela é reescrito sem as pessoas de fora, e é descartado quando sobra pouco — ela esquece o que já tinha resumido dessas conversas;
• nos ${TELAS.relatorios}, os registros de "mensagem recebida" saem;
• o texto dos áudios e os documentos que você mandou às Obrelas pelo WhatsApp (o que elas guardavam pelos dias da memória).

Ficam: as suas mensagens, as ordens permanentes, a ficha da empresa e o registro de que cada Obrela trabalhou. Nada é apagado no WhatsApp de ninguém.

${OS_GRUPOS_GUARDADOS_FICAM}`

const O_QUE_UM_EXTRA_LEVA = `As Obrelas param de receber as mensagens deste número até você conectá-lo de novo, e saem deste computador:

• o feed dos últimos ${MINUTOS_DO_FEED} minutos que aparece aqui;
• o texto dos áudios e os documentos que você mandou às Obrelas por este número.

Ficam: os outros números, os recados e a memória das Obrelas e os ${TELAS.relatorios}. Nada é apagado no WhatsApp de ninguém.

${OS_GRUPOS_GUARDADOS_FICAM}`

/** A limpeza de um número extra é menor: a pergunta não promete apagar o que fica. */
export function perguntaDeDesconectar(slot: number): [titulo: string, detalhe: string] {
  return ['Desconectar este WhatsApp?', slot === SLOT_PADRAO ? O_QUE_O_PRINCIPAL_LEVA : O_QUE_UM_EXTRA_LEVA]
}

/** A pergunta e o detalhe antes de apagar uma mensagem. */
export function perguntaDeApagar(mensagem: HillMessage): [titulo: string, detalhe: string] {
  const letras = [...textoNaTela(mensagem).trim()]
  const trecho = letras.slice(0, TRECHO).join('') + (letras.length > TRECHO ? '…' : '')
  // "De Você" não é português.
  const deQuem = mensagem.from.kind === 'gestor' ? 'sua' : `de ${nomeDoAutor(mensagem.from)}`
  const paragrafos = [
    trecho && `"${trecho}"`,
    aindaEspera(mensagem.decisao) && NAO_SAI_MAIS,
    O_QUE_SOME,
    mensagem.anexos && OS_ANEXOS_TAMBEM,
  ]
  return [`Apagar esta mensagem ${deQuem}?`, paragrafos.filter(Boolean).join('\n\n')]
}
