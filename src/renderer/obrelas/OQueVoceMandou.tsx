import { useId, useRef } from 'react'
import type { ItemNaTela, OQueEleMandou } from '#shared/do-gestor'
import { emDias } from '#shared/memoria'
import { CONTROLES } from '#shared/telas'
import { tamanhoCurto } from '../formatos/tamanho'
import { diaCurto } from '../formatos/tempo'
import { Botao } from '../pecas/Botao'
import { Cartao } from '../pecas/Cartao'
import { Interruptor } from '../pecas/Interruptor'
import { type GestosNoQueEleMandou, useOQueVoceMandou } from './useOQueVoceMandou'
import './o-que-voce-mandou.css'

type Props = { id: string; mandado: OQueEleMandou; reler: () => Promise<unknown> }

export function OQueVoceMandou({ id, mandado: { ligado, dias, itens }, reler }: Props) {
  const lista = useRef<HTMLDivElement>(null)
  // O botão apertado some com a linha, e o foco voltaria ao começo da tela.
  const gestos = useOQueVoceMandou(id, reler, () => lista.current?.focus({ preventScroll: true }))
  return (
    <Cartao embutido nivel={3} titulo={CONTROLES.mandadoPeloWhatsApp} etiqueta={emDias(dias)}>
      <Interruptor
        rotulo="Guardar o que eu mando pelo WhatsApp"
        ajuda={
          ligado
            ? 'o texto dos seus áudios e os seus documentos ficam com ela pelo mesmo prazo da memória'
            : 'desligado: o que você mandar daqui em diante não é guardado — o que já está aqui fica até vencer ou você apagar'
        }
        ligado={ligado}
        ocupado={gestos.ocupado}
        mudar={gestos.guardar}
      />
      <div className="mandado pouso" ref={lista} tabIndex={-1}>
        {itens.length === 0 ? (
          <p className="vazio">
            Nada guardado {emDias(dias)}. Áudio entra como texto (o som não é guardado); documento entra como
            arquivo, só para ela.
          </p>
        ) : (
          <>
            <ul className="painel-linhas">
              {itens.map((item) => (
                <Item key={item.n} item={item} gestos={gestos} />
              ))}
            </ul>
            <Botao
              className="link perigo"
              title="Apaga deste computador tudo o que você mandou para ela pelo WhatsApp."
              travado={gestos.ocupado}
              fazer={() => gestos.apagar(null)}
            >
              Apagar tudo
            </Botao>
          </>
        )}
      </div>
    </Cartao>
  )
}

function Item({ item, gestos }: { item: ItemNaTela; gestos: GestosNoQueEleMandou }) {
  const idDaLinha = useId()
  const linha = `nº ${item.n} · ${item.quando || diaCurto(item.em)} · ${rotuloDoItem(item)}`
  const aberto = gestos.aberto?.n === item.n ? gestos.aberto : undefined
  return (
    <li>
      <span id={idDaLinha} className="painel-item mandado-linha" title={linha}>
        {linha}
      </span>
      <span className="painel-acoes">
        {item.tipo === 'audio' && (
          <Botao
            className="link"
            aria-describedby={idDaLinha}
            aria-expanded={aberto !== undefined}
            travado={gestos.ocupado}
            fazer={() => gestos.alternarTexto(item.n)}
          >
            {aberto ? 'Esconder texto' : 'Ver texto'}
          </Botao>
        )}
        <Botao
          className="link perigo"
          title="Apaga deste computador. Ela deixa de alcançar na próxima tarefa."
          aria-describedby={idDaLinha}
          travado={gestos.ocupado}
          fazer={() => gestos.apagar(item.n)}
        >
          Apagar
        </Botao>
      </span>
      {aberto && (
        <p className="mandado-texto">
          {aberto.texto ?? 'Este áudio não está mais com ela (venceu ou foi apagado).'}
        </p>
      )}
    </li>
  )
}

function rotuloDoItem(item: ItemNaTela): string {
  if (item.tipo === 'audio') return item.tempo ? `🎤 áudio (${item.tempo})` : '🎤 áudio'
  return [`📎 ${item.nome}`, tamanhoCurto(item.bytes)].filter(Boolean).join(' · ')
}
