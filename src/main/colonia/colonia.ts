import { randomUUID } from 'node:crypto'
import { ehAConversaDoGestor } from '#main/agents/execucao/conversa-do-gestor'
import type { ColegaDaEquipe, Colonia } from '#main/agents/runtime/contratos'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { primeirosCaracteres, umaLinha } from '#main/base/texto'
import { coletarSegredoDeConexao } from '#main/conexoes/senha/coleta'
import { pedirTokenDoGestor } from '#main/gestor/token/aprovacoes'
import { store } from '#main/store/store'
import { avisarTela } from '#main/tela/janela-principal'
import { publicarMensagem } from '#main/tela/mensagens'
import { notificarSemVazar } from '#main/tela/notificacoes'
import { conversasComHumano, passarConversaParaHumano } from '#main/whatsapp/passes'
import { pilotoBarraEnvio } from '#main/whatsapp/piloto'
import { MARCA_RECADO } from '#shared/mensagens'
import { especialidadeDaObrela, nomeComEspecialidade } from '#shared/obrelas'
import { TELAS } from '#shared/telas'
import { conversaEntreObrelas } from './conversa-entre-obrelas'
import { ultimasWhatsApp } from './feed'
import { guardarHistoricoDoGrupo, listarGruposDoWhatsApp, registrarNoHistoricoDoGrupo } from './grupos'

const TETO_NO_AVISO = 180
const TETO_NO_REGISTRO = 120

/** O que o aplicativo faz por uma Obrela enquanto ela trabalha; o mesmo objeto serve a todas. */
export function montarColonia(runtimeDe: (obrelaId: string) => AntRuntime): Colonia {
  return {
    listarEquipe,
    ultimasWhatsApp,
    avisarGestor,
    salvarOrdem: (obrelaId, ordem) => salvarOrdem(obrelaId, ordem, runtimeDe),
    listarGruposDoWhatsApp,
    guardarHistoricoDoGrupo,
    registrarNoHistoricoDoGrupo,
    falarCom: conversaEntreObrelas(runtimeDe),
    conversasComHumano,
    passarParaHumano,
    pilotoBarraEnvio,
    coletarSegredoDeConexao,
    ehAConversaDoGestor,
    pedirTokenDoGestor,
  }
}

function listarEquipe(): ColegaDaEquipe[] {
  return store
    .listAnts()
    .filter((ant) => ant.hired)
    .map((ant) => ({
      id: ant.id,
      nome: ant.name,
      papel: especialidadeDaObrela(ant) || ant.role,
      tagline: ant.tagline,
    }))
}

/** O recado fica no canal dela e não volta como memória: é por isso que ele leva a marca. */
export function deixarRecado(obrelaId: string, assunto: string, mensagem: string): void {
  publicarMensagem({
    id: randomUUID(),
    channelId: obrelaId,
    from: { kind: 'ant', id: obrelaId, name: store.getAnt(obrelaId)?.name ?? obrelaId },
    text: `${MARCA_RECADO}**${assunto}**\n${mensagem}`,
    createdAt: new Date().toISOString(),
  })
}

function avisarGestor(obrelaId: string, assunto: string, mensagem: string): void {
  deixarRecado(obrelaId, assunto, mensagem)
  const quem = store.getAnt(obrelaId)?.name ?? 'Obrela'
  notificarSemVazar({
    noWindows: { titulo: `${quem} tem um recado para você`, corpo: `Abra o ${TELAS.obreleiro} para ler.` },
    naJanela: { titulo: `${quem}: ${assunto}`, corpo: primeirosCaracteres(mensagem, TETO_NO_AVISO) },
  })
}

/** Só acrescenta: uma Obrela nunca tira nem muda o que o gestor escreveu. */
function salvarOrdem(
  obrelaId: string,
  ordem: string,
  runtimeDe: (obrelaId: string) => AntRuntime,
): 'gravada' | 'repetida' {
  const atuais = store.getAnt(obrelaId)?.instrucoes?.trim() ?? ''
  const nova = umaLinha(ordem)
  if (atuais.split('\n').some((linha) => assinatura(linha) === assinatura(nova))) return 'repetida'
  const ant = store.setInstrucoes(obrelaId, `${atuais && `${atuais}\n`}- ${nova}`)
  if (!ant) return 'repetida'

  runtimeDe(obrelaId).atualizarAnt(ant)
  avisarTela('talvim:antsChanged')
  const trecho = primeirosCaracteres(nova, TETO_NO_REGISTRO)
  store.relatar(obrelaId, 'tarefa-concluida', `Gravou uma ordem permanente: "${trecho}"`)
  const titulo = `${nomeComEspecialidade(ant)} anotou uma ordem`
  notificarSemVazar({
    noWindows: { titulo, corpo: `Veja em ${TELAS.equipe}.` },
    naJanela: { titulo, corpo: primeirosCaracteres(nova, TETO_NO_AVISO) },
  })
  return 'gravada'
}

/** O marcador, a pontuação do fim e as maiúsculas não fazem outra ordem. */
function assinatura(linha: string): string {
  return linha
    .replace(/^[-•*\s]+/, '')
    .replace(/[.,;:!?]+$/, '')
    .trim()
    .toLowerCase()
}

function passarParaHumano(obrelaId: string, chatId: string, motivo: string, slot?: number) {
  const passagem = passarConversaParaHumano({ chatId, obrelaId, por: 'obrela', motivo, slot })
  if (!passagem.ok) return { passou: false, frase: passagem.erro }
  const ate = new Date(passagem.passe.devolveEm).toLocaleTimeString('pt-BR', {
    hour: '2-digit',
    minute: '2-digit',
  })
  const frase = `Pronto: esta conversa está com uma pessoa da empresa e você não vai mais receber as mensagens dela (nem no feed) até ${ate}, ou até o gestor devolver. Avisei o gestor. Não escreva mais para este contato agora — quem responde é a pessoa.`
  return { passou: true, frase }
}
