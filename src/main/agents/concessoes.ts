import type { AcessoEfetivo } from './acesso'

/** O agente chama as nossas ferramentas por este começo e o nome curto. */
export const PREFIXO_MCP = 'mcp__talvim__'

type Concessao = (acesso: AcessoEfetivo) => boolean

const cadastraConexoes: Concessao = (acesso) => acesso.criarConexoes
const mexeNaAgenda: Concessao = (acesso) => acesso.agenda

/** O que cada ferramenta nossa exige do acesso na hora da chamada; sem linha aqui, nada. */
export const ACESSO_DA_FERRAMENTA: ReadonlyMap<string, Concessao> = new Map<string, Concessao>([
  ['whatsapp_ultimas', (acesso) => acesso.whatsappLer],
  ['whatsapp_enviar', (acesso) => acesso.whatsappEnviar],
  ['whatsapp_enviar_arquivo', (acesso) => acesso.whatsappEnviar],
  ['falar_com_obrela', (acesso) => acesso.falarComObrelas],
  ['criar_imagem', (acesso) => acesso.pastasEntrega.length > 0],
  ['montar_arte', (acesso) => acesso.pastasEntrega.length > 0],
  ['procurar_arquivo', (acesso) => acesso.pastasLeitura.length > 0],
  ['listar_grupos_do_whatsapp', (acesso) => acesso.historicoGrupo],
  ['guardar_historico_do_grupo', (acesso) => acesso.historicoGrupo],
  ['chamar_api', (acesso) => acesso.apis.length > 0],
  ['consultar_banco', (acesso) => acesso.consultas.length > 0],
  ['consultar_banco_livre', (acesso) => acesso.bancosLivres.length > 0],
  ['ler_planilha', (acesso) => acesso.planilhas.length > 0],
  ['criar_conexao_banco', cadastraConexoes],
  ['criar_conexao_api', cadastraConexoes],
  ['explorar_banco', cadastraConexoes],
  ['gravar_consulta_banco', cadastraConexoes],
  ['pedir_senha_da_conexao', cadastraConexoes],
  ['agenda_consultar', mexeNaAgenda],
  ['agenda_criar', mexeNaAgenda],
  ['agenda_alterar', mexeNaAgenda],
  ['agenda_cancelar', mexeNaAgenda],
])

export const CADASTRO_SO_DO_GESTOR: ReadonlySet<string> = new Set([
  'criar_conexao_banco',
  'criar_conexao_api',
  'explorar_banco',
  'gravar_consulta_banco',
  'pedir_senha_da_conexao',
])

/** A guarda e as próprias ferramentas perguntam aqui, a cada chamada; `null` quer dizer que roda. */
export function semAcessoParaFerramenta(curta: string, acesso: AcessoEfetivo): string | null {
  const concedida = ACESSO_DA_FERRAMENTA.get(curta)?.(acesso) ?? true
  return concedida ? null : acessoRecemTirado(curta)
}

export const acessoRecemTirado = (curta: string): string =>
  `O gestor acabou de tirar o acesso que a ferramenta ${curta} precisa, então ela não roda mais nesta tarefa. Não tente de novo: explique no fim o que ficou sem fazer por causa disso.`
