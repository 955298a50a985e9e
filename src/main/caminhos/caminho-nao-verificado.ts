import type { NaoVerificado } from './disco'

/** "liberar" fala com o gestor; "usar", com a Obrela. */
export type UsoDoCaminho = 'liberar' | 'usar'

type Familia = 'de-rede' | 'sem-resposta' | 'sem-forma'

const FAMILIA: Record<NaoVerificado, Familia> = {
  unc: 'de-rede',
  rede: 'de-rede',
  quarentena: 'sem-resposta',
  'sem-resposta': 'sem-resposta',
  orcamento: 'sem-resposta',
  teto: 'sem-forma',
  'sem-raiz': 'sem-forma',
}

const FRASES: Record<UsoDoCaminho, Record<Familia, string>> = {
  liberar: {
    'de-rede':
      'Esta pasta está em disco de rede (unidade mapeada, tipo Z:, ou \\\\servidor\\pasta). Não libero pasta de rede: para confirmar aonde ela leva de verdade eu teria que perguntar ao servidor, e quando ele não responde o app inteiro trava — mas liberar sem confirmar deixaria a Obrela sair da pasta por um atalho (junction) sem ninguém perceber. Nada foi liberado. Escolha uma pasta no disco deste computador; se os arquivos moram no servidor, aponte uma pasta local sincronizada com ele.',
    'sem-resposta':
      'Não consegui confirmar essa pasta agora — o computador não respondeu sobre ela (costuma ser disco de rede fora do ar ou unidade lenta). Nada foi liberado. Tente de novo em alguns minutos ou escolha uma pasta no disco deste computador.',
    'sem-forma':
      'Não consegui confirmar essa pasta: o caminho tem partes demais (ou não existe de ponta a ponta), então eu paro de conferir antes do fim e não sei aonde ele leva. Nada foi liberado. Escolha uma pasta com um caminho mais curto.',
  },
  usar: {
    'de-rede':
      'Não vou usar esse caminho: ele está em disco de rede (unidade mapeada ou \\\\servidor\\...), e caminho de rede o app não confirma — sem confirmar, um atalho ali poderia me levar para fora da pasta liberada, então eu nego. Isso NÃO é falta de permissão sua nem caminho errado. Não tente variações. Siga com o que dá para fazer sem ele e use avisar_gestor dizendo que a pasta liberada está em disco de rede e que ele precisa liberar uma pasta no disco deste computador.',
    'sem-resposta':
      'Não consegui confirmar esse caminho agora: o disco não respondeu (pode ser uma pasta de rede fora do ar ou uma unidade que acabou de travar), então não vou usá-lo — dentro das pastas liberadas eu só uso caminho que consegui confirmar. Não tente variações do caminho. Siga com o que dá para fazer sem ele e, se for essencial, use avisar_gestor explicando que a pasta não respondeu.',
    'sem-forma':
      'Não usei esse caminho: ele tem partes demais (ou aponta para uma pasta que não existe), então não consegui confirmar aonde leva — e caminho não confirmado eu não uso. Escreva o caminho direto da pasta liberada, curto e sem "..", ou use procurar_arquivo para achar o arquivo pelo nome. Se ele é essencial, use avisar_gestor dizendo qual caminho você tentou.',
  },
}

export const motivoNaoVerificado = (porque: NaoVerificado, uso: UsoDoCaminho): string =>
  FRASES[uso][FAMILIA[porque]]
