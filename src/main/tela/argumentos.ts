import { z } from 'zod'
import { ehRegistro } from '#main/base/texto'
import { diasValidos } from '#main/store/equipe/equipe'
import { PROVEDORES_DE_AGENDA } from '#shared/agenda'
import type { ConfigAtendimento, PedidoDeTeste, Roteiro } from '#shared/atendimento'
import type { Canais } from '#shared/canais'
import type { RascunhoDaConversa } from '#shared/chat'
import type { EntradaDoCofre } from '#shared/cofre'
import type { EntradaDeConexao, PedidoDeRevisao } from '#shared/conexoes'
import type { MemoriaEmpresa } from '#shared/empresa'
import { FORMA_DA_HORA } from '#shared/expediente'
import type { ContatoDoGestor } from '#shared/gestor'
import { slotDoPedido } from '#shared/numeros'
import type { ConfigPiloto } from '#shared/piloto'
import type { EntradaDeReceita } from '#shared/receitas'
import type { EntradaDeTarefa } from '#shared/tarefas'

type Formas<Argumentos> = { [Posicao in keyof Argumentos]-?: z.ZodType<Argumentos[Posicao]> }
type FormasDosCanais = {
  [Canal in keyof Canais as Parameters<Canais[Canal]> extends [] ? never : Canal]: Formas<
    Parameters<Canais[Canal]>
  >
}

// Estas formas recusam o pedido quando o argumento é de outro tipo.
const texto = z.string()
const hora = z.string().regex(FORMA_DA_HORA)
const dias = z.array(z.int().min(0).max(6)).transform((lista) => [...new Set(lista)])
const expediente = z.looseObject({ days: dias, start: hora, end: hora, timezone: texto })
const comoTexto = z
  .union([z.string(), z.number(), z.boolean()])
  .nullish()
  .transform((valor) => String(valor ?? ''))

/** Os campos são com quem o guarda, que os lê como desconhecidos; um `null` aqui apagaria o registro inteiro. */
const registro = <T>() => z.custom<T>(ehRegistro)

// Estas leem qualquer coisa.
const slot = z.unknown().transform(slotDoPedido)
const soVerdadeiro = z.boolean().catch(false)
/** O que não é inteiro não aponta para nada, e o canal responde que não achou. */
const inteiro = z.int().catch(-1)

const liberacao = z.boolean().optional()
const marca = soVerdadeiro.optional()
const acesso = z.looseObject({
  pastas: z.array(z.looseObject({ caminho: texto, modo: z.enum(['ler', 'ler-escrever']) })).optional(),
  numeros: z
    .array(z.union([z.number(), z.looseObject({ slot: z.number(), ler: marca, responder: marca })]))
    .transform((numeros) =>
      numeros.filter((numero) => ehSlot(typeof numero === 'number' ? numero : numero.slot)),
    )
    .optional(),
  whatsappLer: liberacao,
  whatsappEnviar: liberacao,
  falarComObrelas: liberacao,
  web: liberacao,
  agenda: liberacao,
  historicoGrupo: liberacao,
})

const ehSlot = (numero: number): boolean => slotDoPedido(numero) === numero

