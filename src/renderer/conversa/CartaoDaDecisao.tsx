import { aindaEspera, type Decisao, quemEspera } from '#shared/decisoes'
import { avisarFalha } from '../pecas/avisos'
import { Botao } from '../pecas/Botao'

const NAO_RESPONDI = 'Não consegui fazer isso agora. Tente de novo.'

/** O que só ele solta, com o texto exato: nada do que ela escreve na conversa se parece com isto. */
export function CartaoDaDecisao({ id, decisao }: { id: string; decisao: Decisao }) {
  const { oQue, destinos, desfecho } = decisao
  const responder = (sim: boolean) =>
    talvim.decisoes.responder(id, { sim, menos: [] }).catch(avisarFalha(NAO_RESPONDI))
  return (
    <div className="decisao">
      {destinos.length > 0 && (
        <p>
          Para{' '}
          {quemEspera(decisao)
            .map(({ nome }) => nome)
            .join(', ')}
        </p>
      )}
      <blockquote>
        {oQue.tipo === 'texto' ? oQue.texto : oQue.tipo === 'ordem' ? oQue.ordem : oQue.nome}
      </blockquote>
      {aindaEspera(decisao) ? (
        <div className="botoes">
          <Botao className="botao" fazer={() => responder(true)}>
            {oQue.tipo === 'ordem' ? 'Gravar' : 'Mandar'}
          </Botao>
          <Botao className="botao" fazer={() => responder(false)}>
            Não
          </Botao>
        </div>
      ) : (
        <p>{desfecho}</p>
      )}
    </div>
  )
}
