import { type Ref, useRef } from 'react'
import { capacidade } from '#shared/acessos'
import { type Ant, nomeDaObrela } from '#shared/obrelas'
import { linhasDaTabela } from '#shared/tabela'
import { ACESSOS, CAMINHOS, PAINEIS, TELAS } from '#shared/telas'
import { Cartao } from '../pecas/Cartao'
import { Interruptor } from '../pecas/Interruptor'
import { useLeitura } from '../pecas/useLeitura'
import type { MenuLigado } from './clientes'
import type { DaObrela } from './da-obrela'
import { GruposGuardados } from './GruposGuardados'
import { NumerosLiberados } from './NumerosLiberados'
import { PastasLiberadas } from './PastasLiberadas'
import { type AcessosDaObrela, type Chave, useAcessos } from './useAcessos'
import './acessos.css'

type Acesso = {
  ajuda: string
  /** No lugar da ajuda, quando nenhum provedor de agenda foi configurado. */
  semAgenda?: string
  /** No lugar dela, com a conta já conectada. */
  comAgenda?: string
  /** No lugar dela, com a navegação desligada para todas. */
  semNavegacao?: string
  ausenteEhNao?: true
}

/** Ler e responder no WhatsApp se marcam número por número, em `NumerosLiberados`. */
const INTERRUPTORES: Record<Chave, Acesso> = {
  falarComObrelas: { ajuda: `você acompanha no ${TELAS.obreleiro}` },
  web: {
    ajuda: 'ler páginas na internet',
    semNavegacao: `por enquanto, só uma busca simples: abrir páginas está desligado em ${CAMINHOS.seguranca}`,
  },
  agenda: {
    ajuda: `depois de conectar sua conta em ${CAMINHOS.conexoes}`,
    comAgenda: `no ${TELAS.obreleiro}, o que ela mudou vem com ✓`,
    semAgenda: 'esta versão do Talvim ainda não se liga a uma agenda',
    ausenteEhNao: true,
  },
  historicoGrupo: {
    ajuda: 'para ela responder o que já foi respondido ali — você diz a ela quais grupos, conversando',
    ausenteEhNao: true,
  },
}

type DaEquipe = DaObrela & { equipe: Ant[]; menus: MenuLigado[] }

export function Acessos({ ant, equipe, menus, recarregar }: DaEquipe) {
  const acessos = useAcessos({ ant, recarregar })
  const chaveDosGrupos = useRef<HTMLInputElement>(null)
  return (
    <Cartao
      embutido
      titulo={`${PAINEIS.acessos} de ${nomeDaObrela(ant)} neste computador`}
      etiqueta="vale só nesta máquina"
      andamento={acessos.andamento}
    >
      <PastasLiberadas ant={ant} acessos={acessos} />
      <Interruptores ant={ant} acessos={acessos} chaveDosGrupos={chaveDosGrupos} />
      <GruposGuardados ant={ant} aoSairDaLista={() => chaveDosGrupos.current?.focus()} />
      <NumerosLiberados ant={ant} equipe={equipe} menus={menus} acessos={acessos} />
      <p className="nota">
        Estes acessos valem <strong>só neste computador</strong> e só para a {nomeDaObrela(ant)}: fora do que
        está aqui ela não consegue nada. Uma pasta em <strong>Ler e escrever</strong> permite que ela crie e
        altere arquivos ali dentro — inclusive nas subpastas.
      </p>
    </Cartao>
  )
}

type Props = {
  ant: Ant
  acessos: AcessosDaObrela
  /** Fica com o foco quando um grupo sai da lista, levando o botão apertado. */
  chaveDosGrupos: Ref<HTMLInputElement>
}

function Interruptores({ ant, acessos, chaveDosGrupos }: Props) {
  const agenda = useLeitura({ ler: talvim.agenda.estado, rastro: '[agenda] não consegui ler a conexão' })
  const navegacao = useLeitura({
    ler: talvim.seguranca.navegacaoLigada,
    rastro: '[navegacao] não consegui ler se está ligada',
  })
  const ajudaDe = ({ ajuda, semAgenda, comAgenda, semNavegacao }: Acesso): string =>
    (agenda.valor?.situacao === 'sem-configuracao' && semAgenda) ||
    (agenda.valor?.situacao === 'conectada' && comAgenda) ||
    (navegacao.valor === false && semNavegacao) ||
    ajuda
  return (
    <ul className="acessos-chaves">
      {linhasDaTabela(INTERRUPTORES).map(([campo, acesso]) => (
        <li key={campo}>
          <Interruptor
            ref={campo === 'historicoGrupo' ? chaveDosGrupos : undefined}
            rotulo={ACESSOS[campo]}
            ajuda={ajudaDe(acesso)}
            ligado={estaLigado(ant, campo, acesso)}
            mudar={(ligado) => acessos.mudarChave(campo, ligado)}
          />
        </li>
      ))}
    </ul>
  )
}

function estaLigado(ant: Ant, campo: Chave, { ausenteEhNao }: Acesso): boolean {
  const doCatalogo: Partial<Record<Chave, boolean>> = ausenteEhNao ? {} : capacidade(ant)
  return ant.acessoCliente?.[campo] ?? doCatalogo[campo] ?? false
}
