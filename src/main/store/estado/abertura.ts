import { existsSync } from 'node:fs'
import { CONTATO_DO_SUPORTE } from '#main/base/ajustes'
import { lerTexto } from '#main/base/arquivos-do-cliente'
import { codigoDoErro, mensagemDoErro } from '#main/base/erros'
import { insistir } from '#main/base/insistir'
import { registroDe } from '#main/base/texto'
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
type Lido = { estado: State | null; bruto: unknown }

const ESPERAS_PARA_LER = [100, 200, 400, 800]

/** Escolhe de onde a equipe é lida, sem mudar nada no disco. Lança, com a frase do gestor, se o disco não deixa ler. */
export function abrirEstado({ arquivo, temporario, copia, copiaVencida }: ArquivosDoEstado): Abertura {
  const principal = ler(arquivo)
  const ilegivel = principal && !principal.estado ? arquivo : null

  const pendente = ler(temporario)?.estado
  if (pendente) return { estado: pendente, de: 'temporario', ilegivel }
  if (principal?.estado) return { estado: principal.estado, de: 'arquivo', ilegivel }

  if (ilegivel) console.error('[store] estado corrompido movido para .corrompido — tentando o backup')
  const guardada = existsSync(copiaVencida) ? null : ler(copia)
  if (guardada?.estado) return { estado: guardada.estado, de: 'copia', ilegivel }
  if (!principal && !existsSync(copia)) return { estado: estadoInicial(), de: 'instalacao-nova', ilegivel }
  return { estado: semAEquipe(principal ?? guardada), de: 'nada', ilegivel: ilegivel ?? (guardada && copia) }
}

/** `null`: não há arquivo. Só o conteúdo faz um arquivo estragado; preso por outro programa, ele ainda é o bom. */
function ler(caminho: string): Lido | null {
  let texto: string
  try {
    texto = insistir(
      () => lerTexto(caminho),
      ESPERAS_PARA_LER,
      (erro) => !naoHaArquivo(erro),
    )
  } catch (erro) {
    if (naoHaArquivo(erro)) return null
    throw new Error(naoConseguiLer(caminho, erro), { cause: erro })
  }
  const bruto = leituraSegura(texto)
  const estado = estadoDe(bruto)
  if (!estado) console.error(`[store] ${caminho} ilegível:`, bruto ? 'não é um estado' : 'não é JSON')
  return { estado, bruto }
}

const naoHaArquivo = (erro: unknown): boolean => ['ENOENT', 'EISDIR'].includes(String(codigoDoErro(erro)))

/** Na falta de uma cópia, as conversas e a configuração de um arquivo que só perdeu a equipe ainda servem. */
function semAEquipe(lido: Lido | null): State {
  return (
    (lido?.bruto ? estadoDe({ ...registroDe(lido.bruto), ants: equipeInicial() }) : null) ?? estadoInicial()
  )
}

const naoConseguiLer = (caminho: string, erro: unknown): string =>
  `
Não consegui ler o arquivo da sua equipe, e abrir sem ele poria os seus dados em risco. Nada foi alterado.

Outro programa, como o de backup ou o antivírus, pode estar com ele aberto: espere um minuto e abra o Talvim de novo. Se continuar, avise ${CONTATO_DO_SUPORTE}.

${caminho} (${codigoDoErro(erro) ?? mensagemDoErro(erro)})`.trim()
