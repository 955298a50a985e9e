import {
  type ConfigAtendimento,
  entraNoMenu,
  escolheuOHorario,
  type OpcaoDoMenu,
  TETO_OPCOES_MENU,
} from '#shared/atendimento'

/** Assinaturas iguais querem dizer que nada mudou desde a última gravação. */
export function assinatura(config: ConfigAtendimento): string {
  const { atualizadoEm, horarioPorEscolher, ...resto } = config
  return JSON.stringify({ ...resto, escolheu: escolheuOHorario(config) })
}

/** O que o menu guarda ao salvar: uma opção sem rótulo é descartada. */
export function contarUsaveis(opcoes: OpcaoDoMenu[]): number {
  return opcoes.filter((opcao) => opcao.rotulo.trim() !== '').length
}

export const contarNoMenu = (opcoes: OpcaoDoMenu[]): number => opcoes.filter(entraNoMenu).length

/** Têm rótulo, mas falta a resposta ou o que consultar. */
export const contarIncompletas = (opcoes: OpcaoDoMenu[]): number =>
  contarUsaveis(opcoes) - contarNoMenu(opcoes)

export function descreverContagem(opcoes: OpcaoDoMenu[]): string {
  const noMenu = contarNoMenu(opcoes)
  const semTexto = opcoes.length - contarUsaveis(opcoes)
  const incompletas = contarIncompletas(opcoes)
  const partes = [
    noMenu > TETO_OPCOES_MENU
      ? `${noMenu} nesta tela · o menu aceita ${TETO_OPCOES_MENU}`
      : `${noMenu} de ${TETO_OPCOES_MENU} no menu`,
    semTexto === 1 && '1 linha sem texto (não entra no menu)',
    semTexto > 1 && `${semTexto} linhas sem texto (não entram no menu)`,
    incompletas === 1 && '1 incompleta (não entra no menu: falta a resposta ou o que consultar)',
    incompletas > 1 && `${incompletas} incompletas (não entram no menu: falta a resposta ou o que consultar)`,
  ]
  return partes.filter(Boolean).join(' · ')
}

/** Só minúsculas e algarismos: é a forma que a gravação deixa como está. */
export function novoId(): string {
  const sorteio = Math.floor(Math.random() * 36 ** 4)
  return `o${Date.now().toString(36)}${sorteio.toString(36).padStart(4, '0')}`
}

/** Troca a linha de lugar com a vizinha; nas pontas, nada muda. */
export function comLinhaMovida(opcoes: OpcaoDoMenu[], de: number, passo: -1 | 1): OpcaoDoMenu[] {
  const [linha, vizinha] = [opcoes[de], opcoes[de + passo]]
  return linha && vizinha ? opcoes.with(de, vizinha).with(de + passo, linha) : opcoes
}
