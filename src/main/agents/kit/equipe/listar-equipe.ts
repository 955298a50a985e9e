import { sempre } from '#main/agents/kit/condicoes'
import { ferramenta } from '#main/agents/kit/ferramenta'
import { contatoServido } from '#main/agents/origens/servido'
import { soQuandoElePede } from './trabalhos'

export const listarEquipe = ferramenta({
  nome: 'listar_equipe',
  tentativa: 'ver quem está na equipe',
  quando: sempre,
  descricao: 'Lista as outras Obrelas contratadas da empresa e o que cada uma faz.',
  campos: {},
  soLe: 'da-casa',
  usar(_entrada, { colonia, fatos, obterAnt }) {
    const eu = obterAnt().id
    const colegas = colonia.listarEquipe().filter(({ id }) => id !== eu)
    if (colegas.length === 0) return 'Você é a única Obrela contratada hoje.'
    // Quem escreve para a empresa não pede nada disso a ninguém.
    const trabalhos = contatoServido(fatos) === undefined ? colonia.trabalhosDaEquipe() : []
    return colegas
      .map(({ id, nome, outroNome, papel, tagline }) => {
        const quem = outroNome ? `${nome}, também chamada ${outroNome}` : nome
        const comOGestor = soQuandoElePede(trabalhos.find((uma) => uma.id === id)?.comOGestor ?? [])
        const fechada = colonia.porQueNaoChamar(eu, id)
        return [
          `- ${quem} (id: ${id}) — ${papel}: ${tagline}`,
          comOGestor.length > 0 && `  Só quando o gestor pede a ela: ${comOGestor.join('; ')}.`,
          fechada && `  Você não consegue falar com ela: ${fechada}.`,
        ]
          .filter(Boolean)
          .join('\n')
      })
      .join('\n')
  },
})
