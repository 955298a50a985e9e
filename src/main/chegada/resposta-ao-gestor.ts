import { semEsperar } from '#main/base/sem-esperar'
import { asQueEsperam } from '#main/decisoes/no-celular'
import { store } from '#main/store/store'
import { roteiroDoNumero } from '#shared/atendimento'
import { comoChamar } from '#shared/chamada'
import { MINUTOS_DA_CONVERSA_DO_GESTOR } from '#shared/gestor'
import type { Ant } from '#shared/obrelas'
import { ACESSOS, TELAS } from '#shared/telas'
import { oQueFaltaNoWhatsApp } from './acesso'
import { avisarQuemEscreveu } from './aviso-do-aplicativo'
import type { Recebida } from './recebida'

const NAO_RESPONDI = '[gestor] não consegui responder a ele, no WhatsApp, o que houve com a mensagem:'
const O_MENU_NAO_RESPONDE =
  'O menu só responde aos clientes, e este número é o seu: para experimentar, escreva de outro.'
const NINGUEM_PODE = `Nenhuma Obrela pode responder a você por aqui: em ${TELAS.equipe}, uma delas precisa de "${ACESSOS.ler}" e "${ACESSOS.responder}" marcados.`
const PENDENTES = 'Se era uma resposta ao que espera por você, escreva "pendentes" e eu mostro como.'
const naoFoiParaNinguem = (escritos: readonly string[]): string =>
  `Isto, que você tinha escrito sem dizer o nome, não foi para nenhuma Obrela:\n${escritos.join('\n')}\nSe ainda precisar, mande de novo.`

const ESPERA_DO_RESTO_MS = 3_000
const porDizer = new Map<string, NodeJS.Timeout>()

/** Quem escreve em pedaços lê cada resposta uma vez só, depois do último. */
function depoisDoResto({ foiLimpa }: Recebida, oQue: string, dizer: () => Promise<unknown>): void {
  clearTimeout(porDizer.get(oQue))
  const relogio = setTimeout(() => {
    porDizer.delete(oQue)
    if (!foiLimpa()) semEsperar(dizer(), NAO_RESPONDI)
  }, ESPERA_DO_RESTO_MS)
  porDizer.set(oQue, relogio)
}

/** Longe do computador ele não vê os avisos, e esperaria uma resposta que não vem. */
export function responderPeloAplicativo(recebida: Recebida, texto: string): void {
  depoisDoResto(recebida, texto, () => avisarQuemEscreveu(recebida, texto, NAO_RESPONDI))
}

/** A mensagem já está guardada, e vai a quem ele disser. */
export function perguntarDeQuemE(recebida: Recebida, entre: readonly Ant[]): void {
  depoisDoResto(recebida, 'de quem é', () => {
    const oMenu = roteiroDoNumero(store.getConfigAtendimento(), recebida.slot).ativo && O_MENU_NAO_RESPONDE
    const pergunta = [deQuemE(entre), asQueEsperam().length > 0 && PENDENTES, entre.length === 0 && oMenu]
    return avisarQuemEscreveu(recebida, pergunta.filter(Boolean).join(' '), NAO_RESPONDI)
  })
}

/** Ele seguiu sem dizer de quem era: entregue depois, a mensagem responderia a outra coisa. */
export function contarAsPerdidas(recebida: Recebida, perdidas: readonly { texto: string }[]): void {
  if (perdidas.length > 0)
    responderPeloAplicativo(recebida, naoFoiParaNinguem(perdidas.map(({ texto }) => `“${texto}”`)))
}

function deQuemE(entre: readonly Ant[]): string {
  const equipe = store.listAnts()
  const podem = entre.length > 0 ? entre : equipe.filter((ant) => ant.hired && !oQueFaltaNoWhatsApp(ant))
  const nomes = podem.map((ant) => `"${comoChamar(ant, equipe)}"`).join(' ou ')
  if (!nomes) return NINGUEM_PODE
  return `Para qual Obrela é a sua mensagem? Responda só com o nome dela (${nomes}), em até ${MINUTOS_DA_CONVERSA_DO_GESTOR} minutos, e eu a entrego.`
}
