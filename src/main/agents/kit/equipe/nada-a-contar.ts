import { ferramenta } from '#main/agents/kit/ferramenta'

/** Um fato, e não uma palavra no texto final: essa pode estar no que ela cita. */
export const nadaAContar = ferramenta({
  nome: 'nada_a_contar',
  tentativa: 'terminar uma tarefa sem avisar você',
  quando: ({ servido }) => servido.tipo === 'tarefa-agendada',
  descricao:
    'Termina a tarefa agendada sem que o gestor receba nada. Use quando ele só quer saber em certos dias, ou se algo acontecer, e não é o caso agora. Se algo que você precisava ver não abriu, não use: conte isso a ele na resposta.',
  campos: {},
  usar: (_, { ganchos }) =>
    ganchos.aoNaoTerOQueContar()
      ? 'Certo: ele não recebe nada desta vez. Termine com uma linha que diga por quê.'
      : 'Não vale: nenhum dos sistemas que você procurou respondeu. Conte isso a ele na resposta.',
})
