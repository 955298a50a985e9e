export const MINIMO_DA_SENHA = 8

export type TamanhoDaMudanca = { arquivos: number; bytes: number }

/** Sem frase, o gestor desistiu em uma das perguntas. */
export type MudancaRecusada = { ok: false; mensagem: string }

/** `incompleta`: algo ficou de fora, e a frase diz o quê. */
type MudancaFeita = { ok: true; mensagem: string; arquivos: number; incompleta: boolean }

export type MudancaSalva = (MudancaFeita & { bytes: number }) | MudancaRecusada
export type MudancaRestaurada = (MudancaFeita & { reiniciar: true }) | MudancaRecusada

/** Nunca "0,0": pareceria que não há nada no arquivo. */
export const emMegas = (bytes: number): string =>
  Math.max(0.1, bytes / 2 ** 20).toLocaleString('pt-BR', {
    minimumFractionDigits: 1,
    maximumFractionDigits: 1,
  })

export const quantosArquivos = (quantos: number): string =>
  quantos === 1 ? '1 arquivo' : `${quantos} arquivos`
