import type { BancoPublico, ConsultaPublica, EndpointPublico, PlanilhaPublica } from '#main/conexoes/publicas'
import { emMinusculas } from './campos'
import { catalogo } from './catalogo'

type Liberavel<Publico> = { publico: Publico; obrelas: string[] }

export const apisDaObrela = (obrelaId: string): EndpointPublico[] => publicas(catalogo().endpoints, obrelaId)

export const bancosDaObrela = (obrelaId: string): BancoPublico[] => publicas(catalogo().bancos, obrelaId)

export const planilhasDaObrela = (obrelaId: string): PlanilhaPublica[] =>
  publicas(catalogo().planilhas, obrelaId)

/** Um banco só do gestor fecha todas as consultas dele, diga cada uma o que disser. */
export function consultasDaObrela(obrelaId: string): ConsultaPublica[] {
  const { bancos, consultas } = catalogo()
  return [...consultas.values()].flatMap(({ publico }) => {
    const banco = liberadaPara(obrelaId, bancos, publico.conexao)
    return banco ? [{ ...publico, somenteGestor: publico.somenteGestor || banco.publico.somenteGestor }] : []
  })
}

export const podeCriarConexoes = (obrelaId: string): boolean =>
  catalogo().criadoras.includes(emMinusculas(obrelaId))

/** Vazio quando ela não espera nenhuma. */
export const destinoEsperandoSenha = (nome: string): string =>
  catalogo().aguardandoSenha.get(emMinusculas(nome)) ?? ''

/** Onde estão os bancos da empresa, também os que ainda esperam a senha. */
export function servidoresDosBancos(): string[] {
  const { bancos, aguardandoSenha } = catalogo()
  const semSenha = [...aguardandoSenha.values()].filter((destino) => !destino.includes('://'))
  return [
    ...[...bancos.values()].map(({ host }) => host),
    ...semSenha.map((destino) => emMinusculas(destino.split(':')[0])),
  ]
}

/** A conexão com esse nome em uma das listas do catálogo, se a Obrela pode usá-la. */
export function liberadaPara<Conexao extends Liberavel<unknown>>(
  obrelaId: string,
  conexoes: Map<string, Conexao>,
  nome: string,
): Conexao | undefined {
  const conexao = conexoes.get(emMinusculas(nome))
  return conexao?.obrelas.includes(emMinusculas(obrelaId)) ? conexao : undefined
}

function publicas<Publico>(conexoes: Map<string, Liberavel<Publico>>, obrelaId: string): Publico[] {
  const id = emMinusculas(obrelaId)
  return [...conexoes.values()].filter(({ obrelas }) => obrelas.includes(id)).map(({ publico }) => publico)
}
