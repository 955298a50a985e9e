import { guardaHistoricoDeGrupo } from '#main/agents/kit/condicoes'
import { ferramenta, lembrancaDaExecucao } from '#main/agents/kit/ferramenta'
import { anotarLeitura } from '#main/agents/origens/ferrolho'
import type { GrupoDoWhatsApp } from '#main/agents/runtime/contratos'
import { limparTextoDeTerceiro } from '#main/agents/terceiros/citacao'
import type { Avisado } from '#shared/obrelas'

/** O modelo só aponta um grupo pelo número que o aplicativo deu, e o número só vale nesta execução. */
export const gruposListados = lembrancaDaExecucao((): Avisado[] => [])

export const listarGruposDoWhatsApp = ferramenta({
  nome: 'listar_grupos_do_whatsapp',
  tentativa: 'ver os grupos do WhatsApp',
  quando: guardaHistoricoDeGrupo,
  descricao:
    'Mostra os grupos de WhatsApp da empresa, numerados, dizendo quais você já guarda. Chame ANTES de guardar_historico_do_grupo: é do número desta lista que você aponta o grupo.',
  campos: {},
  soLe: 'da-casa',
  async usar(_entrada, execucao) {
    const { colonia, fatos, ferrolho } = execucao
    // Qualquer um põe o número da empresa em um grupo, e lhe dá um nome.
    anotarLeitura(ferrolho, { especie: 'de-um-estranho' })
    // Cada grupo vem com o primeiro número que está nele: um em que ela responda, se houver.
    const slots = fatos.acesso.numeros
      .filter(({ ler }) => ler)
      .sort((a, b) => Number(b.responder) - Number(a.responder))
      .map(({ slot }) => slot)
    const grupos = await colonia.listarGruposDoWhatsApp(slots)
    if (grupos.length === 0)
      return 'Não achei nenhum grupo no WhatsApp da empresa. Ou o WhatsApp não está conectado, ou este número não participa de grupo nenhum — diga isso a ele em vez de supor um nome.'

    // A segunda lista continua a primeira: os números que o modelo já viu não mudam de grupo.
    const listados = gruposListados(execucao)
    const linhas = grupos.map((grupo) => linhaDoGrupo(listados.push(grupo), grupo))
    return `Grupos do WhatsApp da empresa:
${linhas.join('\n')}

O número entre colchetes é como você aponta o grupo em guardar_historico_do_grupo. Ele é interno: não repita ao gestor, fale pelo nome do grupo.`
  },
})

/** Quem escreve o nome é gente do grupo: uma quebra nele criaria uma linha falsa. */
export const nomeParaOModelo = ({ nome }: Avisado): string => limparTextoDeTerceiro(nome, true)

function linhaDoGrupo(numero: number, grupo: GrupoDoWhatsApp): string {
  const linha = `[${numero}] ${nomeParaOModelo(grupo)}`
  if (grupo.desde === undefined) return linha
  const data = grupo.desde ? ` desde ${new Date(grupo.desde).toLocaleDateString('pt-BR')}` : ''
  return `${linha} — você já guarda este${data}`
}
