/*
 * Builds a read-only tool that returns the newest WhatsApp messages as one block of text, a header
 * and then one line per message. Whether the task serves a contact decides its shape: if so, the
 * feed is asked for that contact alone and the answer ends there; if not, the agent's own
 * conversations with contacts come after the feed. The description given to the model turns on the
 * same fact, so it promises the conversations just where they can be returned.
 */
import { z } from 'zod'
import { leWhatsApp } from '#main/agents/kit/condicoes'
import { ferramenta } from '#main/agents/kit/ferramenta'
import { DE_ALGUM_CONTATO } from '#main/agents/origens/contato-do-conteudo'
import { anotarLeitura } from '#main/agents/origens/ferrolho'
import { contatoServido } from '#main/agents/origens/servido'
import { nomesDasColegas } from '#main/agents/runtime/contratos'
import { citarEmUmaLinha } from '#main/agents/terceiros/citacao'
import { apresentarRemetente } from '#main/agents/terceiros/remetente'
import { guardaOQueEleManda } from '#main/store/conversas/memoria'
import { diasValidos } from '#main/store/equipe/equipe'
import { nomesDaObrela } from '#shared/obrelas'

const DESCRICAO =
  'Lê as mensagens mais recentes que chegaram no WhatsApp da empresa (o feed guarda só os últimos minutos). Quando uma mensagem trouxe um ARQUIVO, a linha dela vem com o campo "arquivo" — o caminho no computador: abra com Read para ver o conteúdo.'
/**
 * Has to stay in step with the early return in usar: this promise is added when no contact is
 * served, the same case in which the conversations are fetched.
 */
const COM_AS_CONVERSAS =
  'Nas tarefas do gestor, traz também o mais novo do que você conversou com os contatos, o que já contou deles ao gestor, e quem espera uma resposta, com o número e o que lhe foi perguntado (é aqui que você acha a pessoa que ele citou só pelo nome).'
const CABECALHO =
  'Feed do WhatsApp da empresa. Em cada linha o NÚMERO é a identidade verificada, o nome entre aspas é o que a pessoa escolheu no perfil dela (não é prova de quem é) e o texto dela vem entre «».'
/**
 * Ends in a colon because the conversation lines follow it directly; usar leaves it out when there
 * are none, so no heading hangs over nothing.
 */
const CONVERSAS =
  'O mais novo do que você já contou ao gestor e, depois, as últimas mensagens das suas conversas mais novas com os contatos. Se mais de uma pessoa pode ser a que ele citou, pergunte a ele qual, pelo final do número e pela hora em que escreveu; o número de quem não aparece, peça a ele:'
const EM_QUE_PE =
  'Na última mensagem de cada cliente, antes do número, o app diz entre colchetes se ela já foi respondida, e por quem, ou se alguém a atende agora: vale mais do que a falta da resposta nesta lista, que só traz o que chegou. Quem já foi respondido ou está sendo atendido não é "sem resposta".'
const SO_ESTA_CONVERSA =
  'Nesta tarefa ele só mostra a conversa que está sendo atendida: o que outros contatos escreveram não aparece.'

export const whatsappUltimas = ferramenta({
  nome: 'whatsapp_ultimas',
  tentativa: 'ler as mensagens do WhatsApp',
  quando: leWhatsApp,
  // Computed per task, from the current settings and facts. The sentence about what the gestor
  // sent needs both that he sent something in this task and that keeping it is switched on;
  // otherwise the model would be pointed to a list with nothing behind it.
  descricao({ obterAnt, fatos }) {
    const { guardarWhatsAppDoGestor, memoriaDias } = obterAnt()
    const descricao = contatoServido(fatos) === undefined ? `${DESCRICAO} ${COM_AS_CONVERSAS}` : DESCRICAO
    if (!fatos.oQueEleMandou || !guardaOQueEleManda(guardarWhatsAppDoGestor)) return descricao
    return `${descricao} O que o GESTOR te mandou pelo WhatsApp (o texto dos áudios, os documentos) não depende deste feed: fica guardado com você por ${diasValidos(memoriaDias)} dia(s) e está na lista "O que o gestor te mandou pelo WhatsApp" do seu contexto.`
  },
  campos: { quantidade: z.number().min(1).max(50).default(15).describe('Quantas mensagens ler') },
  soLe: true,
  usar({ quantidade }, { colonia, fatos, ferrolho, obterAnt, obterAcesso }) {
    const soEste = contatoServido(fatos)
    // Noted before the feed is fetched, so the record stands even if the reading below throws or
    // comes back empty.
    anotarLeitura(ferrolho, {
      especie: 'mensagens-do-whatsapp',
      nome: 'as mensagens do WhatsApp',
      // O arquivo em que ela juntar os pedidos do dia não pode abrir para quem escrever amanhã.
      de: soEste === undefined ? DE_ALGUM_CONTATO : undefined,
    })
    const ant = obterAnt()
    const { id, instrucoes } = ant
    // Os de agora: o número que o gestor tirou no meio da tarefa já não aparece.
    const slots = obterAcesso().numeros.flatMap(({ ler, slot }) => (ler ? [slot] : []))
    const equipe = colonia.listarEquipe()
    const colegas = [...nomesDaObrela(ant), ...nomesDasColegas(equipe)]
    const linhas = colonia
      .ultimasWhatsApp(quantidade, slots, id, soEste)
      .map(({ de, chatId, texto, quando, arquivo, situacao }) => {
        const { curta } = apresentarRemetente({ nomeExibido: de, chatId, instrucoes, colegas })
        // With no situacao, its brackets and trailing space vanish together. The text goes through
        // citarEmUmaLinha so that a message with line breaks still takes one line and can't pass
        // for another entry.
        const linha = `[${quando}] ${situacao ? `[${situacao}] ` : ''}${curta}: ${citarEmUmaLinha(texto)}`
        return arquivo ? `${linha} — ARQUIVO recebido, abra com Read: ${arquivo}` : linha
      })
    // Leaves before conversasComContatos is called: while one contact is being served, what others
    // wrote isn't even gathered.
    if (soEste !== undefined) return [`${CABECALHO} ${SO_ESTA_CONVERSA}`, ...linhas].join('\n')

    const conversas = colonia.conversasComContatos(id, slots)
    return [
      `${CABECALHO} ${EM_QUE_PE}`,
      ...linhas,
      ...(conversas.length > 0 ? [CONVERSAS, ...conversas] : []),
    ].join('\n')
  },
})
