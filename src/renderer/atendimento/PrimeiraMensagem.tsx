import { useRef } from 'react'
import { TETO_CARACTERES_FRASE } from '#shared/atendimento'
import { TELAS } from '#shared/telas'
import { CampoLongo } from '../pecas/Campo'
import { Cartao } from '../pecas/Cartao'
import type { DoRoteiro } from './roteiro'

const AVISO_LGPD_PADRAO =
  'Este atendimento é feito por um assistente digital e o que você escrever aqui fica registrado para atender seu pedido. Se preferir falar com uma pessoa, escreva "atendente".'
const SEM_SAUDACAO = 'Vazia, o cliente lê uma saudação pronta, com o nome da Obrela e o da sua empresa.'
const MARCAS = `No lugar de {obrela}, o cliente lê o nome de quem atende; no de {empresa}, o nome que está em ${TELAS.empresa} ou, sem ele, "nossa empresa".`

export function PrimeiraMensagem({ roteiro: { saudacao, avisoLgpd }, deQualNumero, mudar }: DoRoteiro) {
  const campoDoAviso = useRef<HTMLTextAreaElement>(null)
  const aviso = avisoLgpd.trim()

  // O botão apertado se desliga ou some: o foco não pode ir com ele.
  function trocarAviso(novo: string): void {
    campoDoAviso.current?.focus()
    mudar({ avisoLgpd: novo })
  }
  return (
    <Cartao titulo="Primeira mensagem" etiqueta={deQualNumero}>
      <CampoLongo
        rotulo="Saudação"
        rows={2}
        placeholder="Ex.: Olá! Aqui é o atendimento da (sua empresa). Como posso ajudar?"
        dica={saudacao.trim() ? MARCAS : SEM_SAUDACAO}
        valor={saudacao}
        teto={TETO_CARACTERES_FRASE}
        mudar={(nova) => mudar({ saudacao: nova })}
      />
      <div className="atendimento-grupo">
        <CampoLongo
          ref={campoDoAviso}
          rotulo="Aviso de coleta de dados"
          etiqueta="LGPD"
          rows={3}
          placeholder="Vazio = o cliente não recebe aviso nenhum."
          valor={avisoLgpd}
          teto={TETO_CARACTERES_FRASE}
          mudar={(novo) => mudar({ avisoLgpd: novo })}
        />
        <div className="botoes">
          <button
            type="button"
            className="botao"
            disabled={aviso === AVISO_LGPD_PADRAO}
            onClick={() => trocarAviso(AVISO_LGPD_PADRAO)}
          >
            Usar o texto padrão
          </button>
          {aviso && (
            <button type="button" className="link" onClick={() => trocarAviso('')}>
              Não avisar
            </button>
          )}
        </div>
        {!aviso && (
          <p className="nota aviso">
            Sem aviso, o cliente não sabe que fala com um assistente digital nem que a conversa fica
            registrada. A lei de proteção de dados (LGPD) pede que ele saiba.
          </p>
        )}
      </div>
    </Cartao>
  )
}
