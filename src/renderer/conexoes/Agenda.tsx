import type { ProvedorNaTela, ResumoDaConta } from '#shared/agenda'
import { type Ant, nomeDaObrela } from '#shared/obrelas'
import { TELAS } from '#shared/telas'
import { nomear } from '../formatos/nomes'
import { formatarQuando } from '../formatos/tempo'
import { Botao } from '../pecas/Botao'
import { Caixa } from '../pecas/Caixa'
import { Cartao } from '../pecas/Cartao'
import { Falha } from '../pecas/Lido'
import { useAgenda } from './useAgenda'
import './agenda.css'

/** A conta de agenda da instalação. Uma versão sem provedor não mostra o cartão. */
export function Agenda({ ants }: { ants: Ant[] }) {
  const { leitura, ocupado, erro, recado, conectar, desconectar } = useAgenda()
  const { valor: estado, falhou, reler } = leitura
  if (estado ? estado.situacao === 'sem-configuracao' : !falhou) return null
  return (
    <Cartao titulo={estado?.situacao === 'conectada' ? estado.conta.nomeDoProvedor : 'Agenda'}>
      {falhou && <Falha tentarDeNovo={reler}>Não consegui ler se há uma agenda conectada.</Falha>}
      {estado?.situacao === 'sem-cofre' && (
        <p className="nota">
          Este computador não ofereceu um cofre de senhas, e sem ele não guardamos a autorização da sua conta.
          A agenda fica indisponível nesta máquina.
        </p>
      )}
      {estado?.situacao === 'conectada' && (
        <Conectada conta={estado.conta} ants={ants} ocupado={ocupado} desconectar={desconectar} />
      )}
      {estado?.situacao === 'desconectada' && (
        <Desconectada provedores={estado.disponiveis} ocupado={ocupado} conectar={conectar} />
      )}
      {erro && (
        <Caixa aVista tom="erro">
          {erro}
        </Caixa>
      )}
      {recado && (
        <div ref={herdarOFoco} className="pouso" role="status" tabIndex={-1}>
          <Caixa aVista tom="sucesso">
            {recado}
          </Caixa>
        </div>
      )}
    </Cartao>
  )
}

type PropsDaConectada = { conta: ResumoDaConta; ants: Ant[]; ocupado: boolean; desconectar: () => unknown }

function Conectada({ conta, ants, ocupado, desconectar }: PropsDaConectada) {
  const quemVe = ants.filter(({ acessoCliente }) => acessoCliente?.agenda).map(nomeDaObrela)
  return (
    <>
      <p className="nota">
        <strong>{conta.nomeDoProvedor}</strong> conectado em <strong>{conta.email}</strong> desde{' '}
        {formatarQuando(conta.conectadaEm)}. A autorização fica guardada <strong>neste computador</strong>,
        cifrada — não sobe para lugar nenhum.
      </p>
      <p className="nota">
        {quemVe.length > 0
          ? `Quem vê a agenda: ${nomear(quemVe)}. Você muda isso em `
          : 'Nenhuma Obrela vê a agenda até você liberar, uma a uma, em '}
        <strong>{TELAS.equipe}</strong>.
      </p>
      <Botao travado={ocupado} fazer={desconectar}>
        {ocupado ? 'Desconectando…' : 'Desconectar'}
      </Botao>
    </>
  )
}

type PropsDaDesconectada = {
  provedores: ProvedorNaTela[]
  ocupado: boolean
  conectar: (provedor: ProvedorNaTela) => unknown
}

function Desconectada({ provedores, ocupado, conectar }: PropsDaDesconectada) {
  return (
    <>
      <p className="nota">
        Conecte a sua conta e uma Obrela passa a consultar, marcar e remarcar compromissos a seu pedido —{' '}
        <em>“o que tenho amanhã?”</em>, <em>“marca uma reunião na sexta às 15h”</em>.
      </p>
      <p className="nota">
        Pedimos acesso <strong>só aos eventos</strong> da sua agenda, e a autorização fica guardada neste
        computador. Você pode desconectar aqui a qualquer momento.
      </p>
      <div className="agenda-provedores">
        {provedores.map((provedor) => (
          <div key={provedor.id}>
            <Botao
              className="botao primario"
              aria-describedby={`aviso-${provedor.id}`}
              travado={ocupado}
              fazer={() => conectar(provedor)}
            >
              {ocupado ? 'Aguardando o navegador…' : `Conectar ${provedor.nome}`}
            </Botao>
            <p id={`aviso-${provedor.id}`} className="nota aviso">
              {provedor.aviso}
            </p>
          </div>
        ))}
      </div>
      {provedores.length > 1 && (
        <p className="nota">
          Uma agenda por vez. Conectando a outra, esta sai — nenhum compromisso é apagado.
        </p>
      )}
      {ocupado && (
        <p role="status">
          Abrimos o seu navegador. Conclua a autorização por lá e volte para cá — lembrando de{' '}
          <strong>aceitar a permissão da agenda</strong>.
        </p>
      )}
    </>
  )
}

/** O botão apertado some quando dá certo, e o Tab seguinte recomeçaria do alto da janela. */
function herdarOFoco(recado: HTMLElement | null): void {
  if (document.activeElement === document.body) recado?.focus()
}
