import type { EstadoDaAgenda, IdDoProvedor, ResultadoDaConexao, ResultadoDaDesconexao } from '#shared/agenda'
import type { AnexoDado } from '#shared/anexos'
import type { ConfigAtendimento, PedidoDeTeste, Roteiro, TesteDaOpcao } from '#shared/atendimento'
import type { EstadoDeAtualizacao } from '#shared/atualizacoes'
import type {
  AnexoNovo,
  AnexoSalvo,
  Atividade,
  CanalDeGrupo,
  FeedLimpo,
  NaoLidas,
  OndeNaConversa,
  ParaQuem,
  RascunhoDaConversa,
} from '#shared/chat'
import type { CofreNaTela, CredencialGuardada, EntradaDoCofre } from '#shared/cofre'
import type {
  EntradaDeConexao,
  ListaDeConexoes,
  PedidoDeRevisao,
  RespostaDeConexoes,
  TesteDeConexao,
} from '#shared/conexoes'
import type {
  ContaCriada,
  ContaNaTela,
  DadosApagados,
  DadosDaConta,
  Entrada,
  EstadoDaConta,
} from '#shared/contas'
import type { ApagadoPelaTela, OQueEleMandou } from '#shared/do-gestor'
import type { MemoriaEmpresa } from '#shared/empresa'
import type { AberturaDeEntrega, ListaDeEntregas } from '#shared/entregas'
import type {
  CandidatoAGestor,
  ContatoDoGestor,
  FaltaNoCelular,
  GestorNaTela,
  GestorSalvo,
} from '#shared/gestor'
import type { GrupoGuardadoNaTela, ParadaDoGrupo } from '#shared/grupos'
import type { ActionLog, ClienteSemResposta, DailyReport, HillMessage } from '#shared/mensagens'
import type { MudancaRestaurada, MudancaSalva, TamanhoDaMudanca } from '#shared/mudanca'
import type {
  EstadoDoRelay,
  InfoDoWhatsApp,
  NumeroAdicionado,
  NumeroWhatsApp,
  StatusDoNumero,
} from '#shared/numeros'
import type { AcessoCliente, Ant, Avisado, AvisadoNaTela, Expediente } from '#shared/obrelas'
import type { ListaDePasses, MudancaDePasse } from '#shared/passes'
import type { CandidatoAoPiloto, ConfigPiloto, PilotoSalvo } from '#shared/piloto'
import type {
  AvisoDeGravacao,
  ComecoDaGravacao,
  EntradaDeReceita,
  GravacaoEncerrada,
  GravacaoNaTela,
  ModoDaGravacao,
  Receita,
  RespostaDeReceita,
  ResultadoDaReceita,
} from '#shared/receitas'
import type { EntradaDeTarefa, RespostaDeTarefa, Tarefa, TarefaRodada } from '#shared/tarefas'
import type { LugarNaTela } from '#shared/telas'
import type { ChaveDoToken, EstadoDoToken } from '#shared/token'

