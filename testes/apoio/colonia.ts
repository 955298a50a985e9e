import type { Colonia } from '#main/agents/runtime/contratos'

/** A colônia de quem trabalha sozinha: não há colegas nem contatos. */
export const coloniaDeTeste = (mudancas: Partial<Colonia> = {}): Colonia => ({
  listarEquipe: () => [],
  trabalhosDaEquipe: () => [],
  ultimasWhatsApp: () => [],
  conversasComContatos: () => [],
  contatosConhecidos: () => [],
  textosDosContatos: () => [],
  avisarGestor: () => {},
  deixarEsperandoOGestor: () => undefined,
  salvarOrdem: () => 'gravada',
  pedirDecisoes: () => {},
  retirarPedido: () => undefined,
  porQueNaoChamar: () => null,
  listarGruposDoWhatsApp: async () => [],
  guardarHistoricoDoGrupo: async () => 'nao-estava',
  contarEnvioAEquipe: () => {},
  aprenderComAsColegas: () => {},
  contarRespostaNoFeed: () => {},
  falarCom: async () => 'Não há outra Obrela nesta equipe.',
  passarParaHumano: () => ({ passou: false, frase: 'Não há quem atenda.' }),
  coletarSegredoDeConexao: async () => ({ estado: 'cancelada' }),
  pedirTokenDoGestor: async () => 'recusado',
  ...mudancas,
})
