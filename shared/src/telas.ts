/** Os nomes que o gestor lê no menu; toda frase que o manda a uma tela os tira daqui. */
export const TELAS = {
  book: 'Book de Obrelas',
  carrinho: 'Carrinho',
  equipe: 'Minha Equipe',
  obreleiro: 'Obreleiro',
  relatorios: 'Relatórios',
  empresa: 'Minha Empresa',
  configuracoes: 'Configurações',
  sobre: 'Sobre',
}

export type IdDaTela = keyof typeof TELAS

/** `onde` é a linha de uma Obrela na equipe, um canal do Obreleiro ou uma aba das Configurações. */
export type LugarNaTela = { tela: IdDaTela; onde?: string }

/** As abas das Configurações. */
export const ABAS = {
  gestor: 'Gestor',
  atendimento: 'Atendimento WhatsApp',
  seguranca: 'Segurança',
  automacoes: 'Automações',
  conexoes: 'Conexões',
}

export type IdDaAba = keyof typeof ABAS

/** Como chegar a uma aba, para uma frase dita fora das Configurações. */
export const CAMINHOS: Record<IdDaAba, string> = {
  gestor: `${TELAS.configuracoes} › ${ABAS.gestor}`,
  atendimento: `${TELAS.configuracoes} › ${ABAS.atendimento}`,
  seguranca: `${TELAS.configuracoes} › ${ABAS.seguranca}`,
  automacoes: `${TELAS.configuracoes} › ${ABAS.automacoes}`,
  conexoes: `${TELAS.configuracoes} › ${ABAS.conexoes}`,
}

/** Os painéis da linha de uma Obrela; o título de cada um pode continuar. */
export const PAINEIS = {
  acessos: 'Acessos',
  ordens: 'Ordens permanentes',
  avisados: 'Quem ela avisa sozinha',
}

/** "Minha Equipe › Lia › Acessos": a linha dela, que ele abre, e o painel. */
export const caminhoDoPainel = (obrela: string, painel: keyof typeof PAINEIS): string =>
  `${TELAS.equipe} › ${obrela} › ${PAINEIS[painel]}`

/** As chaves do painel Acessos; ler e responder, ele marca em cada número de WhatsApp. */
export const ACESSOS = {
  ler: 'Ler',
  responder: 'Responder',
  falarComObrelas: 'Falar com as colegas',
  web: 'Pesquisar na web',
  agenda: 'Ver e mexer na minha agenda',
  historicoGrupo: 'Guardar o histórico de grupos do WhatsApp',
}

/** O que mais ele aperta ou procura por ordem de uma frase escrita longe dali. */
export const CONTROLES = {
  iniciarTrabalho: 'Iniciar trabalho',
  executarTarefa: 'Executar agora',
  mandadoPeloWhatsApp: 'O que você mandou pelo WhatsApp',
  pararEApagar: 'Parar e apagar',
  usarComClientes: 'Usar com os clientes',
  arquivos: 'Arquivos',
  abrirPasta: 'Abrir a pasta',
  assumir: 'Assumir',
  devolver: 'Devolver',
  corrigirConexao: 'Corrigir',
  testarConexao: 'Testar',
  quemPodeUsar: 'Quem pode usar',
  marcarLeitura: 'Marcar leitura',
  corrigirPasso: 'corrigir este',
  terminarGravacao: 'Terminei',
  navegar: 'Permitir que as Obrelas naveguem na internet',
  confiarNoCertificado: 'Confiar no certificado deste servidor',
}
