import { createContext } from 'react'

/** Só o que está na mensagem em foco entra no Tab: senão, sair da conversa passaria por tudo o que há nela. */
export const NoTab = createContext(true)