/** Cada pedido da tela ao processo principal: os argumentos que chegam e a resposta que volta. */
export type Canais = {
  'ants:list': () => Ant[]
  'ants:hire': (id: string) => Ant
  'ants:start': (id: string) => Ant
  'ants:stop': (id: string) => Ant
  'ants:seguirHorario': (id: string) => Ant
  'ants:interrupt': (id: string) => true
  'ants:dispensar': (id: string) => Ant[]
  'ants:setSchedule': (id: string, expediente: Expediente) => Ant | undefined
  'ants:setInstrucoes': (id: string, instrucoes: string) => Ant | undefined
  /** Os que ele escolheu, os que as ordens citam e os outros grupos da empresa. */
  'ants:avisados': (id: string) => AvisadoNaTela[]
  'ants:setAvisado': (id: string, avisado: Avisado, ligado: boolean) => Ant | undefined
  'ants:setApelido': (id: string, apelido: string) => Ant | null
  'ants:setMemoria': (id: string, dias: number) => Ant | undefined
  'ants:memoria': (id: string) => MemoriaDaObrela
  'ants:doGestor': (id: string) => OQueEleMandou
  'ants:doGestorTexto': (id: string, item: number) => string | null
  'ants:doGestorApagar': (id: string, item: number | null) => ApagadoPelaTela
  'ants:setGuardarWhatsApp': (id: string, ligado: boolean) => Ant | undefined
  'ants:setAcesso': (id: string, acesso: AcessoCliente) => Ant | null
  'ants:escolherPasta': () => CaminhoEscolhido
  /** O mais novo primeiro. */
  'ants:anexos': (id: string) => AnexoDado[]
  'ants:abrirAnexo': (id: string, caminho: string) => boolean
  'ants:usarComClientes': (id: string, caminho: string, ligado: boolean) => Ant | undefined

  'chat:send': (canalId: string, texto: string, anexos: string[], paraClientes: string[]) => HillMessage
  'chat:anexar': (arquivos: AnexoNovo[]) => AnexoSalvo[]
  /** As mais novas ou, com `onde`, as de outra altura da conversa. */
  'chat:history': (canalId: string, onde?: OndeNaConversa) => HillMessage[]
  /** As fixadas e as favoritas, de qualquer idade. */
  'chat:marcadas': (canalId: string) => HillMessage[]
  'chat:delete': (mensagemId: string) => true
  'chat:favorite': (mensagemId: string) => HillMessage | undefined
  'chat:pin': (mensagemId: string) => HillMessage | undefined
  'chat:grupos': () => CanalDeGrupo[]
  'chat:naoLidas': () => NaoLidas
  'chat:marcarVisto': (canalId: string) => NaoLidas
  'chat:trabalhando': (canalId: string) => ParaQuem | null
  'chat:rascunho': () => RascunhoDaConversa
  'chat:guardarRascunho': (rascunho: RascunhoDaConversa) => true
  /** O que o aplicativo espera neste canal, como "senha de loja". */
  'chat:senhaPedida': (canalId: string) => string | null
  /** `null`: ninguém mais a esperava, e ela foi descartada. Por `chat:send`, teria virado mensagem. */
  'chat:enviarSenha': (canalId: string, pedida: string, senha: string) => HillMessage | null

  /** O que houve aparece no próprio cartão. */
  'decisoes:responder': (mensagemId: string, sim: boolean) => void
  /** Tira da lista de quem recebe, ou põe de volta. */
  'decisoes:deixarDeFora': (mensagemId: string, para: string, slot: number, fora: boolean) => void
  'decisoes:naoPerguntarMais': (mensagemId: string, ligado: boolean) => void
  /** De canal para as que esperam por ele. */
  'decisoes:aEspera': () => Record<string, string[]>

  'reports:daily': (antId: string, dia: string) => DailyReport

  /** Só o `status` de `whatsapp:info`. As telas pedem o outro, que também diz de quem é o número. */
  'whatsapp:status': (slot: number) => string
  'whatsapp:info': (slot: number) => InfoDoWhatsApp
  'whatsapp:connect': (slot: number) => string
  'whatsapp:disconnect': (slot: number) => string
  'whatsapp:qr': (slot: number) => string | null
  'whatsapp:monitor': () => EstadoDoRelay
  'whatsapp:limparFeed': () => FeedLimpo
  'whatsapp:passes': () => ListaDePasses
  'whatsapp:semResposta': () => ClienteSemResposta[]
  'whatsapp:jaRespondi': (ids: string[]) => void
  /** Os clientes que ainda podem ter resposta. */
  'whatsapp:esperandoResposta': () => number
  /** Por quanto tempo ninguém foi atendido, até ele dizer que leu; vazio quando não fez falta. */
  'whatsapp:ficouFechado': () => string
  'whatsapp:lerFicouFechado': () => void
  'whatsapp:assumirConversa': (chatId: string, slot: number) => MudancaDePasse
  'whatsapp:devolverConversa': (chatId: string) => MudancaDePasse
  'whatsapp:numeros': () => NumeroWhatsApp[]
  'whatsapp:statusDosNumeros': () => StatusDoNumero[]
  'whatsapp:numeroAdicionar': (rotulo: string) => NumeroAdicionado
  'whatsapp:numeroRenomear': (slot: number, rotulo: string) => boolean
  'whatsapp:numeroRemover': (slot: number) => boolean

  'empresa:obter': () => MemoriaEmpresa | null
  'empresa:salvar': (perfil: Omit<MemoriaEmpresa, 'atualizadoEm'>) => MemoriaEmpresa
  /** A imagem como um endereço `data:`; vazia, tira o logo. */
  'empresa:guardarLogo': (imagem: string) => void

  'atendimento:obter': () => ConfigAtendimento
  'atendimento:salvar': (configuracao: ConfigAtendimento) => ConfigAtendimento
  /** A primeira mensagem que o cliente receberia, com o que ainda não foi salvo. */
  'atendimento:previa': (roteiro: Roteiro) => string
  'atendimento:testar': (pedido: PedidoDeTeste) => TesteDaOpcao

  'piloto:obter': () => ConfigPiloto
  'piloto:salvar': (configuracao: ConfigPiloto) => PilotoSalvo
  'piloto:numerosDoFeed': () => CandidatoAoPiloto[]

  'gestor:obter': () => GestorNaTela
  'gestor:salvar': (contato: ContatoDoGestor, codigo?: string) => GestorSalvo
  'gestor:chatsDoFeed': () => CandidatoAGestor[]
  'gestor:faltaNoCelular': () => FaltaNoCelular | null
  'gestor:tokenEstado': () => EstadoDoToken
  'gestor:tokenNovaChave': () => ChaveDoToken
  'gestor:tokenConfirmar': (segredo: string, codigo: string) => string[] | null
  'gestor:tokenGerarRecuperacao': (codigo: string) => string[] | null
  'gestor:tokenRevelar': (codigo: string) => ChaveDoToken | null
  'gestor:tokenDesligar': (codigo: string) => boolean

  'conexoes:listar': () => ListaDeConexoes
  'conexoes:salvar': (conexao: EntradaDeConexao) => RespostaDeConexoes
  'conexoes:remover': (id: string) => RespostaDeConexoes
  'conexoes:testar': (id: string) => TesteDeConexao
  'conexoes:colunas': (consulta: string) => string[]
  /** "planilha fiado": um cliente a alcança, e o gestor ainda não disse se ela vale para todos. */
  'conexoes:semDono': () => string[]
  'conexoes:escolherPlanilha': () => CaminhoEscolhido
  'conexoes:revisar': (revisao: PedidoDeRevisao) => RespostaDeConexoes
  'conexoes:criadoras': (antIds: string[]) => RespostaDeConexoes

  'entregas:listar': (canalId: string) => ListaDeEntregas
  'entregas:abrir': (canalId: string, caminho: string) => AberturaDeEntrega
  'entregas:abrirPasta': (canalId: string) => boolean

  'grupos:listar': () => GrupoGuardadoNaTela[]
  'grupos:parar': (chatId: string, apagar: boolean) => ParadaDoGrupo

  'atualizacoes:estado': () => EstadoDeAtualizacao
  'atualizacoes:verificar': () => EstadoDeAtualizacao
  'atualizacoes:baixar': () => boolean
  'atualizacoes:dispensar': (versao: string) => EstadoDeAtualizacao

  'ditado:disponivel': () => boolean
  'ditado:estado': () => { ditando: boolean }
  'ditado:alternar': () => { ditando: boolean; erro?: string }

  'seguranca:navegacao': () => boolean
  'seguranca:ligarNavegacao': (ligada: boolean) => boolean
  'seguranca:pararNavegacao': () => true

  'receitas:listar': () => Receita[]
  'receitas:credencial': (id: string, cofreId: string | null) => boolean
  'receitas:passosLegiveis': (passos: unknown[]) => string[]
  'receitas:gravando': () => GravacaoNaTela
  /** O nome só fica guardado para a tela que reabrir no meio da gravação. */
  'receitas:gravar': (endereco: string, nome?: string) => ComecoDaGravacao
  'receitas:modo': (modo: ModoDaGravacao) => true
  'receitas:escolherQual': (passo: number | null, opcao: number) => boolean
  'receitas:tirarPasso': (passo: number) => boolean
  'receitas:nomearLeitura': (nome: string) => boolean
  'receitas:encerrar': () => GravacaoEncerrada
  'receitas:corrigir': (id: string) => RespostaDeReceita
  /** Outra gravação, para pôr no lugar dela. */
  'receitas:gravarDeNovo': (id: string) => ComecoDaGravacao
  'receitas:remarcar': (passo: number) => boolean
  /** A gravação terminada, que só depois se salva. */
  'receitas:testar': () => ResultadoDaReceita
  'receitas:exigirNoAlto': (iguais: string[]) => boolean
  'receitas:salvar': (entrada: EntradaDeReceita) => RespostaDeReceita
  'receitas:aceitarResposta': (id: string) => boolean
  'receitas:apagar': (id: string) => Receita[]
  'receitas:executar': (id: string, valores?: Record<string, string>) => ResultadoDaReceita

  'tarefas:listar': () => Tarefa[]
  'tarefas:salvar': (entrada: EntradaDeTarefa) => RespostaDeTarefa
  'tarefas:apagar': (id: string) => Tarefa[]
  'tarefas:agora': (id: string, forcar: boolean) => TarefaRodada

  'gravacao:falhando': () => PorQueNaoSalva
  /** Responde se desta vez gravou. */
  'gravacao:tentar': () => boolean
  /** Só responde quando o que ele já mudou está no disco. */
  'gravacao:noDisco': () => true
  'ui:confirmar': (titulo: string, detalhe: string) => boolean

  'cofre:listar': () => CofreNaTela
  'cofre:guardar': (entrada: EntradaDoCofre) => CredencialGuardada
  'cofre:apagar': (id: string) => boolean

  'agenda:estado': () => EstadoDaAgenda
  'agenda:conectar': (provedor: IdDoProvedor) => ResultadoDaConexao
  'agenda:desconectar': () => ResultadoDaDesconexao

  'mudanca:tamanho': () => TamanhoDaMudanca
  'mudanca:exportar': (senha: string) => MudancaSalva
  'mudanca:importar': (senha: string) => MudancaRestaurada
  'mudanca:reiniciar': () => void

  'contas:entrarComChave': (chave: string) => Entrada
  'contas:criarConta': (dados: DadosDaConta) => ContaCriada
  'contas:estado': () => EstadoDaConta
  /** Vazio sem conta aberta. */
  'contas:idDaAtiva': () => string
  'contas:listar': () => ContaNaTela[]
  /** Sem o chaveiro do sistema, nenhuma conta entra na lista das lembradas. */
  'contas:podeLembrar': () => boolean
  'contas:sair': () => boolean
  'contas:entrar': (id: string) => boolean
  'contas:esquecer': (id: string) => boolean
  'contas:apagarDados': (id: string) => DadosApagados

  // Atendidos, mas fechados às telas de propósito: abrir um deles é dar-lhe um método na ponte.
  'anexos:pasta': () => string
  'whatsapp:esquecerTerceiros': () => FeedLimpo
}

