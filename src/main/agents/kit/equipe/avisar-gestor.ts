import { z } from 'zod'
import { sempre } from '#main/agents/kit/condicoes'
import { type ExecucaoDasFerramentas, ferramenta } from '#main/agents/kit/ferramenta'
import { ferrolhoLiberaPara } from '#main/agents/origens/ferrolho'
import { type ComServido, marcasDoRecado } from '#main/agents/origens/servido'
import { ehGrupo } from '#main/base/chats'
import type { Conversa } from '#main/base/conversa'
import { TELAS } from '#shared/telas'
import { porQueNaoDeixarOutro } from './recados-da-tarefa'

/** A única que existe em toda execução: é por ela que as recusas das outras mandam falar com ele. */
export const avisarGestor = ferramenta({
  nome: 'avisar_gestor',
  tentativa: 'avisar você',
  quando: sempre,
  descricao: ({ fatos }) =>
    `Manda um recado para o gestor no ${TELAS.obreleiro} (com notificação na tela dele). Use para informar algo que ele precisa saber.${clienteDa(fatos) ? ` O cliente que você atende entra na lista de quem espera resposta, em ${TELAS.equipe}, até o gestor responder a ele.` : ''}`,
  campos: ({ fatos }) => ({
    assunto: z.string().describe('Resumo curto'),
    mensagem: z.string().describe('O recado completo'),
    ...(clienteDa(fatos) && {
      clienteEspera: z
        .boolean()
        .default(true)
        .describe('false só quando este cliente já tem a resposta dele, e não espera mais nada de ninguém'),
    }),
  }),
  usar({ assunto, mensagem, clienteEspera }, execucao) {
    const demais = deixarRecado(assunto, mensagem, execucao)
    if (demais) return demais
    if (clienteEspera) deixarNaEspera(execucao, assunto)
    return 'Recado entregue ao gestor.'
  },
})

/** Responde a frase da recusa quando já foram muitos. */
export function deixarRecado(
  assunto: string,
  mensagem: string,
  execucao: ExecucaoDasFerramentas,
): string | null {
  const { colonia, ferrolho, fatos, obterAnt } = execucao
  const demais = porQueNaoDeixarOutro(execucao)
  if (!demais) colonia.avisarGestor(obterAnt().id, assunto, mensagem, marcasDoRecado(ferrolho, fatos))
  return demais
}

/** Em um grupo ninguém espera resposta, e a quem ela só acompanha, responde uma colega. */
function clienteDa({ servido }: ComServido): Conversa | undefined {
  const atende = servido.tipo === 'opcao-do-menu' || (servido.tipo === 'contato' && !servido.quemResponde)
  return atende && !ehGrupo(servido.chatId) ? { chatId: servido.chatId, slot: servido.slot } : undefined
}

/** As Obrelas leem esta lista sem o que prendia quem escreveu o assunto: o que ele não ouviria fica só no recado. */
export function deixarNaEspera(
  { fatos, ferrolho, colonia, ganchos, obterAnt }: ExecucaoDasFerramentas,
  assunto: string,
): void {
  const cliente = clienteDa(fatos)
  if (!cliente) return
  const livre = ferrolhoLiberaPara(ferrolho, cliente.chatId)
  colonia.deixarEsperandoOGestor(obterAnt().id, cliente, livre ? assunto : '', ganchos.leuAte)
}
