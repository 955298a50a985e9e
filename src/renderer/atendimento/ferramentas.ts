import {
  type ConsultaDaOpcao,
  FERRAMENTAS_DA_OPCAO,
  type FerramentaDaOpcao,
  TETO_PARAMETROS_OPCAO,
} from '#shared/atendimento'
import type { ConexaoNaTela, TipoDeConexao } from '#shared/conexoes'
import { ABAS, CONTROLES, TELAS } from '#shared/telas'

/** Como a tela fala de uma ferramenta e do que ela alcança. */
export type Ferramenta = {
  tipo: TipoDeConexao
  rotulo: string
  alvo: string
  alvos: string
  /** No começo de uma frase. */
  aConexao: string
  semConexao: string
  oQueSaoOsNomes: string
  parametro: Parametro
}

type Palavras = 'nome' | 'doNome' | 'exemplo' | 'titulo' | 'somar' | 'noTeto' | 'comONumero' | 'soODele'
type Parametro = Record<Palavras, string> & { teto: number }

const PEDIR_A_UMA_OBRELA = `Para cadastrar, marque uma Obrela em ${ABAS.conexoes} e peça a ela no ${TELAS.obreleiro}: ela pergunta o que falta.`

const SO_O_DELE = 'Ninguém consegue consultar o de outra pessoa.'

const CAMPO: Parametro = {
  nome: 'campo',
  doNome: 'do campo',
  exemplo: 'cpf',
  titulo: 'Campos desta opção',
  somar: 'Somar um campo a esta opção',
  teto: TETO_PARAMETROS_OPCAO,
  noTeto: `Uma opção vai até ${TETO_PARAMETROS_OPCAO} campos.`,
  comONumero:
    'O app procura o número verificado deste cliente, com e sem o 55 e o nono dígito. O banco precisa guardá-lo só com os dígitos (41999990000), ou assim: (41) 99999-0000.',
  soODele: SO_O_DELE,
}

/** Um banco compara o que lhe pedem; uma API pode ignorar o campo que não conhece, e responder com todos. */
const CAMPO_DA_API: Parametro = {
  ...CAMPO,
  comONumero:
    'O app põe o número verificado deste cliente, só os dígitos (ex.: 5541999990000): é assim que o seu sistema precisa guardá-lo. Ao consultar, ele tenta com e sem o 55, e com e sem o nono dígito.',
  soODele: `Antes de ligar esta opção, clique em "${CONTROLES.testarConexao}" nessa integração, em ${ABAS.conexoes}: a um número que não é de ninguém, o seu sistema precisa responder vazio neste campo. Só assim ninguém consegue consultar o de outra pessoa.`,
}

const COLUNA: Parametro = {
  nome: 'coluna',
  doNome: 'da coluna',
  exemplo: 'pedido',
  titulo: 'Colunas desta opção',
  somar: 'Somar uma coluna a esta opção',
  teto: 1,
  noTeto: 'O app só procura em uma planilha por uma coluna.',
  comONumero:
    'O app procura o número verificado deste cliente. Na planilha ele pode estar escrito de qualquer jeito, e com outro texto ou outro telefone junto, mas precisa do DDD: (41) 99999-0000.',
  soODele: SO_O_DELE,
}

export const FERRAMENTAS: Record<FerramentaDaOpcao, Ferramenta> = {
  consultar_banco: {
    tipo: 'banco',
    rotulo: 'Consulta no banco de dados',
    alvo: 'consulta',
    alvos: 'consultas',
    aConexao: 'O banco',
    semConexao: `Você ainda não tem banco de dados cadastrado. ${PEDIR_A_UMA_OBRELA}`,
    oQueSaoOsNomes: 'Os nomes aqui são os campos que a consulta pede, escritos igual.',
    parametro: CAMPO,
  },
  ler_planilha: {
    tipo: 'planilha',
    rotulo: 'Planilha',
    alvo: 'planilha',
    alvos: 'planilhas',
    aConexao: 'A planilha',
    semConexao: 'Você ainda não tem planilha cadastrada. Para cadastrar, escolha o arquivo dela.',
    oQueSaoOsNomes:
      'O nome da coluna é o que está na primeira linha da planilha. O app procura a linha em que ela tem aquele valor.',
    parametro: COLUNA,
  },
  chamar_api: {
    tipo: 'api',
    rotulo: 'API (integração)',
    alvo: 'integração',
    alvos: 'integrações',
    aConexao: 'A integração',
    semConexao: `Você ainda não tem integração cadastrada. ${PEDIR_A_UMA_OBRELA}`,
    oQueSaoOsNomes: 'Os nomes aqui são os campos da integração, sempre em minúsculas.',
    parametro: CAMPO_DA_API,
  },
}

export function consultaNova(conexoes: ConexaoNaTela[]): ConsultaDaOpcao {
  return {
    tipo: 'consultar',
    ferramenta: ferramentaSugerida(conexoes),
    alvo: '',
    parametros: [],
    instrucao: '',
  }
}

function ferramentaSugerida(conexoes: ConexaoNaTela[]): FerramentaDaOpcao {
  const temConexao = (id: FerramentaDaOpcao) => conexoes.some(({ tipo }) => tipo === FERRAMENTAS[id].tipo)
  return FERRAMENTAS_DA_OPCAO.find(temConexao) ?? 'consultar_banco'
}
