import { podeResponderWhatsApp } from '#shared/acessos'
import { comoChamar } from '#shared/chamada'
import { descreverExpediente } from '#shared/expediente'
import { MINUTOS_DA_CONVERSA_DO_GESTOR } from '#shared/gestor'
import { type Ant, especialidadeDaObrela, nomeDaObrela } from '#shared/obrelas'
import { ACESSOS, TELAS } from '#shared/telas'
import { Caixa } from '../pecas/Caixa'
import { Cartao } from '../pecas/Cartao'

type Props = { ants: Ant[]; onIrParaEquipe: () => void }

export function QuemResponde({ ants, onIrParaEquipe }: Props) {
  const respondem = ants.filter((ant) => podeResponderWhatsApp(ant))
  const mudas = ants.filter((ant) => !respondem.includes(ant))
  const [primeira = ants[0]] = respondem
  const exemplo = primeira ? comoChamar(primeira, ants) : 'Ziva'
  return (
    <>
      <p>
        <strong>Quem você chamar pelo nome.</strong> Comece a mensagem com o nome dela —{' '}
        <em>"{exemplo}, boa tarde"</em> — e só ela responde. Um "oi" antes do nome não atrapalha.
      </p>
      <p>
        <strong>Sem nome no começo, o Talvim pergunta de quem é a mensagem,</strong> a não ser que você já
        esteja falando com uma só. Responda com o nome dela, e ela a recebe.
      </p>
      <p>
        <strong>Depois de chamada, ela continua com você por {MINUTOS_DA_CONVERSA_DO_GESTOR} minutos.</strong>{' '}
        Você não repete o nome a cada frase: pergunte, leia, e volte com "e o mês passado?" que ela entende.
        Escrever outro nome <strong>troca</strong> de Obrela na hora.
      </p>
      {ants.length === 0 ? (
        <Caixa tom="aviso" titulo="Você ainda não tem nenhuma Obrela.">
          Contrate a primeira no {TELAS.book}: é ela que vai responder a você.
        </Caixa>
      ) : respondem.length > 0 ? (
        <QuemAtende ants={ants} respondem={respondem} mudas={mudas} />
      ) : (
        <Caixa tom="aviso" titulo="Nenhuma Obrela pode responder a você no WhatsApp hoje.">
          Para responder, ela precisa de <strong>{ACESSOS.ler}</strong> e <strong>{ACESSOS.responder}</strong>{' '}
          marcados em um número, nos acessos dela. Marque em{' '}
          <button type="button" className="link" onClick={onIrParaEquipe}>
            {TELAS.equipe}
          </button>
          .
        </Caixa>
      )}
    </>
  )
}

function QuemAtende({ ants, respondem, mudas }: { ants: Ant[]; respondem: Ant[]; mudas: Ant[] }) {
  return (
    <Cartao embutido nivel={3} titulo="Quem atende pelo nome" etiqueta="dentro do expediente de cada uma">
      <ul className="painel-linhas" aria-label="Quem atende pelo nome">
        {respondem.map((ant) => (
          <li key={ant.id}>
            <span>
              <strong>{nomeDaObrela(ant)}</strong>
              {comoChamar(ant, ants) !== nomeDaObrela(ant) && ` (chame-a de ${ant.name})`}
              {ant.papel?.trim() && ` · ${especialidadeDaObrela({ papel: ant.papel })}`} —{' '}
              {descreverExpediente(ant.schedule)}
            </span>
          </li>
        ))}
      </ul>
      {mudas.length > 0 && <p className="nota">{quemNaoResponde(mudas.map(nomeDaObrela))}</p>}
      <p className="nota">
        Fora do expediente dela, ela não responde: a sua mensagem fica no <strong>canal WhatsApp</strong> do{' '}
        {TELAS.obreleiro} e o Talvim te avisa.
      </p>
    </Cartao>
  )
}

function quemNaoResponde(nomes: string[]): string {
  const [verbo, quem] = nomes.length > 1 ? ['não respondem', 'uma delas'] : ['não responde', 'ela']
  return `${nomes.join(', ')} ${verbo} por WhatsApp: falta o acesso de ler ou de responder. Se você chamar ${quem}, o Talvim te avisa.`
}
