import { randomUUID } from 'node:crypto'
import { domainToASCII } from 'node:url'
import { z } from 'zod'
import { estaPreso, gravarArquivo, lerArquivo } from '#main/base/arquivos-do-cliente'
import { codigoDoErro } from '#main/base/erros'
import { listaDeValidos } from '#main/base/formas'
import { apara, ehRegistro, listaDe } from '#main/base/texto'
import { arquivoDoCliente } from '#main/conta/conta'
import { abrirSelo, cofreDisponivel, selar } from '#main/plataforma/cofre'
import type { Completo } from '#shared/campos'
import type { Atendentes } from '#shared/canais'
import {
  type CofreNaTela,
  type CredencialGuardada,
  type CredencialNaTela,
  type EntradaDoCofre,
  MINIMO_DO_APELIDO,
} from '#shared/cofre'
import { CAMINHOS } from '#shared/telas'
import { casaDominio, dominioDe } from './dominios'

type CredencialDoCofre = CredencialNaTela & { segredo: string }
type SenhaLiberada = { ok: true; senha: string; apelido: string } | { ok: false; motivo: string }

const CREDENCIAL: z.ZodType<CredencialDoCofre> = z.looseObject({
  id: z.string(),
  apelido: z.string().catch(''),
  usuario: z.string().catch(''),
  dominios: listaDeValidos(z.string()),
  segredo: z.string().catch(''),
  criadaEm: z.string().catch(''),
  usadaEm: z.string().optional().catch(undefined),
})

const SEM_COFRE = 'este computador não oferece um cofre de senhas; não vou guardar em texto claro.'
const PRESO = 'as senhas guardadas neste computador não se deixaram ler agora. Tente de novo em um minuto.'
const SE_PERDEU = `as senhas guardadas neste computador estavam danificadas. Cadastre-as de novo em ${CAMINHOS.seguranca}.`
const NAO_GRAVEI = 'não consegui gravar a credencial neste computador.'
const NAO_ABRI = `não consegui abrir a senha guardada neste computador. Cadastre-a de novo em ${CAMINHOS.seguranca}.`

export const canaisDoCofre = {
  'cofre:listar': listarCredenciais,
  'cofre:guardar': guardarCredencial,
  'cofre:apagar': apagarCredencial,
} satisfies Atendentes

export function listarCredenciais(): CofreNaTela {
  const cofre = ler()
  if (!cofre) throw new Error(PRESO)
  return { ...cofre, credenciais: cofre.credenciais.map(({ segredo: _selado, ...aVista }) => aVista) }
}

export async function guardarCredencial(entrada: EntradaDoCofre): Promise<CredencialGuardada> {
  const recusa = (erro: string) => ({ ok: false, erro }) as const
  if (!cofreDisponivel()) return recusa(SEM_COFRE)
  const apelido = apara(entrada.apelido)
  if (apelido.length < MINIMO_DO_APELIDO) return recusa('dê um nome à credencial (ex.: "banco").')
  if (typeof entrada.senha !== 'string' || !entrada.senha) return recusa('a senha está vazia.')
  const dominios = [...new Set(listaDe(entrada.dominios).map(apara).filter(Boolean).map(comoDominio))]
  if (dominios.length === 0) return recusa('diga em quais sites esta senha pode ser usada.')
  const defeito = await defeitoDosDominios(dominios)
  if (defeito) return recusa(defeito)

  // Daqui ao fim sem espera: outra operação não entra entre a leitura e a gravação.
  const cofre = ler()
  if (!cofre) return recusa(PRESO)
  const { credenciais } = cofre
  const segredo = selar(entrada.senha)
  if (!segredo) return recusa(SEM_COFRE)
  const id = apara(entrada.id) || randomUUID()
  const antiga = credenciais.find((outra) => outra.id === id)
  const { criadaEm = new Date().toISOString(), usadaEm } = antiga ?? {}
  const nova: Completo<CredencialDoCofre> = {
    id,
    apelido,
    usuario: apara(entrada.usuario),
    dominios,
    segredo,
    criadaEm,
    usadaEm,
  }
  const gravou = gravar(antiga ? credenciais.with(credenciais.indexOf(antiga), nova) : [...credenciais, nova])
  return gravou ? { ok: true, id } : recusa(NAO_GRAVEI)
}

