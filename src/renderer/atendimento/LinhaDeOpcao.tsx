/*
 * Draws one option of the menu: its label, what it does, the buttons to move or remove it, and the
 * fields that its action needs. The row holds no state: edits go up as partial options, and the
 * parent merges them and owns the order of the list. DetalheDaAcao picks the lower part by the
 * kind of action, which is a query form, a plain explanation or a reply with its switch.
 */
import {
  type AcaoDaOpcao,
  type OpcaoDoMenu,
  perguntaAlgo,
  TETO_CARACTERES_ROTULO,
  TETO_CARACTERES_TEXTO_OPCAO,
  temResposta,
} from '#shared/atendimento'
import { TELAS } from '#shared/telas'
import { Botao } from '../pecas/Botao'
import { Campo, CampoLongo, Escolha } from '../pecas/Campo'
import { Interruptor } from '../pecas/Interruptor'
import { FormularioDaConsulta, type ParaConsultar } from './FormularioDaConsulta'
import { consultaNova } from './ferramentas'

/**
 * Keyed by the action type, so a new kind of action does not compile until it has a label here.
 */
const ACOES: Record<AcaoDaOpcao['tipo'], string> = {
  responder: 'Responder um texto meu',
  consultar: 'Consultar um sistema meu',
  humano: 'Passar para uma pessoa',
}

type Props = {
  opcao: OpcaoDoMenu
  /** A posição na lista; o número que o cliente digita é o da prévia. */
  numero: number
  /**
   * Locks the down arrow. The up arrow needs no such prop, since numero 1 is the first row.
   */
  ultima: boolean
  paraConsultar: ParaConsultar
  /**
   * Carries only the fields that changed. An action is one field, so it has to be sent whole: a
   * partial acao would replace the old one and lose the rest.
   */
  onMudar: (campos: Partial<OpcaoDoMenu>) => void
  onMover: (passo: -1 | 1) => void
  onRemover: () => void
}

export function LinhaDeOpcao({ opcao, numero, ultima, paraConsultar, onMudar, onMover, onRemover }: Props) {
  // One blank action for each kind, in the order the picker lists them. Choosing a kind puts its
  // blank in place of the current action, so going from a written reply to a query and back gives
  // an empty reply, not the old text.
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

/**
 * Each early return rules out one kind of action, so below them TypeScript knows that acao is a
 * reply and has texto. A new kind of action needs its own branch before that point.
 */
function DetalheDaAcao({
  opcao: { rotulo, acao },
  numero,
  paraConsultar,
  onMudar,
}: Pick<Props, 'opcao' | 'numero' | 'paraConsultar' | 'onMudar'>) {
  // Spreading paraConsultar hands the form everything it needs from the rest of the screen. The
  // form returns a complete query, which becomes the new acao as it is.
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
  // Warns only once the option has a label. A row just added, with both label and reply empty,
  // stays quiet; after "Agendar" is typed with no reply, the warning shows.
  const semResposta = rotulo.trim() !== '' && !temResposta(acao.texto)
  // Asks perguntaAlgo about the whole action instead of reading esperaResposta directly, and both
  // the switch and its help text follow that answer. Using the switch writes an explicit value,
  // which later edits of the text keep because they spread acao.
  const esperaResposta = perguntaAlgo(acao)
  return (
    <>
      <CampoLongo
        rotulo={`Resposta da opção ${numero}`}
        rotuloOculto
        rows={2}
        placeholder="O que o cliente recebe, do jeito que você escrever aqui."
        dica={semResposta && <SemResposta />}
        valor={acao.texto}
        teto={TETO_CARACTERES_TEXTO_OPCAO}
        mudar={(texto) => onMudar({ acao: { ...acao, texto } })}
      />
      <Interruptor
        rotulo={
          <>
            Este texto espera uma resposta do cliente
            <span className="so-para-leitores"> (opção {numero})</span>
          </>
        }
        ajuda={esperaResposta ? O_QUE_ELE_RESPONDE : O_PROXIMO_NUMERO}
        ligado={esperaResposta}
        mudar={(escolhida) => onMudar({ acao: { ...acao, esperaResposta: escolhida } })}
      />
    </>
  )
}

/**
 * Declared below the component that reads it, which works because it is read while rendering,
 * after the module has finished loading. Reading it at the top level above this line would throw.
 */
const O_QUE_ELE_RESPONDE = `O que ele escrever em seguida, mesmo um número, espera por você em ${TELAS.equipe}.`
const O_PROXIMO_NUMERO = 'Se ele escrever um número em seguida, escolhe outra opção do menu.'

const SemResposta = () => (
  <span className="aviso">
    Falta a sua resposta: enquanto você não a escrever, o cliente não vê esta opção. Se ela está em um sistema
    ou em uma planilha, escolha <strong>Consultar um sistema meu</strong>.
  </span>
)
