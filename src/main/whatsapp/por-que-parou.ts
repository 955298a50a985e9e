/** Nenhuma traz nome, número nem texto de quem escreveu. */
const LINHAS = {
  'slot-desconhecido': '[whatsapp] mensagem descartada: nenhum número da empresa fica no slot dela',
  repetida: '[whatsapp] mensagem descartada: ela já tinha chegado',
  'codigo-do-gestor': '[token] mensagem não entregue às Obrelas: era para a aprovação por código',
  'numero-da-empresa':
    '[whatsapp] mensagem não entregue às Obrelas: quem escreveu foi um número da própria empresa',
  'aplicativo-fechando': '[whatsapp] mensagem não entregue às Obrelas: o aplicativo está fechando',
  'com-humano': '[passe] mensagem não entregue às Obrelas: conversa com atendimento humano',
  'piloto-fora-da-lista': '[piloto] mensagem não entregue às Obrelas: fora-da-lista',
  'piloto-sem-numero': '[piloto] mensagem não entregue às Obrelas: sem-numero',
  'piloto-grupo': '[piloto] mensagem não entregue às Obrelas: grupo',
  'piloto-ilegivel': '[piloto] mensagem não entregue às Obrelas: não sei se este número está liberado',

  // Depois de uma espera.
  limpa: '[whatsapp] mensagem em espera descartada: o WhatsApp foi limpo, ou o aplicativo está fechando',
  'nao-vale-mais':
    '[gestor] mensagem em espera descartada: ela foi demitida, o WhatsApp foi limpo ou o número já não é dele',
  'passou-para-humano':
    '[passe] mensagem em espera não entregue às Obrelas: a conversa passou para uma pessoa',
  'passou-para-humano-no-menu':
    '[atendimento] mensagem em espera não foi atendida: conversa com atendimento humano',
  'menu-desligado': '[atendimento] menu desligado no meio da conversa: mensagem não atendida',
  'menu-sem-atendente': '[atendimento] mensagem em espera não foi atendida: o menu ficou sem atendente',
  'saiu-do-piloto': '[piloto] mensagem em espera não foi atendida: o número não está na lista',
  'dono-ilegivel': '[passe] mensagem em espera não foi atendida: não sei se a conversa está com uma pessoa',

  // Quem ficou com ela no lugar das ordens permanentes.
  'resposta-a-fila': '[fila] mensagem não entregue às ordens permanentes: era a resposta ao menu da fila',
  freio: '[freio] mensagem não entregue às Obrelas: o contato passou do limite por hora',
  recado: '[recado] mensagem não entregue às ordens permanentes: é o recado pedido ao cliente',
  'para-a-equipe':
    '[atendimento] mensagem deixada para a equipe: o menu não lê o que vem depois de uma resposta',
  'menu-sem-escolha': '[atendimento] mensagem ainda sem resposta: ela não escolheu nada no menu',
  'uma-pessoa-continua':
    '[whatsapp] mensagem sem resposta: ela não estava trabalhando, e quem escreveu espera por uma pessoa',
  'menu-perguntou': '[atendimento] mensagem atendida com a pergunta de uma opção do menu',
  despedida: '[whatsapp] mensagem lida e encerrada: quem a escreveu não esperava resposta',
  'menu-guiado': '[atendimento] mensagem não entregue às ordens permanentes: ficou com o menu',
  'do-gestor': '[gestor] mensagem não entregue às ordens permanentes: é do gestor, e vai a quem ele chamou',
  'respondeu-ao-aplicativo': '[decisoes] mensagem não entregue às Obrelas: ele respondeu ao aplicativo',
  'gestor-sem-obrela': '[gestor] mensagem dele sem Obrela chamada: nenhuma execução',
  'gestor-chamou-quem-nao-responde': '[gestor] mensagem dele para quem não pode responder: nenhuma execução',
  'do-historico': '[historico-grupo] mensagem não entregue às ordens permanentes: o histórico a responde',

  // Em cada Obrela.
  'outra-copia': '[whatsapp] mensagem não atendida: ela já a recebeu, ou vai receber, por outro número',
  'nao-contratada': '[whatsapp] mensagem não atendida: ela não está contratada',
  'sem-ordens': '[whatsapp] mensagem não atendida: ela não tem ordens permanentes',
  'sem-ler': '[whatsapp] mensagem não atendida: ela não pode ler este número',
  'sem-responder': '[whatsapp] mensagem não atendida: ela não pode responder neste número',
  pausada: '[whatsapp] mensagem não atendida: ela está pausada',
  'fora-do-expediente': '[whatsapp] mensagem não atendida: ela está fora do expediente',
  'chave-recusada': '[runtime] mensagem não atendida: o serviço recusou a chave da conta',
  'sem-conexao': '[runtime] mensagem não atendida: sem conexão com o serviço',
  'servico-indisponivel': '[runtime] mensagem não atendida: o serviço de IA está indisponível',
  'passou-do-tempo': '[runtime] mensagem não atendida: a execução passou do tempo',
  'execucao-falhou': '[runtime] mensagem não atendida: a execução falhou',
  interrompida: '[runtime] mensagem não atendida: mandaram a Obrela parar no meio',
  demitida: '[runtime] mensagem não atendida: a Obrela saiu da equipe no meio',
  ignorada: '[whatsapp] mensagem lida e deixada de lado: está fora das ordens dela',
  'terminou-sem-enviar': '[whatsapp] mensagem lida, e ela terminou sem enviar nada ao contato',
  'espera-o-gestor': '[whatsapp] mensagem lida: a resposta ao contato espera pelo gestor',
  'envio-barrado': '[whatsapp] mensagem sem resposta: o envio dela não saiu',
  'sem-confirmacao': '[whatsapp] não sei se a resposta chegou ao contato: o serviço não confirmou o envio',
  'fila-cheia': '[fila] mensagem não atendida: a fila está cheia',
  'fila-esvaziada': '[fila] mensagem não atendida: a fila foi esvaziada',
  rajada: '[fila] mensagem não atendida: vieram mensagens demais depois dela',
  desistiu: '[fila] mensagem não atendida: a pessoa saiu da fila',
  parada: '[fila] mensagem não atendida: ela parou de trabalhar com a pessoa esperando',
  silencio: '[fila] mensagem não atendida: a pessoa não respondeu ao menu da fila',
}

/** Por que uma mensagem do WhatsApp não seguiu adiante. */
export type PorQueParou = keyof typeof LINHAS

/** Sem motivo ela seguiu, e não há o que dizer. */
export function dizerPorQueParou(motivo: PorQueParou | undefined, obrelaId?: string): void {
  // `motivo` can only be a key of `LINHAS`, so the lookup finds a line for each reason, and adding
  // a reason means adding its line there. Renaming a key also affects code that builds it from
  // pieces, as the pilot does with its `piloto-` prefix. The id is the only part that varies:
  // `pausada` with `ant-3` prints the paused line followed by ` (ant-3)`, while an absent or empty
  // id prints the line alone. Keep it to an id, since the lines promise to carry no name, number
  // or text of whoever wrote.
  if (motivo) console.log(obrelaId ? `${LINHAS[motivo]} (${obrelaId})` : LINHAS[motivo])
}