export function apagarCredencial(id: string): boolean {
  const cofre = ler()
  if (!cofre) throw new Error(PRESO)
  const todas = cofre.credenciais
  const ficam = todas.filter((credencial) => credencial.id !== id)
  if (ficam.length === todas.length) return false
  if (!gravar(ficam)) throw new Error('não consegui apagar a senha neste computador.')
  return true
}

/** Só para uma automação cujos sites estão todos entre os da senha. */
export function senhaPara(id: string, sites: readonly string[]): SenhaLiberada {
  const recusa = (motivo: string) => ({ ok: false, motivo }) as const
  const cofre = ler()
  if (!cofre) return recusa(PRESO)
  const { danificado, credenciais } = cofre
  if (danificado) return recusa(SE_PERDEU)
  const credencial = credenciais.find((outra) => outra.id === id)
  if (!credencial) return recusa('a senha guardada desta automação não existe mais.')
  if (sites.length === 0) return recusa('esta automação não diz em quais sites ela roda.')
  const { apelido, dominios, segredo } = credencial
  const deFora = sites.find((site) => !dominios.some((dominio) => casaDominio(site, dominio)))
  if (deFora !== undefined)
    return recusa(
      `a senha "${apelido}" só vale em ${dominios.join(', ')}, e esta automação passa por ${deFora}.`,
    )

  const senha = abrirSelo(segredo)
  if (senha === null) console.error('[cofre] uma senha guardada não abriu neste computador.')
  credencial.usadaEm = new Date().toISOString()
  return senha !== null && gravar(credenciais) ? { ok: true, senha, apelido } : recusa(NAO_ABRI)
}

/** Um nome com acento vai na forma em que o navegador o diz; o que não é nome fica como veio, para a recusa. */
function comoDominio(texto: string): string {
  const soUmNome = /^[\p{L}\p{N}.-]+$/u.test(texto)
  return dominioDe(texto) || (soUmNome && domainToASCII(texto)) || texto.toLowerCase()
}

async function defeitoDosDominios(dominios: readonly string[]): Promise<string | undefined> {
  const { parse } = await import('tldts')
  for (const dominio of dominios) {
    const { domain, isIp } = parse(dominio.replace(/^www\./, ''), { allowPrivateDomains: true })
    if (!/^[\w-]+(\.[\w-]+)+$/.test(dominio))
      return `"${dominio}" não é o nome de um site. Escreva só o nome, como banco.com.br.`
    if (!domain && !isIp)
      return `"${dominio}" é o fim do nome de muitos sites, e a senha valeria em todos. Escreva o nome inteiro, como banco.com.br.`
  }
  return undefined
}

const arquivo = (): string => arquivoDoCliente('cofre.json')

/** `null` quando outro programa prende o arquivo: por cima dele ninguém grava. O danificado fica ao lado do próximo. */
function ler(): { danificado: boolean; credenciais: CredencialDoCofre[] } | null {
  const lido = lerArquivo(arquivo())
  if (lido.estado === 'ausente') return { danificado: false, credenciais: [] }
  if (lido.estado === 'lido' && ehRegistro(lido.valor))
    return { danificado: false, credenciais: listaDeValidos(CREDENCIAL).parse(lido.valor.credenciais) }
  const erro = lido.estado === 'ilegivel' && lido.erro
  // Só a palavra do sistema: o erro de um JSON estragado cita um trecho dele.
  console.error('[cofre] não consegui ler as senhas guardadas:', codigoDoErro(erro) ?? 'arquivo danificado')
  return estaPreso(erro) ? null : { danificado: true, credenciais: [] }
}

function gravar(credenciais: CredencialDoCofre[]): boolean {
  const gravacao = gravarArquivo(arquivo(), { versao: 1, credenciais }, { segredo: true })
  if (!gravacao.ok) console.error('[cofre] não consegui gravar:', gravacao.erro ?? gravacao.motivo)
  return gravacao.ok
}
