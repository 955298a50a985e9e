import { type KeyboardEvent, useRef, useState } from 'react'
import { MODOS_DA_GRAVACAO, oQueOCliqueFaz } from '#shared/gravacao'
import { linhasDaTabela } from '#shared/tabela'
import { CONTROLES } from '#shared/telas'
import { AntLoader } from '../desenhos/AntLoader'
import { avisarFalha } from '../pecas/avisos'
import { Botao } from '../pecas/Botao'
import { Caixa } from '../pecas/Caixa'
import { Campo } from '../pecas/Campo'
import type { Automacoes } from './automacoes'
import { EscolhaDoQual } from './EscolhaDoQual'
import { Passos } from './Passos'
import type { Gravacao } from './useGravador'

type Props = Automacoes & { gravacao: Gravacao }

const naoFalei = avisarFalha('Não consegui falar com a janela da gravação.')

/** Os comandos da janela em que o gestor anda pelo site, e a receita crescendo. */
export function Gravando({ gravacao, gestos, salvas }: Props) {
  const { passos, leitura, corrigindo, modo, janelaFechada, receitaId } = gravacao
  const comandos = useRef<HTMLDivElement>(null)
  const terminar = () =>
    gestos.fazer('terminar', 'Não consegui terminar a gravação.', talvim.receitas.encerrar)
  const quebrado = salvas.valor?.find(({ id }) => id === receitaId)?.ultima?.falhou?.passo
  return (
    <>
      {janelaFechada ? <JanelaFechada /> : receitaId ? <ComoCorrigir quebrado={quebrado} /> : <ComoGravar />}
      <div ref={comandos} tabIndex={-1} className="botoes pouso">
        {linhasDaTabela(MODOS_DA_GRAVACAO).map(([qual, rotulo]) => (
          <Botao
            key={qual}
            aria-pressed={!janelaFechada && modo === qual}
            travado={janelaFechada}
            fazer={() => talvim.receitas.modo(qual).catch(naoFalei)}
          >
            {rotulo}
          </Botao>
        ))}
        <Botao className="botao primario" travado={gestos.ocupado || gravacao.terminando} fazer={terminar}>
          {CONTROLES.terminarGravacao}
        </Botao>
      </div>
      {gravacao.terminando && <AntLoader label="Esperando o site responder..." />}
      <p className="nota" role="status">
        {!janelaFechada && oQueOCliqueFaz(gravacao)}
      </p>
      {leitura && <NomeDaLeitura leitura={leitura} aoNomear={() => comandos.current?.focus()} />}
      <Passos
        gravacao={gravacao}
        emDestaque={corrigindo}
        naPonta={(indice, linha) => (
          <Botao
            className="link"
            aria-description={linha}
            title={passos[indice]?.alvo ? undefined : 'Este passo não aponta para nenhum elemento da página'}
            travado={janelaFechada || !passos[indice]?.alvo}
            fazer={() => talvim.receitas.remarcar(indice).catch(naoFalei)}
          >
            {indice === corrigindo ? 'marque o elemento na página…' : CONTROLES.corrigirPasso}
          </Botao>
        )}
      />
    </>
  )
}

function ComoGravar() {
  return (
    <Caixa tom="neutro" titulo="Gravando: navegue na janela que abriu.">
      Cada clique e cada campo preenchido vira passo. O site abre sem o seu login: se ele o pedir, entre, e
      isso também vira passo. Para marcar um dado que ela deve <strong>ler</strong>, clique em "
      {CONTROLES.marcarLeitura}" e depois no valor, na página. Campo de senha é gravado como "a senha
      guardada" — o valor nunca entra na automação.
    </Caixa>
  )
}

function ComoCorrigir({ quebrado }: { quebrado: number | undefined }) {
  return (
    <Caixa tom="neutro" titulo="Gravando: navegue na janela que abriu.">
      {quebrado ? `A última execução falhou no passo ${quebrado}. ` : ''}
      Ande pelo site até o que mudou: em uma correção, esse caminho não vira passo. Lá, clique em "
      {CONTROLES.corrigirPasso}" no passo que quebrou e depois no elemento certo, na página. O passo que não
      serve mais, tire.
    </Caixa>
  )
}

function JanelaFechada() {
  return (
    <Caixa tom="aviso" titulo="A janela da gravação foi fechada.">
      Os passos abaixo continuam aqui. Clique em "{CONTROLES.terminarGravacao}" para testar e salvar.
    </Caixa>
  )
}

type DaLeitura = { leitura: NonNullable<Gravacao['leitura']>; aoNomear: () => void }

function NomeDaLeitura({ leitura: { amostra, alvo, onde }, aoNomear }: DaLeitura) {
  const [nome, setNome] = useState('')

  async function nomear(): Promise<void> {
    setNome('')
    if (await talvim.receitas.nomearLeitura(nome).catch(naoFalei)) aoNomear()
  }

  return (
    <Caixa tom="aviso" titulo="Que dado é este?" aVista>
      <p>Você marcou: "{amostra}". Dê um nome curto — é ele que aparece no relatório.</p>
      <EscolhaDoQual passo={null} alvo={alvo} />
      <p className="nota">Ela vai ler: {onde}.</p>
      <div className="receitas-nome">
        <Campo
          rotulo="Nome do dado"
          rotuloOculto
          placeholder="preco_kg"
          dica="Letras e números."
          autoFocus
          spellCheck={false}
          valor={nome}
          mudar={setNome}
          onKeyDown={({ key }: KeyboardEvent) => key === 'Enter' && nomear()}
        />
        <Botao fazer={nomear}>Nomear</Botao>
      </div>
    </Caixa>
  )
}
