import { destinoConfirmado } from '#main/base/destinatario'
import { blocosDoResumo, MARCA_CONTATO_REMOVIDO, redigirIdentificadores } from '#main/store/retencao/redacao'
import type { HillMessage } from '#shared/mensagens'

/** O que falta fazer e quem é quem falam de uma pessoa só; um bloco sem título pode falar de qualquer uma. */
const VALE_PARA_TODOS = /^(?:DECIDIDO|N[ÃA]O QUER)/i

// Sem pontuação, ou sem o DDD, o que é guardado o mantém na dúvida; aqui, a dúvida tira.
const NUMERO_CORRIDO = /(?<!\d[\s.)-]{0,2})(?:9[\s.-]?\d{4}[\s.-]?\d{4}|\d{8,12}|\d{14,})(?!\d)/g

/** O que uma Obrela disse pode repetir outro cliente, com marca ou sem: só as palavras do gestor servem a todos. */
export function falasParaOContato(mensagens: HillMessage[], contato: string): HillMessage[] {
  return mensagens
    .filter(({ from }) => from.kind === 'gestor')
    .map((mensagem) => ({ ...mensagem, text: semContatosDeOutros(mensagem.text, contato) }))
}

export function resumoParaOContato(resumo: string, contato: string): string {
  const blocos = blocosDoResumo(resumo).filter(
    ({ titulo, itens }) => VALE_PARA_TODOS.test(titulo) && itens.length > 0,
  )
  return semContatosDeOutros(
    blocos.map(({ titulo, itens }) => [titulo, ...itens].join(' ')).join(' '),
    contato,
  )
}

function semContatosDeOutros(texto: string, contato: string): string {
  const eDele = (achado: string) => destinoConfirmado(contato, achado)
  return redigirIdentificadores(texto, eDele).texto.replace(NUMERO_CORRIDO, (achado) =>
    eDele(achado) ? achado : MARCA_CONTATO_REMOVIDO,
  )
}
