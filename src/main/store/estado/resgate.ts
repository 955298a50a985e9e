import { existsSync, readFileSync, statSync } from 'node:fs'
import { apagarArquivo } from '#main/base/apagar'
import { gravarArquivoDaMaquina, lerArquivo } from '#main/base/arquivos-do-cliente'
import { chaveDeChat, digitosDoContato, numeroDoChatDireto, numeroDoPiloto } from '#main/base/chats'
import { apara, ehRegistro, listaDe, registroDe } from '#main/base/texto'
import { inicioDoValor, leituraSegura, recortarLista, recortarObjeto } from './recorte'

type Registro = Record<string, unknown>
type Ordem = {
  nome: string
  instrucoes: string
  expediente?: unknown
  pastas?: unknown
  memoriaDias?: unknown
}
const CONFIGURACOES = ['empresa', 'atendimento', 'piloto', 'gestor'] as const
type Configuracao = (typeof CONFIGURACOES)[number]

type Extraido = Record<Configuracao, Registro | null> & {
  ordens: Ordem[]
  /** `false`: havia configuração do gestor que não saiu inteira. */
  completo: boolean
}

type Resgate = 'resgatado' | 'incompleto' | 'nada-a-resgatar'

const AVISO =
  'Cópia do que VOCÊ configurou, tirada de um talvim-state.json que ficou ilegível. Não tem mensagem de WhatsApp nem registro de relatório dentro — só as ordens permanentes de cada Obrela, a ficha da empresa, o atendimento por menu (saudação, opções, gatilhos e horário), o modo piloto com os números que você liberou e o seu cadastro de gestor.'

type Julgamento = {
  corrompido: string
  resgate: string
  aPedidoDoGestor: boolean
  /** A assinatura da cópia que já se mostrou impossível de resgatar. */
  jaJulgado: string | null
}

/** Apaga a cópia ilegível quando nada do gestor se perde com ela; responde a assinatura da que ficou. */
export function tratarCorrompido({
  corrompido,
  resgate,
  aPedidoDoGestor,
  jaJulgado,
}: Julgamento): string | null {
  if (!existsSync(corrompido)) return null
  const assinatura = assinaturaDoArquivo(corrompido)
  if (!aPedidoDoGestor && assinatura === jaJulgado) return jaJulgado

  const resultado = resgatarDoCorrompido(corrompido, resgate, aPedidoDoGestor)
  if (resultado === 'incompleto' && !aPedidoDoGestor) {
    // A limpeza da frase é a de `whatsapp:esquecerTerceiros`; as outras deixam o arquivo.
    console.error(
      `[store] ${corrompido} guarda configuração do gestor que não consegui resgatar — mantido de propósito. Ele pode abrir o arquivo à mão; a limpeza a pedido dele remove.`,
    )
    return assinatura
  }
  apagarArquivo(corrompido)
  console.log(`[store] cópia ilegível do estado removida (resgate: ${resultado})`)
  return null
}

function resgatarDoCorrompido(corrompido: string, resgate: string, mesmoIncompleto: boolean): Resgate {
  let texto: string
  try {
    texto = readFileSync(corrompido, 'utf8')
  } catch (erro) {
    console.error('[store] não consegui ler a cópia ilegível para resgatar:', erro)
    return 'incompleto'
  }
  const { completo, ordens, ...configuracoes } = extrairDoGestor(texto)
  const vazio = ordens.length === 0 && CONFIGURACOES.every((nome) => !configuracoes[nome])
  if (vazio) return completo ? 'nada-a-resgatar' : 'incompleto'
  if (!completo && !mesmoIncompleto) return 'incompleto'

  const { empresa, atendimento, piloto, gestor } = configuracoes
  const conteudo = {
    aviso: AVISO,
    em: new Date().toISOString(),
    ordens,
    empresa,
    atendimento,
    piloto,
    gestor,
  }
  const gravacao = gravarArquivoDaMaquina(resgate, conteudo)
  if (!gravacao.ok) {
    console.error('[store] não consegui gravar o resgate:', gravacao.erro)
    return 'incompleto'
  }
  const incluida = (registro: Registro | null) => (registro ? 'incluída' : 'ausente')
  const incluido = (registro: Registro | null) => (registro ? 'incluído' : 'ausente')
  console.log(
    `[store] resgate gravado em ${resgate}: ${ordens.length} ordem(ns), ficha ${incluida(empresa)}, atendimento ${incluido(atendimento)}, piloto ${incluido(piloto)} e cadastro do gestor ${incluido(gestor)}`,
  )
  return completo ? 'resgatado' : 'incompleto'
}

