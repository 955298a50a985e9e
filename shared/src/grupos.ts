import { CONTROLES, TELAS } from '#shared/telas'

/** Um grupo do WhatsApp cujas mensagens o gestor mandou uma Obrela guardar. */
export type GrupoGuardado = { chatId: string; nome: string; obrelaId: string; desde: string }

/** `obrela` é o nome de quem guarda, pronto para mostrar. */
export type GrupoGuardadoNaTela = GrupoGuardado & { obrela: string; linhas: number; bytes: number }

/** `ok` falso: o gestor não confirmou, e nada mudou. */
export type ParadaDoGrupo = { ok: boolean; apagou: boolean }

/** Nenhuma limpeza os leva: um grupo pode ter chegado por outro número, e foi o gestor que mandou guardá-lo. */
export const OS_GRUPOS_GUARDADOS_FICAM = `Se você mandou guardar algum grupo, o histórico dele também fica: para apagá-lo, use "${CONTROLES.pararEApagar}" em ${TELAS.equipe}.`
