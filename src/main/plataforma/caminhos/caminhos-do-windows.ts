import { execFile } from 'node:child_process'
import { win32 } from 'node:path'
import { pastaDoSistema, programaDoWindows } from '#main/plataforma/programas'
import type { AmbienteDosCaminhos, Caminhos, DefeitoDeForma, PastaReservada } from './regras-de-caminho'

type Variaveis = AmbienteDosCaminhos['variaveis']

const PREFIXO_UNC_LONGO = /^\\\\[?.]\\UNC\\/i
const PREFIXO_DISCO_LONGO = /^\\\\[?.]\\(?=[a-z]:)/i
const PREFIXO_DISPOSITIVO = /^\\\\[?.]\\/
const ABSOLUTO = /^(?:[a-z]:)?[\\/]/i
const SERVIDOR_SEM_PASTA = /^\\\\[^\\]+\\?$/
const COMPARTILHAMENTO_OCULTO = /^\\\\[^\\]+\\[^\\]*\$(?:\\|$)/
const SO_A_LETRA = /^[a-z]:$/i
const RAIZ_DE_DISCO = /^[a-z]:\\$/i
// O agente pode abrir outro lugar: "D:x" parte da pasta aberta em D:, que cada processo tem a sua, e "~\x", da pessoal.
const FORMA_AMBIGUA = /^(?:\/[a-z]\/|[a-z]:(?![\\/])|~\\)/i
// O ":" da letra do disco fica; qualquer outro abre um fluxo do mesmo arquivo.
const FLUXO_ALTERNATIVO = /(?<!^.):[^\\]*/g
// Um programa tira a sobra e abre "Empresa"; o agente não tira, e cria "Empresa." ao lado.
const SOBRA_NO_FIM = /[. ](?::|$)/
// Em qualquer pasta, e com qualquer extensão.
const DISPOSITIVO = /^(?:con|prn|aux|nul|conin\$|conout\$|(?:com|lpt)[\d¹²³]) *(?:[.:]|$)/i

// O Node e o agente vão além das 260 letras do Windows; o explorador não, e o Excel nem chega lá.
const TETO_DO_EXCEL = 218

// O registro só lembra as que voltam sozinhas: a que o servidor da empresa mapeia a cada entrada, não.
const ONDE_HA_UNIDADES = [
  ['reg', 'query', 'HKCU\\Network'],
  ['net', 'use'],
] as const
const PRAZO_DAS_UNIDADES_MS = 3_000

const NOMES_DE_SEGREDO = new Set(['.ssh', '.gnupg', '.aws', '.azure', '.kube', '.docker', '.git-credentials'])
const MARCAS_DE_NAVEGADOR = [
  '\\google\\chrome',
  '\\microsoft\\edge',
  '\\mozilla\\firefox',
  '\\mozilla\\thunderbird',
  '\\bravesoftware',
  '\\opera software',
  '\\chromium\\user data',
  '\\vivaldi',
  '\\user data\\default',
]

export const caminhosDoWindows: Caminhos = {
  regras: win32,
  semPrefixoLongo,
  textoNormalizado: (caminho) => semPrefixoLongo(caminho.trim()).split('\\').map(semSobraNoFim).join('\\'),
  fecharChave,
  defeitoDeForma,
  formaAmbigua: (caminho) => FORMA_AMBIGUA.test(caminho),
  nomeEnganoso: (absoluto) =>
    absoluto.split('\\').some((nome) => SOBRA_NO_FIM.test(nome) || DISPOSITIVO.test(nome)),
  tetoDoCaminho: TETO_DO_EXCEL,
  disco: (absoluto) => /^[a-z]:(?=\\)/i.exec(absoluto)?.[0].toLowerCase() ?? '',
  raiz: (chave) => (RAIZ_DE_DISCO.test(chave) ? chave.toUpperCase() : ''),
  descobrirUnidadesDeRede,
  montarProtegidas,
  montarExatas,
  nomesDeSegredo: NOMES_DE_SEGREDO,
  marcasDeNavegador: MARCAS_DE_NAVEGADOR,
}

function semPrefixoLongo(caminho: string): string {
  const texto = caminho.replaceAll('/', '\\')
  if (PREFIXO_UNC_LONGO.test(texto)) return texto.replace(PREFIXO_UNC_LONGO, '\\\\')
  const semPrefixo = texto.replace(PREFIXO_DISCO_LONGO, '')
  return semPrefixo !== texto && SO_A_LETRA.test(semPrefixo) ? `${semPrefixo}\\` : semPrefixo
}

