import { encerrarTrabalhos, guardarOQueFalta } from '#main/aplicativo/saida'
import { levarTudoParaOutroId } from '#main/aplicativo/troca-de-id'
import { mensagemDoErro, semFalhar } from '#main/base/erros'
import { semEsperar } from '#main/base/sem-esperar'
import { levarEscolhasDoMenu } from '#main/conexoes/registro/escolhas-do-menu'
import { carregarConfiguracao } from '#main/conta/configuracao'
import { apagarAnexosPelaMetade } from '#main/entregas/anexos'
import { limparSobrasDoAgente } from '#main/plataforma/agente/restos-do-agente'
import {
  antesDeSair,
  aoAbrirDeNovo,
  aoFecharTodasAsJanelas,
  aoMandaremSair,
  desistirDeAbrir,
  sair,
  tomarInstanciaUnica,
} from '#main/plataforma/ciclo/ciclo'
import { configurarDitado } from '#main/plataforma/ditado/ditado'
import { semInflarAMemoria } from '#main/plataforma/memoria-do-processo'
import { limparSobrasDosOcultos } from '#main/plataforma/navegadores/ocultos/sobras'
import { aguentarRedeLenta } from '#main/plataforma/rede-lenta'
import { abrirStore, store } from '#main/store/store'
import { trazerParaFrente } from '#main/tela/janela-principal'
import { notify } from '#main/tela/notificacoes'
import { vigiarFalhas } from '#main/tela/registro-de-falhas'
import { gruposVigiados } from '#main/whatsapp/historico-grupo/indice'
import { registrarCanaisDaTela } from './canais-da-tela'
import { soltarOConsole } from './plataforma/console-solto.js'
import { quandoPronto } from './prontidao'

async function iniciar(): Promise<void> {
  // Antes de ler ou gravar: uma segunda abertura não pode tocar no estado da que já está aberta.
  if (!(await tomarInstanciaUnica())) {
    console.log('O Talvim já está aberto: a janela dele veio para a frente.')
    return sair()
  }
  aoAbrirDeNovo(trazerParaFrente)

  aguentarRedeLenta()
  carregarConfiguracao()
  abrirStore().aoTrocarId(levarTudoParaOutroId)
  vigiarFalhas()
  semFalhar(levarEscolhasDoMenu, '[conexoes] não levei as escolhas do menu:')
  store.definirGruposGuardados(() => new Set(gruposVigiados().map(({ chatId }) => chatId)))
  configurarDitado(notify)
  registrarCanaisDaTela()
  semEsperar(apagarAnexosPelaMetade(), '[conversa] não apaguei os anexos que ficaram pela metade:')
  semEsperar(limparSobrasDoAgente(), '[runtime] não limpei o que ficou de execuções antigas:')
  semEsperar(limparSobrasDosOcultos(), '[navegador] não encerrei os navegadores ocultos que sobraram:')

  aoFecharTodasAsJanelas(sair)
  aoMandaremSair(sair)
  antesDeSair(encerrarTrabalhos)
  antesDeSair(guardarOQueFalta)
  await quandoPronto()
}

soltarOConsole()
// Sem janela ninguém conseguiria usar nem fechar este processo.
await semInflarAMemoria(iniciar).catch((erro: unknown) => desistirDeAbrir(mensagemDoErro(erro)))
