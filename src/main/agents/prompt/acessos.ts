import { algumaAgendaDisponivel } from '#main/agenda/agenda'
import type { NomeDaFerramenta } from '#main/agents/guarda/concessoes'
import {
  agendaNesteCanal,
  conexoesAqui,
  ehDeTodos,
  enviaNoWhatsApp,
  nomesDeTodos,
} from '#main/agents/kit/condicoes'
import { PARA_A_COLEGA } from '#main/agents/kit/documentos/como-entregar'
import { embutidasDaExecucao } from '#main/agents/kit/embutidas'
import { trabalhosDaqui } from '#main/agents/kit/equipe/trabalhos'
import type { FatosDaExecucao } from '#main/agents/kit/fatos'
import {
  atendeOGestor,
  contatoServido,
  escopoDa,
  gestorEstaFalando,
  lugarDa,
  poderesDa,
  quemRespondeNoLugarDela,
} from '#main/agents/origens/servido'
import type { Colonia } from '#main/agents/runtime/contratos'
import { pastaDeRede } from '#main/caminhos/caminho-real'
import { chaveTexto } from '#main/caminhos/caminhos'
import { pastaDeTrabalho } from '#main/caminhos/caminhos-da-ferramenta'
import { guardaOQueEleManda } from '#main/store/conversas/memoria'
import { diasValidos } from '#main/store/equipe/equipe'
import { store } from '#main/store/store'
import { faltaNoCelular } from '#main/whatsapp/celular-dele'
import { comONomeDado } from '#main/whatsapp/nomes-dados'
import { pilotoBarraEnvio } from '#main/whatsapp/piloto'
import { nomeProprio } from '#shared/mensagens'
import { type Ant, nomeDaObrela, temOrdens } from '#shared/obrelas'
import * as agenda from './acessos/agenda'
import * as arquivos from './acessos/arquivos'
import * as arte from './acessos/arte'
import * as atendimento from './acessos/atendimento'
import * as conduta from './acessos/conduta'
import * as conexoes from './acessos/conexoes'
import * as grupos from './acessos/grupos'
import { acessosDaOpcao } from './acessos/opcao-do-menu'
import * as ordens from './acessos/ordens'
import { quemFazOQue } from './acessos/quem-faz'
import { trabalhoEmEquipe } from './acessos/trabalho-em-equipe'
import * as web from './acessos/web'
import * as whatsapp from './acessos/whatsapp'
import type { GestorNoPrompt } from './fichas'

type DadosDosAcessos = {
  ant: Ant
  fatos: FatosDaExecucao
  /** As nossas que a execução tem; o texto nunca oferece outra. */
  ferramentas: ReadonlySet<NomeDaFerramenta>
  gestor: GestorNoPrompt | undefined
  colonia: Pick<Colonia, 'trabalhosDaEquipe'>
}

type Execucao = DadosDosAcessos & {
  tem: (nome: NomeDaFerramenta) => boolean
  temEmbutida: (nome: string) => boolean
}

/** O que ela alcança nesta execução. */
export function descreverAcessos(dados: DadosDosAcessos): string {
  const { ant, fatos, ferramentas } = dados
  const escopo = escopoDa(fatos)
  if (escopo) return acessosDaOpcao(escopo)
  const embutidas = embutidasDaExecucao(fatos)
  const execucao: Execucao = {
    ...dados,
    tem: (nome) => ferramentas.has(nome),
    temEmbutida: (nome) => embutidas.includes(nome),
  }
  const regras = contatoServido(fatos) === undefined ? conduta : atendimento
  return [
    'Seus acessos e ferramentas:',
    conduta.AVISAR_GESTOR,
    conduta.PEDIR_APROVACAO,
    ...doGestor(execucao),
    aParte(regras.QUANDO_PERGUNTAR),
    aParte(regras.LEMBRANCA_CONTRA_O_PRESENTE),
    aParte(regras.MENSAGEM_QUE_NAO_PEDE),
    aParte(regras.SOBRE_VOCE),
    conduta.NOME_DAS_FERRAMENTAS,
    conduta.LISTAR_EQUIPE,
    execucao.tem('falar_com_obrela') && conduta.FALAR_COM_OBRELA,
    ...doWhatsApp(execucao),
    ...dasConexoes(execucao),
    ...doCadastroDeConexoes(execucao),
    ...dosArquivos(execucao),
    ...daAgenda(execucao),
    dosGrupos(execucao),
    execucao.tem('whatsapp_ultimas') && whatsapp.chamadaEmGrupo(nomeDaObrela(ant), temOrdens(ant)),
    ...daWeb(execucao),
    regras.O_QUE_ELA_NAO_FAZ,
    aParte(trabalhoEmEquipe(execucao.tem('falar_com_obrela'))),
    ...quemFaz(execucao),
  ]
    .filter(Boolean)
    .join('\n')
}

