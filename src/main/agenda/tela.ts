import { confirmar } from '#main/tela/confirmacao'
import type { ResultadoDaDesconexao } from '#shared/agenda'
import type { Atendentes } from '#shared/canais'
import { conectarAgenda, contaConectada, desconectarAgenda, estadoDaAgenda } from './agenda'

export const canaisDaAgenda = {
  'agenda:estado': estadoDaAgenda,
  'agenda:conectar': conectarAgenda,
  'agenda:desconectar': desconectarPelaTela,
} satisfies Atendentes

async function desconectarPelaTela(): Promise<ResultadoDaDesconexao> {
  const sim = await confirmar('Desconectar', {
    tipo: 'aviso',
    titulo: 'Desconectar agenda',
    mensagem: `Desconectar ${contaConectada()?.email ?? 'esta conta'}?`,
    detalhe: 'As Obrelas param de ver e mexer na sua agenda na hora.\n\nNenhum compromisso é apagado.',
  })
  return sim ? desconectarAgenda() : { ok: true, revogado: false, cancelado: true }
}
