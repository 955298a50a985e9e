import { CONTATO_DO_SUPORTE } from '#main/base/ajustes'
import { ABRIR_O_COFRE } from '#main/plataforma/cofre'
import { type FalhaDoFormato, TETO_ARQUIVO_CONEXOES } from './arquivo'

export type FalhaDoArquivo =
  FalhaDoFormato | { motivo: 'sem-cofre' | 'ficaria-grande' | 'gravacao'; detalhe: string }

type Frases = Record<FalhaDoArquivo['motivo'], (detalhe: string) => string>

const TETO = `${TETO_ARQUIVO_CONEXOES / 1024} KB`
const JSON_ESTRAGADO = `O arquivo de conexões não é um JSON válido. Não vou gravar em cima dele — se ele foi editado à mão, conserte o arquivo (ou escreva para ${CONTATO_DO_SUPORTE}) antes de salvar aqui.`

const PARA_O_GESTOR: Frases = {
  disco: (erro) =>
    `Não consegui abrir o arquivo de conexões (${erro}). Enquanto isso eu não mexo nele: salvar agora apagaria o que já está cadastrado.`,
  grande: () => `O arquivo de conexões está maior que o limite que eu leio (${TETO}), então não mexo nele.`,
  json: () => JSON_ESTRAGADO,
  'nao-objeto': () => JSON_ESTRAGADO,
  lista: (lista) => `A lista "${lista}" do arquivo de conexões não é uma lista.`,
  'sem-cofre': () =>
    `O cofre de senhas deste computador não abriu, e eu não guardo senha fora dele. ${ABRIR_O_COFRE} e salve de novo. Nada foi alterado.`,
  'ficaria-grande': () =>
    `O arquivo de conexões ficaria maior que os ${TETO} que eu leio. Remova uma conexão que você não usa e tente de novo. Nada foi alterado.`,
  gravacao: (erro) => `Não consegui gravar no computador (${erro}). Nada foi alterado.`,
}

const PARA_A_OBRELA: Frases = {
  disco: (erro) => `não consegui ler o arquivo de conexões (${erro})`,
  grande: () => `o arquivo de conexões passou do tamanho que eu leio (${TETO})`,
  json: (erro) =>
    `o arquivo de conexões não é um JSON válido (${erro}) e eu não gravo em cima dele — isso apagaria as conexões e as senhas que já estão lá`,
  'nao-objeto': () => 'o arquivo de conexões não é um objeto JSON e eu não gravo em cima dele',
  lista: (lista) => `a lista "${lista}" do arquivo de conexões não é uma lista`,
  'sem-cofre': () =>
    `o cofre de senhas deste computador não abriu, e eu não guardo senha fora dele. ${ABRIR_O_COFRE} e tente de novo`,
  'ficaria-grande': () =>
    `o arquivo de conexões ficaria maior que os ${TETO} que eu consigo ler, e aí NENHUMA conexão funcionaria — não gravei nada`,
  gravacao: (erro) => `não consegui gravar no computador (${erro}) — nada foi alterado`,
}

export const falhaParaOGestor = ({ motivo, detalhe }: FalhaDoArquivo): string =>
  PARA_O_GESTOR[motivo](detalhe)
export const falhaParaAObrela = ({ motivo, detalhe }: FalhaDoArquivo): string =>
  PARA_A_OBRELA[motivo](detalhe)
