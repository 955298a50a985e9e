import { useState } from 'react'
import { type ConfigAtendimento, escolheuOHorario } from '#shared/atendimento'
import type { NumeroWhatsApp } from '#shared/numeros'
import type { Andamento } from '../pecas/salvador'
import type { Leitura } from '../pecas/useLeitura'
import { useSalvamento } from '../pecas/useSalvamento'
import { assinatura, contarUsaveis } from './menu'

export type Atendimento = {
  /** Como o gestor escreveu, e não como ficou gravado: a linha ainda sem rótulo não some debaixo dele. */
  config: ConfigAtendimento
  andamento: Andamento
  opcoesNaoGravadas: number
  /** Os campos que mudam, a partir do registro mais novo. */
  mudar: (mudanca: (atual: ConfigAtendimento) => Partial<ConfigAtendimento>) => void
  salvarAgora: () => Promise<boolean>
  /** Salva o que falta e relê. Sem a lista, nenhum roteiro sai. */
  acompanharNumeros: (numeros: NumeroWhatsApp[] | undefined) => Promise<void>
}

export function useAtendimento(
  guardado: ConfigAtendimento,
  leitura: Leitura<ConfigAtendimento>,
): Atendimento {
  const [opcoesNaoGravadas, setOpcoesNaoGravadas] = useState(0)
  const salvamento = useSalvamento({
    chave: 'atendimento',
    oQue: 'as configurações do atendimento',
    guardado,
    assinar: assinatura,
    salvar,
  })
  const { valor: config, andamento, salvarAgora } = salvamento
  const mudar: Atendimento['mudar'] = (mudanca) =>
    salvamento.mudar((atual) => ({ ...atual, ...mudanca(atual) }))

  async function salvar(digitada: ConfigAtendimento): Promise<void> {
    // Quem salvou outra coisa não escolheu o horário de fábrica, que vai junto.
    const enviada = { ...digitada, horarioPorEscolher: !escolheuOHorario(digitada) }
    const gravada = await talvim.atendimento.salvar({ ...enviada, atualizadoEm: new Date().toISOString() })
    setOpcoesNaoGravadas(Math.max(0, usaveisEm(enviada) - usaveisEm(gravada)))
    leitura.trocar({ ...enviada, atualizadoEm: gravada.atualizadoEm })
  }

  async function acompanharNumeros(numeros: NumeroWhatsApp[] | undefined): Promise<void> {
    // Os roteiros vão inteiros: o de um número removido voltaria, e valeria para o próximo a ocupar o lugar.
    const existe = (slot: number) => numeros?.some((numero) => numero.slot === slot) ?? true
    mudar(({ roteiros }) => ({ roteiros: roteiros.filter(({ slot }) => existe(slot)) }))
    if (await salvarAgora()) await leitura.reler()
  }
  return { config, andamento, opcoesNaoGravadas, mudar, salvarAgora, acompanharNumeros }
}

const usaveisEm = ({ roteiros }: ConfigAtendimento): number =>
  contarUsaveis(roteiros.flatMap(({ opcoes }) => opcoes))
