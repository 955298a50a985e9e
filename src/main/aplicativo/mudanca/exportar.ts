import { mkdir, readFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { apagarSobra } from '#main/base/arquivos-do-cliente'
import { renomear } from '#main/base/insistir'
import { chaveTexto } from '#main/caminhos/caminhos'
import { store } from '#main/store/store'
import { MINIMO_DA_SENHA, type MudancaSalva } from '#shared/mudanca'
import { ANEXOS, ENTREGAS, Ilegivel, listarBagagem, lugaresDaqui, tamanhoDe, type Volume } from './bagagem'
import { escreverPacote, type Item, TETO_DA_CONTA, TETO_DE_ITENS, TETO_DOS_ARQUIVOS } from './pacote'
import { comOsSelosAbertos } from './segredos'
import {
  acimaDoLimite,
  arquivosDemais,
  contaGrandeDemais,
  mudancaSalva,
  NAO_SALVEI,
  naoConseguiLer,
  recusa,
} from './textos'

/** Nunca rejeita. O pacote que já estava em `destino` só é trocado por outro inteiro. */
export async function exportar(destino: string, senha: string): Promise<MudancaSalva> {
  if (senha.length < MINIMO_DA_SENHA) return recusa(NAO_SALVEI.senhaCurta)
  // Agora, e não durante a leitura: o registro que saísse do estado para um mês novo não iria em nenhum dos dois.
  await store.arquivarRegistros().catch((erro: unknown) => {
    console.error('[mudanca] os registros antigos vão no estado:', erro)
  })
  if (!store.gravarAgora().gravado) return recusa(NAO_SALVEI.estadoAtrasado)

  const temporario = `${destino}.tmp`
  try {
    const oProprio = [destino, temporario].map((caminho) => chaveTexto(caminho))
    const bagagem = await listarBagagem(lugaresDaqui())
    const volumes = bagagem.filter(({ noDisco }) => !oProprio.includes(chaveTexto(noDisco)))
    if (volumes.length === 0) return recusa(NAO_SALVEI.nada)
    const naoCabe = oQueNaoCabe(volumes)
    if (naoCabe) return recusa(naoCabe)

    const segredos = { perdidos: 0 }
    await mkdir(dirname(destino), { recursive: true })
    await escreverPacote(temporario, senha, {
      arquivos: volumes.length,
      itens: lerVolumes(volumes, segredos),
    })
    // Um arquivo cresceu depois de medido, e o outro computador recusaria o pacote.
    const cresceu = oQueNaoCabe(volumes)
    if (cresceu) return recusa(cresceu)
    renomear(temporario, destino)
    const levado = tamanhoDe(volumes)
    const mensagem = mudancaSalva({ ...levado, segredosPerdidos: segredos.perdidos })
    return { ok: true, ...levado, mensagem, incompleta: segredos.perdidos > 0 }
  } catch (erro) {
    console.error('[mudanca] falha ao exportar:', erro)
    return recusa(erro instanceof Ilegivel ? naoConseguiLer(erro.noDisco) : NAO_SALVEI.disco)
  } finally {
    apagarSobra(temporario)
  }
}

/** A frase da recusa culpa o que de fato não coube: só os arquivos ele tem como tirar. */
function oQueNaoCabe(volumes: Volume[]): string | undefined {
  const em = (pasta: string) => tamanhoDe(volumes.filter(({ caminho }) => caminho.startsWith(`${pasta}/`)))
  const [tudo, anexos, entregas] = [tamanhoDe(volumes), em(ANEXOS), em(ENTREGAS)]
  const dosArquivos = anexos.bytes + entregas.bytes
  const daConta = tudo.bytes - dosArquivos
  if (daConta > TETO_DA_CONTA) return contaGrandeDemais(daConta)
  if (dosArquivos > TETO_DOS_ARQUIVOS) return acimaDoLimite(dosArquivos, anexos.bytes > entregas.bytes)
  if (tudo.arquivos > TETO_DE_ITENS) return arquivosDemais(tudo.arquivos, anexos.arquivos > entregas.arquivos)
  return undefined
}

/** Anota em cada um o tamanho que ele tinha ao ser lido. */
async function* lerVolumes(volumes: Volume[], segredos: { perdidos: number }): AsyncGenerator<Item> {
  for (const volume of volumes) {
    const { caminho, noDisco } = volume
    const lido = await readFile(noDisco).catch((erro: unknown) => {
      throw new Ilegivel(noDisco, erro)
    })
    const { conteudo, perdidos } = comOsSelosAbertos({ caminho, conteudo: lido })
    volume.bytes = lido.length
    segredos.perdidos += perdidos
    yield { caminho, conteudo }
  }
}
