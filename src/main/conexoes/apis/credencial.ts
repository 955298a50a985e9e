import { catalogo } from '#main/conexoes/registro/catalogo'
import type { CredencialDeEndpoint } from '#main/conexoes/registro/endpoint'
import type { PedidoAoEndpoint } from './pedido'
import { type RecusaDeChamada, recusar } from './recusas'

type Autenticacao = {
  ok: true
  cabecalhos: Record<string, string>
  /** Em cada forma em que o sistema os recebe. */
  segredos: string[]
}

const CABE_EM_CABECALHO = /^[\t\x20-\x7E\x80-\xFF]*$/

/** Lida de novo na hora de enviar: o gestor pode ter mudado a conexão enquanto o nome era resolvido. */
export function autenticar({ endpoint, alvo }: PedidoAoEndpoint): Autenticacao | RecusaDeChamada {
  if (!endpoint.autenticado) return { ok: true, cabecalhos: {}, segredos: [] }
  const atual = catalogo().endpoints.get(endpoint.nome)
  // A senha de um endereço novo não vai para o antigo.
  if (!atual?.credencial || new URL(atual.url).origin !== alvo.origin) {
    return recusar('sem-credencial', 'a senha da integração não está mais cadastrada')
  }
  const { nome, prefixo, valor } = cabecalhoDaCredencial(atual.credencial)
  if (!CABE_EM_CABECALHO.test(valor)) {
    return recusar('sem-credencial', 'a senha da integração tem um caractere que não pode ser enviado')
  }
  return { ok: true, cabecalhos: { [nome]: prefixo + valor }, segredos: [valor, atual.credencial.segredo] }
}

function cabecalhoDaCredencial(credencial: CredencialDeEndpoint) {
  const { segredo } = credencial
  if (credencial.tipo === 'cabecalho') return { nome: credencial.nome, prefixo: '', valor: segredo }
  if (credencial.tipo === 'bearer') return { nome: 'Authorization', prefixo: 'Bearer ', valor: segredo }
  const valor = Buffer.from(`${credencial.usuario}:${segredo}`).toString('base64')
  return { nome: 'Authorization', prefixo: 'Basic ', valor }
}
