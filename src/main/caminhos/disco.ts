import { dentroDoPrazo } from '#main/base/prazo'
import { dentroDe } from './caminhos'
import { estaMaquina, type Maquina } from './maquina'

type ModoDoDisco = 'ir' | 'unc' | 'rede' | 'quarentena'
export type NaoVerificado = Exclude<ModoDoDisco, 'ir'> | 'orcamento' | 'sem-resposta' | 'sem-raiz' | 'teto'

type Tentativa<T> =
  { ok: true; valor: T } | { ok: false; motivo: 'prazo' } | { ok: false; motivo: 'erro'; erro: unknown }

export type ResultadoDoDisco<T> =
  | { ok: true; valor: T }
  | { ok: false; motivo: 'erro'; erro: unknown }
  | { ok: false; motivo: 'nao-verificado'; porque: NaoVerificado }

export const PRAZO_DISCO_MS = 2_000
const QUARENTENA_MS = 5 * 60_000
const ESPERA_QUE_CONDENA_MS = 1_000
/** Um relógio que toca tão depois do prazo diz que o computador dormiu, e não que o disco calou. */
const ATRASO_DE_QUEM_DORMIU_MS = 1_000

/** Corre contra o prazo o que já começou; a operação não é cancelada, só deixa de ser esperada. */
export async function tentar<T>(operacao: Promise<T>, prazoMs: number): Promise<Tentativa<T>> {
  const prazo = Math.max(0, prazoMs)
  const vence = performance.now() + prazo
  const desfecho = operacao.then(
    (valor): Tentativa<T> => ({ ok: true, valor }),
    (erro: unknown): Tentativa<T> => ({ ok: false, motivo: 'erro', erro }),
  )
  const aTempo = await dentroDoPrazo(desfecho, prazo)
  if (aTempo) return aTempo
  if (performance.now() - vence > ATRASO_DE_QUEM_DORMIU_MS) await dentroDoPrazo(desfecho, prazo)
  // Uma volta a mais: o resultado que já chegou é lido antes de se desistir dele.
  await new Promise((seguir) => setImmediate(seguir))
  return Promise.race([desfecho, { ok: false, motivo: 'prazo' } as const])
}

/** Um disco de rede nunca é tocado: sem resposta dele, o aplicativo inteiro poderia parar. */
export async function irAoDisco<T>(
  absoluto: string,
  tarefa: () => T | Promise<T>,
  prazoMs: number = PRAZO_DISCO_MS,
  maquina: Maquina = estaMaquina,
): Promise<ResultadoDoDisco<T>> {
  const modo = modoDoDisco(absoluto, maquina)
  if (modo !== 'ir') return { ok: false, motivo: 'nao-verificado', porque: modo }

  const tentativa = await tentar((async () => tarefa())(), prazoMs)
  if (tentativa.ok || tentativa.motivo === 'erro') return tentativa
  return { ok: false, motivo: 'nao-verificado', porque: marcarSemResposta(absoluto, prazoMs, maquina) }
}

/** O que já se sabia fica: o registro do Windows pode não responder desta vez. */
export async function procurarDiscosDeRede(maquina: Maquina = estaMaquina): Promise<void> {
  const achados = await maquina.caminhos.descobrirUnidadesDeRede(maquina.ambiente().variaveis)
  maquina.discosDeRede = [...new Set([...maquina.discosDeRede, ...achados])]
}

export function modoDoDisco(absoluto: string, maquina: Maquina = estaMaquina): ModoDoDisco {
  const { caminhos, discosDeRede, discosMudos } = maquina
  const disco = caminhos.disco(absoluto)
  if (!disco) return 'unc'
  const chave = caminhos.fecharChave(absoluto)
  if (discosDeRede.some((deRede) => dentroDe(chave, deRede, caminhos))) return 'rede'

  const calouEm = discosMudos.get(disco)
  if (calouEm === undefined) return 'ir'
  if (performance.now() - calouEm < QUARENTENA_MS) return 'quarentena'
  discosMudos.delete(disco)
  return 'ir'
}

/** Só uma espera longa condena o disco, e nunca o dos nossos dados: sem ele nada mais funcionaria. */
export function marcarSemResposta(
  absoluto: string,
  esperaMs: number,
  { caminhos, ambiente, discosMudos }: Maquina,
): 'orcamento' | 'sem-resposta' {
  if (esperaMs < ESPERA_QUE_CONDENA_MS) return 'orcamento'
  const disco = caminhos.disco(absoluto)
  if (disco !== caminhos.disco(ambiente().dados)) discosMudos.set(disco, performance.now())
  return 'sem-resposta'
}
