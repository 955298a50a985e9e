import type { BancoCadastrado } from '#main/conexoes/registro/banco'
import { emMinusculas } from '#main/conexoes/registro/campos'
import { catalogo } from '#main/conexoes/registro/catalogo'
import { type Mudanca, mudarPelaObrela } from '#main/conexoes/registro/gravacao'
import { destinoEsperandoSenha, liberadaPara, podeCriarConexoes } from '#main/conexoes/registro/liberadas'
import type { QuemUsa, RegistroDeCadastro } from '#main/conexoes/usos'
import { type Recusa, recusaDoCadastro } from './recusas'

export type ResultadoDeCadastro = { registro: RegistroDeCadastro } & (
  | { ok: true; nome: string; precisaSenha: boolean }
  | { ok: false; recusa: string }
)

export function portaoDoCadastro({ obrelaId, comoGestor }: QuemUsa): Recusa | null {
  if (!comoGestor) return { motivo: 'so-gestor' }
  if (podeCriarConexoes(obrelaId)) return null
  return { motivo: catalogo().arquivoIlegivel ? 'arquivo' : 'sem-permissao' }
}

/** O portão primeiro: quem não cadastra nem fica sabendo quais bancos existem. */
export function bancoDeQuemCadastra(quem: QuemUsa, nome: string): BancoCadastrado | Recusa {
  return (
    portaoDoCadastro(quem) ??
    liberadaPara(quem.obrelaId, catalogo().bancos, nome) ?? {
      motivo: destinoEsperandoSenha(nome) ? 'sem-credencial' : 'desconhecida',
      nome: nomeNoRegistro(nome),
    }
  )
}

/** `null` quando gravou. */
export const gravarCadastro = (mudar: Mudanca<Recusa>): Recusa | null =>
  mudarPelaObrela(mudar, (detalhe) => ({ motivo: 'arquivo', detalhe }))

/** É por estes dois campos que a tela pede ao gestor que confira. */
export const autoria = ({ obrelaId }: QuemUsa) => ({
  criadaPor: emMinusculas(obrelaId),
  criadaEm: new Date().toISOString(),
})

export const nomeNoRegistro = (nome: string): string => emMinusculas(nome) || '(vazio)'

export const registroDeCadastro = (acao: string, conexao: string): RegistroDeCadastro => ({
  acao,
  conexao: nomeNoRegistro(conexao),
  consulta: '',
  destino: '',
  obrelas: [],
  desfecho: 'ok',
})

export const cadastrado = (registro: RegistroDeCadastro, precisaSenha: boolean): ResultadoDeCadastro => ({
  ok: true,
  registro,
  nome: registro.consulta || registro.conexao,
  precisaSenha,
})

export function recusado(registro: RegistroDeCadastro, recusa: Recusa): ResultadoDeCadastro {
  const { motivo, detalhe = '', nome = registro.consulta || registro.conexao } = recusa
  return {
    ok: false,
    registro: { ...registro, desfecho: 'recusado', motivo },
    recusa: recusaDoCadastro(motivo, detalhe, nome),
  }
}
