/** O que ela tentou fazer com cada ferramenta. */
const TENTATIVAS: Record<string, string> = {
  Read: 'abrir um arquivo',
  Write: 'gravar um arquivo',
  Edit: 'mudar um arquivo',
  Glob: 'procurar nos arquivos',
  Grep: 'procurar nos arquivos',
  WebSearch: 'pesquisar na internet',
  WebFetch: 'abrir uma página',
  avisar_gestor: 'avisar você',
  pedir_aprovacao: 'pedir a sua autorização',
  anotar_ordem: 'anotar uma ordem',
  retirar_pedido: 'retirar o que esperava por você',
  listar_grupos_do_whatsapp: 'ver os grupos do WhatsApp',
  guardar_historico_do_grupo: 'guardar o histórico de um grupo',
  criar_imagem: 'criar uma imagem',
  montar_arte: 'montar uma arte',
  pesquisar_na_web: 'pesquisar na internet',
  abrir_resultado: 'abrir uma página',
  abrir_link: 'abrir uma página',
  abrir_endereco: 'abrir uma página',
  listar_equipe: 'ver quem está na equipe',
  falar_com_obrela: 'falar com uma colega',
  whatsapp_ultimas: 'ler as mensagens do WhatsApp',
  passar_para_humano: 'passar a conversa para uma pessoa',
  abrir_o_que_ele_mandou: 'abrir o que você mandou',
  agenda_consultar: 'ver a sua agenda',
  agenda_criar: 'marcar um compromisso',
  agenda_alterar: 'mudar um compromisso',
  agenda_cancelar: 'cancelar um compromisso',
  whatsapp_enviar: 'mandar uma mensagem pelo WhatsApp',
  gerar_pdf: 'fazer um PDF',
  whatsapp_enviar_arquivo: 'mandar um arquivo pelo WhatsApp',
  chamar_api: 'consultar um sistema da empresa',
  consultar_banco: 'consultar um sistema da empresa',
  consultar_banco_livre: 'consultar um sistema da empresa',
  ler_planilha: 'ler uma planilha',
  criar_conexao_banco: 'cadastrar uma conexão',
  criar_conexao_api: 'cadastrar uma conexão',
  explorar_banco: 'conhecer um banco de dados',
  gravar_consulta_banco: 'cadastrar uma consulta',
  pedir_senha_da_conexao: 'pedir a senha de uma conexão',
  anotar_no_arquivo: 'anotar em um arquivo',
  procurar_arquivo: 'procurar um arquivo',
}

/** O que o agente e o protocolo das ferramentas dizem em inglês. */
const MOTIVOS: readonly [erro: RegExp, motivo: string][] = [
  [/-32602|InputValidationError|Invalid (?:input|arguments)/i, 'ela não disse tudo o que era preciso'],
  [/No such tool|Tool \S+ (?:not found|disabled)/i, 'ela não tem essa ferramenta agora'],
  [/does not exist|no such file|ENOENT/i, 'o arquivo não existe'],
  [/not been read yet|modified since/i, 'o arquivo precisava ser lido antes'],
  [/timed? ?out/i, 'demorou demais'],
]

/** Nossas recusas são em português, e o português quase sempre tem acento. */
const EM_PORTUGUES = /[áéíóúâêôãõç]/i

/** "Não conseguiu fazer um PDF: ela não disse tudo o que era preciso." */
export function porQueFalhou(ferramenta: string, texto: string): string {
  const tentativa = TENTATIVAS[ferramenta.replace(/^mcp__talvim__/, '')] ?? 'usar uma ferramenta'
  const conhecido = MOTIVOS.find(([erro]) => erro.test(texto))?.[1]
  const motivo = conhecido ? `${conhecido}.` : recusaNossa(texto)
  return `Não conseguiu ${tentativa}${motivo ? `: ${motivo}` : '.'}`
}

function recusaNossa(texto: string): string {
  if (!EM_PORTUGUES.test(texto)) return ''
  const recusa = texto.replace(/<\/?\w+>/g, '').trim()
  // O registro só guarda o começo de uma recusa longa.
  return /[.!?]$/.test(recusa) ? recusa : `${recusa}…`
}
