import { z } from 'zod'
import { type ExecucaoDasFerramentas, ferramenta } from '#main/agents/kit/ferramenta'
import { mudarLaFora } from '#main/agents/kit/mudanca-la-fora'
import { anotarLeitura, anotarOQueLeu } from '#main/agents/origens/ferrolho'
import { contatoServido } from '#main/agents/origens/servido'
import type { ColegaDaEquipe } from '#main/agents/runtime/contratos'
import { citarFalaDeColega } from '#main/agents/terceiros/citacao'
import { normalizarParaComparar } from '#shared/comparar'
import { TELAS } from '#shared/telas'
import { soQuandoElePede } from './trabalhos'

export const falarComObrela = ferramenta({
  nome: 'falar_com_obrela',
  tentativa: 'falar com uma colega',
  quando: ({ acesso }) => acesso.falarComObrelas,
  descricao:
    'Conversa com outra Obrela da equipe e devolve a resposta dela. A conversa aparece num grupo que o gestor acompanha. Use o id que aparece em listar_equipe.',
  campos: {
    obrela: z.string().describe('id da colega, ex.: ziva'),
    mensagem: z.string().describe('O que você quer perguntar ou pedir a ela'),
  },
  async usar({ obrela, mensagem }, execucao) {
    const { colonia, ganchos, ferrolho, fatos, obterAnt } = execucao
    const colega = quemElaChama(obrela, colonia.listarEquipe())
    const quemChama = {
      atendendo: fatos.servido,
      trava: { ...ferrolho },
      audios: ganchos.audiosDaFala(mensagem),
    }
    // Quem para de esperar não para a colega: ela pode terminar o que lhe foi pedido.
    const resposta = await mudarLaFora(
      {
        alvo: { oQue: 'colega', nome: colega?.nome ?? obrela },
        pedir: () => colonia.falarCom(obterAnt().id, colega?.id ?? obrela, mensagem, quemChama),
        ficouIncerta: () => false,
      },
      execucao,
    )
    if (typeof resposta === 'string') return resposta

    ganchos.aoFalarComColega(colega?.nome ?? obrela)
    const quem = colega?.nome ?? 'a colega'
    anotarLeitura(ferrolho, { especie: 'resposta-de-colega', nome: `o que ${quem} respondeu` })
    anotarOQueLeu(quem, resposta.trava, ferrolho)
    return citarFalaDeColega(resposta.texto) + notaDoQueElaFaz(colega, execucao)
  },
})

/** Ela pode ter respondido que não consegue: o gestor precisa saber que consegue, se for ele a pedir. */
function notaDoQueElaFaz(
  colega: ColegaDaEquipe | undefined,
  { fatos, colonia }: ExecucaoDasFerramentas,
): string {
  if (contatoServido(fatos) !== undefined) return ''
  const dela = colonia.trabalhosDaEquipe().find(({ id }) => id === colega?.id)
  const trabalhos = soQuandoElePede(dela?.comOGestor ?? [])
  if (!dela || trabalhos.length === 0) return ''
  return `\nNota do app: isto ${dela.nome} só faz quando é o gestor que pede a ela, no ${TELAS.obreleiro}: ${trabalhos.join('; ')}.`
}

/** O id, ou um nome que seja de uma só; o que é próprio de uma colega ganha do apelido de outra. */
function quemElaChama(obrela: string, equipe: ColegaDaEquipe[]): ColegaDaEquipe | undefined {
  const chamada = normalizarParaComparar(obrela)
  const aUnica = (nomeDela: (colega: ColegaDaEquipe) => string) => {
    const [colega, ...outras] = equipe.filter((uma) => normalizarParaComparar(nomeDela(uma)) === chamada)
    return outras.length === 0 ? colega : undefined
  }
  return (
    equipe.find(({ id }) => id === obrela) ??
    aUnica(({ nome, outroNome }) => outroNome ?? nome) ??
    aUnica(({ nome }) => nome)
  )
}
