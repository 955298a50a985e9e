import { useState } from 'react'
import { flushSync } from 'react-dom'
import type { ConfigAtendimento } from '#shared/atendimento'
import { TELAS } from '#shared/telas'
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

/** Ele só explica como estas duas salvam. */
const ABAS_DO_RODAPE = ['atendimento', 'conexoes']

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
  const [aberta, abrir] = useState(ABA_INICIAL)
  const registros = { casca, atendimento, piloto, gestor, conexoes, irParaAba }
  const abas = ABAS_DAS_CONFIGURACOES.map(({ id, rotulo, selo }) => ({
    id,
    rotulo: (
      <>
        {rotulo}
        {selo?.(registros)}
      </>
    ),
  }))

  // O botão que pediu a troca some com a aba dele, e levaria o foco junto.
  function irParaAba(id: string): void {
    flushSync(() => abrir(id))
    document.querySelector<HTMLElement>('[role="tab"][aria-selected="true"]')?.focus()
  }
  return (
    <>
      <p className="introducao">
        <strong>Quem é você</strong> para as Obrelas, o <strong>roteiro do atendimento</strong> e as{' '}
        <strong>conexões</strong> com seus sistemas. Tudo aqui fica <strong>neste computador</strong> e vale
        antes de qualquer mensagem chegar — ninguém de fora pede acesso, e a Obrela só faz o que já estava
        combinado. As conexões você <strong>pede para a Obrela</strong> no {TELAS.obreleiro}, e{' '}
        <strong>confere aqui</strong>.
      </p>
      <EstadoDoSalvamento sempreAVista andamento={semSalvoAlheio(atendimento.andamento, aberta)} />
      <FaixaDoPiloto config={piloto.config} />
      <Abas rotulo={TELAS.configuracoes} abas={abas} aberta={aberta} abrir={abrir}>
        {ABAS_DAS_CONFIGURACOES.find(({ id }) => id === aberta)?.mostrar(registros)}
      </Abas>
      {ABAS_DO_RODAPE.includes(aberta) && <Rodape atualizadoEm={guardado.atualizadoEm} />}
    </>
  )
}

/** É o do atendimento: em outra aba, pareceria falar de uma gravação ou de uma senha ainda por salvar. */
const semSalvoAlheio = (andamento: Andamento, aba: string): Andamento =>
  andamento === 'salvo' && aba !== 'atendimento' ? 'parado' : andamento

function Rodape({ atualizadoEm }: { atualizadoEm: string }) {
  return (
    <footer className="nota">
      O atendimento salva automaticamente — pode sair da tela. O <strong>modo piloto</strong> salva na hora em
      que você liga, libera ou tira um número: é um portão, e portão não pode ficar esperando o próximo
      salvamento. <strong>Tirar</strong> um número vai além: o app espera a gravação terminar e apaga também
      as cópias de segurança do estado, para o número não voltar se este computador precisar recuperar o
      arquivo. As conexões salvam quando você clica em <strong>Salvar conexão</strong>, porque ali há
      credencial: senha não se grava a cada tecla — e o que você marca como <strong>conferido</strong>, ou
      fecha em "só quando eu pedir", salva na hora, porque também é portão.
      {atualizadoEm && ` Atendimento configurado em ${formatarQuando(atualizadoEm)}.`}
    </footer>
  )
}
