import { semFalhar } from '#main/base/erros'
import { apara, listaDe } from '#main/base/texto'
import {
  aceito,
  ehUmDe,
  emMinusculas,
  type Interpretado,
  type Linha,
  lerLinhasDe,
  linhasDe,
  rejeitado,
} from '#main/conexoes/registro/campos'
import { store } from '#main/store/store'
import { acharLinha, editarArquivo } from './linhas'

const ACOES = ['conferir', 'somenteGestor', 'linhasDe', 'apagarConsulta']

/** O gestor confere, abre, fecha ou apaga o que uma Obrela cadastrou. A frase da recusa, ou `null`. */
export function revisarCadastroDoGestor(pedido: Linha): string | null {
  const { acao } = pedido
  if (!ehUmDe(ACOES, acao)) return `Não conheço a ação "${apara(acao)}".`
  let assunto = ''
  const erro = editarArquivo((arquivo) => {
    const conexao = acharLinha(arquivo, pedido.conexaoId)
    if (!conexao) {
      return 'Esse cadastro não está mais no arquivo (ele pode ter sido removido, ou renomeado na conversa com a Obrela). Feche e abra a tela para ver a lista atual.'
    }
    const item = itemRevisado(conexao.linha, pedido.consulta)
    if (!item.ok) return item.problema
    assunto = `${item.valor === conexao.linha ? 'conexão' : 'consulta'} "${emMinusculas(item.valor.nome)}"`
    return acao === 'apagarConsulta' ? apagarConsulta(conexao.linha, item.valor) : marcar(item.valor, pedido)
  })
  if (erro) return erro
  console.log(`[conexoes] revisão: ${acao} · ${assunto}`)
  semFalhar(
    () => store.relatar('gestor', 'tarefa-concluida', 'ninguem', resumoDaRevisao(pedido, assunto)),
    '[conexoes] não anotei a revisão no relatório:',
  )
  return null
}

// Uma consulta sem nome não pode cair na conexão: abriria o banco inteiro para o atendimento.
function itemRevisado(conexao: Linha, consulta: unknown): Interpretado<Linha> {
  if (consulta === undefined || consulta === null) return aceito(conexao)
  const nome = emMinusculas(consulta)
  if (!nome) {
    return rejeitado(
      'Essa consulta está cadastrada sem nome, e sem o nome eu não sei em qual mexer — então não mudei nada. Dê um nome a ela (ou apague e grave de novo) antes de mudar o acesso.',
    )
  }
  const achadas = linhasDe(conexao.consultas).filter((salva) => emMinusculas(salva.nome) === nome)
  if (achadas.length > 1) {
    return rejeitado(
      `Este banco tem ${achadas.length} consultas chamadas "${nome}", e eu não tenho como saber em qual você clicou — então não mexi em nenhuma. Renomeie uma delas (o nome é como eu chamo a consulta) e tente de novo.`,
    )
  }
  return achadas[0]
    ? aceito(achadas[0])
    : rejeitado(`A consulta "${nome}" não está mais neste banco. Feche e abra a tela para ver a lista atual.`)
}

function apagarConsulta(conexao: Linha, item: Linha): string | null {
  if (item === conexao) return 'Não recebi qual consulta apagar, então não apaguei nada.'
  conexao.consultas = listaDe(conexao.consultas).filter((consulta) => consulta !== item)
  return null
}

function marcar(item: Linha, { acao, ligado, linhasDe }: Linha): string | null {
  if (acao === 'somenteGestor') {
    if (typeof ligado !== 'boolean') return 'Não entendi se era para ligar ou desligar, então não mudei nada.'
    item.somenteGestor = ligado
  }
  if (acao === 'linhasDe') item.linhasDe = lerLinhasDe(linhasDe)
  item.revisadoEm = new Date().toISOString()
  return null
}

function resumoDaRevisao({ acao, ligado }: Linha, assunto: string): string {
  if (acao === 'apagarConsulta') return `Você apagou a ${assunto} do cadastro.`
  if (acao === 'conferir') return `Você conferiu a ${assunto}.`
  if (acao === 'linhasDe') return `Você disse se a ${assunto} tem dados de cada cliente ou vale para todos.`
  return ligado
    ? `Você fechou a ${assunto}: agora ela só vale quando você pede.`
    : `Você abriu a ${assunto}: agora ela também vale em atendimento pelo menu.`
}
