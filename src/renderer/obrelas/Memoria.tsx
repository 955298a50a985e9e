import type { MemoriaDaObrela } from '#shared/canais'
import { MEMORIA_DIAS_PADRAO, TETO_TOKENS_MEMORIA } from '#shared/memoria'
import { numero } from '../formatos/digitos'
import { diaCurto } from '../formatos/tempo'
import { Painel } from './Painel'
import { useMemoria } from './useMemoria'
import type { DaObrela } from './useMudanca'
import './memoria.css'

const JANELAS = [1, 3, 7, 14, 30]

export function Memoria({ ant, recarregar }: DaObrela) {
  const { andamento, memoria, falhou, ler, dias, mudarDias } = useMemoria({ ant, recarregar })
  return (
    <Painel
      titulo={`Memória de ${ant.name} — o que ela lembra de vocês`}
      etiqueta="o que aconteceu"
      andamento={andamento}
    >
      <label className="memoria-janela">
        Lembra da conversa dos últimos
        <select
          className="campo"
          value={dias}
          disabled={!memoria}
          onChange={(evento) => void mudarDias(Number(evento.target.value))}
        >
          {JANELAS.map((janela) => (
            <option key={janela} value={janela}>
              {janela === 1 ? '1 dia' : `${janela} dias`}
              {janela === MEMORIA_DIAS_PADRAO && ' (padrão)'}
            </option>
          ))}
        </select>
      </label>
      <p className="painel-nota">
        Ela lembra do que vocês conversaram {emDias(dias)}: aqui, pelo seu WhatsApp e nos grupos em que ela
        está.
      </p>
      {falhou ? (
        <p role="alert">
          <span className="erro">Não consegui ler o que ela tem guardado.</span>{' '}
          <button type="button" className="link" onClick={() => void ler()}>
            Tentar de novo
          </button>
        </p>
      ) : memoria ? (
        <MemoriaEmUso memoria={memoria} dias={dias} />
      ) : (
        <p className="secundario">Conferindo o que ela tem guardado...</p>
      )}
      <p className="painel-nota">
        Memória é <strong>o que aconteceu</strong>. As <strong>ordens permanentes</strong> abaixo são o que
        ela deve fazer sempre — mudar os dias aqui não altera nenhuma ordem.
      </p>
    </Painel>
  )
}

function MemoriaEmUso({ memoria, dias }: { memoria: MemoriaDaObrela; dias: number }) {
  const { tokens, mensagens, temResumo, desde, sobraram } = memoria
  if (mensagens === 0 && !temResumo) {
    return <p>Nada guardado: vocês não conversaram {emDias(dias)}, então ela começa cada tarefa do zero.</p>
  }
  const uso = `~${numero(arredondar(tokens))} de ${numero(TETO_TOKENS_MEMORIA)}`
  const cheia = sobraram > 0 || tokens >= TETO_TOKENS_MEMORIA
  const parte = Math.min(100, (tokens / TETO_TOKENS_MEMORIA) * 100).toFixed(1)
  return (
    <div className="memoria-uso" data-cheia={cheia}>
      <p className="memoria-figura">
        <span>Memória em uso</span>
        <span>usando {uso}</span>
      </p>
      <div className="memoria-barra" title={uso}>
        <span style={{ width: `${parte}%` }} />
      </div>
      <p className="secundario">
        {mensagens === 1 ? '1 mensagem' : `${numero(mensagens)} mensagens`} palavra por palavra
        {desde !== null && `, desde ${diaCurto(desde)}`}.
      </p>
      {temResumo && (
        <p className="secundario">
          O que é mais antigo já virou <strong>resumo</strong>: ela lembra do que ficou combinado, não das
          frases exatas.
        </p>
      )}
      {sobraram > 0 && (
        <p className="memoria-sobra">
          {sobraram === 1
            ? '1 mensagem mais antiga ficou'
            : `${numero(sobraram)} mensagens mais antigas ficaram`}{' '}
          fora da leitura palavra por palavra: a memória chegou no teto. O assunto delas entra no resumo, o
          detalhe não. Uma janela menor deixa espaço para o que é recente.
        </p>
      )}
    </div>
  )
}

const emDias = (dias: number): string => (dias === 1 ? 'no último dia' : `nos últimos ${dias} dias`)

/** De mil em diante a estimativa não merece dezenas. */
const arredondar = (tokens: number): number => (tokens >= 1000 ? Math.round(tokens / 100) * 100 : tokens)
