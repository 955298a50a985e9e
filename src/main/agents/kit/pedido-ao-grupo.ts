import type { NomeDaFerramenta } from '#main/agents/guarda/concessoes'
import type { Ferrolho } from '#main/agents/origens/ferrolho'
import { parteNoGrupo } from '#main/agents/origens/servido'
import type { FatosDaExecucao } from './fatos'

type Muda = (entrada: Record<string, unknown>, fatos: FatosDaExecucao) => boolean

const sempre: Muda = () => true
/** Só lê, ou vale para cada uma: a ordem permanente que ele dita ao grupo é de todas. */
const cadaUma: Muda = () => false

/** O que se faz uma vez só quando o gestor pede a várias. Uma ferramenta nova não compila sem a sua linha. */
const UMA_SO_FAZ: Record<NomeDaFerramenta, Muda> = {
  avisar_gestor: cadaUma,
  pedir_aprovacao: cadaUma,
  anotar_ordem: cadaUma,
  retirar_pedido: cadaUma,
  reler_o_que_eu_disse: cadaUma,
  listar_grupos_do_whatsapp: cadaUma,
  guardar_historico_do_grupo: sempre,
  criar_imagem: sempre,
  montar_arte: sempre,
  pesquisar_na_web: cadaUma,
  abrir_resultado: cadaUma,
  abrir_link: cadaUma,
  abrir_endereco: cadaUma,
  listar_equipe: cadaUma,
  falar_com_obrela: cadaUma,
  whatsapp_ultimas: cadaUma,
  passar_para_humano: sempre,
  abrir_o_que_ele_mandou: cadaUma,
  agenda_consultar: cadaUma,
  agenda_criar: sempre,
  agenda_alterar: sempre,
  agenda_cancelar: sempre,
  whatsapp_enviar: sempre,
  gerar_pdf: sempre,
  whatsapp_enviar_arquivo: sempre,
  chamar_api: ({ endpoint }, { acesso }) =>
    acesso.apis.some(({ nome, metodo }) => nome === endpoint && metodo !== 'GET'),
  consultar_banco: ({ consulta }, { acesso }) =>
    acesso.consultas.some(({ nome, escrita }) => nome === consulta && escrita),
  consultar_banco_livre: cadaUma,
  ler_planilha: cadaUma,
  criar_conexao_banco: sempre,
  criar_conexao_api: sempre,
  explorar_banco: cadaUma,
  gravar_consulta_banco: sempre,
  pedir_senha_da_conexao: sempre,
  anotar_no_arquivo: sempre,
  procurar_arquivo: cadaUma,
}

/** Ausente quando ela não precisa esperar colega nenhuma. */
export function vezNoGrupo(
  nome: NomeDaFerramenta,
  entrada: Record<string, unknown>,
  { fatos, ferrolho }: { fatos: FatosDaExecucao; ferrolho: Ferrolho },
): Promise<string | null> | undefined {
  const parte = parteNoGrupo(fatos)
  return parte && UMA_SO_FAZ[nome](entrada, fatos)
    ? parte.porQueNaoFazer(nome, Object.values(entrada)[0], ferrolho)
    : undefined
}
