import { semFalhar } from '#main/base/erros'
import { emMinusculas, linhasDe } from '#main/conexoes/registro/campos'
import { store } from '#main/store/store'
import { notify } from '#main/tela/notificacoes'
import { FERRAMENTA_DO_TIPO } from '#shared/conexoes'
import { SLOT_PADRAO } from '#shared/numeros'
import { CAMINHOS } from '#shared/telas'
import { acharLinha, editarArquivo, type LinhaDoEditor, lerArquivoDeConexoes, listaDoTipo } from './linhas'

/** A frase da falha, ou `null`; remover o que já não existe dá certo. */
export function removerConexaoDoGestor(id: string): string | null {
  const lido = lerArquivoDeConexoes()
  if (!lido.ok) return lido.erro
  const removida = acharLinha(lido.arquivo, id)
  if (!removida) return null
  const erro = editarArquivo((arquivo) => {
    const lista = listaDoTipo(arquivo, removida.tipo)
    const linha = acharLinha(arquivo, id)?.linha
    if (linha) lista.splice(lista.indexOf(linha), 1)
    return null
  })
  if (erro) return erro
  console.log(`[conexoes] conexão removida: ${removida.tipo} "${removida.nome}"`)
  semFalhar(() => avisarDasOpcoesSemConexao(removida), '[conexoes] não conferi o menu do atendimento:')
  return null
}

function avisarDasOpcoesSemConexao(removida: LinhaDoEditor): void {
  const opcoes = opcoesQueUsam(removida)
  if (opcoes.length === 0) return
  notify(
    'Revise o menu do atendimento',
    `A opção ${opcoes.join(' e ')} do menu usava a conexão "${removida.nome}", que você acabou de remover — sem ela essa opção não tem o que consultar. Ajuste em ${CAMINHOS.atendimento}.`,
  )
}

function opcoesQueUsam({ tipo, nome, linha }: LinhaDoEditor): string[] {
  const alvos =
    tipo === 'banco' ? linhasDe(linha.consultas).map((consulta) => emMinusculas(consulta.nome)) : [nome]
  const extras = store.numerosDeWhatsApp().filter(({ slot }) => slot !== SLOT_PADRAO)
  return store.getConfigAtendimento().roteiros.flatMap(({ slot, opcoes }) => {
    const rotulo = extras.find((numero) => numero.slot === slot)?.rotulo
    return opcoes.flatMap(({ acao }, posicao) => {
      const consultaOTipo = acao.tipo === 'consultar' && acao.ferramenta === FERRAMENTA_DO_TIPO[tipo]
      if (!consultaOTipo || !alvos.includes(emMinusculas(acao.alvo))) return []
      return rotulo ? `${posicao + 1} (${rotulo})` : `${posicao + 1}`
    })
  })
}
