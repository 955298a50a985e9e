import { resolverAcesso } from '#main/agents/guarda/acesso'
import { lerConsulta } from '#main/agents/kit/conexoes/consultar-banco'
import { buscar, LINHAS_DE_COSTUME } from '#main/agents/kit/conexoes/ler-planilha'
import { porQueNaoAlcanca } from '#main/agents/kit/conexoes/opcao-sem-alcance'
import { apontaUmaLinha } from '#main/agents/kit/conexoes/valores-do-contato'
import { camposDeclarados, camposDele, nomeComparavel, valoresFinais } from '#main/agents/kit/escopo'
import { fatosDaExecucao } from '#main/agents/kit/fatos'
import type { EscopoDaOpcao } from '#main/agents/origens/servido'
import { chatDoNumero, NUMERO_DE_NINGUEM, numeroDoPiloto } from '#main/base/chats'
import { apara } from '#main/base/texto'
import { criarBases, pastaDeTrabalho } from '#main/caminhos/caminhos-da-ferramenta'
import type { UsoDeConexao } from '#main/conexoes/recusas'
import { consultasDaObrela } from '#main/conexoes/registro/liberadas'
import type { ConsultaDaOpcao, TesteDaOpcao } from '#shared/atendimento'
import { SLOT_PADRAO } from '#shared/numeros'
import type { Ant } from '#shared/obrelas'
import { ABAS, CONTROLES } from '#shared/telas'
import { resolverParametros } from './parametros-da-opcao'
import { MOTIVO_DO_EXECUTOR } from './passe'

type Ditos = Record<string, string>

const PARA_UMA_PESSOA = 'A conversa iria para uma pessoa'
const PORQUE: Record<string, string> = {
  'varias-pessoas': 'as linhas achadas são de mais de um cliente, ou não dizem de quem são',
  'falta-dizer-de-quem':
    'há mais de uma linha, e falta você dizer, acima, se isso são dados de cada cliente ou vale para todos',
  'sem-a-coluna-da-pessoa': 'a coluna que separa um cliente do outro não está mais lá',
}
const NADA_COM_ESSE_DADO =
  'Nada foi achado. A Obrela pediria outro dado ao cliente, uma vez, e depois a conversa iria para uma pessoa.'
const NAO_DEU_CERTO = `a consulta não deu certo (em ${ABAS.conexoes}, o botão "${CONTROLES.testarConexao}" dessa conexão diz por quê)`

/** Pelo caminho de um cliente, mas sem conversa e sem Obrela. */
export async function testarOpcao(ant: Ant, consulta: ConsultaDaOpcao, ditos: Ditos): Promise<TesteDaOpcao> {
  const doNumero = consulta.parametros.find(({ origem }) => origem.de === 'contato')
  const numero = doNumero ? numeroDoPiloto(ditos[doNumero.nome]) : NUMERO_DE_NINGUEM
  if (!numero) return semLinhas('Escreva o telefone com o DDD, como em (41) 99999-0000.')
  const chatId = chatDoNumero(numero)
  const respostas = Object.entries(ditos).map(([nome, dito]): [string, string] => [nome, dito.trim()])
  const resolucao = resolverParametros(chatId, consulta, respostas)
  if (resolucao.tipo === 'perguntar' || !Object.values(ditos).every(apontaUmaLinha))
    return semLinhas(`${PARA_UMA_PESSOA}: ${MOTIVO_DO_EXECUTOR['nao-se-le']}.`)
  if (resolucao.tipo === 'falhou')
    return semLinhas(`${PARA_UMA_PESSOA}: ${MOTIVO_DO_EXECUTOR[resolucao.motivo]}.`)
  const semAlcance = await porQueNaoAlcanca(ant, consulta)
  if (semAlcance) return semLinhas(`${PARA_UMA_PESSOA}: ${MOTIVO_DO_EXECUTOR[semAlcance]}.`)
  if (mudaDados(ant, consulta)) return semLinhas('Não testei: esta consulta muda dados no banco.')
  const { escopo } = resolucao
  return descrever(await ler(ant, chatId, escopo, ditos), camposDele(escopo).length > 0)
}

/** Ela pode ter sido trocada depois que a tela a leu. */
const mudaDados = (ant: Ant, { ferramenta, alvo }: ConsultaDaOpcao): boolean =>
  ferramenta === 'consultar_banco' &&
  consultasDaObrela(ant.id).some(({ nome, escrita }) => escrita && nome === nomeComparavel(alvo))

async function ler(ant: Ant, chatId: string, escopo: EscopoDaOpcao, ditos: Ditos): Promise<UsoDeConexao> {
  const acesso = resolverAcesso(ant)
  const servido = { tipo: 'opcao-do-menu', chatId, slot: SLOT_PADRAO, escopo } as const
  const cwd = pastaDeTrabalho()
  const execucao = {
    fatos: fatosDaExecucao(acesso, servido),
    obterAnt: () => ant,
    obterAcesso: () => acesso,
    cwd,
    bases: criarBases(cwd),
  }
  const livres = Object.fromEntries(escopo.livres.map((campo) => [campo, ditos[campo] ?? '']))
  const valores = valoresFinais(escopo, livres)
  const alvo = nomeComparavel(escopo.alvo)
  const planilha = escopo.ferramenta === 'ler_planilha' && acesso.planilhas.find(({ nome }) => nome === alvo)
  if (!planilha) return lerConsulta(alvo, valores, execucao)
  const [coluna = ''] = camposDeclarados(escopo)
  const filtro = { procurar: '', coluna, igualA: apara(valores[coluna]), linhas: LINHAS_DE_COSTUME }
  return buscar(planilha, filtro, execucao)
}

function descrever(uso: UsoDeConexao, podePedirOutro: boolean): TesteDaOpcao {
  const { motivo = '' } = uso.registro
  if (!uso.ok && motivo !== 'vazia')
    return semLinhas(`${PARA_UMA_PESSOA}: ${PORQUE[motivo] ?? NAO_DEU_CERTO}.`)
  if (!uso.ok || uso.tabela.linhas.length === 0)
    return semLinhas(podePedirOutro ? NADA_COM_ESSE_DADO : `Nada foi achado. ${PARA_UMA_PESSOA}.`)
  const { colunas, linhas } = uso.tabela
  return { mensagem: 'O cliente receberia o que a Obrela contar disto:', colunas, linhas }
}

const semLinhas = (mensagem: string): TesteDaOpcao => ({ mensagem, colunas: [], linhas: [] })
