import type { ConfigPiloto } from '#shared/piloto'
import { ABAS } from '#shared/telas'
import { useNumerosDaEmpresa } from '../numeros/useNumerosDaEmpresa'
import { Caixa } from '../pecas/Caixa'

const EM_LISTA = new Intl.ListFormat('pt-BR')

/** Acima das abas: quem estranha um atendimento calado acha a causa em qualquer uma delas. */
export function FaixaDoPiloto({ config }: { config: ConfigPiloto | undefined }) {
  const { numeros } = useNumerosDaEmpresa()
  if (!config || config.ligadoEm.length === 0) return null
  const ligados = numeros.filter(({ slot }) => config.ligadoEm.includes(slot))
  return (
    <Caixa tom="aviso" titulo="Modo piloto LIGADO.">
      <QuemChega liberados={config.contatos.length} /> Se o atendimento parecer "parado", é isto. A lista está
      na aba <strong>{ABAS.atendimento}</strong>.
      {ligados.length < numeros.length && (
        <>
          {' '}
          O modo vale só em <strong>{EM_LISTA.format(ligados.map(({ rotulo }) => rotulo))}</strong>: fora daí,
          o atendimento segue como sempre.
        </>
      )}
    </Caixa>
  )
}

function QuemChega({ liberados }: { liberados: number }) {
  if (liberados === 0) {
    return (
      <>
        Nenhum número está liberado, então <strong>nenhum contato do WhatsApp</strong> chega às Obrelas: todos
        estão sendo reservados para uma pessoa.
      </>
    )
  }
  return (
    <>
      {liberados === 1 ? 'Só 1 número chega às Obrelas.' : `Só ${liberados} números chegam às Obrelas.`} Todo
      o resto do WhatsApp está sendo reservado para uma pessoa, menos os grupos cujo histórico uma Obrela
      guarda.
    </>
  )
}
