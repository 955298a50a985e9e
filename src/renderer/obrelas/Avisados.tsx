import { useEffect, useState } from 'react'
import { normalizarParaComparar } from '#shared/comparar'
import type { NumeroWhatsApp } from '#shared/numeros'
import { type Ant, type AvisadoNaTela, nomeDaObrela } from '#shared/obrelas'
import { PAINEIS } from '#shared/telas'
import { useNumerosDaEmpresa } from '../numeros/useNumerosDaEmpresa'
import { avisarFalha } from '../pecas/avisos'
import { Campo } from '../pecas/Campo'
import { Cartao } from '../pecas/Cartao'
import { Dobra } from '../pecas/Dobra'
import { Interruptor } from '../pecas/Interruptor'
import { Falha } from '../pecas/Lido'
import { useLeitura } from '../pecas/useLeitura'
import '../pecas/linhas.css'

const FORA_DO_GRUPO = 'nenhum número da empresa está neste grupo agora, e ela não consegue avisá-lo'

/** Há outro com este nome, ou havia: um deles pode ser de um estranho. */
function oQueOutroTem(um: AvisadoNaTela, todos: AvisadoNaTela[]): string {
  const dizOMesmo = (nome: string) =>
    normalizarParaComparar(nome) === normalizarParaComparar(um.agora ?? um.nome)
  const outros = todos.filter((outro) => outro !== um)
  if (outros.some(({ nome, agora = nome }) => dizOMesmo(agora)))
    return 'há outro com este nome: antes de marcar, mude o nome do seu no WhatsApp e nas ordens'
  return outros.some(({ nome }) => dizOMesmo(nome)) ? 'outro grupo tinha este nome até agora' : ''
}

/** A quem ela escreve sozinha onde ele não está para clicar: só o gestor marca, e nada nasce marcado. */
export function Avisados({ ant }: { ant: Ant }) {
  const { valor, falhou, reler } = useLeitura({
    ler: () => talvim.ants.avisados(ant.id),
    chave: ant.id,
    rastro: '[equipe] não consegui ler quem ela pode avisar',
    soAPedido: true,
  })
  const { numeros } = useNumerosDaEmpresa()
  // Só com outras ordens: a linha que ele acabou de desmarcar continua à vista.
  useEffect(() => void reler(), [reler, ant.instrucoes])

  if (falhou) return <Falha tentarDeNovo={reler}>Não consegui ler quem ela pode avisar.</Falha>
  if (!valor?.length) return null
  const marcado = ({ chatId }: AvisadoNaTela) =>
    ant.avisados?.some((avisado) => avisado.chatId === chatId) === true
  const aVista = valor.filter((um) => um.nasOrdens || um.escolhido || um.pessoa !== undefined)
  const outros = valor.filter((um) => !aVista.includes(um))
  const porEscolher = valor.some((um) => um.nasOrdens && !marcado(um))
  const lista = (quais: AvisadoNaTela[]) => (
    <ul className="painel-linhas">
      {quais.map((um) => (
        <Linha
          key={um.chatId}
          obrelaId={ant.id}
          avisado={um}
          outro={oQueOutroTem(um, valor)}
          ligado={marcado(um)}
          numeros={numeros}
          reler={reler}
        />
      ))}
    </ul>
  )
  return (
    <Cartao embutido nivel={3} titulo={PAINEIS.avisados}>
      {porEscolher && (
        <p className="nota">
          <strong>Ela pode escrever sozinha a quem as ordens citam?</strong> Marque só quem pode.
        </p>
      )}
      {lista(aVista)}
      {outros.length > 0 && (
        <Dobra titulo={outros.length === 1 ? 'Mais 1 grupo' : `Mais ${outros.length} grupos`}>
          {lista(outros)}
        </Dobra>
      )}
      <p className="nota">
        A quem está marcado aqui, {nomeDaObrela(ant)} escreve na hora quando a mensagem de um cliente pede um
        aviso, e nas suas tarefas agendadas. No que você mesmo pede, ela escreve na hora a quem você chama
        pelo número ou pelo nome inteiro. Antes de escrever a qualquer outro, ela pergunta a você.
      </p>
    </Cartao>
  )
}

type DaLinha = {
  obrelaId: string
  avisado: AvisadoNaTela
  outro: string
  ligado: boolean
  numeros: NumeroWhatsApp[]
  reler: () => unknown
}

function Linha({
  obrelaId,
  avisado: { escolhido: _, pessoa, agora, nasOrdens, fora, ...avisado },
  outro,
  ligado,
  numeros,
  reler,
}: DaLinha) {
  const [nome, setNome] = useState('')
  const { rotulo } = numeros.find(({ slot }) => slot === avisado.slot) ?? {}
  const ajuda = [
    nasOrdens && !ligado && (agora ? `era “${avisado.nome}”, o nome que está nas ordens` : 'está nas ordens'),
    !ligado && outro,
    fora ? FORA_DO_GRUPO : numeros.length > 1 && `pelo número ${rotulo}`,
  ]
  const mudar = (sozinha: boolean, comNome = avisado.nome) =>
    talvim.ants
      .setAvisado(obrelaId, { ...avisado, nome: comNome }, sozinha)
      .catch(avisarFalha('Não consegui mudar quem ela pode avisar. Tente de novo.'))
  return (
    <li>
      <Interruptor
        rotulo={pessoa === undefined ? `Grupo “${agora ?? avisado.nome}”` : pessoa || avisado.nome}
        ajuda={ajuda.filter(Boolean).join(' · ')}
        ligado={ligado}
        mudar={(sozinha) => void mudar(sozinha)}
      />
      {pessoa === '' && ligado && (
        <Campo
          rotulo={`Nome de quem tem o número ${avisado.nome}`}
          rotuloOculto
          placeholder="Que nome você dá a esta pessoa?"
          valor={nome}
          mudar={setNome}
          aoTerminar={() => nome.trim() && mudar(true, nome.trim()).then(reler)}
        />
      )}
    </li>
  )
}
