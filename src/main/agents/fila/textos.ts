const pessoasNaFrente = (quantas: number): string => (quantas === 1 ? 'há 1 pessoa' : `há ${quantas} pessoas`)

/** Uma pausa curta não tira ninguém da fila. */
export const MINUTOS_DE_PACIENCIA = 5

/** O que o contato lê enquanto espera. */
export const TEXTOS_DA_FILA = {
  entrouNaFila: (nome: string, naFrente: number): string =>
    `Oi! Aqui é a ${nome}. ${ondeEntrou(naFrente)}

Você prefere aguardar?

1 — aguardar na fila
2 — sair da fila`,
  posicaoMudou: (naFrente: number): string =>
    naFrente === 0
      ? 'Você é o próximo da fila — já falo com você.'
      : `Continuo na fila com você: agora ${pessoasNaFrente(naFrente)} na sua frente.`,
  suaVez: 'Chegou a sua vez — estou vendo o seu caso agora.',
  vaiAguardar: 'Combinado! Pode deixar essa janela aberta que eu te chamo aqui mesmo quando for a sua vez.',
  saiuDaFila:
    'Tudo bem, tirei você da fila. Quando quiser, é só me mandar uma mensagem que a gente recomeça.',
  saiuPorSilencio:
    'Como não tive retorno, tirei você da fila para não te deixar esperando à toa. Quando puder, é só me mandar uma mensagem.',
  pausa: `Precisei fazer uma pausa agora, e o seu lugar na fila está guardado. Se eu não voltar em ${MINUTOS_DE_PACIENCIA} minutos, aviso você por aqui.`,
  naoVouChamar: 'Precisei parar por aqui e não vou conseguir te chamar.',
  filaCheia:
    'A procura está bem alta agora e eu não quero te deixar numa fila longa sem previsão. Me conte em uma mensagem o que você precisa, que eu registro e nossa equipe responde assim que possível.',
}

const ondeEntrou = (naFrente: number): string =>
  naFrente === 0
    ? 'Estou terminando um atendimento e você é o próximo.'
    : `Estou em atendimento agora e ${pessoasNaFrente(naFrente)} na sua frente.`
