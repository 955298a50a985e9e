import { constants, type Stats } from 'node:fs'
import { copyFile, open, stat } from 'node:fs/promises'
import { mensagemDoErro } from '#main/base/erros'
import { arquivoEmUso, ateSoltarSemSegurar } from '#main/base/insistir'
import { horaDe } from '#main/base/tempo'
import { semSobraNoFim } from '#main/plataforma/caminhos/caminhos-do-windows'
import { diaLocal } from '#shared/dias'
import { TELAS } from '#shared/telas'
import { motivoNaoVerificado } from './caminho-nao-verificado'
import { chaveTexto } from './caminhos'
import type { Bases, LugarConferido } from './caminhos-da-ferramenta'
import { irAoDisco, type NaoVerificado } from './disco'
import { naoExiste } from './maquina'

type NoDisco =
  | { estado: 'existe'; info: Stats }
  | { estado: 'ausente' }
  | { estado: 'nao-verificado'; porque: NaoVerificado }

/** `copia` é `null` quando não havia o que copiar; com `erro`, a gravação não pode seguir. */
type OriginalProtegido = { copia: string | null; erro?: string }
type ProtegerOriginal = (abs: string, chave: string) => Promise<OriginalProtegido>

const EXTENSOES_QUE_EXECUTAM = new Set(
  (
    'exe com bat cmd pif scr hta cpl msc msi msp mst jar class js jse mjs cjs vbs vbe vb wsf wsh wsc sct shb ' +
    'shs ps1 psm1 psd1 ps1xml ps2 ps2xml psc1 psc2 pssc cdxml msh msh1 msh2 mshxml reg inf ins isp job scf lnk ' +
    'url website appref-ms application appinstaller appx appxbundle msix msixbundle vsto xbap ppkg gadget jnlp ' +
    'diagcab diagcfg diagpkg chm hlp hpj cnt ade adp mda mde mdb mdw accda accdb accde accdr dll ocx sys drv ' +
    'xla xlam xll wll ppa ppam ws py pyc pyw pyz pyzw rb rbw pl sh bash zsh ksh csh tcsh fish ' +
    'docm dotm xlsm xltm pptm potm ppsm sldm vsdm vssm vstm iqy oqy rqy dqy odc udl slk ' +
    'desktop run appimage deb rpm flatpakref command terminal tool app pkg mpkg workflow scpt scptd applescript ' +
    'inetloc fileloc webloc mobileconfig rdp ica theme themepack deskthemepack ' +
    'library-ms search-ms searchconnector-ms settingcontent-ms appcontent-ms'
  ).split(' '),
)

const PERMISSAO_DE_EXECUTAR = 0o111

const MIB = 1024 * 1024
const LIMITE_COPIA = 100 * MIB
const COPIAS_POR_MINUTO = 50

/** A frase para o primeiro nome que não se grava, ou `null`. */
export function gravacaoQueExecuta(caminhos: readonly string[]): string | null {
  for (const caminho of caminhos) {
    if (ultimaParte(caminho).includes(':'))
      return `Não gravei em ${caminho}: esse nome usa fluxo alternativo do NTFS (o ":" no nome do arquivo), que esconde conteúdo dentro de outro arquivo. Grave num arquivo comum.`
    // O Explorador obedece a este arquivo só de abrir a pasta.
    if (semSobraNoFim(ultimaParte(caminho)).toLowerCase() === 'desktop.ini') return ajusteDePrograma(caminho)
    const extensao = extensaoReal(caminho)
    if (EXTENSOES_QUE_EXECUTAM.has(extensao))
      return `Não gravei em ${caminho}: eu não crio arquivo que o Windows executa (.${extensao}). Se o gestor precisa de um programa ou script, escreva o conteúdo num .txt e explique a ele, com avisar_gestor, que ele mesmo precisa renomear e conferir antes de rodar. Para entregar trabalho, use .md, .txt, .csv, .html ou .pdf.`
  }
  return null
}

/**
 * O que o nome sozinho não mostra: um programa que já está ali, um arquivo novo que o gestor não abriria, ou um
 * arquivo ou pasta de ponto, como ".git/config", de onde outro programa tira comandos. A pasta liberada em si pode
 * ter ponto.
 */
