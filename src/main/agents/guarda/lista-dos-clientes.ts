import { enumerar } from '#main/base/texto'
import { nomeDoDocumento } from '#main/gestor/mandou/marcadores'
import { citaUmArquivo } from '#main/store/equipe/para-quem-vale'
import { store } from '#main/store/store'
import { COMO_ELA_LE, formatoFechado } from '#shared/formatos-fechados'
import { type HillMessage, nomeProprio } from '#shared/mensagens'
import type { Ant } from '#shared/obrelas'
import { TELAS } from '#shared/telas'
import {
  anexoMalCitado,
  anexosDadosA,
  anexosParaClientes,
  citaPeloNome,
  citaUmaFonte,
  nomeLembrado,
} from './anexos'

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

const NAO_GRAVEI = 'A ordem AINDA NÃO foi gravada, e o gestor não foi perguntado:'
const SE_NAO_FALA_DELE = 'Se a ordem não fala desse arquivo, chame de novo com as mesmas palavras.'

/** Para ela, antes de ele dizer que sim: com esta ordem, ela não abriria o arquivo ao atender um cliente; ou vazio. */
export function comoCitarNaOrdem(id: string, ordem: string): string {
  const mensagens = store.listMessages(id)
  const anexados = anexosDadosA(id, mensagens).map(nomeProprio)
  const doCelular = mensagens.flatMap((uma) => documentoDoCelular(uma) ?? [])
  const soNoCelular = doCelular.filter((nome) => !anexados.includes(nome))
  const peloNome = soNoCelular.findLast((nome) => citaPeloNome(ordem, nome))
  if (!peloNome && anexosParaClientes({ id, instrucoes: ordem }, mensagens).length > 0) return ''

  const instrucoes = store.getAnt(id)?.instrucoes
  const jaAbre = anexosParaClientes({ id, instrucoes }, mensagens).map(nomeProprio)
  // "Responda pela tabela" é a que ele acabou de dar, se ela ainda não tem outra.
  const aDeAgora = jaAbre.length === 0 && citaUmaFonte(ordem) ? (soNoCelular.at(-1) ?? anexados.at(-1)) : ''
  const nome = peloNome ?? nomeLembrado(ordem, [...anexados, ...soNoCelular].toReversed()) ?? aDeAgora
  if (!nome || jaAbre.includes(nome)) return ''
  if (formatoFechado(nome))
    return `${NAO_GRAVEI} o arquivo "${nome}" você não consegue ler. Diga a ele que ${COMO_ELA_LE} ${SE_NAO_FALA_DELE}`
  return soNoCelular.includes(nome)
    ? `${NAO_GRAVEI} "${nome}" veio pelo WhatsApp dele, e atendendo um cliente você não o abre. Se a resposta está ali, abra-o agora e chame de novo com o que ele diz copiado na própria ordem, sem citar o arquivo. Se não couber, diga ao gestor que o anexe na conversa com você, no ${TELAS.obreleiro}. ${SE_NAO_FALA_DELE}`
    : `${NAO_GRAVEI} com essas palavras, você não acharia "${nome}", que ele anexou. Se a resposta aos clientes está ali, chame de novo dizendo "está em ${nome}", com o nome inteiro. ${SE_NAO_FALA_DELE}`
}

const documentoDoCelular = ({ chegada, text }: HillMessage): string | undefined =>
  chegada?.documento ? nomeDoDocumento(text) : undefined

/** Ao gravar uma ordem que diz onde está a resposta: que arquivo é, ou o que falta para ela o achar; ou vazio. */
export function arquivoDaOrdem(id: string, ordem: string): string {
  const mensagens = store.listMessages(id)
  const soEsta = { id, instrucoes: ordem }
  const achados = anexosParaClientes(soEsta, mensagens).map((caminho) => `"${nomeProprio(caminho)}"`)
  if (achados.length > 0) return `Para responder aos clientes, ela vai ler ${enumerar(achados)}.`
  const anexados = anexosDadosA(id, mensagens)
  if (!citaUmaFonte(ordem) && !citaUmArquivo(ordem) && !nomeLembrado(ordem, anexados.map(nomeProprio)))
    return ''
  const anexo = anexoMalCitado(soEsta, mensagens) ?? anexados.at(-1)
  if (!anexo) return `${NAO_ACHEI} Anexe-o na conversa com ela, e escreva na ordem o nome dele.`
  const nome = nomeProprio(anexo)
  return formatoFechado(anexo)
    ? `${NAO_ACHEI} Se é "${nome}", ela não consegue ler esse formato: ${COMO_ELA_LE}`
    : `${NAO_ACHEI} Se é "${nome}", escreva na ordem o nome inteiro: “os preços estão em ${nome}”. Se é outro, anexe-o na conversa com ela.`
}
