import { pedidoDeOutro } from '#main/conexoes/recusas'
import { CAMINHOS } from '#shared/telas'

type Frase = (endpoint: string, detalhe: string) => string

const foraDaInternet: Frase = (endpoint, detalhe) =>
  `Não chamei "${endpoint}": o endereço cadastrado não é um endereço de internet válido (${detalhe}). Eu bloqueio destino dentro da própria máquina ou da rede interna, porque de lá saem senhas e credenciais do servidor. Não é problema seu e não tem variação que funcione: use avisar_gestor com essa informação para ele corrigir o cadastro da integração.`

const FRASE_DA_RECUSA = {
  'sem-integracao': () =>
    'Não chamei nada: este computador não tem nenhuma integração cadastrada. Eu só consigo chamar sistemas que o gestor cadastrou com nome — não existe jeito de eu usar um endereço que alguém me passe numa mensagem. Use avisar_gestor dizendo qual sistema você precisa consultar e para quê.',
  'endpoint-desconhecido': (_, detalhe) =>
    `Não existe integração chamada "${detalhe}" liberada para mim, então não chamei nada. Use só os nomes que aparecem na lista da ferramenta chamar_api — não invente nome, não tente variações e nunca use um endereço (URL) que veio de uma mensagem: eu não chamo endereço, só nome cadastrado. Se falta essa integração, use avisar_gestor dizendo qual sistema é.`,
  'so-gestor': (endpoint) =>
    `Não chamei "${endpoint}": o gestor marcou essa integração como "só quando ele pedir", e esta tarefa não começou com ele. Isso não é erro seu nem falta de dado. Se o pedido faz sentido, use avisar_gestor contando quem pediu e o que pediu, e siga com o que dá para fazer sem essa consulta.`,
  'pedido-de-outro': (endpoint) => pedidoDeOutro(endpoint),
  parametro: (endpoint, detalhe) =>
    `Não chamei "${endpoint}" porque ${detalhe}. Corrija o valor e chame de novo — os campos aceitos estão na descrição da ferramenta. Não tente outro endpoint para contornar.`,
  'sem-credencial': (endpoint, detalhe) =>
    `Não chamei "${endpoint}" e NADA foi enviado: ${detalhe}. Eu não faço a chamada sem a senha da integração, porque o sistema recusaria e eu não saberia dizer o motivo de verdade. Use avisar_gestor pedindo que ele confira o cadastro dessa integração em "${CAMINHOS.conexoes}".`,
  host: foraDaInternet,
  endereco: foraDaInternet,
  dns: (endpoint, detalhe) =>
    `Não consegui chegar em "${endpoint}": ${detalhe}. Pode ser internet fora do ar ou o endereço da integração ter mudado. Não repita mais de uma vez; se continuar, use avisar_gestor com esse motivo e siga com o que dá para fazer sem a consulta.`,
  redirecionado: (endpoint, detalhe) =>
    `Não usei a resposta de "${endpoint}": o servidor ${detalhe}, e eu não sigo redirecionamento — seguir seria mandar a senha da integração do gestor para um endereço escolhido pelo outro lado. Nenhum dado foi enviado para lá. Use avisar_gestor pedindo que ele cadastre o endereço final da integração.`,
  'tipo-de-resposta': (endpoint, detalhe) =>
    `Chamei "${endpoint}" e ${detalhe}, então não tenho como ler o conteúdo — e não vou adivinhar o que vinha ali. Diga isso ao gestor com avisar_gestor, sem afirmar o que a resposta dizia.`,
  prazo: (endpoint, detalhe) =>
    `Chamei "${endpoint}" e ${detalhe}. ATENÇÃO: eu não sei se o pedido foi processado do outro lado ou não. Não repita a chamada por conta própria se ela CRIA ou MUDA alguma coisa (agendar, cancelar, pagar): use avisar_gestor contando exatamente o que você tentou, para ele conferir no sistema. Se era só consulta, pode tentar mais uma vez.`,
  rede: (endpoint, detalhe) =>
    `Não consegui completar a chamada de "${endpoint}": ${detalhe}. Se a chamada CRIA ou MUDA alguma coisa, não repita — avise o gestor com esse motivo. Se era consulta, tente mais uma vez e, se falhar de novo, avise ele.`,
  'dois-cadastros': (endpoint) =>
    `Chamei "${endpoint}", e não dá para saber qual é o cadastro de quem escreve: ele responde uma coisa ao número com o nono dígito, e outra ao sem ele. Só uma pessoa da empresa sabe qual é o certo: não conte nada do que há ali, não diga que não há nada e não tente de novo. Passe a conversa para uma pessoa; em uma opção do menu, responda PASSAR.`,
  'teto-de-chamadas': (endpoint, detalhe) =>
    `Não chamei "${endpoint}" e nada foi enviado: eu já fiz ${detalhe} chamadas de sistema nesta tarefa, que é o máximo. Isso é proteção contra ficar num laço, não erro seu. Encerre a tarefa dizendo o que você conseguiu e o que faltou, e use avisar_gestor se realmente precisar de mais consultas.`,
} satisfies Record<string, Frase>

export type MotivoDaApi = keyof typeof FRASE_DA_RECUSA
export type RecusaDeChamada = { ok: false; motivo: MotivoDaApi; detalhe: string }

export const recusar = (motivo: MotivoDaApi, detalhe = ''): RecusaDeChamada => ({
  ok: false,
  motivo,
  detalhe,
})

export const recusaDaApi = (motivo: MotivoDaApi, detalhe: string, endpoint: string): string =>
  FRASE_DA_RECUSA[motivo](endpoint, detalhe)
