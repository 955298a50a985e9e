import { lembrarEnvio } from '#main/agents/memoria/conversas'
import type { Colonia } from '#main/agents/runtime/contratos'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { ehGrupo } from '#main/base/chats'
import type { Conversa } from '#main/base/conversa'
import { horaDe } from '#main/base/tempo'
import { store } from '#main/store/store'
import { explicarNoFeed } from '#main/tela/mensagens'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'
import { podeResponderWhatsApp } from '#shared/acessos'
import { canalDoNumero } from '#shared/numeros'
import { type Ant, nomeDaObrela } from '#shared/obrelas'

const ESCREVEU = 'escreveu a esta pessoa.'

/** Quem atender a pessoa depois precisa saber o que ela já ouviu, de uma colega ou do aplicativo. */
export function contarEnvioAEquipe(
  runtimeDe: (obrelaId: string) => AntRuntime,
): NonNullable<Colonia['contarEnvioAEquipe']> {
  return (conversa, texto, { de, ...marcas } = {}) => {
    // O que o gestor conversa com uma Obrela fica entre os dois.
    if (store.ehONumeroDoGestor(chatDaPessoa(conversa.chatId))) return
    const autor = de ? `${nomeDaObrela(de)}, sua colega,` : 'o aplicativo'
    for (const ant of store.listAnts())
      if (ant.hired && ant.id !== de?.id && podeResponderWhatsApp(ant, conversa.slot))
        lembrarEnvio(runtimeDe(ant.id).conversas, conversa, texto, { ...marcas, autor })
  }
}

/** O motivo fica na mensagem que ninguém respondeu; a frase conta, uma vez, o que veio depois. */
export function contarRespostaNoFeed({ chatId, slot }: Conversa, de: Ant): void {
  const pessoa = chatDaPessoa(chatId)
  if (ehGrupo(pessoa) || store.ehONumeroDoGestor(pessoa)) return
  const hora = horaDe(new Date())
  for (const { id, from, semResposta } of store.listMessages(canalDoNumero(slot))) {
    if (!semResposta || semResposta.endsWith(ESCREVEU) || chatDaPessoa(from.id) !== pessoa) continue
    explicarNoFeed(id, `${semResposta} Às ${hora}, ${nomeDaObrela(de)} ${ESCREVEU}`)
  }
}
