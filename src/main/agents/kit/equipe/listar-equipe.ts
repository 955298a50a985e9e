import { sempre } from '#main/agents/kit/condicoes'
import { ferramenta } from '#main/agents/kit/ferramenta'

export const listarEquipe = ferramenta({
  nome: 'listar_equipe',
  quando: sempre,
  descricao: 'Lista as outras Obrelas contratadas da empresa e o que cada uma faz.',
  campos: {},
  soLe: true,
  usar(_entrada, { colonia, obterAnt }) {
    const eu = obterAnt().id
    const colegas = colonia.listarEquipe().filter(({ id }) => id !== eu)
    if (colegas.length === 0) return 'Você é a única Obrela contratada hoje.'
    return colegas
      .map(({ id, nome, outroNome, papel, tagline }) => {
        const quem = outroNome ? `${nome}, também chamada ${outroNome}` : nome
        return `- ${quem} (id: ${id}) — ${papel}: ${tagline}`
      })
      .join('\n')
  },
})
