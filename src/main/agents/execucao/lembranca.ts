import { contexto, lembraDeContato } from '#main/agents/memoria/contexto'
import {
  armarPelosRecados,
  blocoDosRecados,
  recadosDasColegas,
  recadosSemResposta,
} from '#main/agents/memoria/recados'
import { DE_ALGUM_CONTATO } from '#main/agents/origens/contato-do-conteudo'
import { type Ferrolho, levarContato } from '#main/agents/origens/ferrolho'
import { contatoServido, gestorEstaFalando, type Servido } from '#main/agents/origens/servido'
import { A_MEMORIA_REPETE_CONTATOS } from '#main/agents/prompt/acessos/arquivos'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import type { DoGestorNaExecucao } from './do-gestor'

/** O que ela relê antes do pedido. Reler também é ler: o ferrolho já começa com isso. */
export function oQueElaLembra(
  runtime: AntRuntime,
  servido: Servido,
  { catalogo }: DoGestorNaExecucao,
  ferrolho: Ferrolho,
): string {
  // Quem serve a um contato não relê o que ela disse.
  const [recados, dasColegas] = gestorEstaFalando(servido)
    ? [recadosSemResposta(runtime.ant, servido), recadosDasColegas(runtime.ant, servido)]
    : [[], []]
  const relidos = [...recados, ...dasColegas]
  armarPelosRecados(ferrolho, relidos, servido)
  const repeteContatos =
    contatoServido({ servido }) === undefined &&
    (lembraDeContato(runtime) || relidos.some(({ deContato }) => deContato))
  if (repeteContatos) levarContato(ferrolho, { contato: DE_ALGUM_CONTATO })
  return (
    contexto(runtime, servido, catalogo) +
    blocoDosRecados(recados, dasColegas) +
    (repeteContatos ? A_MEMORIA_REPETE_CONTATOS : '')
  )
}
