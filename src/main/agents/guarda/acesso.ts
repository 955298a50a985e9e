import { chaveTexto } from '#main/caminhos/caminhos'
import { ondeAindaEsta } from '#main/caminhos/pastas-do-gestor'
import { caminhoProibido } from '#main/caminhos/pastas-protegidas'
import type { BancoPublico, ConsultaPublica, EndpointPublico, PlanilhaPublica } from '#main/conexoes/publicas'
import { catalogo } from '#main/conexoes/registro/catalogo'
import {
  apisDaObrela,
  bancosDaObrela,
  consultasDaObrela,
  planilhasDaObrela,
  podeCriarConexoes,
} from '#main/conexoes/registro/liberadas'
import { pastasDeEntregaDaObrela } from '#main/entregas/pastas-de-entrega'
import { capacidade, type NumeroDaObrela, numerosDaObrela } from '#shared/acessos'
import type { Ant, PastaLiberada } from '#shared/obrelas'

/** O que uma Obrela pode tocar agora; ninguém guarda uma cópia. */
export type AcessoEfetivo = {
  pastasLeitura: string[]
  pastasEscrita: string[]
  pastasEntrega: string[]
  whatsappLer: boolean
  whatsappEnviar: boolean
  /** Há quem ele escolheu para ela avisar sozinha, e a esses ela escreve mesmo onde só lê. */
  avisa: boolean
  falarComObrelas: boolean
  web: boolean
  agenda: boolean
  historicoGrupo: boolean
  numeros: NumeroDaObrela[]
  apis: EndpointPublico[]
  consultas: ConsultaPublica[]
  /** Todos aceitam SQL livre: ele só existe a pedido do gestor, e a marca `sqlLivre` é só da tela. */
  bancos: BancoPublico[]
  planilhas: PlanilhaPublica[]
  criarConexoes: boolean
  /** Falso quando as listas de conexões estão vazias só porque o cadastro não pôde ser lido. */
  conexoesLegiveis: boolean
}

type ComAcesso = Pick<Ant, 'id' | 'permissoes' | 'acessoCliente' | 'avisados'>

export function resolverAcesso(ant: ComAcesso): AcessoEfetivo {
  const id = (ant.id ?? '').trim()
  const padrao = capacidade(ant)
  const concedido = ant.acessoCliente ?? {}
  const pastasEntrega = pastasDeEntrega(id)
  const liberadas = pastasLiberadas(concedido.pastas)
  const comEscrita = liberadas.filter((pasta) => pasta.modo === 'ler-escrever')
  const numeros = numerosDaObrela(ant)
  return {
    pastasLeitura: umaPorChave([...liberadas.map((pasta) => pasta.caminho), ...pastasEntrega]),
    pastasEscrita: umaPorChave([...comEscrita.map((pasta) => pasta.caminho), ...pastasEntrega]),
    pastasEntrega,
    whatsappLer: numeros.some((numero) => numero.ler),
    whatsappEnviar: numeros.some((numero) => numero.responder),
    avisa: (ant.avisados ?? []).length > 0,
    falarComObrelas: concedido.falarComObrelas ?? padrao.falarComObrelas,
    web: concedido.web ?? padrao.web,
    // Estes dois nunca seguem o catálogo: quem já trabalha aqui não ganha a agenda sem o gestor ligar.
    agenda: concedido.agenda === true,
    historicoGrupo: concedido.historicoGrupo === true,
    numeros,
    ...conexoesDaObrela(id),
  }
}

export function pastasDeEntrega(obrelaId: string): string[] {
  const id = obrelaId.trim()
  if (!id) return []
  try {
    const pastas = pastasDeEntregaDaObrela(id).filter((pasta) => pasta.trim() && !caminhoProibido(pasta))
    return [...pastas, ...pastas.flatMap(ondeAindaEsta)]
  } catch (erro) {
    console.error('[entregas] não consegui montar as pastas de entrega:', erro)
    return []
  }
}

function pastasLiberadas(pastas: PastaLiberada[] = []): PastaLiberada[] {
  return pastas
    .map((pasta) => ({ ...pasta, caminho: pasta.caminho.trim() }))
    .filter((pasta) => pasta.caminho && !caminhoProibido(pasta.caminho))
}

/** A pasta repetida fica no lugar da primeira vez, com o texto da última. */
function umaPorChave(pastas: string[]): string[] {
  return [...new Map(pastas.map((pasta) => [chaveTexto(pasta), pasta])).values()]
}

function conexoesDaObrela(id: string) {
  return {
    apis: apisDaObrela(id),
    consultas: consultasDaObrela(id),
    bancos: bancosDaObrela(id),
    planilhas: planilhasDaObrela(id),
    criarConexoes: podeCriarConexoes(id),
    conexoesLegiveis: catalogo().arquivoIlegivel === null,
  }
}
