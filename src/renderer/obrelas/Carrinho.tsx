import { podeResponderWhatsApp } from '#shared/acessos'
import { type Ant, nomeDaObrela, temOrdens } from '#shared/obrelas'
import { ACESSOS, CONTROLES, PAINEIS, TELAS } from '#shared/telas'
import { Avatar } from '../desenhos/Avatar'
import { nomear } from '../formatos/nomes'
import { ConectarWhatsApp } from '../numeros/ConectarWhatsApp'
import { useForaDoWhatsApp } from '../numeros/useForaDoWhatsApp'
import { ConviteAoBook } from '../pecas/ConviteAoBook'
import { type Casca, irParaEquipe } from '../pecas/casca'
import { ObrelasLidas } from '../pecas/ObrelasLidas'
import { useLeitura } from '../pecas/useLeitura'
import { useContratacao } from './useContratacao'
import './carrinho.css'

/** Quem o gestor escolheu no Book, antes de contratar. */
export function Carrinho({ casca }: { casca: Casca }) {
  const itens = casca.carrinho.flatMap((id) => casca.ants.find((ant) => ant.id === id) ?? [])
  const contratacao = useContratacao(itens, casca)
  if (contratacao.contratadas) return <Contratadas novas={contratacao.contratadas} casca={casca} />

  return (
    <section className="tela">
      <h1>{TELAS.carrinho}</h1>
      <ObrelasLidas casca={casca}>
        {itens.length > 0 ? (
          <Escolhidas itens={itens} casca={casca} contratacao={contratacao} />
        ) : (
          <ConviteAoBook casca={casca}>Seu carrinho está vazio.</ConviteAoBook>
        )}
      </ObrelasLidas>
    </section>
  )
}

type Props = { itens: Ant[]; casca: Casca; contratacao: ReturnType<typeof useContratacao> }

function Escolhidas({ itens, casca, contratacao }: Props) {
  const { contratando, falha, contratarEscolhidas } = contratacao
  return (
    <>
      <p className="introducao">
        {itens.length === 1 ? '1 Obrela escolhida' : `${itens.length} Obrelas escolhidas`}
      </p>
      <ul className="cartao carrinho-itens">
        {itens.map((ant) => (
          <li key={ant.id}>
            <Avatar obrela={ant} tamanho={44} />
            <span className="carrinho-quem">
              <strong>{nomeDaObrela(ant)}</strong>
              <span className="secundario">{ant.tagline}</span>
            </span>
            <button
              type="button"
              className="link perigo"
              title="Tirar do carrinho"
              aria-label={`Remover ${nomeDaObrela(ant)} do carrinho`}
              onClick={() => casca.removerDoCarrinho(ant.id)}
            >
              Remover
            </button>
          </li>
        ))}
      </ul>
      <div className="botoes">
        <button type="button" className="botao pequeno" onClick={() => casca.abrir('book')}>
          Escolher mais Obrelas
        </button>
        <button type="button" className="link perigo" onClick={casca.limparCarrinho}>
          Esvaziar carrinho
        </button>
      </div>
      <div className="botoes">
        <button
          type="button"
          className="botao primario"
          disabled={contratando}
          onClick={() => void contratarEscolhidas()}
        >
          {contratando ? 'Um instante...' : 'Contratar'}
        </button>
        <p className="nota">Valores? Fale com {CONTATO_DO_SUPORTE}.</p>
      </div>
      {falha !== undefined && (
        <p className="erro" role="alert">
          A contratação parou: {falha}
        </p>
      )}
    </>
  )
}

function Contratadas({ novas, casca }: { novas: Ant[]; casca: Casca }) {
  const [jaEsta, comecar] = novas.length === 1 ? ['já está', 'ela começar'] : ['já estão', 'elas começarem']
  // A que volta à equipe traz as ordens que tinha.
  const semOrdens = novas.find((ant) => !temOrdens(ant))
  const soLeem = novas.filter((ant) => !podeResponderWhatsApp(ant))
  const { nenhumConectado } = useForaDoWhatsApp()
  const { valor: ficha } = useLeitura({
    ler: talvim.empresa.obter,
    rastro: '[equipe] não consegui ler se a empresa tem nome',
  })
  return (
    <section className="tela cartao carrinho-pronto">
      <h1>Pronto!</h1>
      <p className="sucesso">Liberado na hora</p>
      <p>
        {nomear(novas.map(nomeDaObrela))} {jaEsta} na sua colônia.{' '}
        {semOrdens &&
          'Comece pelas ordens permanentes: uma Obrela só faz por conta própria o que está escrito nelas. '}
        Defina o expediente e os acessos em <strong>{TELAS.equipe}</strong> e clique em{' '}
        <strong>{CONTROLES.iniciarTrabalho}</strong> para {comecar}.
      </p>
      {ficha !== undefined && !ficha?.nome && (
        <p>
          Diga também o nome da sua empresa, para os clientes saberem com quem falam.{' '}
          <button type="button" className="link" onClick={() => casca.abrir('empresa')}>
            Abrir {TELAS.empresa}
          </button>
        </p>
      )}
      {nenhumConectado && <p>Para os clientes serem atendidos, conecte também o WhatsApp da empresa.</p>}
      {soLeem.length > 0 && <p className="secundario">{semResponder(soLeem)}</p>}
      <div className="botoes">
        <button
          type="button"
          className="botao primario"
          // biome-ignore lint/a11y/noAutofocus: o botão que tinha o foco saiu da tela
          autoFocus
          onClick={() => irParaEquipe(casca, semOrdens?.id)}
        >
          {semOrdens ? `Escrever as ordens de ${nomeDaObrela(semOrdens)}` : `Ver ${TELAS.equipe}`}
        </button>
        {nenhumConectado && <ConectarWhatsApp casca={casca} className="botao" />}
        {semOrdens && (
          <button type="button" className="botao" onClick={() => irParaEquipe(casca)}>
            Ver {TELAS.equipe}
          </button>
        )}
        <button type="button" className="botao" onClick={() => casca.abrir('book')}>
          Voltar ao {TELAS.book}
        </button>
      </div>
    </section>
  )
}

/** O catálogo diz quem já chega respondendo; a outra pareceria calada por defeito. */
function semResponder(obrelas: Ant[]): string {
  const nomes = nomear(obrelas.map(nomeDaObrela))
  return obrelas.length === 1
    ? `${nomes} ainda não responde no WhatsApp. Se quiser, marque "${ACESSOS.responder}" nos ${PAINEIS.acessos} dela.`
    : `${nomes} ainda não respondem no WhatsApp. Se quiser, marque "${ACESSOS.responder}" nos ${PAINEIS.acessos} de cada uma.`
}