export async function porQueNaoGravarAli(
  { abs, chave }: LugarConferido,
  liberadas: readonly string[],
  bases: Bases,
): Promise<string | null> {
  const { basename, dirname } = bases.maquina.caminhos.regras
  // Os dois: ".git" pode ser um atalho para uma pasta de nome comum, e o contrário também.
  for (const caminho of [chaveTexto(abs, bases.maquina.caminhos), chave]) {
    for (let parte = caminho; parte !== dirname(parte); parte = dirname(parte)) {
      if (basename(parte).startsWith('.') && (await bases.contem(dirname(parte), liberadas)))
        return ajusteDePrograma(abs)
    }
  }
  const alvo = await olharNoDisco(abs)
  if (alvo.estado === 'nao-verificado') return naoConfirmado(abs, alvo.porque)
  const { tetoDoCaminho } = bases.maquina.caminhos
  if (alvo.estado === 'ausente' && abs.length > tetoDoCaminho) return longoDemais(abs, tetoDoCaminho)
  const executa = alvo.estado === 'existe' && alvo.info.isFile() && alvo.info.mode & PERMISSAO_DE_EXECUTAR
  return executa ? programaExistente(abs) : null
}

export function extensaoReal(caminho: string): string {
  const nome = semSobraNoFim(ultimaParte(caminho))
  const ponto = nome.lastIndexOf('.')
  return ponto >= 0 ? nome.slice(ponto + 1).toLowerCase() : ''
}

// Uma barra no fim não esconde o nome: "a.exe/" ainda grava em "a.exe".
const ultimaParte = (caminho: string): string =>
  caminho.split(/[\\/]/).findLast((parte) => parte !== '') ?? ''

/** Só "não existe" é ausente: qualquer outro erro lido assim deixaria gravar por cima sem cópia. */
export async function olharNoDisco(caminho: string): Promise<NoDisco> {
  const visita = await irAoDisco(caminho, () => stat(caminho))
  if (visita.ok) return { estado: 'existe', info: visita.valor }
  if (visita.motivo === 'nao-verificado') return { estado: 'nao-verificado', porque: visita.porque }
  return naoExiste(visita.erro) ? { estado: 'ausente' } : { estado: 'nao-verificado', porque: 'sem-resposta' }
}

/** Uma cópia por arquivo em cada execução, feita antes da primeira gravação dela. */
export function criarProtecaoDosOriginais(): ProtegerOriginal {
  const feitas = new Map<string, Promise<OriginalProtegido>>()
  return async (abs, chave) => {
    // A promessa fica guardada já no começo: duas gravações ao mesmo tempo esperam a mesma cópia.
    const copia = feitas.get(chave) ?? copiarOriginal(abs)
    feitas.set(chave, copia)
    const protegido = await copia
    if (protegido.erro !== undefined) feitas.delete(chave)
    return protegido
  }
}

async function copiarOriginal(arquivo: string): Promise<OriginalProtegido> {
  const original = await olharNoDisco(arquivo)
  if (original.estado === 'nao-verificado') return recusa(naoConfirmado(arquivo, original.porque))
  if (original.estado === 'ausente') return { copia: null }
  const { info } = original
  if (info.isDirectory()) return recusa(`Não gravei: ${arquivo} é uma pasta, não um arquivo.`)
  if (info.size > LIMITE_COPIA) return recusa(grandeDemais(arquivo, info.size))
  if (await estaPreso(arquivo)) return recusa(`Não gravei em ${arquivo}: ${emUso(arquivo)}`)

  const nome = await nomeDaCopia(arquivo)
  if ('erro' in nome) return recusa(nome.erro)
  const { destino } = nome
  const copiar = () => copyFile(arquivo, destino, constants.COPYFILE_EXCL)
  const copia = await irAoDisco(arquivo, copiar, prazoDaCopia(info.size))
  if (copia.ok) return { copia: destino }
  return recusa(
    copia.motivo === 'erro'
      ? copiaFalhou(arquivo, mensagemDoErro(copia.erro))
      : naoConfirmado(arquivo, copia.porque),
  )
}

