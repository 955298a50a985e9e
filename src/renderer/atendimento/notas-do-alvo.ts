import type { ConsultaNaTela } from '#shared/conexoes'
import { type Ant, nomeDaObrela } from '#shared/obrelas'
import { ABAS, CONTROLES, TELAS } from '#shared/telas'
import { cortar } from '../formatos/cortar'
import type { Alvo, Cadastrado } from './alvo'
import { aviso, type Nota, nota } from './nota'

type Atendente = Pick<Ant, 'id' | 'name' | 'apelido'>

const COMO_CRIAR = `O jeito de criar é pedir para a Obrela, no ${TELAS.obreleiro}: ela pergunta o que falta e cadastra.`
const soDoGestor = (ondeTirar: string): string =>
  `Este alvo está marcado como "só quando eu pedir", e o menu nunca é você pedindo — quem dispara é mensagem de cliente. O app entrega alvo assim só em execução que começou com você, então esta opção não vai funcionar: a Obrela não recebe a ferramenta, a conversa vai para uma pessoa e fica uma linha em ${TELAS.relatorios}. ${ondeTirar}`
const NA_CONSULTA = `Em ${ABAS.conexoes}, tire a marca dessa consulta, ou escolha outra.`
const NA_CONEXAO = `Em ${ABAS.conexoes}, clique em "${CONTROLES.corrigirConexao}" nessa conexão e tire a marca, ou escolha outra.`
const SEM_INSTRUCAO =
  'Sem ordem escrita, a Obrela decide sozinha o que dizer com o que a consulta devolver. O que você escrever em "Ordem para a Obrela" vale ao pé da letra — é o lugar de "responda só o horário, sem explicar nada".'

const ACHA_POR_UM_PEDACO = /(?:\b(?:i?like|regexp|rlike|similar\s+to)\b|~)[^=<>]*:[a-z_]/i

/** Na ordem em que aparecem: o que falta, o que o alvo é, o que impede, o que a opção alcança. */
export function notasDoAlvo(alvo: Alvo, instrucao: string, atendente: Atendente | undefined): Nota[] {
  const { ferramenta, nome, conexoesDoTipo, cadastrados, escolhido } = alvo
  const semConsultas = ferramenta.tipo === 'banco' && cadastrados.length === 0
  return [
    !nome && aviso(semAlvo(alvo)),
    conexoesDoTipo === 0 && { ...nota(`${ferramenta.semConexao} ${COMO_CRIAR}`), levaAsConexoes: true },
    conexoesDoTipo > 0 && semConsultas && aviso(bancosSemConsulta(conexoesDoTipo)),
    !!nome && !escolhido && !semConsultas && aviso(naoCadastrado(alvo)),
    ...(escolhido ? notasDoEscolhido(alvo, escolhido, atendente) : []),
    !!nome && nota(alcance(cortar(nome, 60))),
    !instrucao.trim() && nota(SEM_INSTRUCAO),
  ].filter((talvez) => talvez !== false)
}

function notasDoEscolhido(alvo: Alvo, { conexao, consulta }: Cadastrado, atendente: Atendente | undefined) {
  const { ferramenta, nome } = alvo
  const escreve = consulta ? consulta.escrita : conexao.modo === 'leitura-escrita'
  const barrada = atendente !== undefined && !conexao.obrelas.includes(atendente.id)
  return [
    !!consulta && !consulta.problema && nota(oQueAConsultaE(consulta, conexao.nome)),
    !!consulta?.problema && aviso(consultaRecusada(consulta)),
    !!conexao.problema &&
      aviso(`${ferramenta.aConexao} ${cortar(conexao.nome, 60)} não está valendo: ${conexao.problema}`),
    !!consulta && ACHA_POR_UM_PEDACO.test(consulta.sql) && aviso(achaPorUmPedaco(nome)),
    escreve && aviso(consulta ? consultaQueEscreve(nome) : conexaoQueEscreve(nome)),
    (consulta ?? conexao).somenteGestor && aviso(soDoGestor(consulta ? NA_CONSULTA : NA_CONEXAO)),
    !!consulta && conexao.somenteGestor && aviso(bancoSoDoGestor(conexao.nome)),
    barrada && aviso(naoLiberada(nomeDaObrela(atendente), conexao.nome)),
  ]
}

