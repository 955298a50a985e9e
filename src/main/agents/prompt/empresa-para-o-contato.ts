import type { MemoriaEmpresa } from '#shared/empresa'
import { blocoDaEmpresa } from './empresa'

const SEM_A_FICHA_COMPLETA_NA_OPCAO =
  'Nesta tarefa você NÃO recebeu a ficha completa da empresa: os dados de cadastro (CNPJ, fundação, site) e a agenda de contatos dela ficaram de fora. Não invente nem deduza esses dados, nem a partir de um nome que apareça nas suas regras. Se alguém pedir um dado de cadastro, o telefone de alguém ou para falar com uma pessoa específica, responda apenas PASSAR — o app chama uma pessoa da empresa.'

/** Quem lê a resposta é um estranho: um campo novo da ficha fica de fora até entrar nesta lista. */
export function blocoDaEmpresaParaOContato(ficha: MemoriaEmpresa | null): string {
  const bloco = blocoDaEmpresa(
    ficha && {
      nome: ficha.nome,
      oQueFaz: ficha.oQueFaz,
      tomDeVoz: ficha.tomDeVoz,
      regras: ficha.regras,
      naoQuero: ficha.naoQuero,
      pessoas: [],
      atualizadoEm: ficha.atualizadoEm,
    },
  )
  return [bloco, SEM_A_FICHA_COMPLETA_NA_OPCAO].filter(Boolean).join('\n')
}