/** O Windows ignora os pontos e espaços no fim de um nome: "a.exe. " abre "a.exe". */
export function semSobraNoFim(nome: string): string {
  let fim = nome.length
  while (fim > 0 && (nome[fim - 1] === '.' || nome[fim - 1] === ' ')) fim--
  return fim === 0 ? nome : nome.slice(0, fim)
}

function fecharChave(absoluto: string): string {
  let chave = absoluto.replace(FLUXO_ALTERNATIVO, '').toLowerCase()
  while (chave.endsWith('\\')) chave = chave.slice(0, -1)
  return SO_A_LETRA.test(chave) ? `${chave}\\` : chave
}

function defeitoDeForma(caminho: string): DefeitoDeForma | undefined {
  if (!ABSOLUTO.test(caminho.trim())) return 'relativo'
  const texto = caminhosDoWindows.textoNormalizado(caminho)
  if (PREFIXO_DISPOSITIVO.test(texto)) return 'dispositivo'
  if (SERVIDOR_SEM_PASTA.test(texto)) return 'servidor-sem-pasta'
  return COMPARTILHAMENTO_OCULTO.test(texto) ? 'administrativo' : undefined
}

function montarProtegidas({ variaveis, programa }: AmbienteDosCaminhos): PastaReservada[] {
  const valor = (nome: string) => variaveis[nome]?.trim() ?? ''
  const disco = discoDoSistema(variaveis)
  const perfil = valor('USERPROFILE')
  const lista: PastaReservada[] = [
    { caminho: valor('SystemRoot') || valor('windir'), motivo: 'sistema' },
    { caminho: `${disco}\\Windows`, motivo: 'sistema' },
    { caminho: valor('ProgramFiles'), motivo: 'programas' },
    { caminho: valor('ProgramFiles(x86)'), motivo: 'programas' },
    { caminho: valor('ProgramW6432'), motivo: 'programas' },
    { caminho: `${disco}\\Program Files`, motivo: 'programas' },
    { caminho: `${disco}\\Program Files (x86)`, motivo: 'programas' },
    { caminho: valor('ProgramData'), motivo: 'programas' },
    { caminho: `${disco}\\ProgramData`, motivo: 'programas' },
    { caminho: valor('APPDATA'), motivo: 'appdata' },
    { caminho: valor('LOCALAPPDATA'), motivo: 'appdata' },
    { caminho: perfil && `${perfil}\\AppData`, motivo: 'appdata' },
    ...programa.map((caminho) => ({ caminho, motivo: 'app' as const })),
  ]
  return lista.filter(({ caminho }) => caminho !== '')
}

function montarExatas({ variaveis }: AmbienteDosCaminhos): PastaReservada[] {
  const perfil = variaveis.USERPROFILE?.trim()
  const doPerfil = perfil ? [perfil, win32.dirname(perfil)] : []
  return [...doPerfil, `${discoDoSistema(variaveis)}\\Users`].map((caminho) => ({
    caminho,
    motivo: 'perfil',
  }))
}

function discoDoSistema(variaveis: Variaveis): string {
  const disco = pastaDoSistema(variaveis).slice(0, 2)
  return SO_A_LETRA.test(disco) ? disco : 'C:'
}

async function descobrirUnidadesDeRede(variaveis: Variaveis): Promise<string[]> {
  const respostas = await Promise.all(
    ONDE_HA_UNIDADES.map(([programa, ...argumentos]) =>
      perguntar(programaDoWindows(programa, variaveis), argumentos),
    ),
  )
  return unidadesNaResposta(respostas.join('\n'))
}

/** Vazio quando ninguém respondeu: a unidade lenta ainda cai na quarentena. */
function perguntar(programa: string, argumentos: string[]): Promise<string> {
  const opcoes = { timeout: PRAZO_DAS_UNIDADES_MS, windowsHide: true }
  return new Promise((responder) => {
    execFile(programa, argumentos, opcoes, (_erro, saida) => responder(saida))
  })
}

/** O `net` escreve na língua do Windows: só a letra e o endereço têm sempre a mesma forma. */
export function unidadesNaResposta(saida: string): string[] {
  const letras = saida.matchAll(/\\Network\\([a-z])\s*$|\b([a-z]):\s+\\\\/gim)
  return [...new Set([...letras].map(([, lembrada, ligada]) => `${lembrada ?? ligada}:`.toLowerCase()))]
}
