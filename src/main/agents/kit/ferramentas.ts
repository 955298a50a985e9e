import type { NomeDaFerramenta } from '#main/agents/guarda/concessoes'
import { escopoDa } from '#main/agents/origens/servido'
import { agendaAlterar } from './agenda/agenda-alterar'
import { agendaCancelar } from './agenda/agenda-cancelar'
import { agendaConsultar } from './agenda/agenda-consultar'
import { agendaCriar } from './agenda/agenda-criar'
import { anotarNoArquivo } from './arquivos/anotar-no-arquivo'
import { procurarArquivo } from './arquivos/procurar-arquivo'
import { criarConexaoApi } from './cadastro/criar-conexao-api'
import { criarConexaoBanco } from './cadastro/criar-conexao-banco'
import { explorarBanco } from './cadastro/explorar-banco'
import { gravarConsultaBanco } from './cadastro/gravar-consulta-banco'
import { pedirSenhaDaConexao } from './cadastro/pedir-senha-da-conexao'
import { chamarApi } from './conexoes/chamar-api'
import { consultarBanco } from './conexoes/consultar-banco'
import { consultarBancoLivre } from './conexoes/consultar-banco-livre'
import { lerPlanilha } from './conexoes/ler-planilha'
import { criarImagem } from './documentos/criar-imagem'
import { gerarPdf } from './documentos/gerar-pdf'
import { montarArte } from './documentos/montar-arte'
import { anotarOrdem } from './equipe/anotar-ordem'
import { avisarGestor } from './equipe/avisar-gestor'
import { falarComObrela } from './equipe/falar-com-obrela'
import { listarEquipe } from './equipe/listar-equipe'
import { nadaAContar } from './equipe/nada-a-contar'
import { pedirAprovacao } from './equipe/pedir-aprovacao'
import { relerOQueEuDisse } from './equipe/reler-o-que-eu-disse'
import { retirarPedido } from './equipe/retirar-pedido'
import type { FatosDaExecucao } from './fatos'
import type { Ferramenta } from './ferramenta'
import { abrirEndereco } from './web/abrir-endereco'
import { abrirLink } from './web/abrir-link'
import { abrirResultado } from './web/abrir-resultado'
import { pesquisarNaWeb } from './web/pesquisar-na-web'
import { abrirOQueEleMandou } from './whatsapp/abrir-o-que-ele-mandou'
import { guardarHistoricoDoGrupo } from './whatsapp/guardar-historico-do-grupo'
import { listarGruposDoWhatsApp } from './whatsapp/listar-grupos-do-whatsapp'
import { passarParaHumano } from './whatsapp/passar-para-humano'
import { whatsappEnviar } from './whatsapp/whatsapp-enviar'
import { whatsappEnviarArquivo } from './whatsapp/whatsapp-enviar-arquivo'
import { whatsappUltimas } from './whatsapp/whatsapp-ultimas'

const NOSSAS_NA_OPCAO_DO_MENU = new Set<NomeDaFerramenta>(['avisar_gestor'])

/** Na ordem em que o modelo as vê. Uma ferramenta nova não compila sem a sua linha. */
const FERRAMENTAS: { [Nome in NomeDaFerramenta]: Ferramenta<Nome> } = {
  avisar_gestor: avisarGestor,
  pedir_aprovacao: pedirAprovacao,
  anotar_ordem: anotarOrdem,
  retirar_pedido: retirarPedido,
  reler_o_que_eu_disse: relerOQueEuDisse,
  nada_a_contar: nadaAContar,
  listar_grupos_do_whatsapp: listarGruposDoWhatsApp,
  guardar_historico_do_grupo: guardarHistoricoDoGrupo,
  criar_imagem: criarImagem,
  montar_arte: montarArte,
  pesquisar_na_web: pesquisarNaWeb,
  abrir_resultado: abrirResultado,
  abrir_link: abrirLink,
  abrir_endereco: abrirEndereco,
  listar_equipe: listarEquipe,
  falar_com_obrela: falarComObrela,
  whatsapp_ultimas: whatsappUltimas,
  passar_para_humano: passarParaHumano,
  abrir_o_que_ele_mandou: abrirOQueEleMandou,
  agenda_consultar: agendaConsultar,
  agenda_criar: agendaCriar,
  agenda_alterar: agendaAlterar,
  agenda_cancelar: agendaCancelar,
  whatsapp_enviar: whatsappEnviar,
  gerar_pdf: gerarPdf,
  whatsapp_enviar_arquivo: whatsappEnviarArquivo,
  chamar_api: chamarApi,
  consultar_banco: consultarBanco,
  consultar_banco_livre: consultarBancoLivre,
  ler_planilha: lerPlanilha,
  criar_conexao_banco: criarConexaoBanco,
  criar_conexao_api: criarConexaoApi,
  explorar_banco: explorarBanco,
  gravar_consulta_banco: gravarConsultaBanco,
  pedir_senha_da_conexao: pedirSenhaDaConexao,
  anotar_no_arquivo: anotarNoArquivo,
  procurar_arquivo: procurarArquivo,
}

export const NOSSAS_FERRAMENTAS: Ferramenta[] = Object.values(FERRAMENTAS)

export function ferramentasPelasCondicoes(fatos: FatosDaExecucao): Ferramenta[] {
  return NOSSAS_FERRAMENTAS.filter(({ nome, quando }) => cabeNaOpcao(nome, fatos) && quando(fatos))
}

/** O prompt pergunta aqui antes de oferecer uma delas. */
export function nomesDasFerramentas(fatos: FatosDaExecucao): ReadonlySet<NomeDaFerramenta> {
  return new Set(ferramentasPelasCondicoes(fatos).map(({ nome }) => nome))
}

/** Numa opção do menu só existem o recado ao gestor e a consulta que ele ligou nela. */
function cabeNaOpcao(nome: NomeDaFerramenta, fatos: FatosDaExecucao): boolean {
  const escopo = escopoDa(fatos)
  return !escopo || NOSSAS_NA_OPCAO_DO_MENU.has(nome) || nome === escopo.ferramenta
}
