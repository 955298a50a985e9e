import { z } from 'zod'
import { enviaNoWhatsApp, sempre } from '#main/agents/kit/condicoes'
import { type ExecucaoDasFerramentas, ferramenta } from '#main/agents/kit/ferramenta'
import { escreveuAOutros } from '#main/agents/kit/whatsapp/quem-recebe'
import { lugarDa, marcasDoRecado } from '#main/agents/origens/servido'
import { TELAS } from '#shared/telas'
import { porQueNaoDeixarOutro } from './recados-da-tarefa'

/** A única que existe em toda execução: é por ela que as recusas das outras mandam falar com ele. */
export const avisarGestor = ferramenta({
  nome: 'avisar_gestor',
  quando: sempre,
  descricao: `Manda um recado para o gestor no ${TELAS.obreleiro} (com notificação na tela dele). Use para informar algo que ele precisa saber.`,
  campos: {
    assunto: z.string().describe('Resumo curto'),
    mensagem: z.string().describe('O recado completo'),
  },
  usar({ assunto, mensagem }, execucao) {
    const demais = porQueNaoDeixarOutro(execucao)
    if (demais) return demais
    const { colonia, ferrolho, obterAnt } = execucao
    const recado = [obterAnt().id, assunto, mensagem, marcasDoRecado(ferrolho, execucao.fatos)] as const
    if (soEleSoube(execucao)) colonia.avisarGestor(...recado, ferrolho.motivo)
    else colonia.avisarGestor(...recado)
    return 'Recado entregue ao gestor.'
  },
})

/** As ordens dela podem mandar avisar outra pessoa, e o que ela leu não deixa. */
const soEleSoube = (execucao: ExecucaoDasFerramentas): boolean =>
  execucao.ferrolho.motivo !== '' &&
  lugarDa(execucao.fatos) === 'contato' &&
  enviaNoWhatsApp(execucao.fatos) &&
  !escreveuAOutros(execucao)
