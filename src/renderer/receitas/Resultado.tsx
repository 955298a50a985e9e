import type { DadoLido, ResultadoDaReceita } from '#shared/receitas'
import { Botao } from '../pecas/Botao'
import { Caixa } from '../pecas/Caixa'

const TETO_NA_TELA = 140
const LINHAS_NA_TELA = 5

const NADA_LIDO = 'Nada foi lido do site: esta automação não tem nenhum valor marcado para ler.'

type Props = {
  resultado: ResultadoDaReceita
  /** O que o site respondeu hoje também está certo. */
  aceitar: () => void
}

export function Resultado({ resultado, aceitar }: Props) {
  const { ok, dados, linhas = [], falhou, avisos = [], resposta, emVolta, duracaoMs } = resultado
  const ditos = [
    ...linhas.map((linha, indice) => <p key={`linha ${indice}`}>Ela clicou nesta linha: «{linha}»</p>),
    emVolta && <p key="em volta">Em volta do último clique, a página dizia: «{emVolta}»</p>,
    ...avisos.map((aviso, indice) => <p key={indice}>O site disse: «{aviso}»</p>),
  ]
  if (!ok) {
    const respondeu = resposta !== undefined && resposta.faltam.length > 0
    const titulo = respondeu ? 'O site respondeu outra coisa' : `Falhou no passo ${falhou?.passo ?? '?'}`
    return (
      <Caixa tom="erro" titulo={titulo} aVista>
        {falhou?.motivo} — nada foi inventado, e nenhum valor de execução anterior foi reaproveitado.
        {ditos}
        {falhou?.unico && (
          <p>
            O botão está na página: só mudou o que há ao lado dele. Se isso muda sempre, está certo assim.
          </p>
        )}
        {(respondeu || falhou?.unico) && (
          <div className="botoes">
            <Botao
              title="Das próximas vezes, só se espera o que havia na gravação e também agora"
              fazer={aceitar}
            >
              Está certo assim
            </Botao>
          </div>
        )}
      </Caixa>
    )
  }
  const emQuanto = `em ${(duracaoMs / 1000).toFixed(1)}s`
  if (dados.length === 0 && !resposta?.vieram.length) {
    return (
      <div role="status">
        <Caixa tom="neutro" titulo={`Cada passo foi feito, ${emQuanto}`} aVista>
          <p>{NADA_LIDO}</p>
          <p>
            O site não respondeu com erro, mas na gravação não ficou nada que provasse o último passo: só você
            pode dizer se deu certo. Para ver aqui o que ele mostra no fim, grave de novo e marque uma leitura
            depois desse passo.
          </p>
          {resposta && resposta.outras.length > 0 && <p>Agora apareceu: {citadas(resposta.outras)}</p>}
          {ditos}
        </Caixa>
      </div>
    )
  }
  return (
    <div role="status">
      <Caixa tom="sucesso" titulo={`Deu certo — ${dados.length} dado(s) ${emQuanto}`} aVista>
        {dados.length > 0 ? <ul className="receitas-dados">{dados.map(linhaDoDado)}</ul> : <p>{NADA_LIDO}</p>}
        {resposta && resposta.vieram.length > 0 && (
          <p>Apareceu, como na gravação: {citadas(resposta.vieram)}</p>
        )}
        {ditos}
      </Caixa>
    </div>
  )
}

const citadas = (linhas: string[]): string =>
  linhas
    .slice(0, LINHAS_NA_TELA)
    .map((linha) => `«${linha}»`)
    .join(' · ')

/** Duas leituras podem ter o mesmo nome. */
function linhaDoDado({ nome, valor, lugar }: DadoLido, indice: number) {
  return (
    <li key={indice}>
      <code>{nome}</code> = {[...valor].slice(0, TETO_NA_TELA).join('')}
      {lugar && <p className="nota">{lugar}</p>}
    </li>
  )
}
