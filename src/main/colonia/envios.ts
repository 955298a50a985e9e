import { lembrarEnvio } from '#main/agents/memoria/conversas'
import type { Colonia } from '#main/agents/runtime/contratos'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { store } from '#main/store/store'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'
import { podeResponderWhatsApp } from '#shared/acessos'
import { nomeDaObrela } from '#shared/obrelas'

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
