import { join } from 'node:path'
import { type ContaDoServico, idDaConta } from '../contas'
import { WhatsApp } from './whatsapp'

export type Central = (conta: ContaDoServico) => WhatsApp

/** Cada conta tem o seu WhatsApp, aberto na primeira vez em que alguém precisa dele. */
export function criarCentral(pasta: string): Central {
  const abertos = new Map<string, WhatsApp>()
  return ({ chave }) => {
    const aberto = abertos.get(chave) ?? new WhatsApp(join(pasta, 'whatsapp', `${idDaConta({ chave })}.json`))
    abertos.set(chave, aberto)
    return aberto
  }
}
