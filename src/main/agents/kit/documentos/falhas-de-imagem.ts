import type { MotivoDaImagem } from '#main/integrations/imagens'

/** Só a falha passageira convida a pedir de novo. */
const FRASES: Record<MotivoDaImagem, (oQue: string) => string> = {
  'sem-provedor': (oQue) =>
    `Não consegui ${oQue}: o serviço de imagem está indisponível no servidor. Avise o gestor.`,
  recusada: () =>
    'O serviço não gerou a imagem para este pedido — costuma ser o conteúdo pedido, não uma falha técnica. **Não adianta repetir igual**: descreva de outro jeito, ou pergunte ao gestor o que ele quer no lugar.',
  'imagem-desligada': (oQue) =>
    `Não consegui ${oQue}: a geração de imagens está desligada nesta conta. NÃO tente de novo. Diga isso ao gestor; uma peça só com texto, cores e logo ainda sai por montar_arte.`,
  cota: (oQue) =>
    `Não consegui ${oQue}: a cota de uso desta conta acabou. NÃO tente de novo. Diga ao gestor que só sai outra imagem quando a cota for renovada.`,
  teto: (oQue) =>
    `Não consegui ${oQue}: esta conta já gerou todas as imagens do período. NÃO tente de novo. Diga isso ao gestor; uma peça só com texto, cores e logo ainda sai por montar_arte.`,
  falhou: (oQue) =>
    `Não consegui ${oQue} agora (falha no serviço). Diga isso ao gestor; ele pode pedir de novo em seguida.`,
}

export const frasePorFalhaDeImagem = (motivo: MotivoDaImagem, ehEdicao: boolean): string =>
  FRASES[motivo](ehEdicao ? 'editar a imagem' : 'criar a imagem')
