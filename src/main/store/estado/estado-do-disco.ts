import { z } from 'zod'
import { listaDeValidos } from '#main/base/formas'
import { apara, ehRegistro, listaDe, registroDe } from '#main/base/texto'
import { emAbertoDoDisco } from '#main/store/conversas/em-aberto'
import { resumoDoDisco } from '#main/store/conversas/memoria'
import { mensagemDoDisco, registroDoDisco } from '#main/store/conversas/mensagens'
import { empresaDoDisco } from '#main/store/empresa/empresa'
import { numeroDoDisco } from '#main/store/empresa/numeros'
import { equipeInicial, obrelaDoDisco } from '#main/store/equipe/equipe'
import { celularDoDisco, celularVazio } from '#main/store/gestor/celular'
import type { ConfigAtendimento } from '#shared/atendimento'
import type { Completo } from '#shared/campos'
import type { ContatoDoGestor } from '#shared/gestor'
import type { Resumo } from '#shared/memoria'
import type { ConfigPiloto } from '#shared/piloto'
import { ehTexto, listaCom } from './conserto'
import {
  type AvisosDoDia,
  type ConversaDoGestor,
  type Mapa,
  type MudancaNosMeses,
  mapaVazio,
  type RecuperacaoPorContar,
  type State,
} from './estado'

export function estadoInicial(): Completo<State> {
  return {
    ants: equipeInicial(),
    messages: [],
    logs: [],
    vistoEm: mapaVazio(),
    numerosWhatsApp: [],
    leituraIniciada: false,
    resumos: mapaVazio(),
    resumosDoWhatsApp: mapaVazio(),
    demitidas: [],
    empresa: null,
    passesParaHumano: mapaVazio(),
    atendimento: null,
    pontosDoMenu: mapaVazio(),
    emAberto: [],
    avisosDoDia: { dia: '', quais: [] },
    piloto: null,
    gestor: null,
    conversaDoGestor: null,
    celularDoGestor: celularVazio(),
    porApagar: [],
    acessosMigrados: true,
    navegacaoWeb: false,
    slotsPorDesconectar: [],
    equipePerdidaEm: null,
    recuperacaoPorContar: null,
    mudancasNosMeses: [],
  }
}

/** Um campo estragado não é um campo ausente: sem ele, sairia mais do que o gestor pediu. */
const porApagarDoDisco = listaDeValidos(
  z.object({
    antId: z.string().optional(),
    n: z.int().optional(),
    slot: z.int().optional(),
    ate: z.number(),
  }),
)

/** `null` quer dizer ilegível: sem a equipe ou as conversas, a cópia de segurança vale mais. */
export function estadoDe(bruto: unknown): Completo<State> | null {
  if (!ehRegistro(bruto) || !ehEquipe(bruto.ants) || !ehListaOuAusente(bruto.messages)) return null
  return {
    ants: doDisco(bruto.ants, obrelaDoDisco),
    messages: doDisco(bruto.messages, mensagemDoDisco),
    logs: doDisco(bruto.logs, registroDoDisco),
    vistoEm: mapaDe(bruto.vistoEm, (em) => typeof em === 'string'),
    numerosWhatsApp: doDisco(bruto.numerosWhatsApp, numeroDoDisco),
    leituraIniciada: bruto.leituraIniciada === true,
    resumos: resumosDe(bruto.resumos),
    resumosDoWhatsApp: resumosDe(bruto.resumosDoWhatsApp),
    demitidas: listaDe(bruto.demitidas).filter((id) => typeof id === 'string'),
    empresa: ehRegistro(bruto.empresa) ? empresaDoDisco(bruto.empresa) : null,
    passesParaHumano: mapaDe(bruto.passesParaHumano),
    // As três configurações seguem como estão: um piloto ilegível vale como ligado, não como ausente.
    atendimento: (bruto.atendimento ?? null) as ConfigAtendimento | null,
    pontosDoMenu: mapaDe(bruto.pontosDoMenu),
    emAberto: doDisco(bruto.emAberto, emAbertoDoDisco),
    avisosDoDia: avisosDoDisco(bruto.avisosDoDia),
    piloto: (bruto.piloto ?? null) as ConfigPiloto | null,
    gestor: (bruto.gestor ?? null) as ContatoDoGestor | null,
    conversaDoGestor: conversaDoDisco(bruto.conversaDoGestor),
    celularDoGestor: celularDoDisco(bruto.celularDoGestor),
    porApagar: porApagarDoDisco.parse(bruto.porApagar),
    acessosMigrados: bruto.acessosMigrados === true,
    navegacaoWeb: bruto.navegacaoWeb === true,
    slotsPorDesconectar: listaDe(bruto.slotsPorDesconectar).filter((slot) => typeof slot === 'number'),
    equipePerdidaEm: apara(bruto.equipePerdidaEm) || null,
    recuperacaoPorContar: recuperacaoDoDisco(bruto.recuperacaoPorContar),
    mudancasNosMeses: listaDe(bruto.mudancasNosMeses).filter(ehRegistro).flatMap(mudancaDoDisco),
  }
}

