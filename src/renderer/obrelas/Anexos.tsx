import { type AnexoDado, ditosPeloNome } from '#shared/anexos'
import { COMO_ELA_LE, formatoFechado } from '#shared/formatos-fechados'
import { nomeProprio } from '#shared/mensagens'
import { type Ant, nomeDaObrela } from '#shared/obrelas'
import { diaCurto } from '../formatos/tempo'
import { avisarFalha, mostrarAviso } from '../pecas/avisos'
import { Botao } from '../pecas/Botao'
import { Cartao } from '../pecas/Cartao'
import { Dobra } from '../pecas/Dobra'
import { Falha } from '../pecas/Lido'
import { UsarComClientes, usarComClientes } from '../pecas/UsarComClientes'
import { useLeitura } from '../pecas/useLeitura'
import '../pecas/linhas.css'

const TETO_A_VISTA = 4
const NAO_ABRI = 'Não consegui abrir este arquivo daqui. Abra o original, na pasta em que você o guarda.'

type Props = {
  ant: Ant
  /** Como ele as escreve agora: o arquivo que elas dizem fica à vista. */
  ordens: string
}

/** O que o gestor anexou na conversa com ela, e o que disso serve aos clientes. */
export function Anexos({ ant, ordens }: Props) {
  const { valor, falhou, reler } = useLeitura({
    ler: () => talvim.ants.anexos(ant.id),
    chave: ant.id,
    rastro: '[equipe] não consegui ler o que ele anexou',
  })
  if (falhou) return <Falha tentarDeNovo={reler}>Não consegui ler os arquivos que você anexou.</Falha>
  if (!valor || valor.length === 0) return null

  const ditos = ditosPeloNome(
    ordens,
    valor.map(({ caminho }) => caminho),
  )
  const linhas = valor.map((anexo, posicao) => {
    const ligado = ant.anexosParaClientes?.includes(anexo.caminho) === true
    const dito = ditos.includes(anexo.caminho)
    return { anexo, ligado, dito, aVista: posicao < TETO_A_VISTA || ligado || dito }
  })
  const escondidas = linhas.filter(({ aVista }) => !aVista)
  return (
    <Cartao embutido nivel={3} titulo={`Arquivos que você anexou na conversa com ${nomeDaObrela(ant)}`}>
      <Lista id={ant.id} linhas={linhas.filter(({ aVista }) => aVista)} />
      {escondidas.length > 0 && (
        <Dobra titulo={escondidas.length === 1 ? 'Mais 1 arquivo' : `Mais ${escondidas.length} arquivos`}>
          <Lista id={ant.id} linhas={escondidas} />
        </Dobra>
      )}
    </Cartao>
  )
}

type Linha = { anexo: AnexoDado; ligado: boolean; dito: boolean }

function Lista({ id, linhas }: { id: string; linhas: Linha[] }) {
  const abrir = (caminho: string) =>
    talvim.ants
      .abrirAnexo(id, caminho)
      .then((abriu) => abriu || mostrarAviso(NAO_ABRI), avisarFalha(NAO_ABRI))
  return (
    <ul className="painel-linhas">
      {linhas.map(({ anexo: { caminho, em }, ligado, dito }) => (
        <li key={caminho}>
          <span className="painel-item">
            <Botao className="link" title="Abrir" fazer={() => abrir(caminho)}>
              {nomeProprio(caminho)}
            </Botao>{' '}
            <span className="secundario">
              de {diaCurto(em)}
              {dito && !ligado && ' · está nas ordens, mas ela ainda não o usa com os clientes'}
            </span>
          </span>
          {formatoFechado(caminho) ? (
            <span className="secundario">Ela não consegue ler: {COMO_ELA_LE}</span>
          ) : (
            <UsarComClientes
              anexo={caminho}
              ligado={ligado}
              mudar={(marcado) => usarComClientes(id, caminho, marcado)}
            />
          )}
        </li>
      ))}
    </ul>
  )
}
