import { type Ant, nomeDaObrela } from '#shared/obrelas'
import { ABAS, ACESSOS, CAMINHOS, CONTROLES, PAINEIS, TELAS } from '#shared/telas'
import { CampoLongo } from '../pecas/Campo'
import { Cartao } from '../pecas/Cartao'
import { Dobra } from '../pecas/Dobra'
import { useSalvamento } from '../pecas/useSalvamento'
import { Anexos } from './Anexos'
import { Avisados } from './Avisados'
import type { QuemResponde } from './clientes'

const EXEMPLO =
  'Exemplo: responda só às mensagens da Marta, da padaria (11 98888-7777), com cordialidade. Qualquer outra pessoa, ignore sem me avisar. Depois de responder à Marta, me conte aqui.'

const MUDAR_O_MENU = `Você muda isso em ${CAMINHOS.atendimento}.`

/** Quando os clientes não são respondidos por estas ordens, ou nem todos são. */
const AVISO_DOS_CLIENTES: Record<QuemResponde, [oQue: string, comoMudar: string] | undefined> = {
  ela: undefined,
  'ela-e-o-menu': [
    'Em parte dos números, quem responde aos clientes é o menu, e não estas ordens.',
    MUDAR_O_MENU,
  ],
  menu: [
    'Quem responde aos clientes é o menu, e não estas ordens.',
    `Elas continuam valendo nos grupos. ${MUDAR_O_MENU}`,
  ],
  'nao-ela': [
    'Ela não responde a clientes no WhatsApp.',
    `Se quiser que responda, marque "${ACESSOS.responder}" em ${PAINEIS.acessos}, mais abaixo.`,
  ],
}

type Props = {
  ant: Ant
  clientes: QuemResponde | undefined
  /** Nasce com o cursor no campo. */
  escrever: boolean
}

export function OrdensPermanentes({ ant, clientes, escrever }: Props) {
  const { valor, andamento, mudar, salvarAgora } = useSalvamento({
    chave: `ordens:${ant.id}`,
    oQue: `as ordens permanentes de ${nomeDaObrela(ant)}`,
    guardado: ant.instrucoes ?? '',
    salvar: (ordens) => talvim.ants.setInstrucoes(ant.id, ordens),
  })
  const aviso = clientes && AVISO_DOS_CLIENTES[clientes]
  return (
    <Cartao
      embutido
      titulo={`${PAINEIS.ordens} de ${nomeDaObrela(ant)} — o que ela deve fazer sozinha`}
      andamento={andamento}
    >
      <CampoLongo
        ref={escrever ? comecarAEscrever : undefined}
        rotulo={`Ordens permanentes de ${nomeDaObrela(ant)}`}
        rotuloOculto
        rows={4}
        placeholder={EXEMPLO}
        dica={
          <>
            <strong>Em branco = ela não age sozinha</strong>, nem no WhatsApp.
          </>
        }
        valor={valor}
        mudar={mudar}
        aoTerminar={salvarAgora}
      />
      <Avisados ant={ant} />
      <Anexos ant={ant} ordens={valor} />
      {aviso && (
        <p className="nota">
          <strong>{aviso[0]}</strong> {aviso[1]}
        </p>
      )}
      <Dobra titulo="Como as ordens funcionam">
        <p className="nota">
          Ela só faz por conta própria o que estiver escrito aqui. Se as ordens não mandarem avisar, trabalha
          em silêncio (o histórico fica em {TELAS.relatorios}). Salva automaticamente.
        </p>
        <p className="nota">
          Combinou uma regra com ela no {TELAS.obreleiro}? Ela mesma anota aqui — e o que aparecer nesta lista
          é o que vale de verdade. Se não está aqui, ela esquece.
        </p>
        {clientes !== 'menu' && (
          <p className="nota">
            <strong>Preços e prazos para os clientes</strong> também vão aqui. Se a lista é longa, anexe-a na
            conversa com ela no {TELAS.obreleiro} e marque “{CONTROLES.usarComClientes}”. Outro arquivo que
            você anexe, e o que ela lê em uma pasta, só chega a um cliente com o seu sim. De um sistema da
            empresa, ela conta o que você disser, em {ABAS.conexoes}, que vale para todos; o que é de cada
            cliente chega a ele por uma opção do menu, ou com o seu sim.
          </p>
        )}
      </Dobra>
    </Cartao>
  )
}

/** No meio da janela: o navegador o deixaria no pé dela, sem as explicações. */
function comecarAEscrever(campo: HTMLTextAreaElement | null): void {
  campo?.focus({ preventScroll: true })
  campo?.scrollIntoView({ block: 'center' })
}
