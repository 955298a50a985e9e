import { primeirosCaracteres, umaLinha } from '#main/base/texto'
import { TELAS } from '#shared/telas'
import { DIGITOS, SEGUNDOS_DO_CODIGO } from '#shared/token'

export type AcaoAAprovar =
  | { acao: 'ordem'; resumo: string }
  | { acao: 'arquivo'; arquivo: string; destino: string }
  | { acao: 'cancelar-agenda'; compromissos: string[] }
  /** O que ele já leu inteiro e soltou do celular. */
  | { acao: 'soltar'; oQue: string[] }

/** A ordem vai inteira na pergunta; maior que isto, ele aprovaria no celular o que não leu. */
export const TETO_DA_ORDEM_POR_CODIGO = 1_000

export const MINUTOS_PARA_O_CODIGO = 2

const TETO_DO_NOME = 120
const TETO_DO_DESTINO = 60
const TETO_DE_COMPROMISSOS = 10

export const PRAZO_VENCEU = `A confirmação venceu: não recebi o código em ${MINUTOS_PARA_O_CODIGO} minutos, então NÃO fiz nada. Se ainda quiser, peça de novo e responda com o código na hora.`

export const ERROU_DEMAIS = `Vieram códigos errados demais, então por até uma hora não aprovo nada por aqui. Nada foi feito. Se tiver pressa, peça no ${TELAS.obreleiro}, no computador.`

export const CODIGO_DESCARTADO = `Não há nada esperando aprovação agora, então descartei esse código — ele não foi guardado nem repassado a nenhuma Obrela. A confirmação vence em ${MINUTOS_PARA_O_CODIGO} minutos: se ainda quiser o envio, peça de novo e responda com o código na hora.`

export const CODIGO_FORA_DO_LUGAR =
  'A sua mensagem trazia um código do autenticador, então não a repassei a nenhuma Obrela, e esse código não vale mais. Se era um pedido, mande de novo sem ele. O código só serve aqui, na nossa conversa, depois que eu pedir.'

export const NAO_REPASSEI =
  'Não era o código, então cancelei o que esperava por ele. E o que você escreveu não chegou a nenhuma Obrela: se era um pedido, mande de novo.'

export const codigoNaoConfere = (restantes: number): string =>
  `Código não confere. Tente de novo (${restantes} restantes) — ele muda a cada ${SEGUNDOS_DO_CODIGO} segundos.`

/** `paraQuem` diz para quem ela vale. */
export const ecoDaOrdem = (ordem: string, paraQuem: string): string =>
  `Ordem permanente gravada pelo WhatsApp, aprovada com o seu código do autenticador:

«${ordem.trim()}»

${paraQuem}`

/** `null` quando não dá para mostrar ao gestor o que ele estaria aprovando. */
export function perguntaAoGestor(oQue: AcaoAAprovar): string | null {
  switch (oQue.acao) {
    case 'ordem':
      return perguntaDaOrdem(oQue.resumo.trim())
    case 'arquivo':
      return perguntaDoArquivo(
        emUmaLinha(oQue.arquivo, TETO_DO_NOME),
        emUmaLinha(oQue.destino, TETO_DO_DESTINO),
      )
    case 'cancelar-agenda':
      return perguntaDoCancelamento(oQue.compromissos)
    case 'soltar':
      return perguntaDoQueSoltou(oQue.oQue)
  }
}

function perguntaDaOrdem(ordem: string): string | null {
  if (!ordem || ordem.length > TETO_DA_ORDEM_POR_CODIGO) return null
  return `Confirmação necessária. Vou gravar esta ordem permanente, que passa a valer sempre:

«${ordem}»

Responda com o código de ${DIGITOS} dígitos do seu autenticador para aprovar. Qualquer outra resposta cancela.`
}

function perguntaDoArquivo(arquivo: string, destino: string): string | null {
  if (!arquivo || !destino) return null
  return `Confirmação necessária. Vou ENVIAR UM ARQUIVO para outro contato:

Arquivo: «${arquivo}»
Destino: ${destino}

Confira o destino acima. Responda com o código de ${DIGITOS} dígitos do seu autenticador para aprovar. Qualquer outra resposta cancela.`
}

function perguntaDoCancelamento(compromissos: string[]): string | null {
  if (compromissos.length === 0) return null
  const linhas = compromissos
    .slice(0, TETO_DE_COMPROMISSOS)
    .map((linha) => `• ${emUmaLinha(linha, TETO_DO_NOME)}`)
  const sobram = compromissos.length - linhas.length
  if (sobram > 0) linhas.push(`• …e mais ${sobram}`)
  return `Confirmação necessária. Vou CANCELAR na sua agenda:

${linhas.join('\n')}

Isso não tem volta. Confira a lista acima e responda com o código de ${DIGITOS} dígitos do seu autenticador para aprovar. Qualquer outra resposta cancela.`
}

function perguntaDoQueSoltou(oQue: string[]): string | null {
  if (oQue.length === 0) return null
  return `Confirmação necessária. Falta o seu código, e até lá nada disto é feito:

${oQue.map((linha) => `• ${emUmaLinha(linha, TETO_DO_NOME)}`).join('\n')}

Responda com o código de ${DIGITOS} dígitos do seu autenticador para aprovar. Qualquer outra resposta cancela.`
}

/** Com uma quebra de linha, um nome de arquivo escreveria o seu próprio "Destino:". */
const emUmaLinha = (texto: string, teto: number): string => primeirosCaracteres(umaLinha(texto), teto)
