import type { ConsultaNaTela } from '#shared/conexoes'
import { type Ant, nomeDaObrela } from '#shared/obrelas'
import { ABAS, CONTROLES, TELAS } from '#shared/telas'
import { cortar } from '../formatos/cortar'
import type { Alvo, Cadastrado } from './alvo'
import { aviso, type Nota, nota } from './nota'

type Atendente = Pick<Ant, 'id' | 'name' | 'apelido'>

const soDoGestor = (ondeTirar: string): string =>
  `Isto está marcado como "só quando eu pedir", e no menu quem pede é o cliente: a opção não vai funcionar, e quem a escolher vai para uma pessoa. ${ondeTirar}`
const NA_CONSULTA = `Em ${ABAS.conexoes}, tire a marca dessa consulta, ou escolha outra.`
const NA_CONEXAO = `Em ${ABAS.conexoes}, clique em "${CONTROLES.corrigirConexao}" nessa conexão e tire a marca, ou escolha outra.`

const ACHA_POR_UM_PEDACO = /(?:\b(?:i?like|regexp|rlike|similar\s+to)\b|~)[^=<>]*:[a-z_]/i

/** Na ordem em que aparecem: o que falta, o que o alvo é, o que impede, o que a opção alcança. */
export function notasDoAlvo(alvo: Alvo, atendente: Atendente | undefined): Nota[] {
  const { ferramenta, nome, conexoesDoTipo, cadastrados, escolhido } = alvo
  const semConsultas = ferramenta.tipo === 'banco' && cadastrados.length === 0
  return [
    !nome && aviso(semAlvo(alvo)),
    conexoesDoTipo === 0 && { ...nota(ferramenta.semConexao), levaAsConexoes: true },
    conexoesDoTipo > 0 && semConsultas && aviso(bancosSemConsulta(conexoesDoTipo)),
    !!nome && !escolhido && !semConsultas && aviso(naoCadastrado(alvo)),
    ...(escolhido ? notasDoEscolhido(alvo, escolhido, atendente) : []),
    !!nome && nota(alcance(cortar(nome, 60))),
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
  `Sem ${ferramenta.alvo} escolhida, esta opção não aparece no menu. Escolha uma, ou remova a opção.`

const bancosSemConsulta = (bancos: number): string =>
  `Você tem ${bancos === 1 ? 'um banco cadastrado' : `${bancos} bancos cadastrados`} e nenhuma consulta. Uma opção usa uma consulta, e quem a escreve é a Obrela: peça no ${TELAS.obreleiro} ("cria uma consulta que traga os horários livres desta semana") e depois confira em ${ABAS.conexoes} o que ela gravou.`

const naoCadastrado = ({ ferramenta, nome }: Alvo): string =>
  `${cortar(nome, 60)} não está entre as ${ferramenta.alvos} cadastradas: ela foi removida ou mudou de nome. Quem escolher esta opção vai para uma pessoa.`

function oQueAConsultaE({ nome, descricao, parametros }: ConsultaNaTela, banco: string): string {
  const oQueFaz = descricao ? ` — ${cortar(descricao, 160).replace(/[^.!?…]$/u, '$&.')}` : '.'
  const campos = cortar(parametros.map((parametro) => parametro.nome).join(', '), 160)
  const oQuePede = campos ? `Campos que ela espera: ${campos}.` : 'Ela não pede campo nenhum.'
  return `${cortar(nome, 44)} é uma consulta do banco ${cortar(banco, 30)}${oQueFaz} ${oQuePede}`
}

const consultaRecusada = ({ nome, problema }: ConsultaNaTela): string =>
  `A consulta ${cortar(nome, 44)} está no seu cadastro e o app não a aceitou: ${problema} Enquanto estiver assim, quem escolher esta opção vai para uma pessoa.`

const achaPorUmPedaco = (nome: string): string =>
  `A consulta ${cortar(nome, 44)} procura por um pedaço do texto: quem responder uma letra ou um número só recebe tudo o que tiver aquilo. Para achar um produto, está bem assim. Se ela traz dados de clientes, um veria os dos outros: peça à Obrela uma versão que compare o valor inteiro.`

const consultaQueEscreve = (nome: string): string =>
  `A consulta ${cortar(nome, 44)} muda dados no banco, e aqui quem a usa é um cliente. Se era só para consultar, escolha outra, ou peça à Obrela uma versão que só lê.`

const conexaoQueEscreve = (nome: string): string =>
  `${cortar(nome, 60)} está cadastrada para escrever, e aqui quem a usa é um cliente. Se era só para consultar, clique em "${CONTROLES.corrigirConexao}" nela, em ${ABAS.conexoes}, e escolha "Somente leitura".`

// Todo banco que uma Obrela cadastra nasce assim.
const bancoSoDoGestor = (nome: string): string =>
  `O banco ${cortar(nome, 44)} está marcado como "só quando eu pedir", e isso fecha todas as consultas dele: esta opção não vai funcionar, e a conversa vai para uma pessoa. Em ${ABAS.conexoes}, clique em "${CONTROLES.corrigirConexao}" nesse banco e tire a marca.`

const naoLiberada = (obrela: string, conexao: string): string =>
  `${obrela} não está liberada em ${cortar(conexao, 44)}: quem escolher esta opção vai para uma pessoa. Em ${ABAS.conexoes}, clique em "${CONTROLES.corrigirConexao}" nessa conexão e marque o nome dela em "${CONTROLES.quemPodeUsar}".`

const alcance = (nome: string): string =>
  `Nesta opção a Obrela só alcança ${nome}, e nenhuma outra conexão sua. Se o cliente pedir outra coisa ("e o meu boleto?"), ou escolher isto quando ela não estiver trabalhando, a conversa vai para uma pessoa.`
