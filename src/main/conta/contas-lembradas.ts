import { join } from 'node:path'
import { type ArquivoLido, gravarArquivoDaMaquina, lerArquivo } from '#main/base/arquivos-do-cliente'
import { codigoDoErro } from '#main/base/erros'
import { pastaDeDados } from '#main/plataforma/aplicativo'
import { abrirSelo, cofreDisponivel, selar } from '#main/plataforma/cofre'
import type { ContaNaTela } from '#shared/contas'
import { idDaChave, normalizarChave } from './conta'

type ContaLembrada = {
  id: string
  cliente: string
  ultimoAcessoEm: string
  chaveCifrada: string
  /** Se havia números de WhatsApp atendidos por ela quando foi fechada. */
  atendia: boolean
}

/** Põe a conta no começo da lista; sem o cofre do sistema nada é gravado. */
export function lembrarConta(chave: string, cliente: string): void {
  if (!cofreDisponivel()) {
    console.warn('[contas] cofre do sistema indisponível: esta conta NÃO será lembrada.')
    return
  }
  const chaveCifrada = selar(normalizarChave(chave))
  if (chaveCifrada === null) {
    console.error('[contas] não consegui selar a chave: esta conta não será lembrada.')
    return
  }
  const id = idDaChave(chave)
  const nova = { id, cliente, ultimoAcessoEm: new Date().toISOString(), chaveCifrada, atendia: false }
  mudar((contas) => [nova, ...contas.filter(({ id }) => id !== nova.id)])
}

/** Para a conta que já estava aberta quando o aplicativo começou. */
export function lembrarContaJaAberta(chave: string | null, cliente: string): void {
  if (chave === null || ler().some(({ id }) => id === idDaChave(chave))) return
  lembrarConta(chave, cliente)
}

export const contasNaTela = (ativa: string | null): ContaNaTela[] =>
  ler().map(({ id, cliente, ultimoAcessoEm, atendia }) => ({
    id,
    cliente,
    ultimoAcessoEm,
    ativa: id === ativa,
    deixouDeAtender: atendia && id !== ativa,
  }))

/** Ao fechá-la: depois, só o estado dela o diria, e ele é grande demais para a tela de entrada ler. */
export function lembrarSeAtendia(id: string | null, atendia: boolean): void {
  if (ler().some((conta) => conta.id === id))
    mudar((contas) => contas.map((conta) => (conta.id === id ? { ...conta, atendia } : conta)))
}

export function chaveDaConta(id: string): string | null {
  const conta = ler().find((lembrada) => lembrada.id === id)
  if (!conta) return null
  const chave = abrirSelo(conta.chaveCifrada)
  if (chave === null) console.error(`[contas] não consegui abrir a chave lembrada da conta ${id}`)
  return chave
}

export function esquecerConta(id: string): boolean {
  if (!ler().some((conta) => conta.id === id)) return false
  mudar((contas) => contas.filter((conta) => conta.id !== id))
  return true
}

const arquivoDasContas = (): string => join(pastaDeDados(), 'contas.json')

const ler = (): ContaLembrada[] => contasDe(lerArquivo(arquivoDasContas()))

function mudar(mudanca: (contas: ContaLembrada[]) => ContaLembrada[]): void {
  const lido = lerArquivo(arquivoDasContas())
  // Presa por outro programa, a lista não está vazia: gravar por cima esqueceria as outras contas.
  if (lido.estado === 'ilegivel' && codigoDoErro(lido.erro)) {
    console.error('[contas] a lista de contas não se deixou ler, e ficou como estava:', lido.erro)
    return
  }
  const contas = mudanca(contasDe(lido))
  // A lista é do computador: quem acabou de entrar é lembrado já com a gravação da conta travada.
  const gravacao = gravarArquivoDaMaquina(arquivoDasContas(), { versao: 1, contas }, { segredo: true })
  if (!gravacao.ok) console.error('[contas] não consegui gravar a lista de contas:', gravacao.erro)
}

function contasDe(lido: ArquivoLido): ContaLembrada[] {
  if (lido.estado === 'ilegivel') console.error('[contas] não consegui ler a lista de contas:', lido.erro)
  const contas = lido.estado === 'lido' ? (lido.valor as { contas?: unknown } | null)?.contas : []
  return Array.isArray(contas) ? contas.flatMap(contaLembrada) : []
}

function contaLembrada(bruta: Partial<Record<keyof ContaLembrada, unknown>> | null): ContaLembrada[] {
  const id = texto(bruta?.id)
  const chaveCifrada = texto(bruta?.chaveCifrada)
  if (!id || !chaveCifrada) return []
  return [
    {
      ...bruta,
      id,
      cliente: texto(bruta?.cliente),
      ultimoAcessoEm: texto(bruta?.ultimoAcessoEm),
      chaveCifrada,
      atendia: bruta?.atendia === true,
    },
  ]
}

const texto = (valor: unknown): string => (typeof valor === 'string' ? valor : '')
