import { aindaEspera, type OQueEspera } from '#shared/decisoes'
import { type Ant, nomeDaObrela } from '#shared/obrelas'
import { CAMINHOS, TELAS } from '#shared/telas'

const O_QUE_A_DEMISSAO_FAZ = [
  'Ela sai da sua equipe agora e para de trabalhar: não atende mensagem, não responde a ninguém e não executa mais nenhuma tarefa.',
  `Fica salvo neste computador: a conversa de vocês no ${TELAS.obreleiro} (inclusive o que você escreveu), o que ela lembra, as ordens permanentes que você deu e os relatórios do que ela fez. Contratando de novo no ${TELAS.book}, ela volta com tudo isso.`,
  'Sai com ela: o texto dos áudios e os documentos que você mandou para ela pelo WhatsApp (a conversa continua mostrando que eles existiram).',
  'Isso não apaga mensagem no WhatsApp de ninguém.',
]
const O_MENU_PARA = `O menu de atendimento para de responder aos clientes, porque é ela que o assina. Para ele continuar, escolha antes outra Obrela em "Quem atende", em ${CAMINHOS.atendimento}.`

const SEM_ELA = {
  tudo: `Depois disto, ninguém da sua equipe responde aos clientes que ela atende, e quem escrever fica sem resposta. Para isso não acontecer, prepare outra antes, em ${TELAS.equipe}.`,
  'o-que-era-so-dela': `Quem continua na equipe só responde aos clientes o que as próprias ordens mandam. O que só ela responde, escreva antes nas ordens de outra, em ${TELAS.equipe}, ou ficará sem resposta.`,
}

/** O que os clientes perdem com a saída dela. */
export type FaltaAosClientes = { assinaOMenu: boolean; semEla: keyof typeof SEM_ELA | undefined }

export async function confirmarDemissao(
  ant: Ant,
  { assinaOMenu, semEla }: FaltaAosClientes,
): Promise<boolean> {
  const [agora, ...resto] = O_QUE_A_DEMISSAO_FAZ
  const marcadas = await talvim.chat.marcadas(ant.id)
  const detalhe = [
    agora,
    ...oQueNaoVaiSair(marcadas.flatMap(({ decisao }) => (aindaEspera(decisao) ? decisao.oQue.tipo : []))),
    ...(assinaOMenu ? [O_MENU_PARA] : []),
    ...(semEla ? [SEM_ELA[semEla]] : []),
    ...resto,
  ]
  return talvim.ui.confirmar(`Demitir ${nomeDaObrela(ant)}?`, detalhe.join('\n\n'))
}

/** Os cartões somem com a conversa dela. */
function oQueNaoVaiSair(esperam: OQueEspera['tipo'][]): string[] {
  const ordens = esperam.filter((tipo) => tipo === 'ordem').length
  const mensagens = esperam.length - ordens
  return [
    mensagens === 1 && '1 mensagem espera o seu sim e não vai sair.',
    mensagens > 1 && `${mensagens} mensagens esperam o seu sim e não vão sair.`,
    ordens === 1 && '1 ordem permanente espera o seu sim e não vai ser gravada.',
    ordens > 1 && `${ordens} ordens permanentes esperam o seu sim e não vão ser gravadas.`,
  ].filter((frase) => frase !== false)
}