/** A forma de cada argumento, na ordem. Um canal com argumentos que falte aqui, ou discorde, não compila. */
export const ARGUMENTOS: FormasDosCanais = {
  'ants:hire': [texto],
  'ants:start': [texto],
  'ants:stop': [texto],
  'ants:seguirHorario': [texto],
  'ants:interrupt': [texto],
  'ants:dispensar': [texto],
  'ants:setSchedule': [texto, expediente],
  'ants:setInstrucoes': [texto, texto],
  'ants:avisados': [texto],
  'ants:setAvisado': [texto, z.object({ chatId: texto, slot: z.int(), nome: texto }), soVerdadeiro],
  'ants:setApelido': [texto, texto],
  'ants:setMemoria': [texto, z.unknown().transform(diasValidos)],
  'ants:memoria': [texto],
  'ants:doGestor': [comoTexto],
  'ants:doGestorTexto': [comoTexto, inteiro],
  'ants:doGestorApagar': [comoTexto, z.int().nullable().default(null).catch(-1)],
  'ants:setGuardarWhatsApp': [comoTexto, soVerdadeiro],
  'ants:setAcesso': [texto, acesso],
  'ants:anexos': [texto],
  'ants:abrirAnexo': [texto, texto],
  'ants:usarComClientes': [texto, texto, soVerdadeiro],

  'chat:send': [texto, texto, z.array(texto).default([]), z.array(texto).default([])],
  'chat:anexar': [z.array(z.object({ nome: texto, dadosBase64: texto }))],
  'chat:history': [
    texto,
    z
      .union([z.object({ antesDe: texto }), z.object({ depoisDe: texto }), z.object({ perto: texto })])
      .optional(),
  ],
  'chat:marcadas': [texto],
  'chat:delete': [texto],
  'chat:favorite': [texto],
  'chat:pin': [texto],
  'chat:marcarVisto': [texto],
  'chat:trabalhando': [texto],
  'chat:guardarRascunho': [registro<RascunhoDaConversa>()],
  'chat:senhaPedida': [texto],
  'chat:enviarSenha': [texto, texto, texto],
  'decisoes:responder': [texto, z.boolean()],
  'decisoes:naoPerguntarMais': [texto, z.boolean()],
  'decisoes:deixarDeFora': [texto, texto, slot, z.boolean()],

  'reports:daily': [texto, texto],

  'whatsapp:status': [slot],
  'whatsapp:info': [slot],
  'whatsapp:connect': [slot],
  'whatsapp:disconnect': [slot],
  'whatsapp:qr': [slot],
  'whatsapp:jaRespondi': [z.array(texto)],
  'whatsapp:assumirConversa': [texto, slot],
  'whatsapp:devolverConversa': [texto],
  'whatsapp:numeroAdicionar': [comoTexto],
  'whatsapp:numeroRenomear': [inteiro, comoTexto],
  'whatsapp:numeroRemover': [inteiro],

  'empresa:salvar': [registro<MemoriaEmpresa>()],
  'empresa:guardarLogo': [texto],
  'atendimento:salvar': [registro<ConfigAtendimento>()],
  'atendimento:previa': [registro<Roteiro>()],
  'atendimento:testar': [registro<PedidoDeTeste>()],
  'piloto:salvar': [registro<ConfigPiloto>()],

  'gestor:salvar': [registro<ContatoDoGestor>(), comoTexto],
  'gestor:tokenConfirmar': [comoTexto, comoTexto],
  'gestor:tokenGerarRecuperacao': [comoTexto],
  'gestor:tokenRevelar': [comoTexto],
  'gestor:tokenDesligar': [comoTexto],

  'conexoes:salvar': [registro<EntradaDeConexao>()],
  'conexoes:remover': [texto],
  'conexoes:testar': [texto],
  'conexoes:colunas': [texto],
  'conexoes:revisar': [registro<PedidoDeRevisao>()],
  'conexoes:criadoras': [z.array(texto)],

  'entregas:listar': [texto],
  'entregas:abrir': [texto, texto],
  'entregas:abrirPasta': [texto],

  'grupos:parar': [texto, soVerdadeiro],

  'atualizacoes:dispensar': [texto],

  'seguranca:ligarNavegacao': [soVerdadeiro],

  'receitas:credencial': [comoTexto, texto.nullable().default(null)],
  'receitas:passosLegiveis': [z.array(z.unknown()).catch([])],
  'receitas:gravar': [comoTexto, comoTexto],
  'receitas:modo': [z.enum(['leitura', 'clique']).catch('clique')],
  'receitas:escolherQual': [inteiro.nullable(), inteiro],
  'receitas:tirarPasso': [inteiro],
  'receitas:nomearLeitura': [comoTexto],
  'receitas:corrigir': [comoTexto],
  'receitas:gravarDeNovo': [comoTexto],
  'receitas:remarcar': [inteiro],
  'receitas:exigirNoAlto': [z.array(texto)],
  'receitas:salvar': [registro<EntradaDeReceita>()],
  'receitas:aceitarResposta': [comoTexto],
  'receitas:apagar': [comoTexto],
  'receitas:executar': [comoTexto, z.record(texto, texto).optional()],

  'tarefas:salvar': [registro<EntradaDeTarefa>()],
  'tarefas:apagar': [comoTexto],
  'tarefas:agora': [comoTexto, soVerdadeiro],

  'ui:confirmar': [comoTexto, comoTexto],

  'cofre:guardar': [registro<EntradaDoCofre>()],
  'cofre:apagar': [comoTexto],

  'agenda:conectar': [z.enum(PROVEDORES_DE_AGENDA).catch('google')],

  'mudanca:exportar': [texto],
  'mudanca:importar': [texto],

  'contas:entrarComChave': [texto],
  'contas:criarConta': [z.object({ nome: texto, email: texto, documento: texto })],
  'contas:entrar': [texto],
  'contas:esquecer': [texto],
  'contas:apagarDados': [texto],
}
