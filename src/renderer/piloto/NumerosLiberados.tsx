import { useRef } from 'react'
import { type ContatoDoPiloto, TETO_CONTATOS_PILOTO } from '#shared/piloto'
import { quandoCurto } from '../formatos/tempo'
import { Botao } from '../pecas/Botao'
import { Cartao } from '../pecas/Cartao'
import { Devolver } from './Devolver'
import { aindaReservadas, type DoPiloto, identidade, identidadeNaTela, semContato } from './liberados'

const VAZIA_E_LIGADO =
  'Nenhum número liberado — e com o modo ligado isso significa que nenhuma mensagem está chegando às Obrelas.'
const VAZIA_E_DESLIGADO =
  'Nenhum número liberado. Enquanto o modo estiver desligado, isto não muda nada: todo mundo continua sendo atendido como hoje.'
const VAZIA_E_DESLIGADO_HA_POUCO =
  'Nenhum número liberado. Enquanto o modo estiver desligado, isto não muda nada: só ficam sem as Obrelas as conversas que ainda estão com você.'

export function NumerosLiberados({ config, ocupado, salvar, passes }: DoPiloto) {
  const { contatos, ligadoEm } = config
  const lugar = useRef<HTMLDivElement>(null)
  const haPouco = aindaReservadas(config, passes.passes).length > 0
  const desligado = haPouco ? VAZIA_E_DESLIGADO_HA_POUCO : VAZIA_E_DESLIGADO

  function tirar(contato: ContatoDoPiloto): void {
    lugar.current?.focus()
    salvar(semContato(config, contato))
  }

  return (
    <Cartao
      embutido
      nivel={3}
      titulo="Números liberados"
      etiqueta={`${contatos.length} de ${TETO_CONTATOS_PILOTO}`}
    >
      <div ref={lugar} tabIndex={-1} className="pouso">
        {contatos.length === 0 ? (
          <p className="vazio">{ligadoEm.length > 0 ? VAZIA_E_LIGADO : desligado}</p>
        ) : (
          <ul className="painel-linhas" aria-label="Números liberados">
            {contatos.map((contato) => (
              <li key={`${identidade(contato)} ${contato.em}`}>
                <code>{identidadeNaTela(contato)}</code>
                <span className="nota painel-item">{descrever(contato)}</span>
                <Devolver quem={contato} passes={passes} focarLinha={() => lugar.current?.focus()} />
                <Botao
                  className="link perigo"
                  aria-label={`Tirar da lista ${identidadeNaTela(contato)}`}
                  title="As Obrelas param de receber as mensagens seguintes deste número (com o modo ligado)"
                  travado={ocupado}
                  fazer={() => tirar(contato)}
                >
                  Tirar da lista
                </Botao>
              </li>
            ))}
          </ul>
        )}
      </div>
    </Cartao>
  )
}

function descrever({ apelido, em }: ContatoDoPiloto): string {
  const quando = quandoCurto(em)
  return [apelido, quando && `liberado ${quando}`].filter(Boolean).join(' · ')
}
