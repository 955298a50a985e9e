import { useState } from 'react'
import type { ConfigPiloto } from '#shared/piloto'
import { useLeitura } from '../pecas/useLeitura'
import { useMudancas } from '../pecas/useMudancas'

export type PilotoNaTela = {
  /** Ausente enquanto é lido, e quando não se sabe o que está gravado. */
  config: ConfigPiloto | undefined
  recusados: number
  erro: string | undefined
  ocupado: boolean
  /** Responde se ficou gravado; nunca rejeita. */
  salvar: (config: ConfigPiloto) => Promise<boolean>
  reler: () => Promise<unknown>
}

const NAO_LI = `Não consegui ler o modo piloto neste computador, então não sei dizer se ele está ligado nem quais números estão liberados. Feche e abra o Talvim; se continuar assim, escreva para ${CONTATO_DO_SUPORTE} antes de contar com o atendimento automático.`
const NAO_GRAVEI =
  'Não consegui gravar esta mudança do modo piloto. O que vale é o que estava gravado antes — confira a lista abaixo antes de contar com ela.'

/** Um portão salva na hora: a tela mostra a mudança e, em seguida, o que ficou valendo. */
export function usePiloto(): PilotoNaTela {
  const {
    valor: config,
    falhou,
    reler,
    trocar,
  } = useLeitura<ConfigPiloto | undefined>({
    ler: talvim.piloto.obter,
    rastro: '[configuracoes] não consegui ler o modo piloto',
  })
  const { andamento, mudar } = useMudancas(config)
  const [recusados, setRecusados] = useState(0)

  async function gravar(nova: ConfigPiloto): Promise<ConfigPiloto> {
    try {
      const salvo = await talvim.piloto.salvar({ ...nova, atualizadoEm: new Date().toISOString() })
      trocar(salvo.config)
      setRecusados(salvo.recusados)
      return salvo.config
    } catch (erro) {
      // Sem a releitura, fica sem registro: a mudança que não foi gravada não pode parecer em vigor.
      trocar(await reler())
      throw erro
    }
  }
  function salvar(nova: ConfigPiloto): Promise<boolean> {
    trocar(nova)
    return mudar(() => gravar(nova))
  }

  const naoGravei = andamento === 'falhou'
  // Sem o registro não há lista a conferir.
  const semRegistro = !config && (falhou || naoGravei)
  const oQueFalhou = naoGravei ? NAO_GRAVEI : undefined
  const erro = semRegistro ? NAO_LI : oQueFalhou
  return { config, recusados, erro, ocupado: andamento === 'salvando', salvar, reler }
}
