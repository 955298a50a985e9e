import { type NumeroWhatsApp, SLOT_PADRAO, TETO_DO_ROTULO } from '#shared/numeros'
import { avisarFalha } from '../pecas/avisos'
import { Campo } from '../pecas/Campo'
import { useSalvamento } from '../pecas/useSalvamento'

type Props = { numero: NumeroWhatsApp; onMudou: () => Promise<unknown> }

/** Ao sair do campo fica nele o nome gravado: o novo, ou o de antes quando a troca não valeu. */
export function NomeDoNumero({ numero: { slot, rotulo }, onMudou }: Props) {
  const { valor, mudar, salvarAgora } = useSalvamento({
    chave: `numero:${slot}`,
    oQue: `o nome do número "${rotulo}"`,
    guardado: rotulo,
    soAoTerminar: true,
    async salvar(digitado) {
      const nome = digitado.trim()
      if (nome === '' || nome === rotulo) return rotulo
      // Sem insistir: mais tarde o lugar já pode ser de outro número.
      const gravado = await renomear(slot, nome).catch(
        avisarFalha(`Não consegui mudar o nome do número "${rotulo}". Tente de novo.`),
      )
      await onMudou()
      return gravado ?? rotulo
    },
    oQueFicou: (gravado) => gravado,
  })
  return (
    <Campo
      rotulo={`Nome do número ${rotulo}`}
      rotuloOculto
      maxLength={TETO_DO_ROTULO}
      valor={valor}
      mudar={slot === SLOT_PADRAO ? undefined : mudar}
      aoTerminar={salvarAgora}
    />
  )
}

async function renomear(slot: number, nome: string): Promise<string | undefined> {
  await talvim.numeros.renomear(slot, nome)
  return (await talvim.numeros.listar()).find((numero) => numero.slot === slot)?.rotulo
}
