import { contexto, oQueRepeteOutros } from '#main/agents/memoria/contexto'
import { oQueEsperaParaAPessoa, oQueEsperaPorEle } from '#main/agents/memoria/o-que-espera'
import {
  armarPelosRecados,
  blocoDosRecados,
  recadosDasColegas,
  recadosSemResposta,
} from '#main/agents/memoria/recados'
import { SO_DO_GESTOR } from '#main/agents/origens/contato-do-conteudo'
import { type Ferrolho, levarContato } from '#main/agents/origens/ferrolho'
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
  const recados = eleFala ? recadosSemResposta(runtime.ant, eleFala) : []
  const dasColegas = eleFala ? recadosDasColegas(runtime.ant) : []
  const relidos = [...recados, ...dasColegas]
  armarPelosRecados(ferrolho, relidos)
  const pessoa = pessoaAtendida({ servido })
  const espera = eleFala
    ? oQueEsperaPorEle(runtime.ant, eleFala, ferrolho)
    : pessoa
      ? oQueEsperaParaAPessoa(runtime.ant, pessoa)
      : ''
  const semContato = contatoServido({ servido }) === undefined
  const deOutros = semContato ? [...oQueRepeteOutros(runtime), ...relidos.filter(({ deFora }) => deFora)] : []
  if (deOutros.length > 0) ferrolho.deFora ??= 'lembradas'
  if (deOutros.some(({ deContato }) => deContato)) levarContato(ferrolho, { contato: SO_DO_GESTOR })
  const repeteContatos = semContato && ferrolho.contato !== undefined
  return (
    contexto(runtime, servido, catalogo) +
    blocoDosRecados(recados, dasColegas) +
    espera +
    (repeteContatos ? A_MEMORIA_REPETE_CONTATOS : '')
  )
}
