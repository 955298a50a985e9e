import { ehGrupo, formasDoMesmoNumero, numeroDoChatDireto } from '#main/base/chats'
import { store } from '#main/store/store'
import { normalizarParaComparar } from '#shared/comparar'
import { rotuloDoContato } from '#shared/contatos'
import { numeroLegivel } from '#shared/numeros'
import { chatDaPessoa } from './telefone-do-lid'

/** Os nomes que o gestor deu: ninguém mais os muda, e por eles se sabe de quem ele fala. */

type ComNome = { chatId: string; nome: string }

const ENTRE_DIGITOS = '[\\p{Zs}\\t+().\\-\\u2010-\\u2015]{0,3}'

/** As pessoas da ficha da empresa e, depois, quem ele escolheu para alguma Obrela avisar sozinha. */
export function nomesDados(): ComNome[] {
  const daFicha = (store.getEmpresa()?.pessoas ?? []).flatMap(({ nome, chatId = '' }) => {
    const pessoa = chatDaPessoa(chatId)
    return numeroDoChatDireto(pessoa) ? [{ chatId: pessoa, nome }] : []
  })
  const escolhidos = store
    .listAnts()
    .flatMap(({ avisados = [] }) => avisados)
    .map(({ chatId, nome }) => ({ chatId: chatDaPessoa(chatId), nome }))
    .filter(({ chatId, nome }) => {
      const numero = numeroDoChatDireto(chatId)
      // Sem nome nenhum, a pessoa fica na lista pelo número.
      return ehGrupo(chatId) || (numero !== '' && nome !== numeroLegivel(numero))
    })
  return [...daFicha, ...escolhidos]
}

/** O nome que ele deu a uma pessoa e, ao lado, o número, que o WhatsApp garante; vazio de quem ele não deu nome. */
export function comONomeDado(chatId: string): string {
  const pessoa = chatDaPessoa(chatId)
  const numero = numeroDoChatDireto(pessoa)
  const nome = numero && nomesDados().find((um) => um.chatId === pessoa)?.nome
  return nome ? `${nome} · ${numeroLegivel(numero)}` : ''
}

/** Como o gestor lê a pessoa, em toda tela e em todo cartão. */
export const rotuloDaPessoa = (chatId: string, nomeDela?: string): string =>
  comONomeDado(chatId) || rotuloDoContato(chatDaPessoa(chatId), nomeDela)

/** Pelo número, ou pelo nome inteiro que ele deu. */
export function eleNomeia(chatId: string, dito: string): boolean {
  const pessoa = chatDaPessoa(chatId)
  return estaEscrito(pessoa, dito) || citadosEm(dito, nomesDados()).some((um) => um.chatId === pessoa)
}

/** Pelo nome inteiro, e o mais comprido primeiro: "Turma A Manhã" não cita também a "Turma A". */
export function citadosEm<Um extends { nome: string }>(texto: string, quais: readonly Um[]): Um[] {
  const nomes = [...new Set(quais.map(({ nome }) => normalizarParaComparar(nome)))].filter(Boolean)
  let resto = ` ${normalizarParaComparar(texto)} `
  const citados = nomes
    .sort((a, b) => b.length - a.length)
    .filter((nome) => {
      const antes = resto
      resto = resto.replaceAll(` ${nome} `, ' | ')
      return resto !== antes
    })
  return quais.filter(({ nome }) => citados.includes(normalizarParaComparar(nome)))
}

/** O telefone, como quer que ele o pontue, com ou sem o país e o nono dígito; de outro chat, o id exato. */
export function estaEscrito(destino: string, palavras: string): boolean {
  const numero = destino.includes('@') ? numeroDoChatDireto(destino) : destino
  if (!numero)
    return palavras
      .toLowerCase()
      .split(/[^\w@.-]+|\.(?!\w)/)
      .includes(destino)
  return formasDoMesmoNumero(numero).some((forma) => {
    const [, pais = '', resto = ''] = /^(55(?=[0-9]{10,11}$))?([0-9]+)$/.exec(forma) ?? []
    // Sem o sinal, um número curto é do Brasil.
    const antes = pais || resto.length > 11 ? '(?<![0-9])' : `(?<=(?:\\+|(?<![0-9])00)${ENTRE_DIGITOS})`
    const comeco = pais && `(?:55${ENTRE_DIGITOS})?(?:0${ENTRE_DIGITOS})?`
    return new RegExp(`${antes}${comeco}${[...resto].join(ENTRE_DIGITOS)}(?![0-9])`, 'u').test(palavras)
  })
}
