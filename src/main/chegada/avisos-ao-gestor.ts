import { avisoEspacado } from '#main/base/aviso-espacado'
import { store } from '#main/store/store'
import { notify } from '#main/tela/notificacoes'
import type { Ant } from '#shared/obrelas'
import { ACESSOS, CAMINHOS, caminhoDoPainel, TELAS } from '#shared/telas'
import type { Falta } from './acesso'

const POR_QUE_FICOU_SEM_RESPOSTA = `Você está cadastrado em ${CAMINHOS.gestor}, então a sua mensagem no WhatsApp da empresa não passa pelo menu de atendimento nem espera ordem permanente: ela vai para a Obrela que você chamou pelo nome. Como quem você chamou não podia responder, a mensagem ficou só no canal WhatsApp do ${TELAS.obreleiro}.`

const deVezEmQuando = avisoEspacado()

export const chamouQuemNaoEstaContratada = (nome: string): string =>
  `Você chamou ${nome} no WhatsApp, mas ela não estava contratada — ninguém respondeu. Contrate-a no ${TELAS.book}, ou chame outra Obrela pelo nome.`

export const chamouUmApelidoRepetido = (apelido: string, nomes: string[]): string =>
  `Você chamou ${apelido} no WhatsApp, mas mais de uma Obrela tinha esse apelido — nenhuma respondeu. Chame pelo outro nome (${nomes.join(' ou ')}), ou mude um dos apelidos em ${TELAS.equipe}.`

export const chamouQuemNaoPode = (nome: string, falta: Falta): string =>
  `Você chamou ${nome} no WhatsApp, mas ela estava com "${ACESSOS[falta]}" desmarcado — não respondeu. Marque em ${caminhoDoPainel(nome, 'acessos')}, ou chame outra Obrela.`

export const atendePeloOutroNome = ({ name, apelido }: Pick<Ant, 'name' | 'apelido'>): string =>
  `A ${name}, que você apelidou de ${apelido}, atende por ${name}.`

export const chamouQuemNaoPodeNoGrupo = (nome: string, falta: Falta): string =>
  `Você chamou ${nome} pelo nome num grupo do WhatsApp, mas ela está com "${ACESSOS[falta]}" desmarcado — ninguém respondeu. Marque em ${caminhoDoPainel(nome, 'acessos')}.`

/** Com um cliente, a Obrela que não pode atender é pulada em silêncio; o gestor fica sabendo por quê. */
export function avisarQueNinguemRespondeOGestor(obrelaId: string, motivo: string): void {
  console.warn(`[gestor] mensagem do gestor sem quem responder: ${motivo}`)
  store.relatar(obrelaId, 'falha', 'ninguem', motivo, { detail: POR_QUE_FICOU_SEM_RESPOSTA })
  deVezEmQuando(() => notify('Ninguém respondeu a você no WhatsApp', motivo), motivo)
}
