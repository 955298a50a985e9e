import { contexto, oQueRepeteOutros } from '#main/agents/memoria/contexto'
import { oQueEsperaParaAPessoa, oQueEsperaPorEle } from '#main/agents/memoria/o-que-espera'
import { blocoDosRecados, oQueEleResponde } from '#main/agents/memoria/recados'
import { COMO_RELER, temOQueReler } from '#main/agents/memoria/reler'
import { SO_DO_GESTOR } from '#main/agents/origens/contato-do-conteudo'
import { anotarLeitura, contatoDoQueLeu, type Ferrolho } from '#main/agents/origens/ferrolho'
import { contatoServido, gestorEstaFalando, pessoaAtendida, type Servido } from '#main/agents/origens/servido'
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
  const eleFala = gestorEstaFalando(servido) ? servido : undefined
  const recados = eleFala && oQueEleResponde(runtime.ant, eleFala)
  const relidos = recados ? [...recados.dela, ...recados.dasColegas] : []
  const pessoa = pessoaAtendida({ servido })
  const espera = eleFala
    ? oQueEsperaPorEle(runtime.ant, eleFala, ferrolho)
    : pessoa
      ? oQueEsperaParaAPessoa(runtime.ant, pessoa)
      : ''
  const semContato = contatoServido({ servido }) === undefined
  const deOutros = semContato ? [...oQueRepeteOutros(runtime), ...relidos.filter(({ deFora }) => deFora)] : []
  const deContato = deOutros.some((um) => um.deContato)
  if (deOutros.length > 0)
    anotarLeitura(ferrolho, { especie: 'lembranca', de: deContato ? SO_DO_GESTOR : undefined })
  const repeteContatos = semContato && contatoDoQueLeu(ferrolho) !== undefined
  const conversas = contexto(runtime, servido, catalogo) + (recados ? blocoDosRecados(recados) : '')
  return (
    (eleFala && temOQueReler(conversas) ? COMO_RELER : '') +
    conversas +
    espera +
    (repeteContatos ? A_MEMORIA_REPETE_CONTATOS : '')
  )
}
