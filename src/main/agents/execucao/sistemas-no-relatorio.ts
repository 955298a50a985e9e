import {
  linhaDeRegistro,
  linhaDeRegistroDeCadastro,
  linhaDeRegistroDeConexao,
  type RegistroDeCadastro,
  type RegistroDeChamada,
  type RegistroDeConexao,
} from '#main/conexoes/usos'
import type { TipoDeRegistro } from '#shared/mensagens'
import { CAMINHOS } from '#shared/telas'

type Linha = [tipo: TipoDeRegistro, resumo: string, detalhe?: string]

/** As recusas em que só o gestor pode fazer algo. */
const SO_COM_ELE: Record<string, (conexao: string) => string> = {
  'varias-pessoas': (conexao) =>
    `O que um cliente procurou está em linhas de mais de uma pessoa em "${conexao}", e ele não recebeu nenhuma.`,
  'falta-dizer-de-quem': (conexao) =>
    `Um cliente tem várias linhas em "${conexao}", e não recebeu nenhuma: em ${CAMINHOS.conexoes}, diga se ela tem dados de cada cliente ou vale para todos.`,
  'sem-a-coluna-da-pessoa': (conexao) =>
    `A coluna que separa um cliente do outro não está mais em "${conexao}": em ${CAMINHOS.conexoes}, escolha outra.`,
  'pedido-de-outro': (conexao) =>
    `Não usou "${conexao}", que muda dados: antes ela tinha lido o que outra pessoa escreveu. Se é o que você quer, peça em uma mensagem só para isto.`,
  'dois-cadastros': (conexao) =>
    `O número de quem escreveu está em mais de um cadastro de "${conexao}", e só você sabe qual é o certo.`,
}

export function linhaDaApi(registro: RegistroDeChamada): Linha {
  const { endpoint, desfecho, motivo = '' } = registro
  const medidas = linhaDeRegistro(registro)
  const soComEle = SO_COM_ELE[motivo]?.(endpoint)
  if (soComEle) return ['erro', soComEle, medidas]
  return desfecho === 'ok'
    ? ['navegacao-web', `Consultou a API "${endpoint}": ${medidas}`]
    : ['erro', `A API "${endpoint}" não respondeu como esperado: ${medidas}`]
}

export function linhaDaConexao(registro: RegistroDeConexao): Linha {
  const { tipo, conexao, consulta, escrita, desfecho, motivo = '' } = registro
  const medidas = linhaDeRegistroDeConexao(registro)
  if (motivo === 'vazia')
    return ['arquivo-lido', `Procurou na planilha "${conexao}" e não achou nada.`, medidas]
  const soComEle = SO_COM_ELE[motivo]?.(conexao)
  if (soComEle) return ['erro', soComEle, medidas]
  const uso = `${comConsulta(`${tipo} "${conexao}"`, consulta)}: ${medidas}`
  if (desfecho === 'recusado') return ['erro', `Consulta recusada em ${uso}`]
  if (desfecho === 'falhou') return ['erro', `Consulta falhou em ${uso}`]
  return escrita ? ['tarefa-concluida', `MUDOU dados em ${uso}`] : ['arquivo-lido', `Consultou ${uso}`]
}

export function linhaDoCadastro(registro: RegistroDeCadastro): Linha {
  const { acao, conexao, consulta, desfecho } = registro
  const lugar = comConsulta(conexao, consulta)
  const [feito, naoFeito] =
    acao === 'guardar-senha'
      ? [
          `A senha da conexão "${lugar}" foi guardada.`,
          // A quem já tem uma senha ela também não guarda outra.
          `Nenhuma senha nova foi guardada na conexão "${lugar}".`,
        ]
      : [
          `Mexeu no cadastro da conexão "${lugar}". Confira em ${CAMINHOS.conexoes}.`,
          `Não conseguiu mexer no cadastro da conexão "${lugar}".`,
        ]
  const detalhe = linhaDeRegistroDeCadastro(registro)
  return desfecho === 'ok' ? ['tarefa-concluida', feito, detalhe] : ['erro', naoFeito, detalhe]
}

export const comConsulta = (lugar: string, consulta: string): string =>
  consulta ? `${lugar} · ${consulta}` : lugar
