import { z } from 'zod'
import { sempre } from '#main/agents/kit/condicoes'
import { ferramenta } from '#main/agents/kit/ferramenta'
import { marcasParaOGestor } from '#main/agents/origens/ferrolho'
import { TELAS } from '#shared/telas'

/** A única que existe em toda execução: é por ela que as recusas das outras mandam falar com ele. */
export const avisarGestor = ferramenta({
  nome: 'avisar_gestor',
  quando: sempre,
  descricao: `Manda um recado para o gestor no ${TELAS.obreleiro} (com notificação na tela dele). Use para informar algo que ele precisa saber.`,
  campos: {
    assunto: z.string().describe('Resumo curto'),
    mensagem: z.string().describe('O recado completo'),
  },
  usar({ assunto, mensagem }, { colonia, ferrolho, obterAnt }) {
    colonia.avisarGestor(obterAnt().id, assunto, mensagem, marcasParaOGestor(ferrolho))
    return 'Recado entregue ao gestor.'
  },
})
