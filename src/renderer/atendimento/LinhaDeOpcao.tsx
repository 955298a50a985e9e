import { useState } from 'react'
import {
  type AcaoDaOpcao,
  type FerramentaDaOpcao,
  type OpcaoDoMenu,
  TETO_CARACTERES_ROTULO,
  TETO_CARACTERES_TEXTO_OPCAO,
} from '#shared/atendimento'
import { Botao } from '../pecas/Botao'
import { Campo, CampoLongo, Escolha } from '../pecas/Campo'

const ACOES: Record<AcaoDaOpcao['tipo'], string> = {
  responder: 'Responder um texto meu',
  consultar: 'Consultar um sistema meu',
  humano: 'Passar para uma pessoa',
}

const ONDE_CONSULTA: Record<FerramentaDaOpcao, string> = {
  consultar_banco: 'Consulta no banco de dados',
  ler_planilha: 'Planilha',
  chamar_api: 'API (integração)',
}

const RESPONDER: AcaoDaOpcao = { tipo: 'responder', texto: '' }
const HUMANO: AcaoDaOpcao = { tipo: 'humano' }

type Props = {
  opcao: OpcaoDoMenu
  /** A posição na lista; o número que o cliente digita é o da prévia. */
  numero: number
  ultima: boolean
  onMudar: (campos: Partial<OpcaoDoMenu>) => void
  onMover: (passo: -1 | 1) => void
  onRemover: () => void
}

export function LinhaDeOpcao({ opcao, numero, ultima, onMudar, onMover, onRemover }: Props) {
  // Uma consulta não se monta aqui: a que a linha trouxe fica na lista, para a troca ter volta.
  const [acoes] = useState(
    opcao.acao.tipo === 'consultar' ? [RESPONDER, opcao.acao, HUMANO] : [RESPONDER, HUMANO],
  )
  return (
    <li className="opcao">
      <span className="contagem" aria-hidden="true">
        {numero}
      </span>
      <div className="opcao-topo">
        <Campo
          rotulo={`Texto da opção ${numero}`}
          rotuloOculto
          placeholder="O que o cliente lê (ex.: Agendar um horário)"
          valor={opcao.rotulo}
          teto={TETO_CARACTERES_ROTULO}
          mudar={(rotulo) => onMudar({ rotulo })}
        />
        <Escolha
          rotulo={`O que a opção ${numero} faz`}
          rotuloOculto
          valor={opcao.acao.tipo}
          opcoes={acoes.map(({ tipo }) => tipo)}
          rotular={(tipo) => ACOES[tipo]}
          mudar={(tipo) => onMudar({ acao: acoes.find((acao) => acao.tipo === tipo) ?? opcao.acao })}
        />
        <div className="opcao-botoes">
          <Botao
            className="opcao-seta"
            title="Subir esta opção"
            aria-label={`Subir a opção ${numero}`}
            travado={numero === 1}
            fazer={() => onMover(-1)}
          >
            ↑
          </Botao>
          <Botao
            className="opcao-seta"
            title="Descer esta opção"
            aria-label={`Descer a opção ${numero}`}
            travado={ultima}
            fazer={() => onMover(1)}
          >
            ↓
          </Botao>
          <Botao
            className="link perigo"
            title="Tirar esta opção do menu"
            aria-label={`Remover a opção ${numero}`}
            fazer={onRemover}
          >
            Remover
          </Botao>
        </div>
      </div>
      <DetalheDaAcao opcao={opcao} numero={numero} onMudar={onMudar} />
    </li>
  )
}

function DetalheDaAcao({
  opcao: { rotulo, acao },
  numero,
  onMudar,
}: Pick<Props, 'opcao' | 'numero' | 'onMudar'>) {
  if (acao.tipo === 'consultar') return <ConsultaGuardada consulta={acao} />
  if (acao.tipo === 'humano') {
    return (
      <p className="nota">
        Escolhendo esta opção, a conversa sai das Obrelas na hora e fica com uma pessoa: elas param de receber
        as mensagens desse contato até alguém devolver a conversa no Obreleiro, ou até vencer o prazo de
        Prazos da conversa.
      </p>
    )
  }
  const semResposta = rotulo.trim() !== '' && acao.texto.trim() === ''
  return (
    <CampoLongo
      rotulo={`Resposta da opção ${numero}`}
      rotuloOculto
      rows={2}
      placeholder="A resposta que o app manda, do jeito que você escrever aqui."
      dica={
        semResposta && (
          <span className="aviso">
            Esta linha tem rótulo e não tem resposta: ela não entra no menu — o cliente não a vê. Escreva a
            resposta acima.
          </span>
        )
      }
      valor={acao.texto}
      teto={TETO_CARACTERES_TEXTO_OPCAO}
      mudar={(texto) => onMudar({ acao: { tipo: 'responder', texto } })}
    />
  )
}

function ConsultaGuardada({ consulta }: { consulta: Extract<AcaoDaOpcao, { tipo: 'consultar' }> }) {
  const { ferramenta, alvo, instrucao } = consulta
  if (!alvo.trim()) {
    return (
      <p className="nota aviso">
        Esta opção não diz o que consultar: ela não entra no menu — o cliente não a vê. Escolha outra ação, ou
        remova a linha.
      </p>
    )
  }
  return (
    <p className="nota">
      {ONDE_CONSULTA[ferramenta]}: <strong>{alvo}</strong>
      {instrucao && ` — ${instrucao}`}
      <br />A consulta fica guardada como está: aqui você muda o texto e o lugar dela no menu.
    </p>
  )
}
