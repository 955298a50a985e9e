import type { Canais, Eventos } from '#shared/canais'
import { SLOT_PADRAO } from '#shared/numeros'

export type Pedir = (canal: string, argumentos: unknown[]) => Promise<unknown>
export type Ouvir = (evento: string, ouvinte: (carga?: unknown) => void) => () => void

type Resposta<Canal extends keyof Canais> = Promise<ReturnType<Canais[Canal]>>
type SemArgumentos = {
  [Canal in keyof Canais]: Parameters<Canais[Canal]> extends [] ? Canal : never
}[keyof Canais]
type Ouvinte<Evento extends keyof Eventos> = (
  ...carga: Eventos[Evento] extends undefined ? [] : [carga: Eventos[Evento]]
) => void

export type ApiTalvim = ReturnType<typeof montarApi>

/** Tudo o que a página alcança fora dela, método por método. */
export function montarApi(pedirCru: Pedir, ouvirCru: Ouvir) {
  const pedir = <Canal extends keyof Canais>(canal: Canal, ...argumentos: Parameters<Canais[Canal]>) =>
    pedirCru(canal, argumentos) as Resposta<Canal>

  const com =
    <Canal extends keyof Canais>(canal: Canal) =>
    (...argumentos: Parameters<Canais[Canal]>) =>
      pedir(canal, ...argumentos)

  // Um botão ligado direto ao método passaria o clique como argumento.
  const sem =
    <Canal extends SemArgumentos>(canal: Canal) =>
    () =>
      pedirCru(canal, []) as Resposta<Canal>

  const ouvir =
    <Evento extends keyof Eventos>(evento: Evento) =>
    (ouvinte: Ouvinte<Evento>) =>
      ouvirCru(evento, ouvinte as (carga?: unknown) => void)

  const api = {
    ants: {
      list: sem('ants:list'),
      hire: com('ants:hire'),
      start: com('ants:start'),
      stop: com('ants:stop'),
      seguirHorario: com('ants:seguirHorario'),
      interrupt: com('ants:interrupt'),
      dispensar: com('ants:dispensar'),
      setSchedule: com('ants:setSchedule'),
      setInstrucoes: com('ants:setInstrucoes'),
      avisados: com('ants:avisados'),
      setAvisado: com('ants:setAvisado'),
      setApelido: com('ants:setApelido'),
      setMemoria: com('ants:setMemoria'),
      memoria: com('ants:memoria'),
      doGestor: com('ants:doGestor'),
      doGestorTexto: com('ants:doGestorTexto'),
      doGestorApagar: com('ants:doGestorApagar'),
      setGuardarWhatsApp: com('ants:setGuardarWhatsApp'),
      setAcesso: com('ants:setAcesso'),
      escolherPasta: sem('ants:escolherPasta'),
      anexos: com('ants:anexos'),
      abrirAnexo: com('ants:abrirAnexo'),
      usarComClientes: com('ants:usarComClientes'),
    },
    chat: {
      send: (canalId: string, texto: string, anexos: string[] = [], paraClientes: string[] = []) =>
        pedir('chat:send', canalId, texto, anexos, paraClientes),
      anexar: com('chat:anexar'),
      history: com('chat:history'),
      marcadas: com('chat:marcadas'),
      delete: com('chat:delete'),
      favorite: com('chat:favorite'),
      pin: com('chat:pin'),
      grupos: sem('chat:grupos'),
      naoLidas: sem('chat:naoLidas'),
      marcarVisto: com('chat:marcarVisto'),
      trabalhando: com('chat:trabalhando'),
      rascunho: sem('chat:rascunho'),
      guardarRascunho: com('chat:guardarRascunho'),
      senhaPedida: com('chat:senhaPedida'),
      enviarSenha: com('chat:enviarSenha'),
    },
    decisoes: {
      responder: com('decisoes:responder'),
      deixarDeFora: com('decisoes:deixarDeFora'),
      naoPerguntarMais: com('decisoes:naoPerguntarMais'),
      aEspera: com('decisoes:aEspera'),
    },
    reports: { daily: com('reports:daily') },
    whatsapp: {
      status: (slot = SLOT_PADRAO) => pedir('whatsapp:status', slot),
      info: (slot = SLOT_PADRAO) => pedir('whatsapp:info', slot),
      connect: (slot = SLOT_PADRAO) => pedir('whatsapp:connect', slot),
      disconnect: (slot = SLOT_PADRAO) => pedir('whatsapp:disconnect', slot),
      qr: (slot = SLOT_PADRAO) => pedir('whatsapp:qr', slot),
      monitor: sem('whatsapp:monitor'),
      limparFeed: sem('whatsapp:limparFeed'),
      passes: sem('whatsapp:passes'),
      semResposta: sem('whatsapp:semResposta'),
      jaRespondi: com('whatsapp:jaRespondi'),
      esperandoResposta: sem('whatsapp:esperandoResposta'),
      ficouFechado: sem('whatsapp:ficouFechado'),
      lerFicouFechado: sem('whatsapp:lerFicouFechado'),
      assumirConversa: com('whatsapp:assumirConversa'),
      devolverConversa: com('whatsapp:devolverConversa'),
    },
    empresa: {
      obter: sem('empresa:obter'),
      salvar: com('empresa:salvar'),
      guardarLogo: com('empresa:guardarLogo'),
    },
    atendimento: {
      obter: sem('atendimento:obter'),
      salvar: com('atendimento:salvar'),
      previa: com('atendimento:previa'),
      testar: com('atendimento:testar'),
    },
    piloto: {
      obter: sem('piloto:obter'),
      salvar: com('piloto:salvar'),
      numerosDoFeed: sem('piloto:numerosDoFeed'),
    },
    gestor: {
      obter: sem('gestor:obter'),
      salvar: com('gestor:salvar'),
      chatsDoFeed: sem('gestor:chatsDoFeed'),
      faltaNoCelular: sem('gestor:faltaNoCelular'),
      token: {
        estado: sem('gestor:tokenEstado'),
        novaChave: sem('gestor:tokenNovaChave'),
        confirmar: com('gestor:tokenConfirmar'),
        gerarRecuperacao: com('gestor:tokenGerarRecuperacao'),
        revelar: com('gestor:tokenRevelar'),
        desligar: com('gestor:tokenDesligar'),
      },
    },
    conexoes: {
      listar: sem('conexoes:listar'),
      salvar: com('conexoes:salvar'),
      remover: com('conexoes:remover'),
      testar: com('conexoes:testar'),
      colunas: com('conexoes:colunas'),
      semDono: sem('conexoes:semDono'),
      escolherPlanilha: sem('conexoes:escolherPlanilha'),
      revisar: com('conexoes:revisar'),
      criadoras: com('conexoes:criadoras'),
    },
    entregas: {
      listar: com('entregas:listar'),
      abrir: com('entregas:abrir'),
      abrirPasta: com('entregas:abrirPasta'),
    },
    gruposGuardados: { listar: sem('grupos:listar'), parar: com('grupos:parar') },
    atualizacoes: {
      estado: sem('atualizacoes:estado'),
      verificar: sem('atualizacoes:verificar'),
      baixar: sem('atualizacoes:baixar'),
      dispensar: com('atualizacoes:dispensar'),
    },
    ditado: {
      disponivel: sem('ditado:disponivel'),
      estado: sem('ditado:estado'),
      alternar: sem('ditado:alternar'),
    },
    seguranca: {
      navegacaoLigada: sem('seguranca:navegacao'),
      ligarNavegacao: com('seguranca:ligarNavegacao'),
      pararNavegacao: sem('seguranca:pararNavegacao'),
    },
    receitas: {
      listar: sem('receitas:listar'),
      credencial: com('receitas:credencial'),
      legiveis: com('receitas:passosLegiveis'),
      gravando: sem('receitas:gravando'),
      gravar: com('receitas:gravar'),
      modo: com('receitas:modo'),
      escolherQual: com('receitas:escolherQual'),
      tirarPasso: com('receitas:tirarPasso'),
      nomearLeitura: com('receitas:nomearLeitura'),
      encerrar: sem('receitas:encerrar'),
      corrigir: com('receitas:corrigir'),
      gravarDeNovo: com('receitas:gravarDeNovo'),
      remarcar: com('receitas:remarcar'),
      testar: sem('receitas:testar'),
      exigirNoAlto: com('receitas:exigirNoAlto'),
      salvar: com('receitas:salvar'),
      aceitarResposta: com('receitas:aceitarResposta'),
      apagar: com('receitas:apagar'),
      executar: com('receitas:executar'),
      aoGravar: ouvir('talvim:gravacao'),
    },
    tarefas: {
      listar: sem('tarefas:listar'),
      salvar: com('tarefas:salvar'),
      apagar: com('tarefas:apagar'),
      agora: (id: string, forcar = false) => pedir('tarefas:agora', id, forcar),
    },
    gravacao: {
      falhando: sem('gravacao:falhando'),
      tentar: sem('gravacao:tentar'),
      noDisco: sem('gravacao:noDisco'),
    },
    ui: { confirmar: (titulo: string, detalhe = '') => pedir('ui:confirmar', titulo, detalhe) },
    cofre: { listar: sem('cofre:listar'), guardar: com('cofre:guardar'), apagar: com('cofre:apagar') },
    numeros: {
      listar: sem('whatsapp:numeros'),
      status: sem('whatsapp:statusDosNumeros'),
      adicionar: com('whatsapp:numeroAdicionar'),
      renomear: com('whatsapp:numeroRenomear'),
      remover: com('whatsapp:numeroRemover'),
    },
    agenda: {
      estado: sem('agenda:estado'),
      conectar: com('agenda:conectar'),
      desconectar: sem('agenda:desconectar'),
    },
    mudanca: {
      tamanho: sem('mudanca:tamanho'),
      exportar: com('mudanca:exportar'),
      importar: com('mudanca:importar'),
      reiniciar: sem('mudanca:reiniciar'),
    },
    contas: {
      entrarComChave: com('contas:entrarComChave'),
      criarConta: com('contas:criarConta'),
      estado: sem('contas:estado'),
      idDaAtiva: sem('contas:idDaAtiva'),
      listar: sem('contas:listar'),
      podeLembrar: sem('contas:podeLembrar'),
      sair: sem('contas:sair'),
      entrar: com('contas:entrar'),
      esquecer: com('contas:esquecer'),
      apagarDados: com('contas:apagarDados'),
    },
    on: {
      message: ouvir('talvim:message'),
      feedEncolheu: ouvir('talvim:feedEncolheu'),
      atividade: ouvir('talvim:atividade'),
      antsChanged: ouvir('talvim:antsChanged'),
      log: ouvir('talvim:log'),
      dailyReport: ouvir('talvim:dailyReport'),
      gravacaoFalhando: ouvir('talvim:gravacaoFalhando'),
      notification: ouvir('talvim:notification'),
      notificacoesRevogadas: ouvir('talvim:notificacoesRevogadas'),
      atualizacao: ouvir('talvim:atualizacao'),
      monitor: ouvir('talvim:monitor'),
      passes: ouvir('talvim:passes'),
      tela: ouvir('talvim:tela'),
      /** Esperado, com prazo, antes de sair ou trocar de conta. O X da janela não espera: nele vale o `beforeunload`. */
      antesDeFechar: (ouvinte: () => Promise<void> | void) => ouvirCru('talvim:antesDeFechar', ouvinte),
    },
  }
  return congelar(api)
}

function congelar<T extends object>(registro: T): T {
  for (const valor of Object.values(registro)) if (typeof valor === 'object') congelar(valor)
  return Object.freeze(registro)
}
