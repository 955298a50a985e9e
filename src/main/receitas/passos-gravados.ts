import { TETO_DO_ENDERECO } from '#main/navegador/extrator'
import { normalizarParaComparar } from '#shared/comparar'
import { diaLocal } from '#shared/dias'
import type { ElementoDescrito, RecadoDoGravador } from '#shared/na-pagina'
import { comBarras, escolhasDoDia, type PassoDaReceita } from '#shared/receitas'

const TETO_DO_NOME = 40
/** Qualquer um pode levar a outra página, e leva de novo na repetição. */
const GESTOS = ['clicar', 'digitar', 'escolher']

type Valor = Pick<Extract<RecadoDoGravador, { tipo: 'valor' }>, 'elemento' | 'valor' | 'enter' | 'dia'>

export function passoDoValor(
  { elemento: { tag, ehSenha, alvo }, valor, enter, dia = diaDigitado(valor) }: Valor,
  hoje = diaLocal(new Date()),
): PassoDaReceita {
  if (ehSenha) return { acao: 'digitar', alvo, segredo: true, enter }
  const acao = tag === 'select' ? 'escolher' : 'digitar'
  if (!dia) return { acao, alvo, valor, enter }
  const opcoes = escolhasDoDia(dia, hoje, alvo.qual)
  return { acao, alvo: { ...alvo, qual: opcoes[0], opcoes }, valor, enter }
}

/** Como o campo o quer: "28/12/2026" ou "2026-12-28". */
export const escritoComo = (dia: string, valor: string): string =>
  valor.includes('/') ? comBarras(dia) : dia

function diaDigitado(valor: string): string | undefined {
  if (/^\d{4}-\d\d-\d\d$/.test(valor)) return valor
  return /^\d\d\/\d\d\/\d{4}$/.test(valor) ? valor.split('/').toReversed().join('-') : undefined
}

/** Ele ainda não saiu do campo em que clicou: a página conta cada letra. */
export const continua = (anterior: PassoDaReceita, passo: PassoDaReceita): boolean =>
  !anterior.enter &&
  ['clicar', passo.acao].includes(anterior.acao) &&
  qualCampo(anterior) === qualCampo(passo)

function qualCampo({ alvo }: PassoDaReceita): string {
  const { linha, vez } = { linha: undefined, vez: undefined, ...alvo?.qual }
  return JSON.stringify([alvo?.coisa, alvo?.titulos, alvo?.rotulos, linha, vez])
}

export const ehLeitura = (passo: PassoDaReceita | undefined): boolean =>
  passo?.acao === 'ler' || passo?.acao === 'ler_tabela'

/** Nada, quando do nome não sobra uma letra. */
export function passoDaLeitura(
  { tag, alvo }: ElementoDescrito,
  digitado: string,
): PassoDaReceita | undefined {
  const nome = normalizarParaComparar(digitado).replaceAll(' ', '_').slice(0, TETO_DO_NOME)
  return nome ? { acao: tag === 'table' ? 'ler_tabela' : 'ler', alvo, nome } : undefined
}

/** Nada, quando o passo anterior já explica a página nova, ou quando o endereço é longo demais para guardar. */
export function passoDaNavegacao(
  anterior: PassoDaReceita | undefined,
  destino: string,
  camposDeSenha: ReadonlySet<string>,
): PassoDaReceita | undefined {
  const endereco = new URL(destino)
  // Um formulário enviado por GET leva a senha no endereço.
  for (const campo of camposDeSenha) if (endereco.searchParams.has(campo)) endereco.searchParams.delete(campo)
  const url = endereco.href
  const explicada =
    GESTOS.includes(anterior?.acao ?? '') || (anterior?.acao === 'abrir' && (anterior.url ?? url) === url)
  return explicada || url.length > TETO_DO_ENDERECO ? undefined : { acao: 'abrir', url }
}
