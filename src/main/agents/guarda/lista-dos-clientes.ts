import { citaUmArquivo } from '#main/store/equipe/para-quem-vale'
import { store } from '#main/store/store'
import { COMO_ELA_LE, formatoFechado } from '#shared/formatos-fechados'
import { nomeProprio } from '#shared/mensagens'
import type { Ant } from '#shared/obrelas'
import { anexoMalCitado, anexosDadosA, anexosParaClientes, citaUmaFonte } from './anexos'

const EM_LISTA = new Intl.ListFormat('pt-BR')
const NAO_ACHEI = 'Não achei, entre os que você anexou, o arquivo que esta ordem cita.'

/** O que falta para ela responder pelo arquivo que ele anexou e que as ordens citam de outro jeito; ou vazio. */
export function comoCitarALista(ant: Pick<Ant, 'id' | 'instrucoes'>): string {
  const anexo = anexoMalCitado(ant, store.listMessages(ant.id))
  if (!anexo) return ''
  const nome = nomeProprio(anexo)
  return formatoFechado(anexo)
    ? `O arquivo "${nome}", que você anexou, eu não consigo ler: ${COMO_ELA_LE}`
    : `Se a resposta está no arquivo "${nome}", que você anexou, escreva isso nas minhas ordens com o nome inteiro: “os preços estão em ${nome}”.`
}

/** Ao gravar uma ordem que diz onde está a resposta: que arquivo é, ou o que falta para ela o achar; ou vazio. */
export function arquivoDaOrdem(id: string, ordem: string): string {
  const mensagens = store.listMessages(id)
  const soEsta = { id, instrucoes: ordem }
  const achados = anexosParaClientes(soEsta, mensagens).map((caminho) => `"${nomeProprio(caminho)}"`)
  if (achados.length > 0) return `Para responder aos clientes, ela vai ler ${EM_LISTA.format(achados)}.`
  if (!citaUmaFonte(ordem) && !citaUmArquivo(ordem)) return ''
  const anexo = anexoMalCitado(soEsta, mensagens) ?? anexosDadosA(id, mensagens).at(-1)
  if (!anexo) return `${NAO_ACHEI} Anexe-o na conversa com ela, e escreva na ordem o nome dele.`
  const nome = nomeProprio(anexo)
  return formatoFechado(anexo)
    ? `${NAO_ACHEI} Se é "${nome}", ela não consegue ler esse formato: ${COMO_ELA_LE}`
    : `${NAO_ACHEI} Se é "${nome}", escreva na ordem o nome inteiro: “os preços estão em ${nome}”. Se é outro, anexe-o na conversa com ela.`
}
