import { existsSync } from 'node:fs'
import { CONTATO_DO_SUPORTE } from '#main/base/ajustes'
import { decodificar, lerTexto } from '#main/base/arquivos-do-cliente'
import { codigoDoErro, mensagemDoErro } from '#main/base/erros'
import { insistir } from '#main/base/insistir'
import { discoNaoDevolve, lerOQueDer } from '#main/base/setor-ruim'
import { registroDe } from '#main/base/texto'
import { donasDeConversas } from '#main/store/conversas/ids-de-canal'
import { equipeInicial } from '#main/store/equipe/equipe'
import type { ArquivosDoEstado } from './copias'
import type { State } from './estado'
import { estadoDe, estadoInicial } from './estado-do-disco'
import { leituraSegura } from './recorte'

type Abertura = {
  estado: State
  /** `nada`: havia um estado, e a equipe dele não saiu de lugar nenhum. */
  de: 'instalacao-nova' | 'arquivo' | 'temporario' | 'copia' | 'nada'
  /** O arquivo estragado, que tem de ser posto de lado antes de uma gravação cobri-lo. */
  ilegivel: string | null
}

/** Sem `estado`, o conteúdo está estragado. */
type Lido = {
  estado: State | null
  bruto: unknown
  /** O que o disco respondeu no lugar de um pedaço do arquivo ou, com `mudo`, dele todo. */
  falha?: unknown
  mudo?: boolean
}

const ESPERAS_PARA_LER = [100, 200, 400, 800]
/** Poucas: diante de um setor ruim, cada leitura já leva segundos. */
const ESPERAS_PELO_DISCO = [500]

/** Escolhe de onde a equipe é lida, sem mudar nada no disco. Lança, com a frase do gestor, se o disco não deixa ler. */
export function abrirEstado(arquivos: ArquivosDoEstado): Abertura {
  const { arquivo, temporario, copia, copiaVencida, deUmaEquipe } = arquivos
  const principal = ler(arquivo)
  const ilegivel = principal && !principal.estado ? arquivo : null

  const pendente = ler(temporario)?.estado
  if (pendente) return { estado: pendente, de: 'temporario', ilegivel }
  if (principal?.estado) return { estado: principal.estado, de: 'arquivo', ilegivel }

  if (ilegivel) console.error('[store] estado corrompido movido para .corrompido — tentando o backup')
  const guardada = existsSync(copiaVencida) ? null : ler(copia)
  // O disco pode ter voltado enquanto a cópia era lida, e o arquivo é mais novo que ela.
  const deNovo = principal?.falha ? ler(arquivo)?.estado : null
  if (deNovo) return { estado: deNovo, de: 'arquivo', ilegivel: null }

  if (guardada?.estado) return { estado: guardada.estado, de: 'copia', ilegivel }
  if (!principal && !existsSync(copia) && !deUmaEquipe.some((pasta) => existsSync(pasta)))
    return { estado: estadoInicial(), de: 'instalacao-nova', ilegivel }
  // Quando o disco voltasse, a equipe que está nele já teria dado lugar a uma vazia.
  if (principal?.mudo) throw naoConseguiLer(arquivo, principal.falha)
  if (guardada?.mudo) throw naoConseguiLer(copia, guardada.falha)
  return { estado: semAEquipe(principal ?? guardada), de: 'nada', ilegivel: ilegivel ?? (guardada && copia) }
}

/** `null`: não há arquivo. O que outro programa prende ainda é o bom; o que o disco perdeu está estragado. */
function ler(caminho: string): Lido | null {
  try {
    return interpretar(caminho, lerComCalma(caminho))
  } catch (falha) {
    if (naoHaArquivo(falha)) return null
    if (!discoNaoDevolve(falha)) throw naoConseguiLer(caminho, falha)
    console.error(`[store] o disco não devolve ${caminho}:`, falha)
    const sobrou = lerOQueDer(caminho)
    return sobrou
      ? { ...interpretar(caminho, decodificar(sobrou)), falha }
      : { estado: null, bruto: undefined, falha, mudo: true }
  }
}

const lerComCalma = (caminho: string): string =>
  insistir(
    () => insistir(() => lerTexto(caminho), ESPERAS_PELO_DISCO, discoNaoDevolve),
    ESPERAS_PARA_LER,
    (erro) => !naoHaArquivo(erro) && !discoNaoDevolve(erro),
  )

function interpretar(caminho: string, texto: string): Lido {
  const bruto = leituraSegura(texto)
  const estado = estadoDe(bruto)
  if (!estado) console.error(`[store] ${caminho} ilegível:`, bruto ? 'não é um estado' : 'não é JSON')
  return { estado, bruto }
}

const naoHaArquivo = (erro: unknown): boolean => ['ENOENT', 'EISDIR'].includes(String(codigoDoErro(erro)))

/** Na falta de uma cópia, as conversas e a configuração de um arquivo que só perdeu a equipe ainda servem. */
function semAEquipe(lido: Lido | null): State {
  const estado =
    (lido?.bruto ? estadoDe({ ...registroDe(lido.bruto), ants: equipeInicial() }) : null) ?? estadoInicial()
  // Sem dona conhecida, uma conversa seria apagada como se fosse de ninguém.
  estado.demitidas = [...new Set([...estado.demitidas, ...donasDeConversas(estado.messages)])]
  return { ...estado, equipePerdidaEm: new Date().toISOString() }
}

function naoConseguiLer(caminho: string, erro: unknown): Error {
  const porque = discoNaoDevolve(erro)
    ? 'O disco em que ele está não respondeu. Se é um disco externo ou de rede, confira se está ligado, e abra o Talvim de novo.'
    : 'Outro programa, como o de backup ou o antivírus, pode estar com ele aberto: espere um minuto e abra o Talvim de novo.'
  const frase = `
Não consegui ler o arquivo da sua equipe, e abrir sem ele poria os seus dados em risco. Nada foi alterado.

${porque} Se continuar, avise ${CONTATO_DO_SUPORTE}.

${caminho} (${codigoDoErro(erro) ?? mensagemDoErro(erro)})`
  return new Error(frase.trim(), { cause: erro })
}