type Linhas = (string | false)[]

/** A quem escreve para a empresa não interessa quem faz o que o gestor pede. */
function quemFaz({ ant, fatos, colonia, temEmbutida }: Execucao): Linhas {
  if (contatoServido(fatos) !== undefined) return []
  const equipe = colonia.trabalhosDaEquipe()
  const { comOGestor = [] } = equipe.find(({ id }) => id === ant.id) ?? {}
  const colegas = equipe.filter(({ id }) => id !== ant.id)
  const quem = quemFazOQue({ aqui: trabalhosDaqui(fatos), comOGestor, colegas })
  return [
    fatos.servido.tipo === 'colega' && temEmbutida('Write') && `- ${PARA_A_COLEGA}`,
    quem !== '' && aParte(quem),
  ]
}

/** Um bloco com título leva uma linha em branco antes. */
const aParte = (bloco: string): string => `\n${bloco}`

function doGestor({ ant, fatos, tem }: Execucao): Linhas {
  return [
    anotarOrdem(fatos, tem('whatsapp_ultimas')),
    tem('retirar_pedido') && ordens.RETIRAR_PEDIDO,
    gestorEstaFalando(fatos.servido) && ordens.TAREFA_AGENDADA,
    tem('abrir_o_que_ele_mandou') &&
      ordens.abrirOQueEleMandou({
        ligada: guardaOQueEleManda(ant.guardarWhatsAppDoGestor),
        dias: diasValidos(ant.memoriaDias),
        enviaArquivo: tem('whatsapp_enviar_arquivo'),
      }),
  ]
}

function anotarOrdem(fatos: FatosDaExecucao, leWhatsApp: boolean): string {
  if (poderesDa(fatos).gestorPresente) return ordens.anotarOrdemComOGestor(leWhatsApp)
  if (fatos.ordemComToken) return ordens.ANOTAR_ORDEM_POR_CODIGO
  return eleEscreveDoCelular(fatos) ? ordens.ANOTAR_ORDEM_SO_NO_OBRELEIRO : ordens.SEM_ANOTAR_ORDEM
}

const eleEscreveDoCelular = (fatos: FatosDaExecucao): boolean => lugarDa(fatos) === 'celular-do-gestor'

/** Ausente no horário das pessoas. */
function quandoNinguemAtende(): string | undefined {
  const { humanoNoHorario, texto } = store.avisoDaPassagem()
  return humanoNoHorario ? undefined : texto
}

