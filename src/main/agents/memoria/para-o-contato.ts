import { destinoConfirmado } from '#main/base/destinatario'
import { servidoresDosBancos } from '#main/conexoes/registro/liberadas'
import { blocosDoResumo, MARCA_CONTATO_REMOVIDO, redigirIdentificadores } from '#main/store/retencao/redacao'
import { semAcentos } from '#shared/comparar'
import type { HillMessage } from '#shared/mensagens'

/** O que falta fazer e quem é quem falam de uma pessoa só; um bloco sem título pode falar de qualquer uma. */
const VALE_PARA_TODOS = /^(?:DECIDIDO|N[ÃA]O QUER)/i

// Sem pontuação, ou sem o DDD, o que é guardado o mantém na dúvida; aqui, a dúvida tira.
const NUMERO_CORRIDO = /(?<!\d[\s.)-]{0,2})(?:9[\s.-]?\d{4}[\s.-]?\d{4}|\d{8,12}|\d{14,})(?!\d)/g

/** "pode", "loja": só responde a uma pergunta dela, que não vem junto. */
const UMA_PALAVRA = /^\s*\S*\s*$/

/** O que uma Obrela disse pode repetir outro cliente, com marca ou sem: só as palavras do gestor servem a todos. */
export function falaParaOContato(mensagem: HillMessage, contato: string): HillMessage | undefined {
  const { from, text, deConexao } = mensagem
  if (from.kind !== 'gestor' || deConexao || UMA_PALAVRA.test(text) || citaServidor(text)) return undefined
  return { ...mensagem, text: semContatosDeOutros(text, contato) }
}

export function resumoParaOContato(resumo: string, contato: string): string {
  const blocos = blocosDoResumo(resumo)
    .map(({ titulo, itens }) => ({ titulo, itens: itens.filter((item) => !citaServidor(item)) }))
    .filter(({ titulo, itens }) => VALE_PARA_TODOS.test(titulo) && itens.length > 0)
  return semContatosDeOutros(
    blocos.map(({ titulo, itens }) => [titulo, ...itens].join(' ')).join(' '),
    contato,
  )
}

/** Um estranho não pode arrancá-lo dela. */
function citaServidor(texto: string): boolean {
  const dito = semAcentos(texto)
  // Um computador chamado "caixa" tem o nome de uma palavra que ele diz a toda hora.
  return servidoresDosBancos().some((servidor) => /[\d.-]/.test(servidor) && dito.includes(servidor))
}

function semContatosDeOutros(texto: string, contato: string): string {
  const eDele = (achado: string) => destinoConfirmado(contato, achado)
  return redigirIdentificadores(texto, eDele).texto.replace(NUMERO_CORRIDO, (achado) =>
    eDele(achado) ? achado : MARCA_CONTATO_REMOVIDO,
  )
}
