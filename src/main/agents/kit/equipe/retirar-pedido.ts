import { z } from 'zod'
import { ferramenta } from '#main/agents/kit/ferramenta'
import { oQueDizia } from '#main/agents/memoria/o-que-espera'
import { gestorEstaFalando, pessoaAtendida } from '#main/agents/origens/servido'

export const retirarPedido = ferramenta({
  nome: 'retirar_pedido',
  tentativa: 'retirar o que esperava por você',
  quando: (fatos) => gestorEstaFalando(fatos.servido) || pessoaAtendida(fatos) !== undefined,
  descricao:
    'Retira algo que VOCÊ escreveu e que ainda espera o gestor (a lista vem no começo da tarefa, com o código de cada um). Use quando já não serve: ele desistiu ou quer outro texto, ou quem você atende escreveu algo que muda a resposta. Retire, e chame de novo a ferramenta com o texto novo. Ela não manda nem grava nada: isso só ele faz.',
  campos: { pedido: z.string().describe('O código do pedido, como está entre colchetes na lista') },
  usar({ pedido }, { colonia, fatos, ferrolho, obterAnt }) {
    const retirado = colonia.retirarPedido(obterAnt().id, pedido, pessoaAtendida(fatos))
    if (!retirado)
      return `Nada mudou: na sua lista, nenhum pedido ${pedido} espera o gestor. Ele pode ter acabado de decidir.`
    const dizia = oQueDizia(retirado, fatos.servido, ferrolho)
    return `Retirado: o pedido ${pedido} já não espera o gestor.${dizia && ` Ele dizia: ${dizia}`}`
  },
})
