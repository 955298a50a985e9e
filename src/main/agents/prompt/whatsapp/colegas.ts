import { comecoDe, umaLinha } from '#main/base/texto'

const O_QUE_ELA_FAZ = {
  responde: 'também lê esta mensagem agora, e responde',
  acompanha: 'só lê esta mensagem, e não responde a ela',
  deixou: 'leu esta mensagem, e não respondeu',
  falhou: 'não conseguiu ler esta mensagem',
  parada: 'não está trabalhando agora',
  saiu: 'não está mais na equipe',
  'nao-recebe': 'não cuida das mensagens que chegam aqui',
}

export type Colega = { nome: string; faz: keyof typeof O_QUE_ELA_FAZ; ordens: string }

export type Equipe = {
  colegas: Colega[]
  /** A colega que responde o que cabe a mais de uma; sem isto, é ela. */
  desempata?: string | undefined
}

/** Em caracteres, as de todas. */
const TETO_DAS_ORDENS = 8_000

const SEM_OUTRA_QUE_RESPONDA = 'O assunto de quem não responde agora é seu.'

/** O que as ordens de uma colega dizem, ela não precisa perguntar a ninguém. */
export function regraDaEquipe({ colegas, desempata }: Equipe): string {
  if (colegas.length === 0) return ''
  const dividem = colegas.some(({ faz }) => faz === 'responde')
  return `- As suas colegas, o que cada uma faz agora, e as ordens dela:
${comOrdensQueCabem(colegas).map(linhaDaColega).join('\n')}
  ${dividem ? comoDividir(desempata) : SEM_OUTRA_QUE_RESPONDA}
  Quando lhe cabe o assunto de uma colega, responda você mesma com o que as ordens dela dizem para os clientes (preço, prazo, condição). Só o que não está em ordem nenhuma você pergunta, a ela com falar_com_obrela ou ao gestor.
`
}

function comoDividir(desempata: string | undefined): string {
  const soUma = desempata ? `${desempata} ou, se as ordens dela não a deixam, você` : 'você'
  return `Você divide esta mensagem com quem também responde agora. O que só as ordens dela tratam fica com ela, e você não anuncia que ela vai responder. Ao que cabe a mais de uma (um cumprimento à empresa, o pedido de falar com alguém dela, o assunto de uma colega que não responde agora) responde só ${soUma}. Se não sobrar nada seu, responda apenas: IGNORAR.`
}

const linhaDaColega = ({ nome, faz, ordens }: Colega): string =>
  `  ${nome} ${O_QUE_ELA_FAZ[faz]}.${ordens && ` Ordens dela: «${ordens}»`}`

/** O que as curtas não usam fica para as longas. */
function comOrdensQueCabem(colegas: Colega[]): Colega[] {
  let resta = TETO_DAS_ORDENS
  const cortadas = new Map<Colega, string>()
  const daMaisCurta = colegas.toSorted((a, b) => a.ordens.length - b.ordens.length)
  for (const [i, colega] of daMaisCurta.entries()) {
    const ordens = semOMeio(umaLinha(colega.ordens), resta / (colegas.length - i))
    cortadas.set(colega, ordens)
    resta -= ordens.length
  }
  return colegas.map((colega) => ({ ...colega, ordens: cortadas.get(colega) ?? '' }))
}

/** A frase que divide o trabalho costuma ser a última que o gestor escreveu. */
function semOMeio(ordens: string, teto: number): string {
  if (ordens.length <= teto) return ordens
  const fim = ordens.slice(-teto / 2).replace(/^\S*\s/, '')
  return `${comecoDe(ordens, teto / 2)} [o meio destas ordens não coube aqui] ${fim}`
}
