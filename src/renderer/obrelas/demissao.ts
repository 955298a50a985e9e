import { TELAS } from '#shared/telas'

const O_QUE_A_DEMISSAO_FAZ = [
  'Ela sai da sua equipe agora e para de trabalhar: não atende mensagem, não responde a ninguém e não executa mais nenhuma tarefa.',
  `Fica salvo neste computador: a conversa de vocês no ${TELAS.obreleiro} (inclusive o que você escreveu), o que ela lembra, as ordens permanentes que você deu e os relatórios do que ela fez. Contratando de novo no ${TELAS.book}, ela volta com tudo isso.`,
  'Sai com ela: o texto dos áudios e os documentos que você mandou para ela pelo WhatsApp (a conversa continua mostrando que eles existiram).',
  'Isso não apaga mensagem no WhatsApp de ninguém.',
].join('\n\n')

export const confirmarDemissao = (nome: string): Promise<boolean> =>
  talvim.ui.confirmar(`Demitir ${nome}?`, O_QUE_A_DEMISSAO_FAZ)
