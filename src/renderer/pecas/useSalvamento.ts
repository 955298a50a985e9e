import { useCallback, useEffect, useLayoutEffect, useState, useSyncExternalStore } from 'react'
import { mostrarAviso, retirarAviso } from './avisos'
import { type Rascunho, type RegrasDoSalvamento, Salvador } from './salvador'

type PedidoDeSalvamento<T, Resposta> = RegrasDoSalvamento<T, Resposta> & {
  /** O que se edita, sem repetir na página: "ordens:ziva". Não muda enquanto o componente existe. */
  chave: string
  /** Completa "Não consegui salvar …", dito quando a tela já fechou. */
  oQue: string
  /** Como veio de uma leitura: cada objeto novo conta como uma notícia de fora. */
  guardado: T
}

type Salvamento<T> = Rascunho<T> & {
  /** A função recebe o valor mais novo, mesmo que a tela ainda não o tenha pintado. */
  mudar: (novo: T | ((atual: T) => T)) => void
  /** Responde se ficou salvo. */
  salvarAgora: () => Promise<boolean>
}

/** A tela que reabre retoma o que deixou por salvar: dois salvadores deixariam o texto velho vencer. */
const deixados = new Map<string, unknown>()

/** O valor que se salva sozinho: depois de uma pausa, e ao sair do campo, da tela ou do aplicativo. */
export function useSalvamento<T, Resposta>(pedido: PedidoDeSalvamento<T, Resposta>): Salvamento<T> {
  const { chave, guardado } = pedido
  const [oQue] = useState(pedido.oQue)
  const [salvador] = useState(
    () => (deixados.get(chave) as Salvador<T, Resposta> | undefined) ?? new Salvador(guardado, pedido),
  )
  useLayoutEffect(() => {
    salvador.regras = pedido
  })
  useEffect(() => salvador.adotar(guardado), [salvador, guardado])

  const ouvir = useCallback(
    (ouvinte: () => void) => {
      encerrarEspera(chave, oQue)
      salvador.aoMudar = ouvinte
      return () => deixar(salvador, chave, oQue)
    },
    [salvador, chave, oQue],
  )
  const rascunho = useSyncExternalStore(ouvir, () => salvador.rascunho)

  const mudar = useCallback<Salvamento<T>['mudar']>(
    (novo) => salvador.mudar(novo instanceof Function ? novo(salvador.rascunho.valor) : novo),
    [salvador],
  )
  const salvarAgora = useCallback(() => salvador.salvarAgora(), [salvador])
  return { ...rascunho, mudar, salvarAgora }
}

function deixar<T, Resposta>(salvador: Salvador<T, Resposta>, chave: string, oQue: string): void {
  if (salvador.emDia) return
  deixados.set(chave, salvador)
  salvador.aoMudar = () => {
    if (salvador.emDia) encerrarEspera(chave, oQue)
  }
  void salvador.salvarAgora().then((salvou) => {
    if (!salvou && deixados.has(chave)) mostrarAviso(naoSalvei(oQue))
  })
}

function encerrarEspera(chave: string, oQue: string): void {
  if (deixados.delete(chave)) retirarAviso(naoSalvei(oQue))
}

const naoSalvei = (oQue: string): string =>
  `Não consegui salvar ${oQue}. Continuo tentando enquanto o Talvim estiver aberto.`
