import type { MemoriaDaObrela } from '#shared/canais'
import { emDias, MEMORIA_DIAS_PADRAO, TETO_TOKENS_MEMORIA } from '#shared/memoria'
import { nomeDaObrela } from '#shared/obrelas'
import { numero } from '../formatos/digitos'
import { diaCurto } from '../formatos/tempo'
import { Escolha } from '../pecas/Campo'
import { Cartao } from '../pecas/Cartao'
import { Falha, Lido } from '../pecas/Lido'
import { Medidor } from '../pecas/Medidor'
import { useLeitura } from '../pecas/useLeitura'
import { useSalvamento } from '../pecas/useSalvamento'
import type { DaObrela } from './da-obrela'
import { OQueVoceMandou } from './OQueVoceMandou'
import './memoria.css'

const JANELAS = [1, 3, 7, 14, 30]

export function Memoria({ ant, recarregar }: DaObrela) {
  const memoria = useLeitura({
    ler: () => talvim.ants.memoria(ant.id),
    rastro: '[equipe] não consegui ler a memória',
  })
  const mandado = useLeitura({
    ler: () => talvim.ants.doGestor(ant.id),
    rastro: '[equipe] não consegui ler o que o gestor mandou',
    chave: ant.id,
  })
  const reler = () => Promise.all([memoria.reler(), mandado.reler()])
  const {
    valor: dias,
    andamento,
    mudar,
    salvarAgora,
  } = useSalvamento({
    chave: `memoria:${ant.id}`,
    oQue: `os dias de memória de ${nomeDaObrela(ant)}`,
    guardado: memoria.valor?.dias ?? MEMORIA_DIAS_PADRAO,
    async salvar(janela) {
      await talvim.ants.setMemoria(ant.id, janela)
      await reler()
      recarregar()
    },
  })
  return (
    <Cartao
      embutido
      titulo={`Memória de ${nomeDaObrela(ant)} — o que ela lembra de vocês`}
      etiqueta="o que aconteceu"
      andamento={andamento}
    >
      <Escolha
        emLinha
        rotulo="Lembra da conversa dos últimos"
        valor={dias}
        opcoes={JANELAS}
        rotular={rotuloDaJanela}
        disabled={!memoria.valor}
        mudar={(janela) => {
          mudar(janela)
          void salvarAgora()
        }}
      />
      <p className="nota">
        {mandado.valor?.ligado === false
          ? `Ela lembra do que vocês conversaram ${emDias(dias)} aqui e nos grupos em que ela está — do seu WhatsApp, só o que foi guardado antes de você desligar a chave abaixo.`
          : `Ela lembra do que vocês conversaram ${emDias(dias)}: aqui, pelo seu WhatsApp e nos grupos em que ela está.`}{' '}
        Da conversa com um cliente, ela lembra por três dias, ou até o Talvim fechar.
      </p>
      <Lido
        leitura={memoria}
        espera="Conferindo o que ela tem guardado..."
        falha="Não consegui ler o que ela tem guardado."
      >
        {(lida) => <MemoriaEmUso memoria={lida} dias={dias} />}
      </Lido>
      {mandado.falhou && (
        <Falha tentarDeNovo={mandado.reler}>Não consegui ler o que você mandou pelo WhatsApp.</Falha>
      )}
      {mandado.valor && <OQueVoceMandou key={ant.id} id={ant.id} mandado={mandado.valor} reler={reler} />}
      <p className="nota">
        Memória é <strong>o que aconteceu</strong>. As <strong>ordens permanentes</strong> acima são o que ela
        deve fazer sempre — mudar os dias aqui não altera nenhuma ordem.
      </p>
    </Cartao>
  )
}

function MemoriaEmUso({ memoria, dias }: { memoria: MemoriaDaObrela; dias: number }) {
  const { tokens, mensagens, temResumo, desde, sobraram } = memoria
  if (mensagens === 0 && !temResumo) {
    return <p>Nada guardado: vocês não conversaram {emDias(dias)}, então ela começa cada tarefa do zero.</p>
  }
  const cheia = sobraram > 0 || tokens >= TETO_TOKENS_MEMORIA
  return (
    <div className="memoria-uso">
      <Medidor rotulo="Memória em uso" usado={tokens} teto={TETO_TOKENS_MEMORIA} cheio={cheia} />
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
        <p className="aviso">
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

const rotuloDaJanela = (dias: number): string =>
  `${dias === 1 ? '1 dia' : `${dias} dias`}${dias === MEMORIA_DIAS_PADRAO ? ' (padrão)' : ''}`
