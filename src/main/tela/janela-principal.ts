import { abrirJanela, type Janela } from '#main/plataforma/janela/janela'
import { atenderCamposDeArquivo } from '#main/plataforma/perguntas/campos-de-arquivo'
import { escolherArquivos } from './seletor/seletores'

const TAMANHO_RESTAURADO = { largura: 1280, altura: 800 }
/** A janela vem para a frente mesmo que a página nunca avise que está pronta. */
const ESPERA_PELA_PAGINA = 4_000

/** A única janela do aplicativo; nunca volta a ficar vazia depois de criada. */
export let win: Janela | undefined

let mostrada: Promise<void> | undefined

export async function createWindow(): Promise<void> {
  // A versão instalada já tirou esta variável do ambiente.
  const janela = await abrirJanela({ ...TAMANHO_RESTAURADO, endereco: process.env.TALVIM_PAGINA_URL })
  win = janela
  atenderCamposDeArquivo((varios) =>
    escolherArquivos({ titulo: 'Escolha os arquivos', dona: janela }, varios),
  )
  mostrada = new Promise<void>((pronta) => {
    janela.aoFicarPronta(pronta)
    setTimeout(pronta, ESPERA_PELA_PAGINA).unref()
  }).then(janela.focar)
}

/** Ao ficar pronta ela vem para a frente, e cobriria uma caixa aberta antes disso. */
export const esperarJanela = async (): Promise<void> => mostrada

/** Sem janela o aviso se perde de propósito: a página relê tudo quando abre. */
export const avisarTela: Janela['enviar'] = (evento, carga) => win?.enviar(evento, carga)

/** Antes de sair ou de travar a gravação: o que o gestor acabou de digitar ainda pode estar só na página. */
export const recolherPendencias = async (): Promise<void> => win?.recolherPendencias()

export function trazerParaFrente(): void {
  win?.restaurar()
  win?.focar()
}
