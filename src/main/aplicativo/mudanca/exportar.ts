import { mkdir, readFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { apagarSobra } from '#main/base/arquivos-do-cliente'
import { renomear } from '#main/base/insistir'
import { chaveTexto } from '#main/caminhos/caminhos'
import { store } from '#main/store/store'
import { MINIMO_DA_SENHA, type MudancaSalva } from '#shared/mudanca'
import { Ilegivel, listarBagagem, lugaresDaqui, tamanhoDe, type Volume } from './bagagem'
import { escreverPacote, type Item, TETO_BYTES, TETO_DE_ITENS } from './pacote'
import { comOsSelosAbertos } from './segredos'
import { acimaDoLimite, arquivosDemais, mudancaSalva, NAO_SALVEI, naoConseguiLer, recusa } from './textos'

/** Nunca rejeita. O pacote que já estava em `destino` só é trocado por outro inteiro. */
export async function exportar(destino: string, senha: string): Promise<MudancaSalva> {
  if (senha.length < MINIMO_DA_SENHA) return recusa(NAO_SALVEI.senhaCurta)
  if (!store.gravarAgora().gravado) return recusa(NAO_SALVEI.estadoAtrasado)

  const temporario = `${destino}.tmp`
  try {
    const oProprio = [destino, temporario].map((caminho) => chaveTexto(caminho))
    const bagagem = await listarBagagem(lugaresDaqui())
    const volumes = bagagem.filter(({ noDisco }) => !oProprio.includes(chaveTexto(noDisco)))
    const { arquivos, bytes } = tamanhoDe(volumes)
    if (arquivos === 0) return recusa(NAO_SALVEI.nada)
    if (bytes > TETO_BYTES) return recusa(acimaDoLimite(bytes))
    if (arquivos > TETO_DE_ITENS) return recusa(arquivosDemais(arquivos))

    const levado = { bytes: 0, segredosPerdidos: 0 }
    await mkdir(dirname(destino), { recursive: true })
    await escreverPacote(temporario, senha, { arquivos, itens: lerVolumes(volumes, levado) })
    // Um arquivo cresceu depois de medido, e o outro computador recusaria o pacote.
    if (levado.bytes > TETO_BYTES) return recusa(acimaDoLimite(levado.bytes))
    renomear(temporario, destino)
    const mensagem = mudancaSalva({ arquivos, ...levado })
    return { ok: true, arquivos, bytes: levado.bytes, mensagem, incompleta: levado.segredosPerdidos > 0 }
  } catch (erro) {
    console.error('[mudanca] falha ao exportar:', erro)
    return recusa(erro instanceof Ilegivel ? naoConseguiLer(erro.noDisco) : NAO_SALVEI.disco)
  } finally {
    apagarSobra(temporario)
  }
}

async function* lerVolumes(
  volumes: Volume[],
  levado: { bytes: number; segredosPerdidos: number },
): AsyncGenerator<Item> {
  for (const { caminho, noDisco } of volumes) {
    const lido = await readFile(noDisco).catch((erro: unknown) => {
      throw new Ilegivel(noDisco, erro)
    })
    const { conteudo, perdidos } = comOsSelosAbertos({ caminho, conteudo: lido })
    levado.bytes += lido.length
    levado.segredosPerdidos += perdidos
    yield { caminho, conteudo }
  }
}
