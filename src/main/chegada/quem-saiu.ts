import { largarNoMeio } from '#main/agents/entradas/whatsapp/comecadas'
import { comQuemContinua, NAO_CONSEGUI } from '#main/agents/entradas/whatsapp/passe'
import { respondeuPorUltimo } from '#main/agents/memoria/conversas'
import { semEsperar } from '#main/base/sem-esperar'
import { runtimes } from '#main/equipe/runtimes'
import { store } from '#main/store/store'
import { podeEntregarAsObrelas } from '#main/whatsapp/passes'
import { podeResponderWhatsApp } from '#shared/acessos'
import { nomeDaObrela } from '#shared/obrelas'
import { TELAS } from '#shared/telas'
import { avisarQuemEscreveu } from './aviso-do-aplicativo'
import type { Desfecho } from './papeis'
import type { Recebida } from './recebida'

const NAO_AVISEI = '[equipe] não consegui dizer ao contato que uma pessoa continua com ele:'

/** Quem ela atendia, e que ninguém mais respondeu, lê que uma pessoa continua, como quem a esperava na fila. */
export function avisarQuemElaAtendia(recebida: Recebida, desfechos: Desfecho[]): void {
  if (!esperaUmaObrela(recebida) || store.contaComAEquipe(recebida) || !eraDela(recebida, desfechos)) return
  const frase = comQuemContinua(NAO_CONSEGUI)
  store.lembrarPromessa(recebida, frase)
  semEsperar(avisarQuemEscreveu(recebida, frase, NAO_AVISEI), NAO_AVISEI)
}

/** Ela saiu enquanto o atendia, ou depois de ser a última a responder a ele. */
function eraDela(recebida: Recebida, desfechos: Desfecho[]): boolean {
  const interrompida = desfechos.some(({ ant, parou }) => {
    const noMeio = parou === 'demitida' || parou === 'parada'
    return ant && noMeio && !store.getAnt(ant.id)?.hired
  })
  if (interrompida) return true
  const todas = [...runtimes.values()]
  if (todas.some(({ ant, conversas }) => ant.hired && respondeuPorUltimo(conversas, recebida))) return false
  return todas.some((ela) => !ela.ant.hired && largarNoMeio(ela, recebida))
}

/** O que era só dela, ninguém mais responde. O gestor ouve isso uma vez, do primeiro cliente que fica sem resposta. */
export function faltaDeQuemSaiu(recebida: Recebida): string {
  const ela = store.listAnts().find((ant) => ant.deixouClientes && podeResponderWhatsApp(ant, recebida.slot))
  if (!ela || !esperaUmaObrela(recebida)) return ''
  store.contarQueDeixouClientes(ela.id)
  return `${nomeDaObrela(ela)}, que também respondia a clientes, saiu da sua equipe: se o assunto era só dela, ninguém mais o responde. Escreva-o em ${TELAS.equipe}, nas ordens de quem fica com ele.`
}

const esperaUmaObrela = (recebida: Recebida): boolean =>
  !recebida.emGrupo && !recebida.doGestor && podeEntregarAsObrelas(recebida)
