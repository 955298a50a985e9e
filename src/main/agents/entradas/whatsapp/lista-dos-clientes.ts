import { anexoMalCitado } from '#main/agents/guarda/anexos'
import { store } from '#main/store/store'
import { COMO_ELA_LE, formatoFechado } from '#shared/formatos-fechados'
import { nomeProprio } from '#shared/mensagens'
import type { Ant } from '#shared/obrelas'

/** O que falta para ela responder pelo arquivo que ele anexou e que as ordens citam de outro jeito; ou vazio. */
export function comoCitarALista(ant: Pick<Ant, 'id' | 'instrucoes'>): string {
  const anexo = anexoMalCitado(ant, store.listMessages(ant.id))
  if (!anexo) return ''
  const nome = nomeProprio(anexo)
  return formatoFechado(anexo)
    ? `O arquivo "${nome}", que você anexou, eu não consigo ler: ${COMO_ELA_LE}`
    : `Se a resposta está no arquivo "${nome}", que você anexou, escreva isso nas minhas ordens com o nome inteiro: “os preços estão em ${nome}”.`
}
