import {
  type AcaoDaOpcao,
  type OpcaoDoMenu,
  PEDIDO_DE_RECADO,
  RESPOSTA_DE_EXEMPLO,
  TETO_CARACTERES_ROTULO,
  TETO_CARACTERES_TEXTO_OPCAO,
} from '#shared/atendimento'
import { TELAS } from '#shared/telas'
import { Botao } from '../pecas/Botao'
import { Campo, CampoLongo, Escolha } from '../pecas/Campo'
import { Interruptor } from '../pecas/Interruptor'
import { FormularioDaConsulta, type ParaConsultar } from './FormularioDaConsulta'
import { consultaNova } from './ferramentas'

const ACOES: Record<AcaoDaOpcao['tipo'], string> = {
  responder: 'Responder um texto meu',
  consultar: 'Consultar um sistema meu',
  humano: 'Passar para uma pessoa',
}

const TRAVADA = ' Para desmarcar, mude antes a resposta acima: ela pede um recado ao cliente.'

type Props = {
  opcao: OpcaoDoMenu
  /** A posição na lista; o número que o cliente digita é o da prévia. */
  numero: number
  ultima: boolean
  paraConsultar: ParaConsultar
  onMudar: (campos: Partial<OpcaoDoMenu>) => void
  onMover: (passo: -1 | 1) => void
  onRemover: () => void
}

export function LinhaDeOpcao({ opcao, numero, ultima, paraConsultar, onMudar, onMover, onRemover }: Props) {
  const acoes: AcaoDaOpcao[] = [
    { tipo: 'responder', texto: '' },
    consultaNova(paraConsultar.conexoes),
    { tipo: 'humano' },
  ]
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
      <DetalheDaAcao opcao={opcao} numero={numero} paraConsultar={paraConsultar} onMudar={onMudar} />
    </li>
  )
}

function DetalheDaAcao({
  opcao: { rotulo, acao },
  numero,
  paraConsultar,
  onMudar,
}: Pick<Props, 'opcao' | 'numero' | 'paraConsultar' | 'onMudar'>) {
  if (acao.tipo === 'consultar') {
    return (
      <FormularioDaConsulta
        {...paraConsultar}
        consulta={acao}
        numero={numero}
        onMudar={(nova) => onMudar({ acao: nova })}
      />
    )
  }
  if (acao.tipo === 'humano') {
    return (
      <p className="nota">
        Quem escolhe esta opção passa a falar com uma pessoa, pelo WhatsApp da empresa. As Obrelas só voltam a
        responder a esse cliente quando você devolver a conversa no {TELAS.obreleiro}, ou depois do prazo
        escolhido em Prazos da conversa.
      </p>
    )
  }
  const semResposta = rotulo.trim() !== '' && acao.texto.trim() === ''
  const { tipo, texto, pedeRecado = false } = acao
  const sempreRecado = texto === PEDIDO_DE_RECADO
  return (
    <>
      <CampoLongo
        rotulo={`Resposta da opção ${numero}`}
        rotuloOculto
        rows={2}
        placeholder="O que o cliente recebe, do jeito que você escrever aqui."
        dica={semResposta ? <SemResposta /> : texto === RESPOSTA_DE_EXEMPLO && <TextoDeExemplo />}
        valor={texto}
        teto={TETO_CARACTERES_TEXTO_OPCAO}
        mudar={(novo) => onMudar({ acao: { ...acao, texto: novo } })}
      />
      <Interruptor
        rotulo="O que o cliente escrever em seguida é um recado para a equipe"
        ajuda={`A conversa dele fica com uma pessoa, e o recado chega ao ${TELAS.obreleiro}.${sempreRecado ? TRAVADA : ''}`}
        ligado={pedeRecado}
        disabled={sempreRecado}
        mudar={(ligado) => onMudar({ acao: { tipo, texto, ...(ligado && { pedeRecado: ligado }) } })}
      />
    </>
  )
}

const SemResposta = () => (
  <span className="aviso">
    Falta a resposta: enquanto ela estiver vazia, o cliente não vê esta opção. Se a resposta está em um
    sistema ou em uma planilha, escolha <strong>Consultar um sistema meu</strong>.
  </span>
)

const TextoDeExemplo = () => (
  <span className="aviso">
    Isto é só um exemplo, e o cliente o lê do jeito que está. Escreva no lugar dele o horário e o endereço da
    sua empresa.
  </span>
)
