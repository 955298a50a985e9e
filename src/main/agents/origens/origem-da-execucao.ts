/** Quem começou a execução: o gestor no app, uma mensagem do WhatsApp ou uma colega. */
export type OrigemDaExecucao = 'gestor' | 'whatsapp' | 'colega'

type Poderes = {
  /** Vale como o gestor no Talvim: configura a empresa, usa o que é só dele e manda a quem quiser. */
  comoGestor: boolean
  /** Quem pede pode ser ele, reconhecido pelo número de que escreve. */
  gestorPeloNumero: boolean
  enviaNoWhatsApp: boolean
  /** O que o gestor deu a esta Obrela pode chegar a quem pede. */
  usaOQueEleDeu: boolean
  /** As conversas dos contatos que ela alcança no feed. */
  veConversas: 'todas' | 'so-a-sua' | 'as-de-quem-chamou'
}

// Uma origem nova não compila sem a sua linha, e ninguém mais decide pelo nome dela.
export const PODERES: Record<OrigemDaExecucao, Poderes> = {
  gestor: {
    comoGestor: true,
    gestorPeloNumero: false,
    enviaNoWhatsApp: true,
    usaOQueEleDeu: true,
    veConversas: 'todas',
  },
  whatsapp: {
    comoGestor: false,
    gestorPeloNumero: true,
    enviaNoWhatsApp: true,
    usaOQueEleDeu: true,
    veConversas: 'so-a-sua',
  },
  colega: {
    comoGestor: false,
    gestorPeloNumero: false,
    enviaNoWhatsApp: false,
    usaOQueEleDeu: false,
    veConversas: 'as-de-quem-chamou',
  },
}

type QuemPede = { origem: OrigemDaExecucao; chatEhDoGestor: boolean }

/** Quem pede é o gestor, no Talvim ou pelo número dele. */
export function atendeOGestor({ origem, chatEhDoGestor }: QuemPede): boolean {
  const { comoGestor, gestorPeloNumero } = PODERES[origem]
  return comoGestor || (gestorPeloNumero && chatEhDoGestor)
}
