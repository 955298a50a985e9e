import { TELAS } from '#shared/telas'
import { CampoLongo } from '../pecas/Campo'
import { Cartao } from '../pecas/Cartao'
import type { DaFicha } from './ficha'
import { Linhas } from './Linhas'

export function RegrasGlobais({ ficha, mudar }: DaFicha) {
  return (
    <Cartao titulo="Regras globais">
      <p className="nota">
        Uma regra por linha, em texto livre. Vale para <strong>todas</strong> as Obrelas, as de hoje e as que
        você contratar depois.
      </p>
      <Linhas
        nome="Regra"
        itens={ficha.regras}
        mudar={(regras) => mudar({ regras })}
        novo=""
        semItens="Nenhuma regra global. Cada Obrela decide sozinha, do jeito dela."
        adicionar={{ rotulo: 'Adicionar regra' }}
      >
        {(regra, trocar, nome) => (
          <CampoLongo
            rotulo={nome}
            rotuloOculto
            rows={2}
            placeholder="Ex.: preço só o que está escrito nas ordens; fora delas, pergunta antes de responder."
            valor={regra}
            mudar={trocar}
          />
        )}
      </Linhas>
      <p className="nota">
        <strong>Regra global</strong> vale para todas as Obrelas — é o que você escreve aqui.{' '}
        <strong>Ordem permanente</strong> é de uma Obrela só e fica em <strong>{TELAS.equipe}</strong>: se é
        coisa que só uma delas faz, escreva lá, não aqui.
      </p>
    </Cartao>
  )
}
