import { comoChamar, obrelaChamada } from '#shared/chamada'
import { type Ant, nomeDaObrela, TETO_DO_APELIDO } from '#shared/obrelas'
import { Campo } from '../pecas/Campo'
import { Cartao } from '../pecas/Cartao'
import { useSalvamento } from '../pecas/useSalvamento'
import type { DaObrela } from './da-obrela'

const TITULO = 'Como ela se chama na sua empresa'

export function ComoElaSeChama({ ant, equipe, recarregar }: DaObrela & { equipe: Ant[] }) {
  const { valor, andamento, mudar, salvarAgora } = useSalvamento({
    chave: `apelido:${ant.id}`,
    oQue: `o apelido de ${nomeDaObrela(ant)}`,
    guardado: ant.apelido ?? '',
    assinar: (apelido) => apelido.trim(),
    // Um cliente pode ser atendido a qualquer instante, e ela se apresentaria com meio nome.
    soAoTerminar: true,
    salvar: (apelido) => talvim.ants.setApelido(ant.id, apelido).finally(recarregar),
    // Um apelido igual ao nome do catálogo não fica.
    oQueFicou: (gravada) => gravada?.apelido ?? '',
  })
  return (
    <Cartao embutido titulo={TITULO} andamento={andamento}>
      <Campo
        className="curto"
        rotulo={TITULO}
        rotuloOculto
        maxLength={TETO_DO_APELIDO}
        placeholder={ant.name}
        valor={valor}
        mudar={mudar}
        aoTerminar={salvarAgora}
      />
      <p className="nota">
        É o nome com que ela se apresenta no WhatsApp dos seus clientes e assina as mensagens aqui. Em branco,
        ela continua sendo <strong>{ant.name}</strong>.
      </p>
      {ant.apelido && <ComoChamar ant={ant} equipe={equipe} />}
    </Cartao>
  )
}

type NaEquipe = { ant: Ant; equipe: Ant[] }

function ComoChamar({ ant, equipe }: NaEquipe) {
  const apelido = nomeDaObrela(ant)
  if (comoChamar(ant, equipe) !== apelido)
    return <ApelidoQueNaoChama className="aviso" ant={ant} equipe={equipe} />
  return (
    <p className="nota">
      Quando você escreve para ela no WhatsApp, valem os dois nomes: {apelido} e {ant.name}.
    </p>
  )
}

/** Contratar outra com esse nome basta para o apelido deixar de chamá-la. */
export function ApelidoQueNaoChama({ ant, equipe, className }: NaEquipe & { className: string }) {
  const apelido = nomeDaObrela(ant)
  if (comoChamar(ant, equipe) === apelido) return null
  const porque = obrelaChamada(apelido, equipe)
    ? 'também é o nome de outra Obrela sua'
    : 'abriria muitas conversas que não são com ela'
  return (
    <p className={className}>
      No WhatsApp, chame-a de <strong>{ant.name}</strong>: "{apelido}" {porque}.
    </p>
  )
}
