import type { DadoLido, ResultadoDaReceita } from '#shared/receitas'
import { Caixa } from '../pecas/Caixa'

const TETO_NA_TELA = 140

export function Resultado({
  resultado: { ok, dados, falhou, avisos = [], duracaoMs },
}: {
  resultado: ResultadoDaReceita
}) {
  const ditos = avisos.map((aviso, indice) => <p key={indice}>O site disse: «{aviso}»</p>)
  if (!ok) {
    return (
      <Caixa tom="erro" titulo={`Falhou no passo ${falhou?.passo ?? '?'}`} aVista>
        {falhou?.motivo} — nada foi inventado, e nenhum valor de execução anterior foi reaproveitado.
        {ditos}
      </Caixa>
    )
  }
  const titulo = `Deu certo — ${dados.length} dado(s) em ${(duracaoMs / 1000).toFixed(1)}s`
  return (
    <div role="status">
      <Caixa tom="sucesso" titulo={titulo} aVista>
        {dados.length > 0 ? (
          <ul className="receitas-dados">{dados.map(linhaDoDado)}</ul>
        ) : (
          ditos.length === 0 &&
          'Cada passo foi feito, e o site não respondeu com erro. Para ver aqui o que ele mostra no fim, grave de novo e marque uma leitura depois do último passo.'
        )}
        {ditos}
      </Caixa>
    </div>
  )
}

/** Duas leituras podem ter o mesmo nome. */
function linhaDoDado({ nome, valor, lugar }: DadoLido, indice: number) {
  return (
    <li key={indice}>
      <code>{nome}</code> = {[...valor].slice(0, TETO_NA_TELA).join('')}
      {lugar && <p className="nota">{lugar}</p>}
    </li>
  )
}
