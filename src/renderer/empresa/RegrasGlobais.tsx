import { TELAS } from '#shared/telas'
import { CampoLongo } from '../pecas/Campo'
import { Cartao } from '../pecas/Cartao'
import type { DaFicha } from './ficha'
import { Linhas } from './Linhas'

export function RegrasGlobais({ ficha, mudar }: DaFicha) {
  return (
    <Cartao titulo="Regras para todas as Obrelas">
      <p className="nota">
        Valem para <strong>todas</strong> as Obrelas, as de hoje e as que você contratar depois.
      </p>
      <Linhas
        nome="Regra"
        itens={ficha.regras}
        mudar={(regras) => mudar({ regras })}
        novo=""
        semItens="Nenhuma regra ainda."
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
        O que só uma Obrela faz vai nas ordens permanentes dela, em <strong>{TELAS.equipe}</strong>.
      </p>
    </Cartao>
  )
}
