import { limparSobrasDoAgente } from './agents/execucao/restos-do-agente'
import { configurarEntregas } from './agents/guarda/acesso'
import { registrarCanaisDaTela } from './canais-da-tela'
import { carregarConfiguracao } from './configuracao'
import { levarObrelaParaOutroId } from './equipe'
import { mensagemDoErro } from './erros'
import { semEsperar, vigiarFalhas } from './falhas'
import { gruposVigiados } from './historico-grupo'
import { trazerParaFrente } from './janela-principal'
import { pastasDeEntregaDaObrela } from './pastas-de-entrega'
import {
  antesDeSair,
  aoAbrirDeNovo,
  aoFecharTodasAsJanelas,
  aoMandaremSair,
  encerrarJa,
  sair,
  tomarInstanciaUnica,
} from './plataforma/ciclo'
import { quandoPronto } from './prontidao'
import { encerrarTrabalhos } from './saida'
import { abrirStore, store } from './store/store'

async function iniciar(): Promise<void> {
  // Antes de ler ou gravar: uma segunda abertura não pode tocar no estado da que já está aberta.
  if (!(await tomarInstanciaUnica())) {
    console.log('O Talvim já está aberto: a janela dele veio para a frente.')
    return sair()
  }
  aoAbrirDeNovo(trazerParaFrente)

  carregarConfiguracao()
  abrirStore().aoTrocarId(levarObrelaParaOutroId)
  vigiarFalhas()
  configurarEntregas(pastasDeEntregaDaObrela)
  store.definirGruposGuardados(() => new Set(gruposVigiados().map(({ chatId }) => chatId)))
  registrarCanaisDaTela()
  semEsperar(limparSobrasDoAgente(), '[runtime] não limpei o que ficou de execuções antigas:')

  aoFecharTodasAsJanelas(sair)
  aoMandaremSair(sair)
  antesDeSair(encerrarTrabalhos)
  await quandoPronto()
}

await iniciar().catch((erro: unknown) => {
  // Sem janela ninguém conseguiria usar nem fechar este processo.
  console.error('O Talvim não abriu.', mensagemDoErro(erro))
  encerrarJa(1)
})
