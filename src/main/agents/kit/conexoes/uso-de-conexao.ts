import type { ExecucaoDasFerramentas } from '#main/agents/kit/ferramenta'
import type { EndpointPublico } from '#main/conexoes/publicas'
import {
  linhaDeRegistro,
  linhaDeRegistroDeCadastro,
  linhaDeRegistroDeConexao,
  type RegistroDeCadastro,
  type RegistroDeChamada,
  type RegistroDeConexao,
} from '#main/conexoes/usos'

export function avisarApi(registro: RegistroDeChamada, { ganchos, obterAnt }: ExecucaoDasFerramentas): void {
  console.log(`[chamar_api] ${obterAnt().id}: ${linhaDeRegistro(registro)}`)
  ganchos.aoChamarApi?.(registro)
}

export function avisarConexao(
  registro: RegistroDeConexao,
  { ganchos, obterAnt }: ExecucaoDasFerramentas,
): void {
  console.log(`[conexao] ${obterAnt().id}: ${linhaDeRegistroDeConexao(registro)}`)
  ganchos.aoUsarConexao?.(registro)
}

export function avisarCadastro(
  registro: RegistroDeCadastro,
  { ganchos, obterAnt }: ExecucaoDasFerramentas,
): void {
  console.log(`[cadastro] ${obterAnt().id}: ${linhaDeRegistroDeCadastro(registro)}`)
  ganchos.aoCadastrarConexao?.(registro)
}

/** Sem `alvo` quando a execução não tem integração com esse nome. */
export function registroDeApiRecusada(
  endpoint: string,
  motivo: string,
  alvo?: Pick<EndpointPublico, 'metodo' | 'destinoVisivel'>,
): RegistroDeChamada {
  return {
    endpoint,
    metodo: alvo?.metodo ?? 'GET',
    destino: alvo?.destinoVisivel ?? '',
    duracaoMs: 0,
    bytes: 0,
    desfecho: 'recusado',
    motivo,
  }
}
