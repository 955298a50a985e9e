import { numerosDaObrela, podeResponderWhatsApp } from '#shared/acessos'
import type { Roteiro } from '#shared/atendimento'
import { type Ant, temOrdens } from '#shared/obrelas'

/** Um número em que o menu de atendimento responde aos clientes, e a Obrela que o assina. */
export type MenuLigado = { slot: number; assina: string }

/** Sem quem o assine, ou sem ela poder responder ali, o menu não responde: valem as ordens. */
export const menusLigados = (roteiros: Roteiro[], contratadas: Ant[]): MenuLigado[] =>
  roteiros.flatMap(({ slot, ativo, obrelaId }) =>
    ativo && contratadas.some((ant) => ant.id === obrelaId && podeResponderWhatsApp(ant, slot))
      ? [{ slot, assina: obrelaId }]
      : [],
  )

/** Os números que ela lê e em que os clientes são atendidos pelas ordens, e não pelo menu. */
export const numerosPelasOrdens = (ant: Ant, menus: MenuLigado[]) =>
  numerosDaObrela(ant).filter(({ slot, ler }) => ler && !menus.some((menu) => menu.slot === slot))

/** Das ordens, o aplicativo não sabe do que tratam: a frase vale também para quem já dividiu os assuntos. */
export const DUAS_RESPOSTAS =
  'um cliente só pode receber duas respostas se as ordens de mais de uma tratarem do mesmo assunto.'

/** As que agora responderiam, cada uma por si, à mesma mensagem; só as do primeiro número em que há mais de uma. */
export function queRespondemJuntas(contratadas: Ant[], menus: MenuLigado[]): Ant[] {
  const atendendo = contratadas.filter((ant) => ant.status === 'trabalhando' && temOrdens(ant))
  const porNumero = atendendo
    .flatMap((ant) => numerosPelasOrdens(ant, menus))
    .map(({ slot }) => atendendo.filter((ant) => podeResponderWhatsApp(ant, slot)))
  return porNumero.find((juntas) => juntas.length > 1) ?? []
}

/** Quem responde aos clientes dos números que ela lê, quando eles escrevem fora de um grupo. */
export type QuemResponde = 'ela' | 'ela-e-o-menu' | 'menu' | 'nao-ela'

export function quemResponde(ant: Ant, menus: MenuLigado[]): QuemResponde {
  const lidos = numerosDaObrela(ant).filter(({ ler }) => ler)
  const pelasOrdens = numerosPelasOrdens(ant, menus)
  const comMenu = pelasOrdens.length < lidos.length
  if (comMenu && pelasOrdens.length === 0) return 'menu'
  if (!pelasOrdens.some(({ responder }) => responder)) return 'nao-ela'
  return comMenu ? 'ela-e-o-menu' : 'ela'
}

/** Sem ela, em algum número em que ela responde aos clientes: ninguém mais responde, ou só respondem as outras. */
export function oQueFaltaSemEla(
  ant: Ant,
  contratadas: Ant[],
  menus: MenuLigado[],
): 'tudo' | 'o-que-era-so-dela' | undefined {
  const outras = contratadas.filter((outra) => outra.id !== ant.id && temOrdens(outra))
  const responde = temOrdens(ant) ? numerosPelasOrdens(ant, menus).filter(({ responder }) => responder) : []
  if (responde.length === 0) return undefined
  const temOutra = ({ slot }: { slot: number }) => outras.some((outra) => podeResponderWhatsApp(outra, slot))
  return responde.every(temOutra) ? 'o-que-era-so-dela' : 'tudo'
}
