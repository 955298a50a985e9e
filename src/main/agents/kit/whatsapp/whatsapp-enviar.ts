import { z } from 'zod'
import { enviaNoWhatsApp } from '#main/agents/kit/condicoes'
import { ferramenta } from '#main/agents/kit/ferramenta'
import { semFalhar } from '#main/base/erros'
import { textoPresoNoFerrolho } from './recusas-do-ferrolho'
import {
  anotarSemConfirmacao,
  envioDaExecucao,
  porQueNaoRepetir,
  recusarEnvio,
  recusarNoPortao,
  recusarPeloGestorTrocado,
  tentarEnvio,
} from './registro-do-envio'
import { enviarTexto } from './saida'

export const whatsappEnviar = ferramenta({
  nome: 'whatsapp_enviar',
  quando: enviaNoWhatsApp,
  descricao:
    'Envia uma mensagem pelo WhatsApp da empresa. Use o chatId que veio junto da mensagem (ex.: 554199990000@c.us) ou só o número.',
  campos: {
    para: z.string().describe('chatId exato do feed (…@c.us / …@g.us) ou o número 5541999990000'),
    texto: z.string().describe('A mensagem a enviar'),
  },
  async usar({ para, texto }, execucao) {
    const { ferrolho, fatos, ganchos } = execucao
    const tentativa = { para, conteudo: texto }
    const repetida = porQueNaoRepetir(tentativa, execucao)
    if (repetida) return repetida

    const saida = await tentarEnvio(() => enviarTexto(envioDaExecucao(para, execucao), texto), execucao)
    switch (saida.desfecho) {
      case 'barrado':
        if (saida.por === 'gestor') return saida.frase
        if (saida.por === 'portao') return recusarNoPortao(saida.frase, execucao)
        if (saida.por === 'gestor-trocado') return recusarPeloGestorTrocado(execucao)
        return recusarEnvio(
          `trava de saída (${ferrolho.motivo})`,
          textoPresoNoFerrolho(ferrolho, fatos),
          execucao,
        )
      case 'falhou':
        return recusarEnvio('o WhatsApp recusou a mensagem', `Não consegui enviar: ${saida.erro}`, execucao)
      case 'nao-confirmado':
        return anotarSemConfirmacao(tentativa, execucao)
      case 'enviado':
        semFalhar(
          () => ganchos.aoEnviarWhatsApp?.(para, texto, ferrolho),
          '[whatsapp] não consegui registrar o envio na memória dela:',
        )
        return `Mensagem enviada para ${para}.`
    }
  },
})
