import { z } from 'zod'
import { ferramenta } from '#main/agents/kit/ferramenta'
import { anotarLeitura, leiturasDoQueDisse } from '#main/agents/origens/ferrolho'
import { gestorEstaFalando } from '#main/agents/origens/servido'
import { citarOQueElaDisse } from '#main/agents/terceiros/citacao'
import { quandoCurto } from '#main/base/tempo'

export const relerOQueEuDisse = ferramenta({
  nome: 'reler_o_que_eu_disse',
  tentativa: 'reler o que ela tinha dito',
  quando: ({ servido }) => gestorEstaFalando(servido),
  descricao:
    'Devolve, inteiro, algo que VOCÊ disse ao gestor, com os arquivos que entregou junto. Depois dela vale o mesmo que depois de ler aquilo de que você tirou a resposta.',
  campos: { codigo: z.string().describe('O que está depois de "reler:", no começo da tarefa') },
  soLe: 'da-casa',
  async usar({ codigo }, { ferrolho, ganchos }) {
    const dita = await ganchos.acharOQueElaDisse?.(codigo.trim())
    if (!dita)
      return `Não reli nada: com o código ${codigo} não há o que você possa reler, ou ele apagou aquilo. Diga a ele que já não tem o que disse, e pergunte só o que falta.`
    for (const leitura of leiturasDoQueDisse(dita) ?? []) anotarLeitura(ferrolho, leitura)
    const entregues = (dita.arquivos ?? []).map(({ caminho }) => `Arquivo que entreguei: ${caminho}`)
    return citarOQueElaDisse([dita.text, ...entregues].join('\n'), quandoCurto(dita.createdAt, Date.now()))
  },
})
