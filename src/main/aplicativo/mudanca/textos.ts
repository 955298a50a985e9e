import { CONTATO_DO_SUPORTE } from '#main/base/ajustes'
import { umaLinha } from '#main/base/texto'
import { ABRIR_O_COFRE } from '#main/plataforma/cofre'
import { emMegas, MINIMO_DA_SENHA, type MudancaRecusada, quantosArquivos } from '#shared/mudanca'
import { CAMINHOS, TELAS } from '#shared/telas'
import { ESTADO } from './bagagem'
import { type DefeitoDoPacote, TETO_DA_CONTA, TETO_DE_ITENS, TETO_DOS_ARQUIVOS } from './pacote'

type Saida = { arquivos: number; bytes: number; segredosPerdidos: number }
type Restauracao = { arquivos: number; falharam: string[]; deFora: string[]; segredosPerdidos: number }

const NOMES_CITADOS = 3
const TETO_DO_NOME = 120

const megasInteiros = (bytes: number): number => Math.round(bytes / 2 ** 20)

export const recusa = (mensagem: string): MudancaRecusada => ({ ok: false, mensagem })

export const JA_EM_ANDAMENTO = 'Já estou salvando ou restaurando uma mudança. Espere ela terminar.'

export const NAO_SALVEI = {
  senhaCurta: `A senha do arquivo precisa de pelo menos ${MINIMO_DA_SENHA} caracteres.`,
  estadoAtrasado:
    'Não salvei a mudança: as últimas conversas ainda não estão no disco, e ficariam de fora. Libere espaço ou espere o backup ou o antivírus terminar, e tente de novo.',
  nada: 'Não encontrei nada para exportar neste computador.',
  disco: 'Não consegui gravar o arquivo. Confira o espaço em disco.',
}

const oQueTirar = (saoAnexos: boolean): string =>
  saoAnexos
    ? `Quase tudo são arquivos que você anexou às conversas: apague mensagens antigas com anexos, no ${TELAS.obreleiro}, e tente de novo.`
    : 'Tire alguns arquivos da pasta Documentos\\Talvim (as entregas antigas das Obrelas) e tente de novo.'

export const acimaDoLimite = (bytes: number, saoAnexos: boolean): string =>
  `A sua mudança tem ${megasInteiros(bytes)} MB em arquivos e o limite é ${megasInteiros(TETO_DOS_ARQUIVOS)} MB. ${oQueTirar(saoAnexos)}`

export const arquivosDemais = (arquivos: number, saoAnexos: boolean): string =>
  `A sua mudança tem ${arquivos} arquivos e o limite é ${TETO_DE_ITENS}. ${oQueTirar(saoAnexos)}`

export const contaGrandeDemais = (bytes: number): string =>
  `Não salvei a mudança: as conversas e os relatórios da sua equipe têm ${megasInteiros(bytes)} MB, e cabem ${megasInteiros(TETO_DA_CONTA)} MB. Avise ${CONTATO_DO_SUPORTE}.`

export const naoConseguiLer = (caminho: string): string =>
  `Não salvei a mudança: não consegui ler ${caminho}. Feche o programa que estiver com ele aberto, ou tire-o dessa pasta, e tente de novo.`

export const mudancaSalva = ({ arquivos, bytes, segredosPerdidos }: Saida): string =>
  emParagrafos(
    `Mudança salva: ${quantosArquivos(arquivos)} (${emMegas(bytes)} MB).`,
    segredosPerdidos > 0 &&
      `Nem todas as senhas das conexões e do autenticador foram: o cofre deste computador não as abriu. ${ABRIR_O_COFRE} e salve de novo, ou cadastre-as outra vez no outro computador.`,
  )

export const GUARDE_SEPARADO = `
Guarde este arquivo e a senha em lugares diferentes.

Ele leva as suas conversas, as ordens permanentes e as credenciais das conexões: quem tiver o arquivo E a senha tem tudo isso.`.trim()

export const VAI_POR_CIMA =
  'Conversas, memória, ordens permanentes, automações e conexões deste computador são substituídas pelas do arquivo. Não dá para desfazer.'

export const FRASE_DO_DEFEITO: Record<DefeitoDoPacote, string> = {
  'nao-abre': 'Não consegui abrir o arquivo.',
  'outro-arquivo': 'Este arquivo não é uma mudança do Talvim.',
  incompleto: 'O arquivo está incompleto.',
  corrompido: 'O arquivo está corrompido.',
  'senha-ou-alterado': 'Senha incorreta, ou o arquivo foi alterado depois de salvo.',
  'grande-demais': `Este arquivo traz mais do que cabe em uma mudança (${megasInteiros(TETO_DOS_ARQUIVOS + TETO_DA_CONTA)} MB). Não restaurei nada.`,
  vazio: 'O arquivo não tem nada dentro.',
}

export const NADA_GRAVADO = 'Não consegui gravar nenhum arquivo desta mudança.'

export const mudancaRestaurada = ({ arquivos, falharam, deFora, segredosPerdidos }: Restauracao): string =>
  emParagrafos(
    falharam.includes(ESTADO) &&
      'A equipe, as conversas e a memória NÃO foram restauradas: continuam as que já estavam neste computador.',
    arquivos === 1
      ? '1 arquivo restaurado. O Talvim precisa reiniciar para carregar tudo.'
      : `${arquivos} arquivos restaurados. O Talvim precisa reiniciar para carregar tudo.`,
    falharam.length > 0 &&
      `Não consegui gravar ${citar(falharam)}. Confira o espaço em disco, feche os outros programas e restaure de novo.`,
    deFora.length > 0 &&
      `Deixei de fora ${citar(deFora)}, por causa do nome, que não serve neste computador.`,
    segredosPerdidos > 0 &&
      `As conexões vieram sem as senhas: o cofre deste computador não abriu, e eu não as guardo em texto claro. ${ABRIR_O_COFRE} e restaure de novo, ou digite-as em ${CAMINHOS.conexoes}.`,
  )

export const DEPOIS_DE_RESTAURAR = `
Até reiniciar, as Obrelas não atendem o WhatsApp nem fazem as tarefas agendadas, e nada do que você fizer aqui fica salvo.

Com o Talvim reaberto, conecte a agenda e guarde as senhas de site de novo, e confira as pastas liberadas, as planilhas e o logo. Eles não vêm na mudança, nem os grupos guardados e o que você mandou pelo WhatsApp.`.trim()

export const FICOU_PELA_METADE = `
A restauração foi interrompida, ou algum arquivo não pôde ser gravado. Este computador pode estar com uma parte do que veio e uma parte do que já tinha.

Restaure o mesmo arquivo de novo, em ${CAMINHOS.seguranca}.`.trim()

/** Quem fez o pacote escolheu o nome, de qualquer tamanho e com quantas linhas quis. */
export const nomeDito = (caminho: string): string =>
  umaLinha(caminho.slice(0, 2 * TETO_DO_NOME), TETO_DO_NOME)

const emParagrafos = (...frases: (string | false)[]): string => frases.filter(Boolean).join('\n\n')

function citar(nomes: string[]): string {
  const citados = nomes.slice(0, NOMES_CITADOS).map(nomeDito).join(', ')
  return `${quantosArquivos(nomes.length)} (${citados}${nomes.length > NOMES_CITADOS ? '…' : ''})`
}
