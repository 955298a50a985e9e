import { CASOS, type CasoDeFalha, GENERICO, type NomeDoCaso } from './casos-de-falha'

type Explicacao = CasoDeFalha & { tecnico: string }
type ErroAchatado = {
  /** O erro e as causas dele, de fora para dentro. */
  mensagens: string[]
  pilha: string
}

const NIVEIS_DE_CAUSA = 4
const LIMITE_PILHA = 1_500

/** O que o programa do agente escreve mesmo quando está tudo bem. */
const RUIDO = [
  /Failed to refresh marketplace/i,
  /EPERM: operation not permitted, symlink/i,
  /1P event logging/i,
]

/** `sabido` é o caso de uma falha que é nossa; o das outras só se acha no texto. */
export function explicarFalha(erro: unknown, stderr = '', sabido?: NomeDoCaso): Explicacao {
  const { mensagens, pilha } = achatarErro(erro)
  const saida = limparStderr(stderr)
  const procurado = [...mensagens, saida].filter(Boolean).join('\n')
  const caso: CasoDeFalha =
    CASOS.find(({ nome, quando }) => (sabido ? nome === sabido : quando.test(procurado))) ?? GENERICO
  return {
    nome: caso.nome,
    paraOGestor: caso.paraOGestor,
    resumo: caso.resumo,
    tecnico: detalheTecnico(caso, mensagens, pilha, blocoDaSaida(stderr, saida)),
  }
}

function achatarErro(erro: unknown): ErroAchatado {
  const mensagens: string[] = []
  let pilha = ''
  let atual = erro
  while (mensagens.length < NIVEIS_DE_CAUSA && atual !== null && atual !== undefined) {
    if (!(atual instanceof Error)) {
      mensagens.push(typeof atual === 'object' ? textoDeObjeto(atual) : String(atual))
      break
    }
    mensagens.push(`${atual.name}: ${atual.message}`)
    pilha ||= atual.stack?.slice(0, LIMITE_PILHA) ?? ''
    atual = atual.cause
  }
  return { mensagens: mensagens.length > 0 ? mensagens : ['(erro sem mensagem)'], pilha }
}

function limparStderr(stderr: string): string {
  return stderr.split(/\r?\n/).filter(ehPista).join('\n').trim()
}

const ehPista = (linha: string): boolean =>
  linha.trim() !== '' && !RUIDO.some((conhecida) => conhecida.test(linha))

function textoDeObjeto(valor: object): string {
  if ('message' in valor && typeof valor.message === 'string' && valor.message) return valor.message
  try {
    return JSON.stringify(valor) ?? String(valor)
  } catch {
    return Object.prototype.toString.call(valor)
  }
}

function blocoDaSaida(stderr: string, limpa: string): string {
  if (limpa) return `Saída de erro do processo (cauda, sem o ruído conhecido do CLI):\n${limpa}`
  return `Saída de erro do processo: ${stderr ? 'só ruído conhecido do CLI.' : 'nada capturado.'}`
}

function detalheTecnico(caso: CasoDeFalha, mensagens: string[], pilha: string, saida: string): string {
  const [primeira, ...causas] = mensagens
  const blocos = [
    `Causa reconhecida: ${caso.nome}`,
    `Erro: ${primeira}`,
    ...causas.map((causa) => `Causa interna: ${causa}`),
    ...(pilha ? [`Pilha:\n${pilha}`] : []),
    saida,
  ]
  return blocos.join('\n\n')
}
