import { linhasDaTabela } from '#shared/tabela'
import type { IdDaTela } from '#shared/telas'
import { Formiga } from '../desenhos/Formiga'
import { Legivel } from '../desenhos/Legivel'
import { Mascote } from '../desenhos/Mascote'
import { Rosto } from '../desenhos/Rosto'
import type { Casca } from '../pecas/casca'
import { NAV } from '../telas'
import { SairDaConta } from './SairDaConta'
import { TEMAS } from './temas'
import type { Versao } from './versao'
import './lateral.css'

type Props = {
  casca: Casca
  view: IdDaTela
  versao: Versao
  tema: string
  aoTrocarTema: (tema: string) => void
}

export function Lateral({ casca, view, versao, tema, aoTrocarTema }: Props) {
  return (
    <aside className="lateral">
      <div className="lateral-marca">
        <Mascote />
        <span>Talvim</span>
      </div>
      <Navegacao casca={casca} view={view} />
      <footer className="lateral-rodape">
        {versao.nova && <VersaoNova versao={versao} verNovidades={() => casca.abrir('sobre')} />}
        <Identidade cliente={casca.cliente} instalada={versao.instalada} />
        <fieldset className="lateral-temas" aria-label="Cores da tela">
          {TEMAS.map(({ id, sinal, dica }) => (
            <button
              key={id}
              type="button"
              title={dica}
              aria-label={dica}
              aria-pressed={id === tema}
              onClick={() => aoTrocarTema(id)}
            >
              {sinal ?? <Rosto />}
            </button>
          ))}
        </fieldset>
        <SairDaConta />
      </footer>
    </aside>
  )
}

function Navegacao({ casca, view }: Pick<Props, 'casca' | 'view'>) {
  function abrir(id: IdDaTela): void {
    casca.abrir(id)
    casca.recarregar()
  }
  return (
    <nav className="lateral-itens" aria-label="Telas">
      {linhasDaTabela(NAV).map(([id, { rotulo, icone }]) => (
        <button
          key={id}
          type="button"
          title={rotulo}
          aria-current={id === view ? 'page' : undefined}
          onClick={() => abrir(id)}
        >
          <span className="lateral-icone" aria-hidden="true">
            <Legivel>{icone}</Legivel>
          </span>
          <span className="lateral-rotulo">{rotulo}</span>
          {id === 'carrinho' && <Contagem quantas={casca.carrinho.length} />}
        </button>
      ))}
    </nav>
  )
}

function Contagem({ quantas }: { quantas: number }) {
  if (quantas === 0) return null
  const dica = `${quantas} ${quantas === 1 ? 'Obrela' : 'Obrelas'} no carrinho`
  return (
    // No menu estreito só ela dá nome ao botão, e "3" não diz qual é.
    <span className="contagem" role="img" aria-label={dica} title={dica}>
      {quantas > 9 ? '9+' : quantas}
    </span>
  )
}

function VersaoNova({ versao, verNovidades }: { versao: Versao; verNovidades: () => void }) {
  const rotulo = `Nova versão ${versao.nova} · ver`
  const dica = `Nova versão ${versao.nova} disponível — ver o que mudou`
  return (
    <div className="lateral-versao-nova">
      <button type="button" title={dica} aria-label={rotulo} onClick={verNovidades}>
        <span className="lateral-rotulo">{rotulo}</span>
        <span className="lateral-sino" aria-hidden="true">
          🔔
        </span>
      </button>
      <button type="button" title="Agora não" aria-label="Agora não" onClick={versao.dispensar}>
        ✕
      </button>
    </div>
  )
}

function Identidade({ cliente, instalada }: { cliente: string; instalada: string }) {
  return (
    <div className="lateral-identidade" title={instalada ? `${cliente} · v${instalada}` : cliente}>
      <span className="lateral-retrato">
        <Formiga />
      </span>
      <span className="lateral-rotulo">
        <strong>{cliente}</strong>
        {instalada && <small>v{instalada}</small>}
      </span>
    </div>
  )
}
