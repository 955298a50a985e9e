import { useCallback, useState } from 'react'
import type { ListaDeEntregas } from '#shared/entregas'
import { CONTROLES } from '#shared/telas'
import { useLeitura } from '../pecas/useLeitura'

const NAO_LI: ListaDeEntregas = {
  pasta: '',
  arquivos: [],
  truncado: false,
  erro: 'Não consegui ler a pasta desta conversa agora.',
}
const NAO_ABRI = 'Não consegui abrir este arquivo.'
const NAO_ABRI_AGORA = `Não consegui abrir este arquivo agora. Use "${CONTROLES.abrirPasta}" e abra por lá.`
const NAO_ABRI_A_PASTA = 'Não consegui abrir a pasta desta conversa.'

/** A gaveta com os arquivos que as Obrelas entregaram no canal. */
export function useEntregas(canal: string) {
  const [aberta, setAberta] = useState(false)
  const [erro, setErro] = useState<string>()
  const {
    valor,
    lendo,
    falhou,
    reler: carregar,
  } = useLeitura({
    ler: () => talvim.entregas.listar(canal),
    chave: canal,
    soAPedido: true,
    // Aberta, ela diria que nada foi entregue ao lado da mensagem que acabou de trazer o arquivo.
    relerCom: (reler) =>
      talvim.on.message(({ channelId, arquivos }) => channelId === canal && arquivos?.length && reler()),
    rastro: '[entregas] não consegui listar os arquivos da conversa',
  })
  const lista = falhou ? NAO_LI : valor

  const abrirArquivo = useCallback(
    async (caminho: string) => {
      setErro(undefined)
      const abertura = await talvim.entregas
        .abrir(canal, caminho)
        .catch(() => ({ ok: false, erro: NAO_ABRI_AGORA }) as const)
      if (abertura.ok) return
      setErro(abertura.erro || NAO_ABRI)
      // O clique pode ter vindo de uma mensagem, e é na gaveta que estão o motivo e "Abrir a pasta".
      setAberta(true)
      await carregar()
    },
    [canal, carregar],
  )

  async function abrirPasta(): Promise<void> {
    setErro(undefined)
    if (!(await talvim.entregas.abrirPasta(canal).catch(() => false))) setErro(NAO_ABRI_A_PASTA)
  }

  function alternar(): void {
    setAberta(!aberta)
    if (!aberta) void carregar()
  }
  const fechar = useCallback(() => setAberta(false), [])

  return { aberta, lista, lendo, erro, carregar, abrirArquivo, abrirPasta, alternar, fechar }
}

export type Entregas = ReturnType<typeof useEntregas>
