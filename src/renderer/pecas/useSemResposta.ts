import { useLeitura } from './useLeitura'

/** Os clientes que ninguém respondeu, pelo id da Obrela que os responderia. */
export const useSemResposta = () =>
  useLeitura({
    ler: talvim.whatsapp.semResposta,
    relerCom: talvim.on.antsChanged,
    rastro: '[clientes] não consegui ler quem ficou sem resposta',
  })
