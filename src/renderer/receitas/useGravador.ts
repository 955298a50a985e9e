import { useEffect, useEffectEvent, useState } from 'react'
import type {
  AvisoDeGravacao,
  ComecoDaGravacao,
  EntradaDeReceita,
  GravacaoNaTela,
  PassoDaReceita,
  Receita,
} from '#shared/receitas'
import type { Gestos } from '../pecas/useGestos'
import { type Leitura, useLeitura } from '../pecas/useLeitura'

export type Gravacao = GravacaoNaTela & { legiveis: string[] }

/** A gravação terminada, à espera do teste. */
export type Rascunho = { receita: EntradaDeReceita; legiveis: string[] }

/** Espera aqui enquanto ele vai a outra aba. */
let terminada: Rascunho | undefined

export type Gravador = {
  leitura: Leitura<Gravacao>
  rascunho: Rascunho | undefined
  erro: string
  mostrarErro: (erro: string) => void
  gravar: (nome: string, endereco: string) => Promise<void>
  corrigir: (receita: Receita) => Promise<void>
  gravarDeNovo: (receita: Receita) => Promise<void>
  terminar: () => Promise<void>
  /** Na gravação já terminada. */
  escolher: (indice: number, opcao: number) => Promise<void>
  tirar: (indice: number) => Promise<void>
  mudarPassos: (mudar: (passos: PassoDaReceita[]) => PassoDaReceita[]) => Promise<void>
  /** Com os mesmos passos à vista. */
  trocarReceita: (receita: EntradaDeReceita) => void
  largarRascunho: () => void
}

const SEM_NOME = 'dê um nome à automação (ex.: "Painel de preços do fornecedor X").'

/** A gravação mora no processo principal: a tela que reabre a encontra onde está. */
export function useGravador({ fazer, ocupado }: Gestos): Gravador {
  const lida = useLeitura({ ler: lerGravacao, rastro: '[receitas] não consegui ler a gravação' })
  // O campo que um aviso não traz continua como estava.
  const [avisado, setAvisado] = useState<Partial<Gravacao>>()
  const [rascunho, mostrarRascunho] = useState(terminada)
  const [erro, mostrarErro] = useState('')
  const gravacao = lida.valor && { ...lida.valor, ...avisado }

  function trocarRascunho(novo: Rascunho | undefined): void {
    terminada = novo
    mostrarRascunho(novo)
  }

  const aoAvisar = useEffectEvent(({ erro: falha, terminar: apertou, ...aviso }: AvisoDeGravacao) => {
    if (falha) mostrarErro(falha)
    setAvisado((antes) => ({ ...antes, ...aviso }))
    // Pedida antes de a tela ser fechada e reaberta, a janela só abriu agora.
    if (!gravacao?.gravando) void lida.reler()
    else if (apertou && !ocupado) void terminar()
  })
  useEffect(() => talvim.receitas.aoGravar((aviso) => aoAvisar(aviso)), [])

  const comecar = (nome: string, pedir: () => Promise<ComecoDaGravacao>) =>
    fazer(nome, 'Não consegui abrir a gravação.', async () => {
      mostrarErro('')
      setAvisado(undefined)
      const resposta = await pedir()
      if (!resposta.ok) return mostrarErro(resposta.motivo)
      await lida.reler()
      trocarRascunho(undefined)
    })

  async function terminar(): Promise<void> {
    const perde = 'Ele ainda não tem nome, e não seria lido. Para ficar com ele, cancele e diga que dado é.'
    if (gravacao?.leitura && !(await talvim.ui.confirmar('Terminar sem o dado que você marcou?', perde)))
      return
    await fazer('terminar', 'Não consegui terminar a gravação.', async () => {
      const { passos, dominios } = await talvim.receitas.encerrar()
      const receita = {
        id: gravacao?.receitaId ?? gravacao?.noLugarDe,
        nome: gravacao?.nome ?? '',
        dominios,
        passos,
      }
      if (passos.length > 0) trocarRascunho({ receita, legiveis: await talvim.receitas.legiveis(passos) })
      mostrarErro('')
      await lida.reler()
    })
  }

  async function mudarPassos(mudar: (passos: PassoDaReceita[]) => PassoDaReceita[]): Promise<void> {
    const { receita } = rascunho ?? {}
    if (!receita) return
    const passos = mudar(receita.passos)
    trocarRascunho({ receita: { ...receita, passos }, legiveis: await talvim.receitas.legiveis(passos) })
  }

  const escolher = (indice: number, opcao: number) =>
    mudarPassos((passos) =>
      passos.map((passo, i) =>
        i === indice && passo.alvo
          ? { ...passo, alvo: { ...passo.alvo, qual: passo.alvo.opcoes?.[opcao] } }
          : passo,
      ),
    )

  return {
    leitura: { ...lida, valor: gravacao },
    rascunho,
    erro,
    mostrarErro,
    gravar: async (nome, endereco) =>
      nome ? comecar('gravar', () => talvim.receitas.gravar(endereco, nome)) : mostrarErro(SEM_NOME),
    corrigir: ({ id }) => comecar(`corrigir ${id}`, () => talvim.receitas.corrigir(id)),
    gravarDeNovo: ({ id }) => comecar(`corrigir ${id}`, () => talvim.receitas.gravarDeNovo(id)),
    terminar,
    escolher,
    mudarPassos,
    tirar: (indice) => mudarPassos((passos) => passos.toSpliced(indice, 1)),
    trocarReceita: (receita) => trocarRascunho(terminada && { ...terminada, receita }),
    largarRascunho: () => {
      mostrarErro('')
      trocarRascunho(undefined)
    },
  }
}

async function lerGravacao(): Promise<Gravacao> {
  const gravacao = await talvim.receitas.gravando()
  return { ...gravacao, legiveis: gravacao.gravando ? await talvim.receitas.legiveis(gravacao.passos) : [] }
}
