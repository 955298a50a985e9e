import { z } from 'zod'
import { ferramenta } from '#main/agents/kit/ferramenta'
import { gestorEstaFalando } from '#main/agents/origens/servido'

export const retirarPedido = ferramenta({
  nome: 'retirar_pedido',
  quando: ({ servido }) => gestorEstaFalando(servido),
  descricao:
    'Retira algo que VOCÊ escreveu e que ainda espera o gestor (a lista vem no começo da tarefa, com o número de cada um). Use quando ele desistir, ou quiser outro texto: retire, e chame de novo a ferramenta com o texto novo. Ela não manda nem grava nada: isso só ele faz.',
  campos: { numero: z.int().describe('O número do pedido, como está na lista') },
  usar: ({ numero }, { colonia, obterAnt }) =>
    colonia.retirarPedido?.(obterAnt().id, numero)
      ? `Retirado: o pedido nº ${numero} já não espera o gestor.`
      : `Nada mudou: entre os seus pedidos, nenhum com o nº ${numero} espera o gestor. Ele pode ter acabado de decidir.`,
})