const semAlvo = ({ ferramenta }: Alvo): string =>
  `Sem ${ferramenta.alvo} escolhida, esta opção não aparece no menu — o cliente não a vê e não pode escolhê-la. Escolha uma, ou remova a linha.`

const bancosSemConsulta = (bancos: number): string =>
  `Você tem ${bancos === 1 ? 'um banco cadastrado' : `${bancos} bancos cadastrados`} e nenhuma consulta. É a consulta que esta opção alcança — o SQL com os :parametro —, não o banco. Quem escreve consulta é a Obrela: peça no ${TELAS.obreleiro} ("cria uma consulta que traga os horários livres desta semana") e depois confira em ${ABAS.conexoes} o que ela gravou.`

const naoCadastrado = ({ ferramenta, nome }: Alvo): string =>
  `${cortar(nome, 60)} não está entre as ${ferramenta.alvos} cadastradas hoje (removida, renomeada, ou o cadastro não foi aceito). O que você configurou fica guardado, mas quem escolher esta opção não tem o que consultar: a conversa vai para uma pessoa e fica uma linha em ${TELAS.relatorios}.`

function oQueAConsultaE({ nome, descricao, parametros }: ConsultaNaTela, banco: string): string {
  const oQueFaz = descricao ? ` — ${cortar(descricao, 160).replace(/[^.!?…]$/u, '$&.')}` : '.'
  const campos = cortar(parametros.map((parametro) => parametro.nome).join(', '), 160)
  const oQuePede = campos ? `Campos que ela espera: ${campos}.` : 'Ela não pede campo nenhum.'
  return `${cortar(nome, 44)} é uma consulta do banco ${cortar(banco, 30)}${oQueFaz} ${oQuePede}`
}

const consultaRecusada = ({ nome, problema }: ConsultaNaTela): string =>
  `A consulta ${cortar(nome, 44)} está no seu cadastro e o app não a aceitou: ${problema} Enquanto estiver assim, nenhuma Obrela a chama — quem escolher esta opção vai para uma pessoa.`

const achaPorUmPedaco = (nome: string): string =>
  `A consulta ${cortar(nome, 44)} procura por um pedaço do texto: quem responder uma letra ou um número só recebe tudo o que tiver aquilo. Para achar um produto, está bem assim. Se ela traz dados de clientes, um veria os dos outros: peça à Obrela uma versão que compare o valor inteiro.`

const consultaQueEscreve = (nome: string): string =>
  `A consulta ${cortar(nome, 44)} muda dados no banco (o app classificou o SQL dela como escrita), e quem dispara esta opção é mensagem de cliente. Se a intenção era só consultar, escolha outra consulta — ou peça à Obrela uma versão que só lê.`

const conexaoQueEscreve = (nome: string): string =>
  `${cortar(nome, 60)} está cadastrada para escrever, e quem dispara esta opção é mensagem de cliente. Se a intenção era só consultar, clique em "${CONTROLES.corrigirConexao}" nela, em ${ABAS.conexoes}, e escolha "Somente leitura".`

// Todo banco que uma Obrela cadastra nasce assim.
const bancoSoDoGestor = (nome: string): string =>
  `O banco ${cortar(nome, 44)} está marcado como "só quando eu pedir", e isso fecha todas as consultas dele: esta opção não vai funcionar, e a conversa vai para uma pessoa. Em ${ABAS.conexoes}, clique em "${CONTROLES.corrigirConexao}" nesse banco e tire a marca.`

const naoLiberada = (obrela: string, conexao: string): string =>
  `${obrela} não está liberada em ${cortar(conexao, 44)}, e esta opção não concede acesso — ela só recorta o que a Obrela já tinha. Como está, ela não alcança este alvo e a conversa vai para uma pessoa. Em ${ABAS.conexoes}, clique em "${CONTROLES.corrigirConexao}" nessa conexão e marque o nome dela em "${CONTROLES.quemPodeUsar}".`

const alcance = (nome: string): string =>
  `Das suas conexões, esta opção dá uma: a Obrela alcança ${nome} e nenhuma outra consulta, planilha ou integração sua — nem uma que tenha nome parecido. E ela não ganha acesso novo aqui: ${nome} só funciona se ela já estiver marcada em "${CONTROLES.quemPodeUsar}", no cadastro dessa conexão, em ${ABAS.conexoes}. Pedido vizinho ("e o meu boleto?") não é atendido por esta opção — ela não tem como alcançar outra coisa, e a conversa vai para uma pessoa.`
