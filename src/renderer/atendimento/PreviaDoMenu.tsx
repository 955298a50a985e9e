import { useId } from 'react'
import { entraNoMenu, type OpcaoDoMenu, type Roteiro } from '#shared/atendimento'
import { contarIncompletas } from './menu'
import './previa-do-menu.css'

const SEM_SAUDACAO =
  '(sem saudação escrita: o app manda a saudação padrão dele, com o nome da Obrela e o da sua empresa)'

type Props = { roteiro: Roteiro; vazioTransfere: boolean }

export function PreviaDoMenu({ roteiro: { saudacao, avisoLgpd, opcoes }, vazioTransfere }: Props) {
  const titulo = useId()
  const incompletas = contarIncompletas(opcoes)
  return (
    <div className="previa">
      <h3 id={titulo}>Prévia — é isto que o cliente lê</h3>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: o balão rola, e quem usa o teclado também o lê até o fim. */}
      <section className="previa-balao" aria-labelledby={titulo} tabIndex={0}>
        {saudacao.trim() ? <p>{saudacao}</p> : <p className="nota">{SEM_SAUDACAO}</p>}
        <OpcoesOferecidas opcoes={opcoes.filter(entraNoMenu)} vazioTransfere={vazioTransfere} />
        {avisoLgpd.trim() && <p className="nota previa-aviso">{avisoLgpd}</p>}
      </section>
      {incompletas > 0 && <p className="nota aviso">{foraDoMenu(incompletas)}</p>}
    </div>
  )
}

function OpcoesOferecidas({ opcoes, vazioTransfere }: { opcoes: OpcaoDoMenu[]; vazioTransfere: boolean }) {
  if (opcoes.length === 0) {
    return (
      <p className="nota aviso">
        {vazioTransfere
          ? '(menu vazio: ninguém recebe menu — toda mensagem que chegar é passada para uma pessoa)'
          : '(menu vazio, e o atendimento por menu não está rodando: nada muda no seu WhatsApp)'}
      </p>
    )
  }
  return (
    <>
      <ol>
        {opcoes.map(({ id, rotulo }, lugar) => (
          <li key={id}>{`${lugar + 1} - ${rotulo}`}</li>
        ))}
      </ol>
      <p>Responda com o número da opção.</p>
    </>
  )
}

const foraDoMenu = (quantas: number): string =>
  quantas === 1
    ? 'Uma linha com rótulo ficou fora do menu (falta a resposta, ou falta escolher o que ela consulta). Ela fica guardada aqui, e o cliente não a vê — os números que ele lê são os da lista acima.'
    : `${quantas} linhas com rótulo ficaram fora do menu (falta a resposta, ou falta escolher o que elas consultam). Elas ficam guardadas aqui, e o cliente não as vê — os números que ele lê são os da lista acima.`