/** O que o gestor configurou, tirado de um estado inteiro, cortado ou estragado no meio. */
export function extrairDoGestor(texto: string): Extraido {
  const inteiro = leituraSegura(texto)
  if (inteiro) {
    const estado = registroDe(inteiro)
    // Com o nome da chave estragado, a equipe ainda é uma das listas.
    const ants = Object.values(estado.ants ?? Object.values(estado).flat()).filter(ehRegistro)
    const configuracao = (nome: Configuracao) => (ehRegistro(estado[nome]) ? estado[nome] : null)
    return {
      ordens: ants.flatMap(ordemDe),
      empresa: configuracao('empresa'),
      atendimento: configuracao('atendimento'),
      piloto: configuracao('piloto'),
      gestor: configuracao('gestor'),
      completo: true,
    }
  }
  const ants = recortarLista(texto, 'ants')
  const extraidas = ants.filter((ant) => typeof ant.instrucoes === 'string' && ant.instrucoes !== '').length
  const havia = texto.match(/"instrucoes"\s*:\s*"[^"]/g)?.length ?? 0
  const achados = {
    empresa: recortarObjeto(texto, 'empresa'),
    atendimento: recortarObjeto(texto, 'atendimento'),
    piloto: recortarObjeto(texto, 'piloto'),
    gestor: recortarObjeto(texto, 'gestor'),
  }
  const sairamTodas = CONFIGURACOES.every((nome) => achados[nome] || inicioDoValor(texto, nome, '{') < 0)
  return { ordens: ants.flatMap(ordemDe), ...achados, completo: extraidas >= havia && sairamTodas }
}

/** Tira do arquivo de resgate quem o gestor tirou do cadastro; nunca acrescenta nada a ele. */
export function tirarNumerosDoResgate(caminho: string, saiu: string[]): void {
  const sairam = new Set(saiu.flatMap(identidadesDe))
  if (sairam.size === 0) return
  const leitura = lerArquivo(caminho)
  if (leitura.estado === 'ausente') return
  const resgate = leitura.estado === 'lido' ? registroDe(leitura.valor) : {}
  const saiuDaqui = (valor: unknown) => identidadesDe(valor).some((identidade) => sairam.has(identidade))

  const notas: string[] = []
  const piloto = registroDe(resgate.piloto)
  const contatos = listaDe(piloto.contatos)
  const ficam = contatos.filter((contato) => {
    const { numero, chatId } = registroDe(contato)
    return !saiuDaqui(numero) && !saiuDaqui(chatId)
  })
  if (ficam.length < contatos.length) {
    piloto.contatos = ficam
    notas.push(`${contatos.length - ficam.length} número(s) da lista do piloto`)
  }
  const gestor = registroDe(resgate.gestor)
  const apagados = ['numero', 'chatId'].filter((campo) => saiuDaqui(gestor[campo]))
  for (const campo of apagados) gestor[campo] = ''
  if (apagados.length > 0) notas.push('o número do cadastro do gestor')

  const gravacao = notas.length > 0 ? gravarArquivoDaMaquina(caminho, resgate) : leitura
  if ('erro' in gravacao) {
    console.error(
      `[piloto] não consegui tirar o número de ${caminho} (o arquivo fica como está, para não destruir a configuração resgatada):`,
      gravacao.erro,
    )
  } else if (notas.length > 0) console.log(`[resgate] ${notas.join(' e ')} removido(s) também de ${caminho}`)
}

function ordemDe(ant: Registro): Ordem[] {
  const instrucoes = apara(ant.instrucoes)
  if (!instrucoes) return []
  const { schedule: expediente, acessoCliente: pastas, memoriaDias } = ant
  return [{ nome: apara(ant.name), instrucoes, expediente, pastas, memoriaDias }]
}

/** O mesmo contato pode estar gravado pelo número, em qualquer escrita, ou pelo chat. */
function identidadesDe(valor: unknown): string[] {
  const chat = chaveDeChat(valor)
  // O número que não dá para comparar ainda é de alguém: vale como foi escrito.
  const identidades = chat
    ? [chat, numeroDoChatDireto(chat)]
    : [digitosDoContato(numeroDoPiloto(valor)) || apara(valor)]
  return identidades.filter(Boolean)
}

/** Barata de propósito: a cópia que fica é olhada a cada minuto, sem ser aberta. */
export function assinaturaDoArquivo(caminho: string): string {
  const dados = statSync(caminho, { throwIfNoEntry: false })
  return dados ? `${dados.size}:${dados.mtimeMs}` : 'ilegivel'
}
