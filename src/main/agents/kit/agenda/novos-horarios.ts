import { diaEm } from '#main/agenda/descricao'
import type { MudancasDoEvento } from '#main/agenda/eventos'
import { comFuso, depoisDoDia, fimQueAcompanha } from '#main/agenda/periodo'
import type { Compromisso } from './compromissos'
import { porQueODiaNaoServe, porQueOsHorariosNaoServem } from './horarios'

type Pedido = { inicio?: string | undefined; fim?: string | undefined; jaPassou?: boolean | undefined }
type NovosHorarios = { ok: true; horarios: MudancasDoEvento } | { ok: false; motivo: string }

const semDuracao = (titulo: string): string =>
  `NÃO mudei "${titulo}": ele é de dia inteiro, e uma hora só não diz quanto ele passa a durar. Mande o começo e o fim.`

/** Para quando vai um compromisso que já existe. Quem só muda de começo leva a duração. */
export function novosHorarios(
  { inicio, fim: ultimo, jaPassou }: Pedido,
  compromisso: Compromisso,
  fuso: string,
): NovosHorarios {
  const { titulo, diaInteiro } = compromisso
  const soDias = diaInteiro && [inicio, ultimo].every((ponta) => !ponta || /T(?:00:00|23:59)$/.test(ponta))
  // "Até dia 20" vai até a noite do 20.
  const fim = soDias ? ultimo?.replace(/T.*/, 'T23:59') : ultimo
  const novaPonta = inicio ?? fim
  const estavaEm = diaInteiro ? compromisso.inicio : diaEm(new Date(compromisso.inicio), fuso)
  const motivo =
    porQueOsHorariosNaoServem({ inicio, fim }, { inicio: 'novo início', fim: 'novo fim' }) ??
    (diaInteiro && !soDias && !(inicio && fim) ? semDuracao(titulo) : null) ??
    (novaPonta ? porQueODiaNaoServe(novaPonta, { jaPassou, fuso, estavaEm }) : null)
  if (motivo) return { ok: false, motivo }

  const novoFim = fim && (soDias ? depoisDoDia(fim, fuso) : comFuso(fim, fuso))
  // Em um compromisso de dias inteiros, o Outlook só muda as duas pontas juntas.
  const novoInicio = inicio ?? (soDias && fim ? `${compromisso.inicio}T00:00` : undefined)
  const horarios = {
    inicio: novoInicio && comFuso(novoInicio, fuso),
    fim: novoFim || (inicio && fimQueAcompanha(inicio, compromisso, fuso)),
    diaInteiro: soDias,
  }
  return { ok: true, horarios }
}
