import { z } from 'zod'
import { escreveAAlguem } from '#main/agents/kit/condicoes'
import { deixarRecado } from '#main/agents/kit/equipe/avisar-gestor'
import { porQueNaoPedirOutra, soNoComputador } from '#main/agents/kit/equipe/recados-da-tarefa'
import { ferramenta, lembrancaDaExecucao } from '#main/agents/kit/ferramenta'
import { chatDaExecucao, contatoServido } from '#main/agents/origens/servido'
import { comoSeLe } from '#main/agents/terceiros/como-se-le'
import { destinoConfirmado, destinoDeEnvio } from '#main/base/destinatario'
import { semFalhar } from '#main/base/erros'
import { citar } from '#main/integrations/formato-do-whatsapp'
import { ehAConversaDoGestor } from '#main/whatsapp/celular-dele'
import { TELAS } from '#shared/telas'
import { comUmaPessoa } from './passar-para-humano'
import { A_QUAL_RESPONDE, destinatarioDe } from './quem-recebe'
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
import { comoSaiOTexto } from './so-com-ele'

const DESCRICAO =
  'Envia uma mensagem pelo WhatsApp da empresa. Use o chatId que veio junto da mensagem (ex.: 554199990000@c.us) ou só o número.'

const SO_AVISA =
  'true quando o texto não pergunta nem pede nada a quem o recebe: um "ok" dele encerra a conversa. Sem isto, um "ok" é uma resposta ao gestor'

/** Uma colega passou a conversa enquanto esta resposta era escrita. */
const PASSOU_NO_MEIO =
  ' ATENÇÃO: esta conversa acabou de passar para uma pessoa da empresa, e o que ele responder já não chega a você. Se você lhe perguntou algo, ou se falta uma parte do que ele pediu, conte ao gestor com avisar_gestor.'

/** As que nada dizem empurrariam para longe a primeira, que diz de onde o aviso veio. */
const semLinhasVazias = (texto: string): string =>
  comoSeLe(texto)
    .split('\n')
    .filter((linha) => /[\p{L}\p{N}\p{S}]/u.test(linha))
    .join('\n')

const QUIS_ESCREVER_A_ELE = 'Não foi ao seu WhatsApp'
const FICOU_NO_RECADO = `Isto NÃO foi ao celular do gestor, e não é erro seu: ficou em um recado seu, no ${TELAS.obreleiro}, no computador dele. Não mande de novo, e não diga a ninguém que ele já leu.`

const NAO_ACHEI_A_QUEM = 'Não achei a quem escrever'
const naoAcheiOGrupo = (escrito: string, texto: string): string =>
  `Quis escrever isto a "${escrito}", e nos números da empresa não há um grupo com esse nome, ou há mais de um:\n${citar(texto)}`
/** A mesma frase para o grupo que existe e para o que não existe. */
const ouEUmaPessoa = (escrito: string): string =>
  destinoDeEnvio(escrito) ? '' : ` Se "${escrito}" é uma pessoa, chame de novo com o número dela.`

const deixados = lembrancaDaExecucao(() => new Set<string>())

export const whatsappEnviar = ferramenta({
  nome: 'whatsapp_enviar',
  tentativa: 'mandar uma mensagem pelo WhatsApp',
  quando: escreveAAlguem,
  descricao: DESCRICAO,
  campos: ({ fatos }) => ({
    para: z
      .string()
      .describe(
        'chatId exato do feed (…@c.us / …@g.us), o número 5541999990000 ou, de um grupo, o nome inteiro dele',
      ),
    texto: z.string().describe('A mensagem a enviar'),
    ...(contatoServido(fatos) === undefined && {
      responde: z.string().optional().describe(A_QUAL_RESPONDE),
      so_avisa: z.boolean().optional().describe(SO_AVISA),
    }),
  }),
  async usar({ para: escrito, texto: dela, responde, so_avisa = false }, execucao) {
    const { ferrolho, fatos, ganchos } = execucao
    const cliente = contatoServido(fatos)
    const achado = await destinatarioDe(escrito, execucao, responde)
    if (typeof achado === 'string') return achado
    const { para, slot } = achado
    const sobre = { responde: achado.responde, ...(cliente === undefined && { soAvisa: so_avisa }) }
    const como = comoSaiOTexto(para, execucao)
    const texto = como.aviso ? `${como.aviso}\n${citar(semLinhasVazias(dela))}` : dela
    const tentativa = { para, conteudo: texto }
    const repetida = porQueNaoRepetir(tentativa, execucao)
    if (repetida) return repetida

    const envio = envioDaExecucao(achado, como, execucao)
    const saida = await tentarEnvio(tentativa, () => enviarTexto(envio, texto), execucao)
    // De outra conversa, quem atende um cliente só ouve que a mensagem saiu, ou que espera o gestor.
    const deOutro = cliente !== undefined && !destinoConfirmado(chatDaExecucao(fatos), para)
    const presa = () => {
      // Ele não precisa de um cartão para ler o que um cliente disse.
      if (cliente !== undefined && ehAConversaDoGestor(para))
        return deixarRecado(QUIS_ESCREVER_A_ELE, dela, execucao) ?? FICOU_NO_RECADO
      const ondeEleLe = soNoComputador(execucao)
      // O mesmo aviso para muitas pessoas é um cartão só.
      const demais =
        !deixados(execucao).has(texto) &&
        (porQueNaoPedirOutra(execucao, true) ??
          (para ? null : deixarRecado(NAO_ACHEI_A_QUEM, naoAcheiOGrupo(escrito, dela), execucao)))
      if (demais) return recusarPreso(para, 'trava de saída', demais, execucao)
      deixados(execucao).add(texto)
      if (para) deixarParaEle({ para, slot, ...sobre }, { tipo: 'texto', texto }, execucao)
      return podeSerCartao(para, execucao)
        ? textoEsperaPorEle(fatos) + ondeEleLe + (deOutro ? ouEUmaPessoa(escrito) : '')
        : recusarPreso(para, 'trava de saída', textoPresoNoFerrolho(ferrolho, fatos), execucao)
    }
    if (deOutro && (saida.desfecho === 'falhou' || ('por' in saida && saida.por === 'portao'))) return presa()
    switch (saida.desfecho) {
      case 'barrado':
        return recusarBarrado(saida, presa, execucao)
      case 'falhou':
        return recusarPorqueNaoSaiu(saida.erro, `Não consegui enviar: ${saida.erro}`, execucao)
      case 'nao-confirmado':
        return anotarSemConfirmacao(tentativa, execucao)
      case 'enviado':
        semFalhar(
          () => ganchos.aoEnviarWhatsApp(para, texto, slot, sobre),
          '[whatsapp] não consegui registrar o envio na memória dela:',
        )
        return `Mensagem enviada para ${para}.${!deOutro && comUmaPessoa(execucao) ? PASSOU_NO_MEIO : ''}`
    }
  },
})
