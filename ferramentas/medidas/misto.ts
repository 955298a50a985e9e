import { rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { abrirApp } from '#apoio/app'
import { abrirMariaDb, abrirPostgres, type ServidorDeBanco } from '#apoio/bancos'
import { abrirChaveiro } from '#apoio/chaveiro'
import { linhaDeBanco } from '#apoio/conexoes'
import { abrirInternet } from '#apoio/internet'
import { Loja, menuDoNumero, usar } from '#apoio/loja'
import type { OpcaoDoMenu } from '#shared/atendimento'
import { iniciarServicoLocal } from '../../servico-local/servico'
import { ate, emMB, type Medida, numero } from './medida'
import { emRepouso, execucoesAteAgora, type Repouso } from './repouso'
import { BANCOS, FONE_DO_GESTOR, SITES, SLOT_DO_MENU, trabalharUmTurno } from './turno'
import { atenderComOMoinho } from './web'

/** Sem `folga`, a linha só informa. */
type Linha = { nome: string; campo: keyof Repouso; escrever: (valor: number) => string; folga?: number }

const TURNOS = 10
/** O terceiro enche o que tem teto e cresce a cada mensagem, como as 500 já vistas. */
const TURNOS_ATE_ENCHER = 3
const MB = 2 ** 20

const inteiro = (valor: number) => numero(valor, 0)
const emMBExatos = (bytes: number) => `${numero(bytes / MB, 1)} MB`

const LINHAS: Linha[] = [
  { nome: 'Relatório e conversas, que ficam de propósito', campo: 'historico', escrever: emMBExatos },
  { nome: 'Memória em uso fora deles', campo: 'emUso', escrever: emMBExatos, folga: 2 * MB },
  // Só os avisos que o sistema ainda mostra, até 50, continuam a encher: cada um ocupa uns cinco.
  { nome: 'Itens em mapas e conjuntos', campo: 'itens', escrever: inteiro, folga: 300 },
  // O Node não devolve ao sistema tudo o que já recolheu.
  { nome: 'Memória do processo principal', campo: 'doProcesso', escrever: emMB, folga: 25 * MB },
  { nome: 'Memória em uso na janela', campo: 'daJanela', escrever: emMBExatos, folga: MB },
  { nome: 'Ouvintes do evento mais ouvido', campo: 'ouvintes', escrever: inteiro, folga: 0 },
  { nome: 'Arquivos e soquetes abertos', campo: 'arquivos', escrever: inteiro, folga: 0 },
  // O das tarefas agendadas só existe durante uma parte de cada minuto.
  { nome: 'Relógios marcados', campo: 'relogios', escrever: inteiro, folga: 2 },
  { nome: 'Processos', campo: 'processos', escrever: inteiro, folga: 0 },
]

/** Dez turnos iguais no aplicativo de verdade: o que sobra do último, ao lado do que já sobrava no começo. */
export async function medirMisto(): Promise<Medida[]> {
  const [chaveiro, internet, ...bancos] = await Promise.all([
    abrirChaveiro(),
    abrirInternet(),
    abrirPostgres(),
    abrirMariaDb(),
  ])
  for (const site of SITES) internet.site(site, atenderComOMoinho)
  const loja = new Loja()
  try {
    await abrirALoja(loja, { ...chaveiro.ambiente, ...internet.ambiente })
    await prepararALoja(loja, bancos)
    const grupo = await guardarUmGrupo(loja)
    await loja.abrirFeed('Filial')
    const doPreparo = execucoesAteAgora(loja)

    const trabalhar = async (turnos: number) => {
      for (let turno = 0; turno < turnos; turno++) await trabalharUmTurno(loja, grupo)
      return emRepouso(loja)
    }
    const antes = await trabalhar(TURNOS_ATE_ENCHER)
    const depois = await trabalhar(TURNOS - TURNOS_ATE_ENCHER)

    const mensagens = loja.whatsapp.falas.filter((fala) => 'de' in fala).length
    const execucoes = execucoesAteAgora(loja) - doPreparo
    console.log(
      `Depois de ${inteiro(mensagens)} mensagens e ${execucoes} execuções, com consultas e páginas:`,
    )
    return LINHAS.map((linha) => comparar(linha, antes[linha.campo], depois[linha.campo]))
  } finally {
    await loja.app?.fechar()
    await Promise.all([loja.servico, chaveiro, internet, ...bancos].map((aberto) => aberto?.fechar()))
    rmSync(loja.pasta, { recursive: true, force: true, maxRetries: 5 })
  }
}

async function abrirALoja(loja: Loja, ambiente: Record<string, string>): Promise<void> {
  loja.servico = await iniciarServicoLocal({ porta: 0, pasta: join(loja.pasta, 'servico') })
  const antesDoApp = ['../../testes/apoio/relogio.mjs', 'censo.mjs'].map(
    (nome) => `--import=${new URL(nome, import.meta.url)}`,
  )
  loja.app = await abrirApp({
    ...ambiente,
    TALVIM_API_URL: loja.servico.endereco,
    NODE_OPTIONS: [ambiente.NODE_OPTIONS, ...antesDoApp].join(' '),
  })
  loja.chave = loja.servico.criarConta()
  await loja.app.entrar(loja.chave)
  // O processo que se reabre sozinho não leva o censo.
  await loja.app.mandarSair()
  await loja.usarPagina(await loja.app.abrir())
  await loja.pagina.getByText('Teresa').waitFor()
}

async function prepararALoja(loja: Loja, bancos: ServidorDeBanco[]): Promise<void> {
  const { ants, conexoes, gestor, seguranca } = loja.talvim
  loja.whatsapp.vincular()
  await loja.contratar('lia')
  await loja.adicionarNumero('Filial')
  const numeros = [{ slot: SLOT_DO_MENU, ler: true, responder: true }]
  await loja.contratar('dora', { numeros, web: true, historicoGrupo: true })
  await ants.setInstrucoes('dora', '')
  await seguranca.ligarNavegacao(true)
  await gestor.salvar({ ...(await gestor.obter()).config, ativo: true, numero: FONE_DO_GESTOR })

  const registro = { conexoes: await Promise.all(bancos.map(comAsVendas)) }
  writeFileSync(loja.arquivoDaConta('integracoes.json'), JSON.stringify(registro))
  // Uma gravação pela tela faz o aplicativo reler o arquivo.
  await conexoes.criadoras([])

  const acoes: OpcaoDoMenu['acao'][] = [
    { tipo: 'responder', texto: 'Abrimos às seis.' },
    ...BANCOS.map((banco) => ({
      tipo: 'consultar' as const,
      ferramenta: 'consultar_banco' as const,
      alvo: `vendas_${banco}`,
      parametros: [],
      instrucao: 'Diga a situação.',
    })),
    { tipo: 'humano' },
  ]
  const opcoes = acoes.map((acao, n) => ({ id: '', rotulo: `Opção ${n + 1}`, acao }))
  await loja.configurar({ roteiros: [{ ...menuDoNumero(SLOT_DO_MENU, 'Olá!', opcoes), obrelaId: 'dora' }] })
}

async function comAsVendas({ cadastro, rodar }: ServidorDeBanco) {
  const linhas = Array.from({ length: 100 }, (_, n) => `(${n}, 'no forno')`)
  await rodar(`create table vendas (id int, situacao text); insert into vendas values ${linhas}`)
  const consultas = [
    { nome: `vendas_${cadastro.dialeto}`, sql: 'select * from vendas', linhasDe: { de: 'todos' } },
  ]
  return linhaDeBanco({ ...cadastro, nome: cadastro.dialeto, obrelas: ['dora'], consultas })
}

async function guardarUmGrupo(loja: Loja): Promise<string> {
  const grupo = loja.whatsapp.criarGrupo('Balcão', SLOT_DO_MENU)
  loja.roteiro('Guarde o grupo', [
    usar('listar_grupos_do_whatsapp'),
    usar('guardar_historico_do_grupo', { numero: 1, guardar: true }),
  ])
  await ate(async () => !(await loja.talvim.chat.trabalhando('dora')) && loja.app.agentes().length === 0, 200)
  await loja.talvim.chat.send('dora', 'Guarde o grupo do balcão')
  await ate(async () => (await loja.talvim.gruposGuardados.listar()).length > 0, 50)
  return grupo
}

function comparar({ nome, escrever, folga }: Linha, antes: number, depois: number): Medida {
  return {
    nome,
    valor: escrever(depois),
    referencia: `${escrever(antes)} depois de ${TURNOS_ATE_ENCHER} turnos${folga ? `, com folga de ${escrever(folga)}` : ''}`,
    razao: depois / antes,
    ...(folga !== undefined && { meta: (antes + folga) / antes }),
  }
}
