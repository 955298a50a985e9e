import { apagarArquivo } from '#main/base/apagar'
import { type Gravacao, gravarArquivo, lerArquivo } from '#main/base/arquivos-do-cliente'
import { codigoDoErro, semFalhar } from '#main/base/erros'
import { apara, registroDe } from '#main/base/texto'
import { gravacaoDoClienteTravada } from '#main/base/trava'
import { arquivoDoCliente } from '#main/conta/conta'
import { type IdDoProvedor, PROVEDORES_DE_AGENDA, type ResumoDaConta } from '#shared/agenda'
import { CAMINHOS } from '#shared/telas'

export type ContaDaAgenda = {
  provedor: IdDoProvedor
  email: string
  /** Os dois tokens ficam selados pelo cofre deste computador (`selar` e `abrirSelo`). */
  refresh: string
  acesso: string
  venceEm: string
  conectadaEm: string
}

export const CONTA_SEM_NOME = 'conta conectada'

export const SEM_CONTA = `Nenhuma conta de agenda está conectada. Quem conecta é o gestor, em ${CAMINHOS.conexoes} — você não consegue fazer isso por ele, porque a autorização é no navegador e na conta dele.`

const arquivo = (): string => arquivoDoCliente('agenda.json')

export function lerConta(): ContaDaAgenda | null {
  const lido = lerArquivo(arquivo())
  // Só a palavra do sistema: o erro do JSON cita o que está no arquivo.
  if (lido.estado === 'ilegivel')
    console.error('[agenda] não consegui ler agenda.json:', codigoDoErro(lido.erro) ?? 'não é um JSON')
  if (lido.estado !== 'lido') return null

  const conta = registroDe(registroDe(lido.valor).conta)
  const refresh = apara(conta.refresh)
  // A de um provedor que esta versão não conhece não pode ter os tokens entregues a outro.
  const provedor = PROVEDORES_DE_AGENDA.find((id) => id === (apara(conta.provedor) || 'google'))
  if (!refresh || !provedor) return null
  return {
    provedor,
    email: apara(conta.email) || CONTA_SEM_NOME,
    refresh,
    acesso: apara(conta.acesso),
    venceEm: apara(conta.venceEm),
    conectadaEm: apara(conta.conectadaEm),
  }
}

export const gravarConta = (conta: ContaDaAgenda): Gravacao =>
  gravarArquivo(arquivo(), { versao: 1, conta }, { segredo: true })

export function apagarConta(): void {
  // Depois da trava, o caminho já é o da outra conta.
  if (gravacaoDoClienteTravada()) return
  for (const caminho of ['', '.tmp', '.ilegivel'].map((fim) => arquivo() + fim))
    semFalhar(() => apagarArquivo(caminho), `[agenda] não consegui apagar ${caminho}:`)
}

export function resumoDaConta(conta: ContaDaAgenda, nomeDoProvedor: string): ResumoDaConta {
  const { provedor, email, conectadaEm } = conta
  return { provedor, nomeDoProvedor, email, conectadaEm }
}
