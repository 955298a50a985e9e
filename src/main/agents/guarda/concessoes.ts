import type { AcessoEfetivo } from './acesso'

/** O agente chama as nossas ferramentas por este começo e o nome curto. */
export const PREFIXO_MCP = 'mcp__talvim__'

/** Sem `slot`, quem pede é o gestor, e serve qualquer número: cada envio confere o seu. */
type Concessao = (acesso: AcessoEfetivo, slot?: number) => boolean

const nenhuma: Concessao = () => true
const leWhatsApp: Concessao = (acesso) => acesso.whatsappLer
const temOndeEntregar: Concessao = (acesso) => acesso.pastasEntrega.length > 0
const guardaGrupos: Concessao = (acesso) => acesso.historicoGrupo
const mexeNaAgenda: Concessao = (acesso) => acesso.agenda
const cadastraConexoes: Concessao = (acesso) => acesso.criarConexoes

const nesteNumero = ({ numeros }: AcessoEfetivo, slot?: number) =>
  numeros.filter((numero) => slot === undefined || numero.slot === slot)

export const podeResponderNesteNumero: Concessao = (acesso, slot) =>
  nesteNumero(acesso, slot).some(({ responder }) => responder)

export const escreveNesteNumero: Concessao = (acesso, slot) =>
  nesteNumero(acesso, slot).some(({ ler, responder }) => responder || (ler && acesso.avisa))

/** Toda ferramenta nossa, com o que ela exige do acesso na hora de cada chamada. */
const EXIGE = {
  avisar_gestor: nenhuma,
  pedir_aprovacao: nenhuma,
  anotar_ordem: nenhuma,
  retirar_pedido: nenhuma,
  reler_o_que_eu_disse: nenhuma,
  nada_a_contar: nenhuma,
  listar_grupos_do_whatsapp: guardaGrupos,
  guardar_historico_do_grupo: guardaGrupos,
  criar_imagem: temOndeEntregar,
  montar_arte: temOndeEntregar,
  pesquisar_na_web: nenhuma,
  abrir_resultado: nenhuma,
  abrir_link: nenhuma,
  abrir_endereco: nenhuma,
  listar_equipe: nenhuma,
  falar_com_obrela: (acesso) => acesso.falarComObrelas,
  whatsapp_ultimas: leWhatsApp,
  passar_para_humano: leWhatsApp,
  abrir_o_que_ele_mandou: nenhuma,
  agenda_consultar: mexeNaAgenda,
  agenda_criar: mexeNaAgenda,
  agenda_alterar: mexeNaAgenda,
  agenda_cancelar: mexeNaAgenda,
  whatsapp_enviar: escreveNesteNumero,
  gerar_pdf: nenhuma,
  whatsapp_enviar_arquivo: podeResponderNesteNumero,
  chamar_api: (acesso) => acesso.apis.length > 0,
  consultar_banco: (acesso) => acesso.consultas.length > 0,
  consultar_banco_livre: (acesso) => acesso.bancos.length > 0,
  ler_planilha: (acesso) => acesso.planilhas.length > 0,
  criar_conexao_banco: cadastraConexoes,
  criar_conexao_api: cadastraConexoes,
  explorar_banco: cadastraConexoes,
  gravar_consulta_banco: cadastraConexoes,
  pedir_senha_da_conexao: cadastraConexoes,
  anotar_no_arquivo: (acesso) => acesso.pastasEscrita.length > 0,
  procurar_arquivo: (acesso) => acesso.pastasLeitura.length > 0,
} satisfies Record<string, Concessao>

export type NomeDaFerramenta = keyof typeof EXIGE

const ACESSO_DA_FERRAMENTA: ReadonlyMap<string, Concessao> = new Map(Object.entries(EXIGE))

const asQueExigem = (...concessoes: Concessao[]): ReadonlySet<string> =>
  new Set(
    [...ACESSO_DA_FERRAMENTA].filter(([, exigida]) => concessoes.includes(exigida)).map(([curta]) => curta),
  )

export const CADASTRO_SO_DO_GESTOR = asQueExigem(cadastraConexoes)
export const FERRAMENTAS_DE_ENVIO = asQueExigem(podeResponderNesteNumero, escreveNesteNumero)

/** A guarda e as próprias ferramentas perguntam aqui, a cada chamada; `null` quer dizer que roda. */
export function semAcessoParaFerramenta(curta: string, acesso: AcessoEfetivo, slot?: number): string | null {
  const concedida = ACESSO_DA_FERRAMENTA.get(curta)?.(acesso, slot) ?? true
  return concedida ? null : acessoRecemTirado(curta)
}

const acessoRecemTirado = (curta: string): string =>
  `O gestor acabou de tirar o acesso que a ferramenta ${curta} precisa, então ela não roda mais nesta tarefa. Não tente de novo: explique no fim o que ficou sem fazer por causa disso.`