/** Vazia ela pode estar, com todas demitidas de vez; só com registros que não são de ninguém, não. */
const ehEquipe = (ants: unknown): boolean =>
  Array.isArray(ants) &&
  (ants.length === 0 || ants.some((ant) => ehRegistro(ant) && (apara(ant.id) || apara(ant.name))))

const ehListaOuAusente = (valor: unknown): valor is unknown[] | null | undefined =>
  valor === undefined || valor === null || Array.isArray(valor)

/** Conserta cada registro no lugar: copiar vinte mil mensagens atrasaria a abertura. */
function doDisco<T>(lista: unknown, consertar: (bruto: Record<string, unknown>) => T): T[] {
  return listaDe(lista).filter(ehRegistro).map(consertar)
}

function mapaDe<T>(bruto: unknown, serve: (valor: unknown) => boolean = () => true): Mapa<T> {
  const mapa = mapaVazio<T>()
  if (!ehRegistro(bruto)) return mapa
  for (const chave of Object.keys(bruto)) if (serve(bruto[chave])) mapa[chave] = bruto[chave] as T
  return mapa
}

function resumosDe(bruto: unknown): Mapa<Resumo> {
  // O que não serve sai inteiro: a data dele impediria de resumir de novo o que ele cobria.
  const mapa = mapaDe<Resumo>(bruto, serveDeResumo)
  for (const resumo of Object.values(mapa)) resumoDoDisco(resumo)
  return mapa
}

const serveDeResumo = (resumo: unknown): boolean => ehRegistro(resumo) && typeof resumo.texto === 'string'

function conversaDoDisco(bruto: unknown): ConversaDoGestor | null {
  return ehRegistro(bruto) && apara(bruto.obrelaId)
    ? { ...bruto, obrelaId: apara(bruto.obrelaId), em: apara(bruto.em) }
    : null
}

function avisosDoDisco(bruto: unknown): AvisosDoDia {
  const { dia, quais } = registroDe(bruto)
  return { dia: apara(dia), quais: listaCom(quais, ehTexto) }
}

function recuperacaoDoDisco(bruto: unknown): RecuperacaoPorContar | null {
  if (!ehRegistro(bruto)) return null
  const { daCopia, resgateDeAntes, legivel } = bruto
  return { daCopia: daCopia === true, resgateDeAntes: apara(resgateDeAntes), legivel: legivel === true }
}

function mudancaDoDisco({
  tipo,
  aPedidoDoGestor,
  mensagem,
  de,
  para,
}: Record<string, unknown>): MudancaNosMeses[] {
  if (tipo === 'esquecer') return [{ tipo, aPedidoDoGestor: aPedidoDoGestor === true }]
  if (tipo === 'apagar' && ehRegistro(mensagem)) return [{ tipo, mensagem: mensagemDoDisco(mensagem) }]
  if (tipo === 'trocar-id' && typeof de === 'string' && apara(para)) return [{ tipo, de, para: apara(para) }]
  return []
}
