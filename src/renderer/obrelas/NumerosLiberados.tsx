import { type NumeroDaObrela, numerosDaObrela, podeResponderWhatsApp } from '#shared/acessos'
import { seCruzam } from '#shared/expediente'
import { SLOT_PADRAO } from '#shared/numeros'
import { type Ant, nomeDaObrela, temOrdens } from '#shared/obrelas'
import { linhasDaTabela } from '#shared/tabela'
import { ACESSOS, TELAS } from '#shared/telas'
import { nomear } from '../formatos/nomes'
import { Cartao } from '../pecas/Cartao'
import { Interruptor } from '../pecas/Interruptor'
import { DUAS_RESPOSTAS, type MenuLigado, numerosPelasOrdens } from './clientes'
import { type AcessosDaObrela, type Marca, numeroDela } from './useAcessos'

const MARCAS: Record<Marca, string> = { ler: 'ver o que chega', responder: 'falar com os contatos' }

type DosNumeros = { ant: Ant; equipe: Ant[]; menus: MenuLigado[]; acessos: AcessosDaObrela }

/** O que ela faz em cada número de WhatsApp da empresa. */
export function NumerosLiberados({ ant, equipe, menus, acessos }: DosNumeros) {
  const varios = acessos.numerosDaEmpresa.length > 1
  return (
    <Cartao embutido nivel={3} titulo={varios ? 'WhatsApp — o que ela faz em cada número' : 'WhatsApp'}>
      <ul className="painel-linhas">
        {acessos.numerosDaEmpresa.map(({ slot, rotulo }) => (
          <Numero
            key={slot}
            numero={numeroDela(ant, slot)}
            nome={varios ? rotulo : 'WhatsApp da empresa'}
            principal={varios && slot === SLOT_PADRAO}
            comMenu={menus.some((menu) => menu.slot === slot)}
            marcar={acessos.marcarNumero}
          />
        ))}
      </ul>
      <QuemMaisResponde ant={ant} equipe={equipe} menus={menus} />
    </Cartao>
  )
}

type Props = {
  numero: NumeroDaObrela
  nome: string
  principal: boolean
  comMenu: boolean
  marcar: AcessosDaObrela['marcarNumero']
}

function Numero({ numero, nome, principal, comMenu, marcar }: Props) {
  return (
    <li>
      <span className="painel-item">
        {nome} {principal && <span className="etiqueta">principal</span>}{' '}
        {comMenu && <span className="etiqueta">o menu responde aos clientes</span>}
      </span>
      <fieldset className="painel-acoes" aria-label={nome}>
        {linhasDaTabela(MARCAS).map(([marca, etiqueta]) => (
          <Interruptor
            key={marca}
            rotulo={
              <>
                {ACESSOS[marca]} <span className="etiqueta">{etiqueta}</span>
              </>
            }
            ligado={numero[marca]}
            mudar={(ligada) => marcar(numero.slot, marca, ligada)}
          />
        ))}
      </fieldset>
    </li>
  )
}

/** Só dos números sem menu: a linha dos outros já diz que é ele quem responde. */
function QuemMaisResponde({ ant, equipe, menus }: Omit<DosNumeros, 'acessos'>) {
  if (!numerosDaObrela(ant).some(({ ler }) => ler)) {
    return (
      <p className="nota">
        Sem nenhum número marcado para ler, ela não recebe mensagem de WhatsApp — continua trabalhando pelo{' '}
        {TELAS.obreleiro} e pelas tarefas.
      </p>
    )
  }
  const lidos = numerosPelasOrdens(ant, menus)
  if (lidos.length === 0) return null
  const dela = lidos.filter(({ responder }) => responder)
  const outras = equipe.filter((outra) => outra.id !== ant.id && temOrdens(outra))
  const queRespondem = (numeros: NumeroDaObrela[]) =>
    outras.filter((outra) => numeros.some(({ slot }) => podeResponderWhatsApp(outra, slot)))

  if (dela.length > 0) {
    const juntas = queRespondem(dela).filter((outra) => seCruzam(ant.schedule, outra.schedule))
    if (!temOrdens(ant) || juntas.length === 0) return null
    return (
      <p className="nota">
        Com {nomear(juntas.map(nomeDaObrela))} também respondendo aqui, {DUAS_RESPOSTAS}
      </p>
    )
  }
  if (lidos.every((numero) => queRespondem([numero]).length > 0)) {
    const respondem = queRespondem(lidos)
    return (
      <p className="nota">
        Ela não responde a clientes; quem responde é {respondem.map(nomeDaObrela).join(' ou ')}.{' '}
        {respondem.some((outra) => seCruzam(ant.schedule, outra.schedule)) &&
          `Se ela também responder, ${DUAS_RESPOSTAS}`}
      </p>
    )
  }
  return (
    <p className="nota aviso">
      Nenhuma Obrela responde aos clientes{' '}
      {lidos.length > 1 ? 'de pelo menos um destes números' : 'deste número'}. Para esta responder, marque{' '}
      <strong>{ACESSOS.responder}</strong>.
    </p>
  )
}
