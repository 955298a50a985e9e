import { nomeProprio } from '#shared/mensagens'
import { CONTROLES } from '#shared/telas'
import { avisarFalha } from './avisos'
import { Interruptor } from './Interruptor'

type Props = {
  anexo: string
  /** Um título ao lado já diz para que serve a chave: à vista fica só o nome do arquivo. */
  soNome?: boolean
  ligado: boolean
  mudar: (ligado: boolean) => void
  tabIndex?: number
}

/** A chave de um arquivo que o gestor anexou: ela responde aos clientes com o que está nele. */
export const UsarComClientes = ({ anexo, soNome, ...chave }: Props) => (
  <Interruptor
    rotulo={
      <>
        <span className={soNome ? 'so-para-leitores' : ''}>{CONTROLES.usarComClientes}</span>
        <span className={soNome ? '' : 'so-para-leitores'}> {nomeProprio(anexo)}</span>
      </>
    }
    {...chave}
  />
)

/** Depois de enviado, o que vale é o que está no registro dela. */
export function usarComClientes(obrelaId: string, anexo: string, ligado: boolean): void {
  talvim.ants
    .usarComClientes(obrelaId, anexo, ligado)
    .catch(avisarFalha('Não consegui mudar o que ela usa com os clientes. Tente de novo.'))
}
