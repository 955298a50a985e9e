import { useRef, useState } from 'react'
import { MAX_NAO_QUERO, type PessoaDaEmpresa } from '#shared/empresa'
import { linhasDaTabela } from '#shared/tabela'
import { MINIMO_DIGITOS, soDigitos } from '../formatos/digitos'
import { Campo, CampoLongo } from '../pecas/Campo'
import { Cartao } from '../pecas/Cartao'
import type { DaFicha } from './ficha'
import { Linhas } from './Linhas'

export function DiaADia({ ficha, mudar, cliente }: DaFicha & { cliente: string }) {
  const nome = useRef<HTMLInputElement>(null)
  const [abriuSemNome] = useState(ficha.nome === '')

  function usarODaConta(): void {
    nome.current?.focus()
    mudar({ nome: cliente })
  }
  const oferta = (
    // Depois de usada, o lugar dela fica: nada sobe debaixo do mouse.
    <button
      type="button"
      className="link"
      style={{ visibility: ficha.nome ? 'hidden' : undefined }}
      onClick={usarODaConta}
    >
      Usar "{cliente}", o nome da sua conta
    </button>
  )
  return (
    <Cartao titulo="O que as Obrelas usam todo dia">
      <p className="nota">
        É com isto que elas sabem como falar com os seus clientes e o que não podem fazer.
      </p>
      <div className="empresa-campos empresa-quem">
        <Campo
          ref={nome}
          rotulo="Nome da empresa"
          placeholder="Ex.: Padaria Pão da Vila"
          valor={ficha.nome}
          mudar={(nome) => mudar({ nome })}
          dica={abriuSemNome && cliente && oferta}
        />
        <Campo
          rotulo="O que a empresa faz — uma linha"
          placeholder="Ex.: pães, bolos e salgados por encomenda"
          valor={ficha.oQueFaz}
          mudar={(oQueFaz) => mudar({ oQueFaz })}
        />
      </div>
      <CampoLongo
        rotulo="Tom de voz — como falar com cliente"
        rows={2}
        placeholder="Ex.: direto e educado, trata por você, sem 'prezado' e sem promessa de prazo que eu não dei."
        valor={ficha.tomDeVoz}
        mudar={(tomDeVoz) => mudar({ tomDeVoz })}
      />
      <Proibicoes ficha={ficha} mudar={mudar} />
      <PessoasConhecidas ficha={ficha} mudar={mudar} />
    </Cartao>
  )
}

function Proibicoes({ ficha, mudar }: DaFicha) {
  const noLimite = ficha.naoQuero.length >= MAX_NAO_QUERO
  const dica = noLimite ? 'Três é o limite.' : 'Adicionar uma proibição'
  return (
    <Cartao embutido nivel={3} titulo="O que você nunca quer" etiqueta={`até ${MAX_NAO_QUERO}`}>
      <Linhas
        nome="Proibição"
        itens={ficha.naoQuero}
        mudar={(naoQuero) => mudar({ naoQuero })}
        novo=""
        semItens="Nada proibido ainda. Vale escrever o que já deu problema uma vez."
        adicionar={{ rotulo: 'Adicionar', dica, disabled: noLimite }}
      >
        {(proibicao, trocar, nome) => (
          <Campo
            rotulo={nome}
            rotuloOculto
            placeholder="Ex.: nunca prometer desconto sem falar comigo."
            valor={proibicao}
            mudar={trocar}
          />
        )}
      </Linhas>
    </Cartao>
  )
}

const CAMPOS_DA_PESSOA: Record<keyof PessoaDaEmpresa, string> = {
  nome: 'Nome',
  quemE: 'Quem é (ex.: cuida do financeiro)',
  chatId: 'WhatsApp com DDD (opcional)',
}

/** O código de uma conversa ou de um grupo também serve, e não tem DDD. */
const semDdd = (chatId = ''): boolean =>
  chatId.trim() !== '' && !chatId.includes('@') && soDigitos(chatId).length < MINIMO_DIGITOS

function PessoasConhecidas({ ficha, mudar }: DaFicha) {
  return (
    <Cartao embutido nivel={3} titulo="Pessoas conhecidas" className="empresa-pessoas">
      <p className="nota">
        Quem é quem no seu dia. Com o número, as Obrelas podem escrever a essa pessoa quando for preciso. Sem
        ele, elas pedem o número a você. Do que um cliente conta em um áudio, em uma foto ou em um PDF, elas
        só avisam você, neste computador.
      </p>
      <Linhas
        nome="Pessoa"
        itens={ficha.pessoas}
        mudar={(pessoas) => mudar({ pessoas })}
        novo={{ nome: '', quemE: '' }}
        semItens="Nenhuma pessoa cadastrada. Comece pelas mais próximas: o sócio, o entregador, o contador."
        adicionar={{ rotulo: 'Adicionar pessoa' }}
      >
        {(pessoa, trocar, nome) =>
          linhasDaTabela(CAMPOS_DA_PESSOA).map(([campo, rotulo]) => (
            <Campo
              key={campo}
              rotulo={`${nome}: ${rotulo}`}
              rotuloOculto
              placeholder={rotulo}
              dica={
                campo === 'chatId' && semDdd(pessoa.chatId) && <span className="aviso">Falta o DDD.</span>
              }
              valor={pessoa[campo] ?? ''}
              mudar={(texto) => trocar({ ...pessoa, [campo]: texto })}
            />
          ))
        }
      </Linhas>
    </Cartao>
  )
}
