import { conversaCom } from '#apoio/conversa'
import type { Store } from '#main/store/store'

const CLIENTE = '5541999990000@c.us'
const RESERVADO = '5541988880000@c.us'

/** Uma equipe com um registro de cada tipo, feita só pelo que o store oferece. */
export function montarEquipe(store: Store): void {
  const createdAt = new Date().toISOString()
  const ziva = { kind: 'ant', id: 'ziva', name: 'Ziva' } as const
  const contato = { kind: 'sistema', id: CLIENTE, name: 'Cliente' } as const

  store.setHired('ziva', true)
  store.setInstrucoes('ziva', 'Atenda com "calma" { sempre }')
  store.setApelido('ziva', 'Zi')
  store.setMemoriaDias('ziva', 12)
  store.setAcesso('ziva', {
    pastas: [{ caminho: '/srv/notas', modo: 'ler' }],
    numeros: [0, { slot: 1, ler: true }],
  })
  store.setGuardarWhatsAppDoGestor('ziva', false)
  store.ligarNavegacaoWeb(true)
  store.dispensar('sula', false)

  const via = { canal: 'whatsapp', slot: 0 } as const
  const chegada = { audio: 1, digitada: false }
  store.appendMessage({ id: 'm1', channelId: 'ziva', from: ziva, text: 'Oi', createdAt, semMemoria: true })
  store.appendMessage({ id: 'm2', channelId: 'ziva', from: ziva, text: 'E aí', createdAt, via, chegada })
  store.appendMessage({ id: 'm3', channelId: 'grupo:tevo+ziva', from: ziva, text: 'Tevo?', createdAt })
  store.appendMessage({ id: 'm4', channelId: 'whatsapp', from: contato, text: 'Bom dia', createdAt })
  store.anexarArquivoNoFeed('m4', '/srv/recebidos/foto.jpg')
  store.toggleMessageFlag('m1', 'pinned')
  store.marcarVisto('ziva')
  store.appendLog({
    id: 'r1',
    antId: 'ziva',
    at: createdAt,
    kind: 'tarefa-concluida',
    sobre: 'ninguem',
    summary: 'Feito',
  })

  store.setEmpresa({
    nome: 'Padaria',
    pessoas: [{ nome: 'Rita', quemE: 'sócia' }],
    marca: { cores: ['#fff'] },
  })
  store.adicionarNumeroWhatsApp('Loja 2')
  store.setResumo('ziva', 'DECIDIDO: abrir aos sábados', createdAt)
  store.setResumoDoWhatsApp('ziva', 'PENDENTE: nota da luz', createdAt)
  store.setConfigPiloto({ ligadoEm: [1], contatos: [{ numero: '41999990000', apelido: 'Cliente' }] })
  store.setContatoDoGestor({ ativo: true, nome: 'Ana', numero: '41977770000' })
  store.lembrarConversaDoGestor('ziva')
  store.setConfigAtendimento({
    roteiros: [
      {
        slot: 0,
        ativo: true,
        obrelaId: 'ziva',
        saudacao: 'Olá!',
        opcoes: [{ rotulo: 'Horários', acao: { tipo: 'responder', texto: 'Das 8 às 18.' } }],
        gatilhos: { semCasar: 3, repetida: 2, palavras: ['gerente'] },
      },
    ],
  })
  store.avaliarMensagemDoCliente(conversaCom(CLIENTE), 'oi')
  const naOpcao = { mensagens: 2, pergunta: 'bairro', respostas: [['pão', 'francês'] as [string, string]] }
  store.abrirOpcao(conversaCom(CLIENTE), 'pedido', naOpcao)
  store.passarParaHumano(RESERVADO, { por: 'gestor', motivo: 'reclamação', slot: 0 })
}

export function respostas(store: Store): unknown {
  return {
    equipe: store.listAnts(),
    web: store.navegacaoWebLigada(),
    mensagens: store.listMessages(),
    naoLidas: store.naoLidas(),
    relatorio: store.buildDailyReport('ziva', new Date().toISOString().slice(0, 10)),
    empresa: store.getEmpresa(),
    numeros: store.numerosDeWhatsApp(),
    resumos: store.mapasDeResumo(),
    memoria: store.mensagensParaMemoria('ziva', 7, true),
    piloto: store.getConfigPiloto(),
    gestor: store.getContatoDoGestor(),
    chamada: store.quemOGestorChamou('tudo certo?'),
    atendimento: store.getConfigAtendimento(),
    menu: store.pontoDoMenu(conversaCom(CLIENTE)),
    passes: store.conversasComHumano(),
  }
}
