import type { Entrega, ListaDeEntregas, OrigemDaEntrega } from '#shared/entregas'
import { CONTROLES } from '#shared/telas'
import { tamanhoLegivel } from '../formatos/tamanho'
import { iconeDoArquivo, origemSemMensagem, quandoLegivel } from './arquivos'
import type { Entregas } from './useEntregas'
import './gaveta.css'

type Props = { entregas: Entregas; quem: string; irParaMensagem: (id: string) => void }

/** Os arquivos que a conversa produziu, cada um com o caminho de volta ao pedido. */
export function Gaveta({ entregas, quem, irParaMensagem }: Props) {
  const { lista, lendo, erro, carregar, abrirArquivo, abrirPasta } = entregas
  return (
    <section className="gaveta" aria-label="Arquivos desta conversa">
      <header>
        <h2>📎 O que {quem} entregou</h2>
        <button type="button" className="botao" title="Abrir esta pasta fora do Talvim" onClick={abrirPasta}>
          {CONTROLES.abrirPasta}
        </button>
        <button type="button" className="link" disabled={lendo} onClick={carregar}>
          {lendo ? 'Lendo...' : 'Atualizar'}
        </button>
      </header>
      {erro && <Aviso frase={erro} />}
      {lista?.erro && <Aviso frase={lista.erro} />}
      {lista && !erro && !lista.erro && lista.arquivos.length === 0 && <NadaEntregue lista={lista} />}
      <ul>
        {lista?.arquivos.map((entrega) => (
          <Cartao
            key={entrega.caminho}
            entrega={entrega}
            semMensagem={origemSemMensagem(entrega, lista.arquivos)}
            abrir={abrirArquivo}
            irParaMensagem={irParaMensagem}
          />
        ))}
      </ul>
      {lista?.truncado && (
        <p className="secundario">
          Mostrando os mais recentes. Para ver todos, clique em "{CONTROLES.abrirPasta}".
        </p>
      )}
    </section>
  )
}

const Aviso = ({ frase }: { frase: string }) => (
  <p className="aviso" role="alert">
    {frase}
  </p>
)

function NadaEntregue({ lista: { pasta } }: { lista: ListaDeEntregas }) {
  return (
    <p className="secundario">
      Nada entregue aqui ainda. Peça um arquivo a ela ("monte um resumo em PDF", "faça uma página com esses
      números") e ele aparece nesta gaveta — você abre com um clique, no programa que já usa. Os arquivos
      ficam guardados até você apagar.
      {pasta && (
        <>
          {' '}
          Pasta: <code>{pasta}</code>
        </>
      )}
    </p>
  )
}

type PropsDoCartao = {
  entrega: Entrega
  /** De onde ele veio, quando nenhuma mensagem o entregou. */
  semMensagem: string
  abrir: (caminho: string) => void
  irParaMensagem: (id: string) => void
}

function Cartao({ entrega, semMensagem, abrir, irParaMensagem }: PropsDoCartao) {
  const { nome, caminho, bytes, em, origem } = entrega
  return (
    <li>
      <button type="button" className="gaveta-arquivo" title={`Abrir ${nome}`} onClick={() => abrir(caminho)}>
        <span aria-hidden="true">{iconeDoArquivo(nome)}</span>
        <span>
          <strong title={nome}>{nome}</strong>
          <small>{[tamanhoLegivel(bytes), quandoLegivel(em)].filter(Boolean).join(' · ')}</small>
        </span>
      </button>
      {origem ? (
        <Origem origem={origem} ir={() => irParaMensagem(origem.mensagemId)} />
      ) : (
        <small>{semMensagem}</small>
      )}
    </li>
  )
}

function Origem({ origem: { obrela, em, pedido }, ir }: { origem: OrigemDaEntrega; ir: () => void }) {
  return (
    <button
      type="button"
      className="link gaveta-origem"
      title="Abrir a mensagem em que ela entregou este arquivo"
      onClick={ir}
    >
      {obrela} entregou {quandoLegivel(em)}
      {pedido && <q>{pedido}</q>}
      <span>Ir para a mensagem →</span>
    </button>
  )
}
