import { perguntar } from '#main/plataforma/perguntas'
import { win } from '#main/tela/janela-principal'
import type { ResultadoDaDesconexao } from '#shared/agenda'
import type { Atendentes } from '#shared/canais'
import { conectarAgenda, contaConectada, desconectarAgenda, estadoDaAgenda } from './agenda'

export const canaisDaAgenda = {
  'agenda:estado': estadoDaAgenda,
  'agenda:conectar': conectarAgenda,
  'agenda:desconectar': desconectarPelaTela,
} satisfies Atendentes

async function desconectarPelaTela(): Promise<ResultadoDaDesconexao> {
  const escolha = await perguntar({
    tipo: 'aviso',
    titulo: 'Desconectar agenda',
    mensagem: `Desconectar ${contaConectada()?.email ?? 'esta conta'}?`,
    detalhe: 'As Obrelas param de ver e mexer na sua agenda na hora.\n\nNenhum compromisso é apagado.',
    botoes: ['Desconectar', 'Cancelar'],
    padrao: 1,
    cancelar: 1,
    dona: win,
  })
  return escolha === 0 ? desconectarAgenda() : { ok: true, revogado: false, cancelado: true }
}
