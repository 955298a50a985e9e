import { apontaUmaLinha } from '#main/agents/kit/conexoes/valores-do-contato'
import { esquecerODitoNaOpcao } from '#main/agents/memoria/conversas'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { limparTextoDeTerceiro } from '#main/agents/terceiros/citacao'
import type { Conversa } from '#main/base/conversa'
import { mensagemDoErro } from '#main/base/erros'
import { chaveDeDado } from '#main/base/texto'
import type { AnotacaoNoContato } from '#main/store/contatos/contatos'
import { store } from '#main/store/store'
import type { UltimaFala } from '#shared/atendimento'

// O que uma opção do menu guarda na ficha do contato.
const CAMPO_OPCAO_ABERTA = 'opcao_aberta'
const CAMPO_TURNO = 'turno_opcao'
const CAMPO_PERGUNTA_ABERTA = 'pergunta_aberta'
const PREFIXO_RESPOSTA = 'resp_'

export type PerguntaDaOpcao = { nomeDoParametro: string; texto: string }

export const chaveDeResposta = (nome: string): string => chaveDeDado(PREFIXO_RESPOSTA + nome)

/** O que foi respondido a outra opção nunca alimenta esta; a contagem de mensagens continua. */
export function abrirOpcao(runtime: AntRuntime, conversa: Conversa, opcaoId: string): boolean {
  try {
    const dados = dadosDoContato(runtime, conversa)
    if (dados[CAMPO_OPCAO_ABERTA] === opcaoId) return true
    return anotou(runtime, conversa, 'marcar qual opção está conduzindo este contato', {
      dados: { [CAMPO_OPCAO_ABERTA]: opcaoId },
      apagar: perguntaERespostas(dados),
    })
  } catch (erro) {
    naoConsegui(runtime, 'abrir a opção deste contato neste computador', mensagemDoErro(erro))
    return false
  }
}

/** `null` quando a contagem não andou: sem ela não há limite, e quem chama passa para uma pessoa. */
export function contarTurnoDaOpcao(runtime: AntRuntime, conversa: Conversa): number | null {
  try {
    const anterior = Number.parseInt(dadosDoContato(runtime, conversa)[CAMPO_TURNO] ?? '', 10)
    const turno = anterior > 0 ? anterior + 1 : 1
    const contou = anotou(runtime, conversa, 'contar as mensagens desta opção', {
      etapa: 'no menu de atendimento',
      dados: { [CAMPO_TURNO]: String(turno) },
    })
    return contou ? turno : null
  } catch (erro) {
    naoConsegui(runtime, 'guardar o ponto do atendimento neste computador', mensagemDoErro(erro))
    return null
  }
}

/** Antes de a pergunta sair: a resposta pode chegar logo depois. O que ele tinha respondido a ela já não serve. */
export const marcarPergunta = (runtime: AntRuntime, conversa: Conversa, nomeDoParametro: string): boolean =>
  anotou(runtime, conversa, 'guardar que estou aguardando uma resposta deste contato', {
    etapa: 'aguardando o que a opção do menu pediu',
    dados: { [CAMPO_PERGUNTA_ABERTA]: nomeDoParametro },
    apagar: [chaveDeResposta(nomeDoParametro)],
  })

/** A mensagem inteira é a resposta, sem interpretação. O aplicativo não faz a mesma pergunta duas vezes. */
export function colherResposta(
  runtime: AntRuntime,
  conversa: Conversa,
  texto: string,
): 'nao-se-le' | 'fluxo-nao-gravou' | undefined {
  const aberta = dadosLegiveis(runtime, conversa)[CAMPO_PERGUNTA_ABERTA]
  if (!aberta) return undefined
  const resposta = limparTextoDeTerceiro(texto, true)
  if (!apontaUmaLinha(resposta)) return 'nao-se-le'
  const guardou = anotou(runtime, conversa, 'guardar o que este contato respondeu', {
    etapa: 'respondendo o que a opção do menu pediu',
    dados: { [chaveDeResposta(aberta)]: resposta },
    apagar: [CAMPO_PERGUNTA_ABERTA],
  })
  return guardou ? undefined : 'fluxo-nao-gravou'
}

/** `null` quando a ficha não se deixou ler. */
export function respostasDoContato(runtime: AntRuntime, conversa: Conversa): Record<string, string> | null {
  try {
    return dadosDoContato(runtime, conversa)
  } catch (erro) {
    naoConsegui(runtime, 'ler o que este contato já respondeu', mensagemDoErro(erro))
    return null
  }
}

/** A próxima mensagem do contato já não é da opção. */
export function concluirOpcao(runtime: AntRuntime, conversa: Conversa, fala?: UltimaFala): void {
  try {
    if (fala) store.lembrarFala(conversa, fala)
    else store.concluirOpcao(conversa)
  } catch (erro) {
    registrarQueNaoFechou(runtime, erro)
  }
  esquecerOpcao(runtime, conversa)
}

/** O que uma opção largada no meio guardou não serve à seguinte: o número da escolha seria a resposta. */
export function esquecerOpcao(runtime: AntRuntime, conversa: Conversa): void {
  esquecerODitoNaOpcao(runtime.conversas, conversa)
  try {
    const dados = dadosDoContato(runtime, conversa)
    const apagar = [CAMPO_OPCAO_ABERTA, CAMPO_TURNO, ...perguntaERespostas(dados)].filter(
      (campo) => campo in dados,
    )
    // Anotar cria a ficha: uma vazia, de quem só leu um texto pronto, tomaria a vaga de quem está no meio de algo.
    if (apagar.length > 0) store.anotarNoContato(runtime.ant.id, conversa, { apagar })
  } catch (erro) {
    registrarQueNaoFechou(runtime, erro)
  }
}

const registrarQueNaoFechou = (runtime: AntRuntime, erro: unknown): void =>
  naoConsegui(runtime, 'fechar a opção deste contato', mensagemDoErro(erro))

/** A ficha que não se deixa ler é relatada logo adiante, por quem precisa das respostas. */
function dadosLegiveis(runtime: AntRuntime, conversa: Conversa): Record<string, string> {
  try {
    return dadosDoContato(runtime, conversa)
  } catch {
    return {}
  }
}

const dadosDoContato = ({ ant }: AntRuntime, conversa: Conversa): Record<string, string> =>
  store.estadoDoContato(ant.id, conversa)?.dados ?? {}

const perguntaERespostas = (dados: Record<string, string>): string[] =>
  Object.keys(dados).filter((campo) => campo === CAMPO_PERGUNTA_ABERTA || campo.startsWith(PREFIXO_RESPOSTA))

/** Só quando o Store guardou tudo, e inteiro; `fazer` é o que o relatório diz que ela não conseguiu. */
function anotou(
  runtime: AntRuntime,
  conversa: Conversa,
  fazer: string,
  anotacao: AnotacaoNoContato,
): boolean {
  const { recusa, recusadas, cortadas } = store.anotarNoContato(runtime.ant.id, conversa, anotacao)
  // Cortada, a resposta iria para a consulta como se fosse o que o contato escreveu.
  const motivos = [...recusadas.map(({ motivo }) => motivo), ...cortadas.map(() => 'valor-cortado')]
  const porque = recusa ?? motivos.join(', ')
  if (porque) naoConsegui(runtime, fazer, porque)
  return !porque
}

const naoConsegui = (runtime: AntRuntime, fazer: string, porque: string): void =>
  runtime.log('erro', 'contato', `Atendimento por menu: não consegui ${fazer} (${porque}).`)
