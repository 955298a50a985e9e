import { useRef, useState } from 'react'
import { chaveDaPasta, type NumeroDaObrela, numerosDaObrela } from '#shared/acessos'
import type { AcessoCliente, Ant, PastaLiberada } from '#shared/obrelas'
import { useNumerosDaEmpresa } from '../numeros/useNumerosDaEmpresa'
import { useMudancas } from '../pecas/useMudancas'
import type { DaObrela } from './da-obrela'

const SELETOR_FALHOU = 'Não consegui abrir a escolha de pastas. Tente de novo.'

/** O que o gestor libera para uma Obrela neste computador. */
export function useAcessos({ ant, recarregar }: DaObrela) {
  const { andamento, mudar } = useMudancas(ant, recarregar)
  const { numeros: numerosDaEmpresa } = useNumerosDaEmpresa()
  const [recusa, setRecusa] = useState<string>()
  const escolhendo = useRef(false)

  const trocar = (mudanca: (atual: Ant) => AcessoCliente) =>
    void mudar((atual) =>
      talvim.ants.setAcesso(atual.id, { pastas: [], ...atual.acessoCliente, ...mudanca(atual) }),
    )

  const trocarPastas = (mudanca: (pastas: PastaLiberada[]) => PastaLiberada[]) =>
    trocar(({ acessoCliente }) => ({ pastas: mudanca(acessoCliente?.pastas ?? []) }))

  const liberar = (caminho: string) =>
    trocarPastas((pastas) => [...semAPasta(pastas, caminho), { caminho, modo: 'ler' }])

  async function escolherPasta(): Promise<void> {
    if (escolhendo.current) return
    escolhendo.current = true
    const escolha = await talvim.ants.escolherPasta().catch(() => ({ erro: SELETOR_FALHOU }))
    escolhendo.current = false
    if (!escolha) return
    if ('erro' in escolha) return setRecusa(escolha.erro)
    setRecusa(undefined)
    liberar(escolha.caminho)
  }

  return {
    andamento,
    numerosDaEmpresa,
    recusa,
    escolherPasta,
    liberar,
    remover: (caminho: string) => trocarPastas((pastas) => semAPasta(pastas, caminho)),
    mudarModo: (caminho: string, modo: PastaLiberada['modo']) =>
      trocarPastas((pastas) =>
        pastas.map((pasta) => (ehAPasta(pasta, caminho) ? { ...pasta, modo } : pasta)),
      ),
    mudarChave: (campo: Chave, ligada: boolean) => trocar(() => ({ [campo]: ligada })),
    // A partir do último registro: a caixa na tela ainda pode mostrar o que acabou de ser tirado.
    marcarNumero: (slot: number, marca: Marca, ligada: boolean) =>
      trocar((atual) => ({
        numeros: comONumero(numerosDaObrela(atual), comAMarca(numeroDela(atual, slot), marca, ligada)),
      })),
  }
}

export type AcessosDaObrela = ReturnType<typeof useAcessos>

export type Chave = Exclude<keyof AcessoCliente, 'pastas' | 'numeros' | 'whatsappLer' | 'whatsappEnviar'>
export type Marca = 'ler' | 'responder'

export const numeroDela = (ant: Ant, slot: number): NumeroDaObrela =>
  numerosDaObrela(ant).find((numero) => numero.slot === slot) ?? { slot, ler: false, responder: false }

/** Quem responde lê: uma marca leva a outra. */
const comAMarca = (numero: NumeroDaObrela, marca: Marca, ligada: boolean): NumeroDaObrela =>
  marca === 'ler'
    ? { ...numero, ler: ligada, responder: ligada && numero.responder }
    : { ...numero, ler: ligada || numero.ler, responder: ligada }

export const ehAPasta = (pasta: PastaLiberada, caminho: string): boolean =>
  chaveDaPasta(pasta.caminho) === chaveDaPasta(caminho)

const semAPasta = (pastas: PastaLiberada[], caminho: string): PastaLiberada[] =>
  pastas.filter((pasta) => !ehAPasta(pasta, caminho))

const comONumero = (numeros: NumeroDaObrela[], numero: NumeroDaObrela): NumeroDaObrela[] =>
  [...numeros.filter(({ slot }) => slot !== numero.slot), numero].sort((a, b) => a.slot - b.slot)
