import { useState } from 'react'
import type { FaltaNoCelular } from '#shared/gestor'
import type { Ant } from '#shared/obrelas'
import { TELAS } from '#shared/telas'
import { nomePeloId } from '../formatos/nomes'
import { Botao } from '../pecas/Botao'
import { Caixa } from '../pecas/Caixa'
import { Campo, CampoLongo, Escolha } from '../pecas/Campo'
import { Cartao } from '../pecas/Cartao'
import { DiasDaSemana } from '../pecas/DiasDaSemana'
import { Interruptor } from '../pecas/Interruptor'
import { Lido } from '../pecas/Lido'
import type { Gestos } from '../pecas/useGestos'
import { useLeitura } from '../pecas/useLeitura'
import { PorQueNaoVaiRodar } from './PorQueNaoVaiRodar'
import { SoNoObreleiro } from './SoNoObreleiro'
import { useRascunhoDaTarefa } from './useRascunhoDaTarefa'

const EXEMPLO =
  'Me mande a lista do que conferir antes de abrir a loja: ligar o forno, contar o troco do caixa e repor a vitrine.'

type Props = { contratadas: Ant[]; falta: FaltaNoCelular | null; gestos: Gestos }

export function NovaTarefa(props: Props) {
  const conta = useLeitura({ ler: talvim.contas.idDaAtiva, rastro: '[tarefas] não soube qual é a conta' })
  return (
    <Cartao titulo="Nova tarefa agendada">
      <p className="nota">
        Escreva o que você pediria a ela por mensagem, e diga quando. Ela usa o que você já liberou para ela,
        como a internet e os sistemas da empresa, e entrega o resultado.
      </p>
      <Lido leitura={conta} espera="Lendo..." falha="Não consegui abrir o formulário.">
        {(contaId) => <Formulario contaId={contaId} {...props} />}
      </Lido>
    </Cartao>
  )
}

function Formulario({ contaId, contratadas, falta, gestos }: Props & { contaId: string }) {
  const { rascunho, mudar } = useRascunhoDaTarefa(contaId, contratadas)
  const { nome, pedido, obrelaId, dias, hora, noWhatsApp } = rascunho
  const [erro, setErro] = useState('')
  const [criada, setCriada] = useState(false)
  const obrela = contratadas.find(({ id }) => id === obrelaId)
  const ids = contratadas.map(({ id }) => id)

  const criar = () =>
    gestos.fazer('criar', 'Não consegui criar a tarefa.', async () => {
      setErro('')
      setCriada(false)
      const entrada = { ...rascunho, nome: nome.trim(), pedido: pedido.trim(), ativa: true }
      const salva = await talvim.tarefas.salvar(entrada)
      setCriada(salva.ok)
      if (salva.ok) mudar({ nome: '', pedido: '' })
      else setErro(salva.motivo)
    })

  return (
    <>
      <Campo rotulo="Nome" placeholder="Lista da abertura" valor={nome} mudar={(nome) => mudar({ nome })} />
      <CampoLongo
        rotulo="O que ela deve fazer"
        rows={4}
        placeholder={EXEMPLO}
        valor={pedido}
        mudar={(pedido) => mudar({ pedido })}
      />
      <div className="tarefas-quem-e-quando">
        <Escolha
          // Senão a que saiu da equipe continuaria entre as opções.
          key={ids.join()}
          rotulo="Obrela"
          valor={obrelaId}
          opcoes={ids}
          rotular={(id) => nomePeloId(id, contratadas) || 'Nenhuma contratada'}
          mudar={(obrelaId) => mudar({ obrelaId })}
        />
        <Campo rotulo="Hora" type="time" valor={hora} mudar={(hora) => mudar({ hora })} />
      </div>
      <DiasDaSemana dias={dias} mudar={(dias) => mudar({ dias })} />
      {obrela && <PorQueNaoVaiRodar tarefa={rascunho} obrela={obrela} />}
      <Interruptor
        rotulo="Entregar no meu WhatsApp"
        ajuda={`além do ${TELAS.obreleiro}`}
        ligado={noWhatsApp}
        mudar={(noWhatsApp) => mudar({ noWhatsApp })}
      />
      {noWhatsApp && falta && <SoNoObreleiro {...falta} />}
      <Botao className="botao primario" travado={gestos.ocupado} fazer={criar}>
        Criar tarefa
      </Botao>
      <p className="nota">
        A tarefa é feita <strong>neste computador</strong>. Se ele estiver desligado ou sem internet na hora,
        ela fica para quando der, naquele mesmo dia, e a mensagem diz o atraso. Fora do expediente da Obrela,
        ela não é feita.
      </p>
      {criada && (
        <Caixa tom="sucesso" titulo="Tarefa criada." aVista>
          Ela está na lista, aqui em cima.
        </Caixa>
      )}
      {erro && (
        <Caixa tom="erro" titulo="Não deu para criar." aVista>
          {erro}
        </Caixa>
      )}
    </>
  )
}
