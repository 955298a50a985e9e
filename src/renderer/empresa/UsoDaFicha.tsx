import { type MemoriaEmpresa, TETO_TOKENS_EMPRESA } from '#shared/empresa'
import { CARACTERES_POR_TOKEN, TETO_TOKENS_MEMORIA } from '#shared/memoria'
import { numero } from '../formatos/digitos'
import { formatarQuando } from '../formatos/tempo'
import { Caixa } from '../pecas/Caixa'
import { Cartao } from '../pecas/Cartao'
import { Medidor } from '../pecas/Medidor'
import { usoDeTokens } from './ficha'

export function UsoDaFicha({ ficha, atualizadoEm }: { ficha: MemoriaEmpresa; atualizadoEm: string }) {
  const { diaADia, regras, cadastrais, total } = usoDeTokens(ficha)
  const passou = total > TETO_TOKENS_EMPRESA
  return (
    <Cartao titulo="Quanto da ficha está em uso" className="empresa-uso">
      <Medidor
        rotulo="Verba da ficha"
        usado={total}
        teto={TETO_TOKENS_EMPRESA}
        unidade="tokens"
        cheio={passou}
      />
      <p className="nota">
        dia a dia ~{numero(diaADia)} · regras ~{numero(regras)} · cadastrais ~{numero(cadastrais)}
      </p>
      {passou && (
        <Caixa tom="aviso">
          Passou da verba. O corte começa pelos <strong>dados cadastrais</strong> (CNPJ, fundação, missão,
          valores, propósito): eles servem para responder pergunta, não para decidir o trabalho. Encurte-os
          antes de mexer no tom de voz ou nas pessoas.
        </Caixa>
      )}
      <p className="nota">
        A ficha tem verba <strong>própria</strong>, separada dos {numero(TETO_TOKENS_MEMORIA)} tokens de
        memória de conversa de cada Obrela: ela quase não muda, então fica em cache e sai barata — e não
        disputa espaço com o que vocês conversaram ontem. O número é estimativa para orçar (~
        {numero(CARACTERES_POR_TOKEN)} caracteres por token); quem conta token de verdade é o servidor.
      </p>
      {atualizadoEm && <p className="nota">Ficha atualizada em {formatarQuando(atualizadoEm)}.</p>}
    </Cartao>
  )
}