/** O disco recusa, ou a conta restaurada só abre com o aplicativo reiniciado; `false` quando ele salva. */
export type PorQueNaoSalva = 'disco' | 'falta-reiniciar' | false

/** Cada aviso do processo principal à tela; `undefined` quer dizer que ele não leva carga. */
export type Eventos = {
  'talvim:message': HillMessage
  /** Linhas saíram do feed, por prazo ou por uma limpeza. */
  'talvim:feedEncolheu': undefined
  'talvim:atividade': Atividade
  'talvim:antsChanged': undefined
  'talvim:log': ActionLog
  'talvim:dailyReport': DailyReport
  'talvim:gravacaoFalhando': PorQueNaoSalva
  'talvim:notification': Noticia
  /** Sem carga, todas; com `sobre`, as que falam desta pessoa. */
  'talvim:notificacoesRevogadas': { title: string; body: string } | { sobre: string } | undefined
  'talvim:atualizacao': EstadoDeAtualizacao
  'talvim:monitor': EstadoDoRelay
  'talvim:passes': ListaDePasses
  'talvim:gravacao': AvisoDeGravacao
  /** Aonde ele precisa ir, pelo que fez fora desta janela. */
  'talvim:tela': LugarNaTela
  'talvim:antesDeFechar': undefined
}

/** `citado`: o texto pode trazer palavras de um contato ou de um modelo, e por isso só `vai` leva a algum lugar. */
export type Noticia = {
  title: string
  body: string
  passageira?: boolean
  citado?: boolean
  vai?: LugarNaTela | undefined
  sobre?: string | undefined
}

/** A tabela de um assunto: cada função pode responder o valor ou a promessa dele. */
export type Atendentes = {
  [Canal in keyof Canais]?: (
    ...argumentos: Parameters<Canais[Canal]>
  ) => ReturnType<Canais[Canal]> | Promise<ReturnType<Canais[Canal]>>
}

/** `null` quer dizer que o gestor fechou o seletor sem escolher. */
export type CaminhoEscolhido = { caminho: string } | { erro: string } | null

/** A memória de uma Obrela como a próxima tarefa dela vai receber. */
export type MemoriaDaObrela = {
  texto: string
  tokens: number
  mensagens: number
  temResumo: boolean
  desde: string | null
  sobraram: number
  dias: number
}
