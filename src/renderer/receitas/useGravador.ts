import { useState } from 'react'
import type { AvisoDeGravacao, ComecoDaGravacao, Receita } from '#shared/receitas'
import type { Gestos } from '../pecas/useGestos'
import { type Leitura, useLeitura } from '../pecas/useLeitura'

/** Com os passos já escritos como ele os lê. */
export type Gravacao = AvisoDeGravacao

export type Gravador = {
  leitura: Leitura<Gravacao>
  erro: string
  mostrarErro: (erro: string) => void
  gravar: (nome: string, endereco: string) => Promise<void>
  corrigir: (receita: Receita) => Promise<void>
  gravarDeNovo: (receita: Receita) => Promise<void>
}

const SEM_NOME = 'dê um nome à automação (ex.: "Painel de preços do fornecedor X").'

/** A gravação mora no processo principal, até ser salva: a tela que reabre a encontra onde está. */
export function useGravador({ fazer }: Gestos): Gravador {
  const leitura = useLeitura({
    ler: lerGravacao,
    ouvir: talvim.receitas.aoGravar,
    rastro: '[receitas] não consegui ler a gravação',
  })
  const [erro, mostrarErro] = useState('')

  const comecar = (nome: string, pedir: () => Promise<ComecoDaGravacao>) =>
    fazer(nome, 'Não consegui abrir a gravação.', async () => {
      mostrarErro('')
      const resposta = await pedir()
      if (!resposta.ok) mostrarErro(resposta.motivo)
    })

  return {
    leitura,
    erro: erro || (leitura.valor?.erro ?? ''),
    mostrarErro,
    gravar: async (nome, endereco) =>
      nome ? comecar('gravar', () => talvim.receitas.gravar(endereco, nome)) : mostrarErro(SEM_NOME),
    corrigir: ({ id }) => comecar(`corrigir ${id}`, () => talvim.receitas.corrigir(id)),
    gravarDeNovo: ({ id }) => comecar(`corrigir ${id}`, () => talvim.receitas.gravarDeNovo(id)),
  }
}

async function lerGravacao(): Promise<Gravacao> {
  const gravacao = await talvim.receitas.gravando()
  return { ...gravacao, legiveis: await talvim.receitas.legiveis(gravacao.passos) }
}
