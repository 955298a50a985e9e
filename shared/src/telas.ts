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
