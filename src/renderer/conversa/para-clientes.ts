import { createContext } from 'react'

/** Do que ele anexou nesta conversa, o que ela usa com os clientes. Em um grupo não há: nada ali chega a ela. */
export const ParaClientes = createContext<readonly string[] | undefined>(undefined)
