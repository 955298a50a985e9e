import type { NomeDaFerramenta } from '#main/agents/guarda/concessoes'
import { ehAConversaDoGestor } from '#main/whatsapp/celular-dele'
import type { FatosDaExecucao } from './fatos'

type Muda = (entrada: Record<string, unknown>, fatos: FatosDaExecucao) => boolean

const sempre: Muda = () => true
/** Só lê, ou vale para cada uma: a ordem permanente que ele dita ao grupo é de todas. */
const cadaUma: Muda = () => false
/** Ao próprio gestor, cada uma manda a sua parte. */
const aOutros: Muda = ({ para }) => !ehAConversaDoGestor(String(para))

/** O que se faz uma vez só, e não tem volta. Uma ferramenta nova não compila sem a sua linha. */
export const UMA_VEZ_SO: Record<NomeDaFerramenta, Muda> = {
  avisar_gestor: cadaUma,
  pedir_aprovacao: cadaUma,
  anotar_ordem: cadaUma,
  retirar_pedido: cadaUma,
  reler_o_que_eu_disse: cadaUma,
  nada_a_contar: cadaUma,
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
  whatsapp_enviar: aOutros,
  gerar_pdf: sempre,
  whatsapp_enviar_arquivo: aOutros,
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
