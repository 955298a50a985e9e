import type { Ant } from '#shared/obrelas'
import { Painel } from './Painel'
import { useOrdens } from './useOrdens'

const EXEMPLO =
  'Exemplo: responda só às mensagens da Marta, da padaria (11 98888-7777), com cordialidade. Qualquer outra pessoa, ignore sem me avisar. Depois de responder à Marta, me conte aqui.'

export function OrdensPermanentes({ ant }: { ant: Ant }) {
  const { texto, andamento, escrever, salvar } = useOrdens(ant)
  return (
    <Painel titulo={`Ordens permanentes de ${ant.name} — o que ela deve fazer sozinha`} andamento={andamento}>
      <textarea
        className="campo"
        aria-label={`Ordens permanentes de ${ant.name}`}
        rows={4}
        placeholder={EXEMPLO}
        value={texto}
        onChange={(evento) => escrever(evento.target.value)}
        onBlur={() => void salvar()}
      />
      <p className="painel-nota">
        <strong>Em branco = ela não age sozinha.</strong> Só faz por conta própria o que estiver escrito aqui
        — inclusive no WhatsApp. Se as ordens não mandarem avisar, ela trabalha em silêncio (o histórico fica
        em Relatórios). Salva automaticamente.
        <br />
        Combinou uma regra com ela no Obreleiro? Ela mesma anota aqui — e o que aparecer nesta lista é o que
        vale de verdade. Se não está aqui, ela esquece.
      </p>
    </Painel>
  )
}
