import { z } from 'zod'
import { sempre } from '#main/agents/kit/condicoes'
import { type ExecucaoDasFerramentas, ferramenta } from '#main/agents/kit/ferramenta'
import { ferrolhoLiberaPara } from '#main/agents/origens/ferrolho'
import { type ComServido, marcasDoRecado } from '#main/agents/origens/servido'
import { TELAS } from '#shared/telas'
import { porQueNaoDeixarOutro } from './recados-da-tarefa'

const ENTREGUE = `Recado entregue ao gestor. Ele o lê no ${TELAS.obreleiro}, no computador: ao celular dele, isto não vai.`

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
        .describe('false só quando quem escreveu já tem a resposta, ou não espera nada de ninguém'),
    }),
  }),
  usar({ assunto, mensagem, clienteEspera }, execucao) {
    return deixarRecado(assunto, mensagem, execucao, clienteEspera) ?? ENTREGUE
  },
})

/** Responde a frase da recusa quando já foram muitos. */
export function deixarRecado(
  assunto: string,
  mensagem: string,
  execucao: ExecucaoDasFerramentas,
  clienteEspera = false,
): string | null {
  const demais = porQueNaoDeixarOutro(execucao)
  if (demais) return demais
  const { colonia, ferrolho, fatos, obterAnt } = execucao
  const espera = clienteEspera ? deixarNaEspera(execucao, assunto) : undefined
  colonia.avisarGestor(obterAnt().id, assunto, mensagem, { ...marcasDoRecado(ferrolho, fatos), espera })
  return null
}

/** A quem ela só acompanha, responde uma colega. */
function clienteDa({ servido }: ComServido) {
  if (servido.tipo === 'opcao-do-menu' || servido.tipo === 'chamada-no-grupo') return servido
  return servido.tipo === 'contato' && !servido.quemResponde ? servido : undefined
}

/** Responde o id da espera. As Obrelas leem esta lista sem o que prendia quem escreveu o assunto: isso fica só no recado. */
export function deixarNaEspera(
  { fatos, ferrolho, colonia, ganchos, obterAnt }: ExecucaoDasFerramentas,
  assunto: string,
): string | undefined {
  const cliente = clienteDa(fatos)
  if (!cliente) return undefined
  const livre = ferrolhoLiberaPara(ferrolho, cliente.chatId)
  return colonia.deixarEsperandoOGestor(obterAnt().id, cliente, livre ? assunto : '', ganchos.leuAte)
}
