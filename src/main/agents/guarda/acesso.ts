import { chaveTexto } from '#main/caminhos/caminhos'
import { caminhoProibido } from '#main/caminhos/pastas-protegidas'
import {
  type BancoPublico,
  type ConsultaPublica,
  type EndpointPublico,
  type PlanilhaPublica,
  registroSemConexoes,
} from '#main/conexoes/publicas'
import { registroDeConexoes } from '#main/conexoes/registro'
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
  falarComObrelas: boolean
  web: boolean
  agenda: boolean
  historicoGrupo: boolean
  numeros: NumeroDaObrela[]
  apis: EndpointPublico[]
  consultas: ConsultaPublica[]
  bancos: BancoPublico[]
  bancosLivres: BancoPublico[]
  planilhas: PlanilhaPublica[]
  criarConexoes: boolean
  /** Falso quando as listas de conexões estão vazias só porque o cadastro não pôde ser lido. */
  conexoesLegiveis: boolean
}

type ComAcesso = Pick<Ant, 'id' | 'permissoes' | 'acessoCliente'>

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
    return pastasDeEntregaDaObrela(id).filter((pasta) => pasta.trim() && !caminhoProibido(pasta))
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
  // Sem id, nenhuma: ela herdaria as conexões de outra.
  const registro = id ? registroDeConexoes : registroSemConexoes
  return {
    apis: registro.apisDaObrela(id),
    consultas: registro.consultasDaObrela(id),
    bancos: registro.bancosDaObrela(id),
    bancosLivres: registro.bancosLivresDaObrela(id),
    planilhas: registro.planilhasDaObrela(id),
    criarConexoes: registro.podeCriarConexoes(id),
    conexoesLegiveis: registroDeConexoes.legivel(),
  }
}
