import type { FatosDaExecucao } from '#main/agents/kit/fatos'
import { contexto, lembraDeContato } from '#main/agents/memoria/contexto'
import { armarPelosRecados, blocoDosRecados, recadosSemResposta } from '#main/agents/memoria/recados'
import { DE_ALGUM_CONTATO } from '#main/agents/origens/contato-do-conteudo'
import { type Ferrolho, levarContato } from '#main/agents/origens/ferrolho'
import { A_MEMORIA_REPETE_CONTATOS } from '#main/agents/prompt/acessos/arquivos'
import type { DetalhesDaExecucao } from '#main/agents/runtime/contratos'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import type { DoGestorNaExecucao } from './do-gestor'

type QuemLembra = { runtime: AntRuntime; detalhes: DetalhesDaExecucao; doGestor: DoGestorNaExecucao }

/** O que ela relê antes do pedido. Reler também é ler: o ferrolho já começa com isso. */
export function oQueElaLembra(quem: QuemLembra, fatos: FatosDaExecucao, ferrolho: Ferrolho): string {
  const { runtime, detalhes, doGestor } = quem
  // Quem serve a um contato não relê o que ela disse.
  const recados = doGestor.catalogo
    ? recadosSemResposta(runtime.ant, { mensagem: detalhes.mensagem, noObreleiro: fatos.gestorPresente })
    : []
  armarPelosRecados(ferrolho, recados)
  const repeteContatos =
    fatos.contatoServido === undefined &&
    (lembraDeContato(runtime) || recados.some(({ deContato }) => deContato))
  if (repeteContatos) levarContato(ferrolho, { contato: DE_ALGUM_CONTATO })
  return memoria(quem, fatos) + blocoDosRecados(recados) + (repeteContatos ? A_MEMORIA_REPETE_CONTATOS : '')
}

function memoria({ runtime, detalhes, doGestor }: QuemLembra, { contatoServido }: FatosDaExecucao): string {
  const { chatId, slot, contatoDeQuemChamou, escopo, tabelaLida, mensagem } = detalhes
  return contexto(runtime, {
    chatId: chatId ?? contatoDeQuemChamou,
    contatoServido,
    slot,
    comEscopo: escopo !== undefined,
    pedido: mensagem,
    catalogo: doGestor.catalogo,
    tabela: tabelaLida?.tabela,
  })
}
