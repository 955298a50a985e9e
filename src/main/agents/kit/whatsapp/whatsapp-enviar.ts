import { z } from 'zod'
import { enviaNoWhatsApp } from '#main/agents/kit/condicoes'
import { porQueNaoPedirOutra } from '#main/agents/kit/equipe/recados-da-tarefa'
import { ferramenta } from '#main/agents/kit/ferramenta'
import { chatDaExecucao, contatoServido } from '#main/agents/origens/servido'
import { destinoConfirmado } from '#main/base/destinatario'
import { semFalhar } from '#main/base/erros'
import { comUmaPessoa } from './passar-para-humano'
import { destinatarioDe } from './quem-recebe'
import { textoEsperaPorEle, textoPresoNoFerrolho } from './recusas-do-ferrolho'
import {
  anotarSemConfirmacao,
  deixarParaEle,
  envioDaExecucao,
  podeSerCartao,
  porQueNaoRepetir,
  recusarBarrado,
  recusarPorqueNaoSaiu,
  recusarPreso,
  tentarEnvio,
} from './registro-do-envio'
import { enviarTexto } from './saida'
import { textoSoComEle } from './so-com-ele'

const PARA_QUALQUER_UM =
  'Envia uma mensagem pelo WhatsApp da empresa. Use o chatId que veio junto da mensagem (ex.: 554199990000@c.us) ou só o número.'
const SO_QUEM_ELE_ESCREVEU =
  'Nesta tarefa só recebem esta conversa, o gestor e os números e grupos que ele mesmo escreveu nas suas ordens ou na ficha da empresa; para outra pessoa, use avisar_gestor.'

/** Uma colega passou a conversa enquanto esta resposta era escrita. */
const PASSOU_NO_MEIO =
  ' ATENÇÃO: esta conversa acabou de passar para uma pessoa da empresa, e o que ele responder já não chega a você. Se você lhe perguntou algo, ou se falta uma parte do que ele pediu, conte ao gestor com avisar_gestor.'

export const whatsappEnviar = ferramenta({
  nome: 'whatsapp_enviar',
  quando: enviaNoWhatsApp,
  descricao: ({ fatos }) =>
    contatoServido(fatos) === undefined ? PARA_QUALQUER_UM : `${PARA_QUALQUER_UM} ${SO_QUEM_ELE_ESCREVEU}`,
  campos: {
    para: z
      .string()
      .describe(
        'chatId exato do feed (…@c.us / …@g.us), o número 5541999990000 ou, de um grupo, o nome inteiro dele',
      ),
    texto: z.string().describe('A mensagem a enviar'),
  },
  async usar({ para: escrito, texto }, execucao) {
    const { ferrolho, fatos, ganchos } = execucao
    const achado = await destinatarioDe(escrito, execucao)
    if (typeof achado === 'string') return achado
    const { para } = achado
    const tentativa = { para, conteudo: texto }
    const repetida = porQueNaoRepetir(tentativa, execucao)
    if (repetida) return repetida

    const destinatario = { ...achado, soComEle: await textoSoComEle(tentativa, execucao) }
    const envio = envioDaExecucao(destinatario, execucao)
    const saida = await tentarEnvio(tentativa, () => enviarTexto(envio, texto), execucao)
    const presa = () => {
      const demais = destinoConfirmado(chatDaExecucao(fatos), para) && porQueNaoPedirOutra(execucao, true)
      if (demais) return recusarPreso(para, 'trava de saída', demais, execucao)
      deixarParaEle(para, { tipo: 'texto', texto }, execucao)
      return podeSerCartao(para, execucao)
        ? textoEsperaPorEle(fatos)
        : recusarPreso(para, 'trava de saída', textoPresoNoFerrolho(ferrolho, fatos), execucao)
    }
    switch (saida.desfecho) {
      case 'barrado':
        return recusarBarrado(saida, presa, execucao)
      case 'falhou':
        return recusarPorqueNaoSaiu(saida.erro, `Não consegui enviar: ${saida.erro}`, execucao)
      case 'nao-confirmado':
        return anotarSemConfirmacao(tentativa, execucao)
      case 'enviado':
        semFalhar(
          () => ganchos.aoEnviarWhatsApp?.(para, texto, ferrolho),
          '[whatsapp] não consegui registrar o envio na memória dela:',
        )
        return `Mensagem enviada para ${para}.${comUmaPessoa(para, execucao) ? PASSOU_NO_MEIO : ''}`
    }
  },
})
