import { useState } from 'react'
import { MINIMO_DA_SENHA, type MudancaRestaurada, type MudancaSalva } from '#shared/mudanca'
import { useGestos } from '../pecas/useGestos'
import { useLeitura } from '../pecas/useLeitura'

const SEM_RESPOSTA = {
  exportar: 'Não consegui salvar a mudança. Tente de novo.',
  importar: 'Não consegui terminar de restaurar a mudança. Tente de novo.',
}

export function useMudanca() {
  const tamanho = useLeitura({
    ler: talvim.mudanca.tamanho,
    rastro: '[mudanca] não consegui medir a mudança',
  })
  const { emCurso, ocupado, fazer } = useGestos()
  const [senha, setSenha] = useState('')
  const [recado, setRecado] = useState<MudancaSalva | MudancaRestaurada>()

  const pedir = (gesto: keyof typeof SEM_RESPOSTA) =>
    fazer(gesto, SEM_RESPOSTA[gesto], async () => {
      const resposta = await talvim.mudanca[gesto](senha)
      if (resposta.mensagem) setRecado(resposta)
    })

  const travado = ocupado || senha.length < MINIMO_DA_SENHA
  return { tamanho, senha, setSenha, recado, emCurso, travado, pedir }
}
