import { useState } from 'react'
import type { ProvedorNaTela, ResultadoDaDesconexao } from '#shared/agenda'
import { useGestos } from '../pecas/useGestos'
import { useLeitura } from '../pecas/useLeitura'

const CONTINUA_CONECTADA =
  'Não consegui apagar a autorização deste computador, e a agenda continua conectada. Tente de novo.'

export function useAgenda() {
  const leitura = useLeitura({ ler: talvim.agenda.estado, rastro: '[agenda] não consegui ler a conexão' })
  const { ocupado, fazer } = useGestos()
  const [erro, setErro] = useState('')
  const [recado, setRecado] = useState('')

  const conectar = ({ id }: ProvedorNaTela) =>
    fazer('conectar', 'Não consegui conectar a agenda. Tente de novo.', async () => {
      setErro('')
      setRecado('')
      const resposta = await talvim.agenda.conectar(id)
      if (!resposta.ok) return setErro(resposta.motivo)
      const { conta } = resposta
      leitura.trocar({ situacao: 'conectada', conta })
      setRecado(`${conta.nomeDoProvedor} de ${conta.email} conectado.`)
    })

  const desconectar = () =>
    fazer('desconectar', 'Não consegui desconectar a agenda. Tente de novo.', async () => {
      setErro('')
      const resultado = await talvim.agenda.desconectar()
      if (resultado.cancelado) return
      setRecado('')
      const estado = await leitura.reler()
      if (estado?.situacao === 'conectada') setErro(CONTINUA_CONECTADA)
      else setRecado(recadoDaDesconexao(resultado))
    })

  return { leitura, ocupado, erro, recado, conectar, desconectar }
}

function recadoDaDesconexao({ revogado, ondeRevogar }: ResultadoDaDesconexao): string {
  if (revogado) return 'Agenda desconectada e acesso removido na sua conta.'
  const onde = ondeRevogar ?? 'as permissões de aplicativos da sua conta'
  return `Agenda desconectada neste computador. Para remover também a autorização na sua conta, acesse ${onde}.`
}
