import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { ABAS, type IdDaAba } from '#shared/telas'
import { AntLoader } from '../desenhos/AntLoader'
import { Botao } from '../pecas/Botao'
import { Caixa } from '../pecas/Caixa'
import { Campo } from '../pecas/Campo'
import { Cartao } from '../pecas/Cartao'
import { Lido } from '../pecas/Lido'
import type { Automacoes } from './automacoes'
import { Gravando } from './Gravando'
import { TestarESalvar } from './TestarESalvar'
import type { Gravacao } from './useGravador'

type Etapa = 'comecar' | 'gravando' | 'testar'

export const LUGAR: IdDaAba = 'automacoes'
const NADA = { nome: '', endereco: '' }
/** Espera aqui enquanto ele vai ligar a navegação, em outra aba. */
let digitado = NADA

/** Gravar, testar e salvar, uma etapa de cada vez. A correção de uma automação salva passa pelas mesmas. */
export function NovaAutomacao({ chamado, ...automacoes }: Automacoes & { chamado: boolean }) {
  const { leitura, erro } = automacoes.gravador
  const { nome, receitaId, rascunho } = leitura.valor ?? {}
  const etapa = leitura.valor && etapaDe(leitura.valor)
  const lugar = useFocoACadaEtapa(etapa, chamado)
  return (
    <Cartao
      titulo="Nova automação web"
      etiqueta={(receitaId ?? rascunho?.noLugarDe) ? `corrigindo: ${nome}` : nome}
      className="receitas"
    >
      <p className="nota">
        Você ensina o caminho <strong>uma vez</strong>: abre o site, clica onde precisa e marca o que deve ser
        lido. Depois, a cada vez que você mandar, o Talvim repete igual — e o que ele lê vem com a fonte e a
        hora.
      </p>
      <div id={LUGAR} ref={lugar} tabIndex={-1} className="assunto pouso">
        <Lido leitura={leitura} espera="Lendo..." falha="Não consegui ler se há uma gravação aberta.">
          {(gravacao) => {
            if (gravacao.gravando) return <Gravando gravacao={gravacao} {...automacoes} />
            return rascunho ? (
              <TestarESalvar {...{ gravacao, rascunho }} {...automacoes} />
            ) : (
              <Comecar {...automacoes} />
            )
          }}
        </Lido>
      </div>
      {erro && (
        <Caixa tom="erro" titulo="Não deu para começar." aVista>
          {erro}
        </Caixa>
      )}
    </Cartao>
  )
}

function etapaDe({ gravando, rascunho }: Gravacao): Etapa {
  if (gravando) return 'gravando'
  return rascunho ? 'testar' : 'comecar'
}

/** O botão que muda de etapa sai da tela com ela. Ao abrir a aba, o foco só vem se foi a gravação que a abriu. */
function useFocoACadaEtapa(etapa: Etapa | undefined, chamado: boolean) {
  const lugar = useRef<HTMLDivElement>(null)
  const anterior = useRef<Etapa | undefined>(chamado ? 'comecar' : undefined)
  useEffect(() => {
    if (!etapa) return
    if (etapa === 'gravando') digitado = NADA
    const jaEstaNela = lugar.current?.contains(document.activeElement)
    if (anterior.current && anterior.current !== etapa && !jaEstaNela) lugar.current?.focus()
    anterior.current = etapa
  }, [etapa])
  return lugar
}

function Comecar({ gravador, gestos }: Automacoes) {
  const [campos, setCampos] = useState(digitado)
  const campo = (qual: keyof typeof NADA) => ({
    valor: campos[qual],
    mudar(texto: string) {
      digitado = { ...digitado, [qual]: texto }
      setCampos(digitado)
    },
  })
  const gravar = () => gravador.gravar(campos.nome.trim(), comHttps(campos.endereco.trim()))
  const noEnter = ({ key }: KeyboardEvent) => key === 'Enter' && !gestos.ocupado && gravar()
  return (
    <>
      <div className="receitas-campos">
        <Campo rotulo="Nome" placeholder="Painel de preços do fornecedor X" {...campo('nome')} />
        <Campo
          rotulo="Endereço para começar"
          inputMode="url"
          spellCheck={false}
          placeholder="https://fornecedor.com.br/precos"
          {...campo('endereco')}
          onKeyDown={noEnter}
        />
      </div>
      <div className="botoes">
        <Botao className="botao primario" travado={gestos.ocupado} fazer={gravar}>
          ● Gravar
        </Botao>
        {gestos.emCurso === 'gravar' && <AntLoader label="Abrindo a janela..." />}
      </div>
      <p className="nota">
        Abre uma janela do Talvim nesse endereço. Rede interna (seu servidor, sua impressora) é recusada, e a
        navegação precisa estar ligada na aba <strong>{ABAS.seguranca}</strong>.
      </p>
    </>
  )
}

/** Ninguém digita isso no navegador. */
const comHttps = (endereco: string): string =>
  endereco && !/^\w+:\/\//.test(endereco) ? `https://${endereco}` : endereco
