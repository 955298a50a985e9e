import { useState } from 'react'
import { flushSync } from 'react-dom'
import type { ConfigAtendimento } from '#shared/atendimento'
import { linhasDaTabela } from '#shared/tabela'
import { ABAS, type IdDaAba, TELAS } from '#shared/telas'
import { useAtendimento } from '../atendimento/useAtendimento'
import { type Conexoes, useConexoes } from '../conexoes/useConexoes'
import { formatarQuando } from '../formatos/tempo'
import { type CadastroDoGestor, useGestor } from '../gestor/useGestor'
import { Abas } from '../pecas/Abas'
import type { Casca } from '../pecas/casca'
import { EstadoDoSalvamento } from '../pecas/EstadoDoSalvamento'
import { Lido } from '../pecas/Lido'
import type { Andamento } from '../pecas/salvador'
import { type Leitura, useLeitura } from '../pecas/useLeitura'
import { type PilotoNaTela, usePiloto } from '../piloto/usePiloto'
import { ABA_INICIAL, ABAS_DAS_CONFIGURACOES } from './abas'
import { FaixaDoPiloto } from './FaixaDoPiloto'

/** Guarda os registros que as abas dividem. O menu e as conexões seguram a tela; o piloto e o gestor, não. */
export function Configuracoes({ casca }: { casca: Casca }) {
  const piloto = usePiloto()
  const gestor = useGestor()
  const conexoes = useConexoes()
  const leitura = useLeitura({
    ler: talvim.atendimento.obter,
    rastro: '[configuracoes] não consegui ler o atendimento',
  })
  return (
    <section className="tela">
      <h1>{TELAS.configuracoes}</h1>
      <Lido
        leitura={{ ...leitura, valor: conexoes && leitura.valor }}
        espera="Abrindo suas configurações..."
        falha="Não consegui ler as configurações do atendimento."
      >
        {(guardado) =>
          conexoes && <ConfiguracoesLidas {...{ casca, piloto, gestor, conexoes, leitura, guardado }} />
        }
      </Lido>
    </section>
  )
}

type Props = {
  casca: Casca
  piloto: PilotoNaTela
  gestor: CadastroDoGestor
  conexoes: Conexoes
  leitura: Leitura<ConfigAtendimento>
  guardado: ConfigAtendimento
}

function ConfiguracoesLidas({ casca, piloto, gestor, conexoes, leitura, guardado }: Props) {
  const atendimento = useAtendimento(guardado, leitura)
  const [aberta, abrir] = useState(
    () => linhasDaTabela(ABAS).find(([id]) => id === casca.onde)?.[0] ?? ABA_INICIAL,
  )
  const registros = { casca, atendimento, piloto, gestor, conexoes, irParaAba }
  const abas = linhasDaTabela(ABAS_DAS_CONFIGURACOES).map(([id, { rotulo, selo }]) => ({
    id,
    rotulo: (
      <>
        {rotulo}
        {selo?.(registros)}
      </>
    ),
  }))

  // O botão que pediu a troca some com a aba dele, e levaria o foco junto.
  function irParaAba(id: IdDaAba): void {
    flushSync(() => abrir(id))
    document.querySelector<HTMLElement>('[role="tab"][aria-selected="true"]')?.focus()
  }
  return (
    <>
      <p className="introducao">
        Para começar, você não precisa mudar nada aqui. É onde você monta um menu para os clientes, é
        reconhecido pelo seu celular e liga os sistemas da empresa. Tudo fica neste computador.
      </p>
      <EstadoDoSalvamento sempreAVista andamento={semSalvoAlheio(atendimento.andamento, aberta)} />
      <FaixaDoPiloto config={piloto.config} />
      <Abas rotulo={TELAS.configuracoes} abas={abas} aberta={aberta} abrir={abrir}>
        {ABAS_DAS_CONFIGURACOES[aberta].mostrar(registros)}
      </Abas>
      {aberta === 'atendimento' && <Rodape atualizadoEm={guardado.atualizadoEm} />}
    </>
  )
}

/** É o do atendimento: em outra aba, pareceria falar de uma gravação ou de uma senha ainda por salvar. */
const semSalvoAlheio = (andamento: Andamento, aba: IdDaAba): Andamento =>
  andamento === 'salvo' && aba !== 'atendimento' ? 'parado' : andamento

function Rodape({ atualizadoEm }: { atualizadoEm: string }) {
  return (
    <footer className="nota">
      Tudo aqui é salvo enquanto você escreve. O número que você tira do modo piloto sai também das cópias de
      segurança deste computador.
      {atualizadoEm && ` Atendimento configurado em ${formatarQuando(atualizadoEm)}.`}
    </footer>
  )
}
