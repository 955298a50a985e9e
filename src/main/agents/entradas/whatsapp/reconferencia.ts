import type { AntRuntime } from '#main/agents/runtime/runtime'
import type { Conversa } from '#main/base/conversa'
import { mensagemDoErro } from '#main/base/erros'
import { store } from '#main/store/store'
import type { PorQueParou } from '#main/whatsapp/por-que-parou'

/** Os portões decidiram na chegada, e a vez de uma mensagem pode vir minutos depois. Na dúvida, saiu. */
export function conversaSaiuDeMim(runtime: AntRuntime, conversa: Conversa): PorQueParou | undefined {
  const piloto = pilotoNaoDeixa(runtime, conversa)
  if (piloto) return piloto
  const dono = donoDaConversa(runtime, conversa)
  if (dono === 'obrela') return undefined
  if (dono === 'nao-sei') return 'dono-ilegivel'
  runtime.log(
    'passe-para-humano',
    'ninguem',
    'Uma mensagem do WhatsApp que estava na minha fila não foi atendida: a conversa passou para uma pessoa da empresa antes de chegar a vez dela.',
  )
  return 'passou-para-humano'
}

export function pilotoNaoDeixa(runtime: AntRuntime, conversa: Conversa): PorQueParou | undefined {
  // Só lê: quem reserva a conversa é o portão, na próxima mensagem do contato.
  const barra = lerOuNaoSei(runtime, NAO_LI_O_PILOTO, () => store.porQueOPilotoLibera(conversa) === null)
  if (barra === false) return undefined
  if (barra === 'nao-sei') return 'piloto-ilegivel'
  runtime.log(
    'whatsapp-recebido',
    'ninguem',
    'Uma mensagem do WhatsApp não foi atendida: o modo piloto está ligado e esse número não está na sua lista de contatos liberados.',
  )
  return 'saiu-do-piloto'
}

export const donoDaConversa = (runtime: AntRuntime, conversa: Conversa): 'obrela' | 'humano' | 'nao-sei' =>
  lerOuNaoSei(runtime, NAO_LI_O_PASSE, () => store.donoDaConversa(conversa))

const NAO_LI_O_PILOTO =
  'Não consegui ler a lista do modo piloto para saber se posso atender esta mensagem — não atendi.'
const NAO_LI_O_PASSE =
  'Não consegui verificar se esta conversa do WhatsApp está com uma pessoa da empresa — não respondi, para não escrever por cima de alguém.'

function lerOuNaoSei<T>(runtime: AntRuntime, falha: string, ler: () => T): T | 'nao-sei' {
  try {
    return ler()
  } catch (erro) {
    runtime.log('falha', 'ninguem', falha, mensagemDoErro(erro))
    return 'nao-sei'
  }
}