function doWhatsApp({ ant, fatos, gestor, tem }: Execucao): Linhas {
  const porCodigo = fatos.ordemComToken
  const deFora = contatoServido(fatos) !== undefined
  const envia = tem('whatsapp_enviar') && enviaNoWhatsApp(fatos)
  const lugar = lugarDa(fatos)
  const falta = atendeOGestor(fatos) && lugar === 'obreleiro' ? faltaNoCelular() : null
  const avisados = (ant.avisados ?? []).map((um) => ({ ...um, nome: comONomeDado(um.chatId) || um.nome }))
  const alcanca = avisados.filter(({ chatId, slot }) => pilotoBarraEnvio(chatId, slot) === false)
  const avisa = { quem: alcanca, faltam: alcanca.length < avisados.length }
  return [
    tem('whatsapp_ultimas') && whatsapp.WHATSAPP_ULTIMAS,
    tem('whatsapp_ultimas') && aParte(whatsapp.quemEQuem(gestor, { porCodigo, deFora })),
    tem('passar_para_humano') &&
      !quemRespondeNoLugarDela(fatos) &&
      whatsapp.passarParaHumano(envia, quandoNinguemAtende()),
    envia && whatsapp.WHATSAPP_ENVIAR,
    envia && deFora && whatsapp.quemElaAvisa(avisa),
    !envia && tem('whatsapp_enviar') && whatsapp.soAvisa(avisa),
    tem('whatsapp_enviar_arquivo') && whatsapp.whatsappEnviarArquivo(lugar),
    envia && whatsapp.CONVERSA_COM_HUMANO,
    envia &&
      lugar === 'celular-do-gestor' &&
      (porCodigo ? whatsapp.ARQUIVO_PARA_OUTRO_CONTATO : whatsapp.ARQUIVO_SO_PARA_O_GESTOR),
    envia &&
      (lugar === 'contato'
        ? whatsapp.RESPONDA_ANTES_DE_LER
        : whatsapp.depoisDeLer(lugar, porCodigo, nomesDeTodos(fatos.acesso))),
    falta !== null && whatsapp.nadaChegaAEle(falta),
    envia && lugar === 'obreleiro' && !falta && gestor !== undefined && whatsapp.avisarONumeroDele(gestor),
    envia && lugar === 'contato' && gestor !== undefined && whatsapp.numeroParaAvisar(gestor),
    // Quem responde em outro número tem o acesso: dizer que falta mandaria o gestor consertar o que está certo.
    !fatos.acesso.whatsappEnviar && !tem('whatsapp_enviar') && whatsapp.SEM_ENVIO,
    fatos.acesso.whatsappEnviar && !poderesDa(fatos).enviaNoWhatsApp && whatsapp.SEM_ENVIO_PARA_COLEGA,
  ]
}

function dasConexoes({ fatos, tem }: Execucao): Linhas {
  const { acesso } = fatos
  const apisAqui = conexoesAqui(acesso.apis, fatos, 'chamar_api')
  const consultasAqui = conexoesAqui(acesso.consultas, fatos, 'consultar_banco')
  const planilhasAqui = conexoesAqui(acesso.planilhas, fatos, 'ler_planilha')
  const liberadas = [acesso.apis, acesso.consultas, acesso.planilhas, acesso.bancos].flat().length
  const aqui = apisAqui.length + consultasAqui.length + planilhasAqui.length
  const nenhuma = aqui === 0 && !tem('consultar_banco_livre')
  const fechaOEnvio = (usadas: Parameters<typeof ehDeTodos>[0][]) =>
    contatoServido(fatos) !== undefined && conexoes.lerFechaOEnvio(usadas.filter((uma) => !ehDeTodos(uma)))
  const semNenhuma = liberadas > 0 ? conexoes.conexoesSoNoObreleiro : conexoes.semConexao
  return [
    ...(tem('chamar_api') ? [conexoes.chamarApi(apisAqui), fechaOEnvio(apisAqui)] : []),
    ...(tem('consultar_banco') ? [conexoes.consultarBanco(consultasAqui), fechaOEnvio(consultasAqui)] : []),
    tem('consultar_banco_livre') && conexoes.consultarBancoLivre(acesso.bancos),
    ...(tem('ler_planilha') ? [conexoes.lerPlanilha(planilhasAqui), fechaOEnvio(planilhasAqui)] : []),
    nenhuma && semNenhuma(atendeOGestor(fatos)),
    nenhuma && tem('agenda_consultar') && conexoes.MENOS_A_AGENDA,
    !nenhuma && aqui < liberadas && eleEscreveDoCelular(fatos) && conexoes.OUTRAS_SO_NO_OBRELEIRO,
  ]
}

function doCadastroDeConexoes({ fatos, tem }: Execucao): Linhas {
  const { acesso } = fatos
  if (poderesDa(fatos).comoGestor && !acesso.criarConexoes) return [conexoes.SEM_CADASTRAR_CONEXAO]
  if (!tem('criar_conexao_banco')) return []
  return [
    aParte(conexoes.CADASTRAR_CONEXAO),
    acesso.bancos.length > 0 && conexoes.bancosCadastrados(acesso.bancos),
  ]
}

