import { type RegistroDeConexoes, registroSemConexoes } from './publicas'

/** O cadastro de conexões da conta aberta. */
export const registroDeConexoes: RegistroDeConexoes = { ...registroSemConexoes }
