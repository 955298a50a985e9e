import { ehRegistro, listaDe } from '#main/base/texto'
import { abrirSegredos, largarSegredosEmClaro, selarSegredos } from '#main/conexoes/registro/segredos'
import { comSelo, normalizarCadastro, semSelo } from '#main/gestor/token/cadastro'
import { leituraSegura } from '#main/store/estado/recorte'
import { AUTENTICADOR, CONEXOES } from './bagagem'
import type { Item } from './pacote'

// Um selo só abre no computador que o fez. Na viagem quem guarda os segredos é a senha do pacote.

/** `perdidos`: os segredos que o gestor vai ter de dar de novo. */
type Tratado = { conteudo: Buffer; perdidos: number }

type Registro = Record<string, unknown>
type Tratamento = (raiz: Registro) => { raiz: Registro; perdidos: number }

const NA_SAIDA = new Map<string, Tratamento>([
  [CONEXOES, (raiz) => ({ raiz, perdidos: abrirSegredos(linhasDo(raiz)) })],
  [AUTENTICADOR, abrirAutenticador],
])

const NA_CHEGADA = new Map<string, Tratamento>([
  [CONEXOES, selarConexoes],
  [AUTENTICADOR, selarAutenticador],
])

export const guardaSegredo = (caminho: string): boolean => NA_SAIDA.has(caminho)

export const comOsSelosAbertos = (item: Item): Tratado => tratar(item, NA_SAIDA)

export const comOsSelosDaqui = (item: Item): Tratado => tratar(item, NA_CHEGADA)

/** O arquivo que não se entende segue como está: quem reclama dele é quem o lê. */
function tratar({ caminho, conteudo }: Item, tratamentos: Map<string, Tratamento>): Tratado {
  const tratamento = tratamentos.get(caminho)
  const lido = tratamento && leituraSegura(new TextDecoder().decode(conteudo))
  if (!tratamento || !ehRegistro(lido)) return { conteudo, perdidos: 0 }
  const { raiz, perdidos } = tratamento(lido)
  return { conteudo: Buffer.from(JSON.stringify(raiz, null, 2)), perdidos }
}

const linhasDo = ({ conexoes, endpoints }: Registro): unknown[] => [conexoes, endpoints].flatMap(listaDe)

function selarConexoes(raiz: Registro): ReturnType<Tratamento> {
  selarSegredos(linhasDo(raiz))
  return { raiz, perdidos: largarSegredosEmClaro(linhasDo(raiz)) }
}

function abrirAutenticador(raiz: Registro): ReturnType<Tratamento> {
  const cadastro = normalizarCadastro(raiz)
  const aberto = cadastro && semSelo(cadastro)
  return { raiz: aberto ?? raiz, perdidos: cadastro && !aberto ? 1 : 0 }
}

function selarAutenticador(raiz: Registro): ReturnType<Tratamento> {
  const cadastro = normalizarCadastro(raiz)
  return { raiz: cadastro ? comSelo(cadastro) : raiz, perdidos: 0 }
}