function dosArquivos({ ant, fatos, tem, temEmbutida }: Execucao): Linhas {
  const { pastasLeitura, pastasEscrita, pastasEntrega } = fatos.acesso
  const comEscrita = new Set(pastasEscrita.map((caminho) => chaveTexto(caminho)))
  const pastas = pastasLeitura.map((caminho) => ({
    caminho,
    escreve: comEscrita.has(chaveTexto(caminho)),
    deRede: pastaDeRede(caminho),
  }))
  const deFora = contatoServido(fatos) !== undefined
  const { pastaDeEntrega, gravarArquivos, GERAR_PDF } = deFora ? atendimento : arquivos
  const fazArte = pastasEntrega.length > 0 && tem('criar_imagem') && tem('montar_arte')
  return [
    tem('procurar_arquivo')
      ? arquivos.pastasDeLeitura(pastas, pastaDeTrabalho())
      : arquivos.semPastaLiberada(pastaDeTrabalho()),
    pastasEntrega.length > 0 && pastaDeEntrega(pastasEntrega),
    pastasEntrega.length > 0 && (deFora ? arquivos.ARQUIVOS_DO_CONTATO : arquivos.ARQUIVOS_DOS_CONTATOS),
    gestorEstaFalando(fatos.servido) &&
      tem('whatsapp_ultimas') &&
      arquivos.oQueOsClientesPodemSaber(
        nomeDaObrela(ant),
        store.anexosParaClientes(ant.id).map((caminho) => nomeProprio(caminho)),
        nomesDeTodos(fatos.acesso),
      ),
    fazArte && arte.ARTE,
    fazArte && arte.SO_IMAGEM_PARADA,
    temEmbutida('Write') ? gravarArquivos(pastasEscrita) : pastasLeitura.length > 0 && arquivos.SO_LEITURA,
    tem('gerar_pdf') && GERAR_PDF,
    tem('anotar_no_arquivo') && (deFora ? arquivos.ANOTAR_PARA_TODOS : arquivos.ANOTAR_NO_ARQUIVO),
  ]
}

function daAgenda({ fatos, tem }: Execucao): Linhas {
  if (!fatos.acesso.agenda)
    return [atendeOGestor(fatos) && (algumaAgendaDisponivel() ? agenda.SEM_AGENDA : agenda.NENHUMA_AGENDA)]
  if (!agendaNesteCanal(fatos))
    return [aParte(agenda.AGENDA_FORA_DAQUI), eleEscreveDoCelular(fatos) && agenda.AGENDA_SO_NO_OBRELEIRO]
  const cancela = tem('agenda_cancelar')
  return [tem('agenda_consultar') && agenda.agendaDoGestor({ cancela, porCodigo: fatos.ordemComToken })]
}

function dosGrupos({ fatos, tem }: Execucao): string | false {
  if (tem('guardar_historico_do_grupo')) return aParte(grupos.HISTORICO_DE_GRUPO)
  if (fatos.acesso.historicoGrupo) return aParte(grupos.HISTORICO_SO_NO_OBRELEIRO)
  return poderesDa(fatos).comoGestor && grupos.SEM_HISTORICO_DE_GRUPO
}

function daWeb({ fatos, tem, temEmbutida }: Execucao): Linhas {
  if (!temEmbutida('WebSearch')) return [web.SEM_WEB]
  if (contatoServido(fatos) !== undefined) return [atendimento.SO_PESQUISA]
  if (!tem('pesquisar_na_web')) return [web.SO_PESQUISA, atendeOGestor(fatos) && web.NAVEGACAO_DESLIGADA]
  return [
    web.PESQUISA_COM_NAVEGADOR,
    web.NAVEGADOR,
    tem('abrir_endereco') ? web.ABRIR_ENDERECO : web.ENDERECO_SO_NO_OBRELEIRO,
    web.DEPOIS_DE_ABRIR,
  ]
}