/** O Excel deixa ler e copiar o que tem aberto: sem perguntar antes, cada tentativa deixaria uma cópia à toa. */
async function estaPreso(arquivo: string): Promise<boolean> {
  const abrir = async () => (await open(arquivo, 'r+')).close()
  const aberto = await irAoDisco(arquivo, () => ateSoltarSemSegurar(abrir), prazoDaCopia(0))
  return !aberto.ok && aberto.motivo === 'erro' && arquivoEmUso(aberto.erro)
}

const recusa = (erro: string): OriginalProtegido => ({ copia: null, erro })

async function nomeDaCopia(arquivo: string): Promise<{ destino: string } | { erro: string }> {
  const base = `${arquivo}.talvim-${marcaDeTempo()}`
  for (let numero = 1; numero <= COPIAS_POR_MINUTO; numero++) {
    const destino = numero === 1 ? `${base}.bak` : `${base}-${numero}.bak`
    const lugar = await olharNoDisco(destino)
    if (lugar.estado === 'ausente') return { destino }
    if (lugar.estado === 'nao-verificado') return { erro: naoConfirmado(arquivo, lugar.porque) }
  }
  return {
    erro: `Não gravei em ${arquivo}: já existem cópias de segurança demais ao lado dele. Use avisar_gestor para ele apagar os arquivos .bak antigos dessa pasta.`,
  }
}

export function marcaDeTempo(agora: Date = new Date()): string {
  return `${diaLocal(agora)}-${horaDe(agora).replace(':', '')}`
}

export const prazoDaCopia = (bytes: number): number =>
  Math.min(60_000, Math.max(5_000, Math.round((bytes / MIB) * 200)))

export const emMb = (bytes: number): number => Math.max(1, Math.round(bytes / MIB))

const naoConfirmado = (arquivo: string, porque: NaoVerificado): string =>
  `Não gravei em ${arquivo}: ${motivoNaoVerificado(porque, 'usar')}`

/** Sempre o mesmo nome para o novo: o que ela anotar depois se junta ao que já foi para lá. */
export const emUso = (arquivo: string): string =>
  `o computador não me deixou gravar ali; talvez ele esteja aberto em outro programa, como o Excel. Grave em ${arquivo.replace(/(\.\w+)?$/, '-2$1')} e diga ao gestor qual está aberto e onde ficou o novo, ou peça que ele o feche.`

const ajusteDePrograma = (arquivo: string): string =>
  `Não gravei em ${arquivo}: eu não mexo em desktop.ini nem em arquivo ou pasta cujo nome começa com ponto, porque é dali que outros programas tiram comandos para rodar sozinhos. Grave o seu trabalho com outro nome; se esse arquivo precisa mudar, use avisar_gestor dizendo o que ele mesmo deve mudar.`

const programaExistente = (arquivo: string): string =>
  `Não gravei em ${arquivo}: esse arquivo está marcado como programa, e o que eu escrevesse nele seria executado. Grave o conteúdo num .txt novo e explique ao gestor, com avisar_gestor, que ele mesmo precisa conferir e trocar.`

const longoDemais = (arquivo: string, teto: number): string =>
  `Não gravei em ${arquivo}: o caminho inteiro tem ${arquivo.length} letras, e com mais de ${teto} o Excel não abre o arquivo (os outros programas do Windows param logo depois). Grave com um nome mais curto; se é a pasta que já é longa demais, grave em outra e diga isso a ele.`

const grandeDemais = (arquivo: string, bytes: number): string =>
  `Ainda não gravei em ${arquivo}: ele tem ${emMb(bytes)} MB e eu só faço cópia de segurança automática até ${emMb(LIMITE_COPIA)} MB — sem cópia, um erro meu apagaria o original do gestor. Chame pedir_aprovacao dizendo qual é o arquivo, o que você vai mudar e que não vai existir cópia automática; o gestor faz o backup dele e responde no ${TELAS.obreleiro}. Até lá não tente gravar de novo.`

const copiaFalhou = (arquivo: string, motivo: string): string =>
  `Não gravei em ${arquivo}: não consegui guardar a cópia de segurança do original antes (${motivo}). Não tente de novo — use avisar_gestor informando o arquivo e este motivo, porque sem a cópia uma gravação errada não tem volta.`
