import { useRef, useState } from 'react'
import { type GestorNaTela, TETO_CARACTERES_NOME_DO_GESTOR } from '#shared/gestor'
import { MINIMO_DIGITOS, soDigitos } from '../formatos/digitos'
import { Caixa } from '../pecas/Caixa'
import { Campo } from '../pecas/Campo'
import { Cartao } from '../pecas/Cartao'
import { Interruptor } from '../pecas/Interruptor'
import { useSalvamento } from '../pecas/useSalvamento'
import { CampoDoCodigo } from './CampoDoCodigo'
import {
  ChatRecusado,
  ComoReconheco,
  GravadoDaEmpresa,
  NumeroRecusado,
  OQueMudaLigado,
  RECONHECER,
  RecusadoDaEmpresa,
  VocePassaPeloPiloto,
} from './explicacoes'
import { QuemEscreveu } from './QuemEscreveu'
import type { CadastroDoGestor, Identidade, TrocaEmEspera } from './useGestor'

type Props = GestorNaTela & { gestor: CadastroDoGestor; pilotoLigado: boolean }
type CampoDigitado = 'numero' | 'chatId'

export function Voce({ gestor, config, formas, ehDaEmpresa, pilotoLigado }: Props) {
  const [digitado, setDigitado] = useState<Pick<Identidade, CampoDigitado>>({})
  const reconhecimento = useRef<HTMLDivElement>(null)
  const deAntes = { ...config, ...gestor.recusado }
  const mostrado = { ...deAntes, ...digitado }

  function salvar(gesto: Identidade = {}): void {
    const mudanca: Identidade = {}
    for (const campo of ['numero', 'chatId'] as const)
      if (mostrado[campo].trim() !== deAntes[campo]) mudanca[campo] = mostrado[campo].trim()
    Object.assign(mudanca, gesto)
    setDigitado({})
    if (Object.keys(mudanca).length > 0) void gestor.salvarIdentidade(mudanca)
  }

  // Meio número é outra identidade, e a troca apaga o que ele mandou: nada daqui se salva por tempo,
  // nem quando ele vai a outra janela buscar o resto.
  const campoDe = (campo: CampoDigitado) => ({
    valor: mostrado[campo],
    mudar: (valor: string) => setDigitado({ ...digitado, [campo]: valor }),
    aoTerminar: () => document.hasFocus() && salvar(),
  })

  return (
    <Cartao titulo="Você">
      <Interruptor
        rotulo={RECONHECER}
        ajuda="sem isto, você é atendido como um cliente"
        ligado={config.ativo}
        disabled={!config.chatId && soDigitos(mostrado.numero).length < MINIMO_DIGITOS}
        mudar={(ativo) => salvar({ ativo })}
      />
      <OQueMudaLigado />
      <Nome guardado={config.nome} salvarNome={gestor.salvarNome} />
      <QuemEscreveu
        reconhecendo={config.ativo}
        souEu={({ ehVoce, chatId, numero }) =>
          salvar({ ativo: true, ...(!ehVoce && { chatId, ...(numero && { numero }) }) })
        }
        naoSouEu={() => salvar({ numero: '', chatId: '' })}
      />
      <div className="gestor-campos">
        <Campo
          rotulo="Ou digite o número"
          dica='com DDD; o de outro país, com "+" e o código do país'
          inputMode="tel"
          placeholder="41 99999-0000"
          {...campoDe('numero')}
        />
        <Campo
          rotulo="Ou cole o identificador"
          dica="quase ninguém precisa: é um código que o WhatsApp usa no lugar do número"
          placeholder="123456789012345@lid"
          spellCheck={false}
          {...campoDe('chatId')}
        />
      </div>
      {gestor.recusado.chatId && <ChatRecusado />}
      <div ref={reconhecimento} tabIndex={-1} className="pouso">
        <ComoReconheco ativo={config.ativo} chatId={config.chatId} formas={formas} />
      </div>
      {ehDaEmpresa && <GravadoDaEmpresa />}
      {gestor.recusadoDaEmpresa && <RecusadoDaEmpresa />}
      {gestor.recusado.numero && <NumeroRecusado reconhecido={config.ativo} />}
      {gestor.emEspera && (
        <PedidoDoCodigo
          {...gestor.emEspera}
          gestor={gestor}
          aoFechar={() => reconhecimento.current?.focus()}
        />
      )}
      {gestor.erro && (
        <Caixa tom="erro" titulo="A última mudança pode não ter sido gravada.">
          {gestor.erro}
        </Caixa>
      )}
      {pilotoLigado && config.ativo && <VocePassaPeloPiloto />}
    </Cartao>
  )
}

function Nome({ guardado, salvarNome }: { guardado: string } & Pick<CadastroDoGestor, 'salvarNome'>) {
  const { valor, mudar, salvarAgora } = useSalvamento({
    chave: 'gestor:nome',
    oQue: 'o nome pelo qual as Obrelas te chamam',
    guardado,
    assinar: (nome) => nome.replace(/\s+/g, ' ').trim(),
    salvar: async (nome) => {
      if (!(await salvarNome(nome.trim()))) throw new Error('o cadastro do gestor não foi gravado')
    },
  })
  return (
    <Campo
      className="gestor-nome"
      rotulo="Como elas te chamam"
      dica={'vazio, elas dizem "gestor"'}
      placeholder="Ex.: Rui"
      maxLength={TETO_CARACTERES_NOME_DO_GESTOR}
      valor={valor}
      mudar={mudar}
      aoTerminar={salvarAgora}
    />
  )
}

type DoPedido = TrocaEmEspera & { gestor: CadastroDoGestor; aoFechar: () => void }

function PedidoDoCodigo({ mudanca: { numero, chatId }, codigoErrado, gestor, aoFechar }: DoPedido) {
  const pedido = useRef<HTMLDivElement>(null)

  async function confirmar(codigo: string): Promise<void> {
    await gestor.salvarIdentidade({}, codigo)
    // Aceito o código, o pedido sai da tela e levaria o foco junto.
    requestAnimationFrame(() => pedido.current || aoFechar())
  }
  function cancelar(): void {
    aoFechar()
    gestor.desistirDaTroca()
  }

  return (
    <div ref={pedido}>
      <Caixa tom="aviso" titulo="Esta troca pede o código do autenticador.">
        <p>Nada mudou ainda. Com o código, passa a valer:</p>
        <ul>
          {numero !== undefined && <li>Número: {numero ? <strong>{numero}</strong> : 'nenhum'}</li>}
          {chatId !== undefined && <li>Identificador: {chatId ? <strong>{chatId}</strong> : 'nenhum'}</li>}
        </ul>
        {codigoErrado && !gestor.ocupado && (
          <p className="erro" role="alert">
            Código não confere. Cada um vale uma vez: digite o próximo que o autenticador mostrar.
          </p>
        )}
        <CampoDoCodigo
          rotulo="Código do autenticador"
          dica="para trocar quem é você no WhatsApp"
          botao="Confirmar a troca"
          conferindo={gestor.ocupado}
          conferir={confirmar}
          cancelar={cancelar}
        />
      </Caixa>
    </div>
  )
}
