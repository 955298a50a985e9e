import { store } from '#main/store/store'
import { deixarDeEsperar } from './quem-espera'
import { chatDaPessoa } from './telefone-do-lid'

/** O que as Obrelas perguntaram ao gestor sobre esta pessoa já não espera por ele. */
export function resolverPerguntasSobre(chatId: string): void {
  const pessoa = chatDaPessoa(chatId)
  store.resolverPerguntas((outro) => chatDaPessoa(outro) === pessoa)
  deixarDeEsperar(({ chatId: outro, promessa }) => promessa === 'gestor' && chatDaPessoa(outro) === pessoa)
}
