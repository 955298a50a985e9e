import { useLeitura } from './useLeitura'

/** Os clientes que ninguém respondeu, pelo id da Obrela que os responderia. */
export const useSemResposta = () =>
  useLeitura({
    ler: talvim.whatsapp.semResposta,
    relerCom: talvim.on.antsChanged,
    // Quem leu o menu só entra na lista quando para de escrever.
    aCada: 60_000,
    rastro: '[clientes] não consegui ler quem ficou sem resposta',
  })
