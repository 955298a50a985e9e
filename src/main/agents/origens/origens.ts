import { juntarContatos } from './contato-do-conteudo'
import type { Ferrolho, Leitura } from './ferrolho'

/** Da mais branda para a mais estrita. */
const ORDEM = ['limpo', 'externo', 'arquivo-da-empresa', 'sistema-alem-de-arquivo'] as const
export type ClasseDeOrigem = (typeof ORDEM)[number]

export type Origem = {
  classe: ClasseDeOrigem
  /** Só vale para "externo"; nas outras classes fica vazia. */
  chat: string
  /** O contato a quem a execução servia, e que é o único a usar o arquivo; ausente, ele é da empresa. */
  contato?: string
}

type ContextoDaLeitura = {
  chatDaExecucao: string
  conversaDoProprioGestor: string
  semMarca?: boolean
  chatDaGravacao?: string
  mesmaConversa?: (a: string, b: string) => boolean
}

export const ehClasseDeOrigem = (valor: unknown): valor is ClasseDeOrigem =>
  ORDEM.some((classe) => classe === valor)

export const maisEstrita = (a: ClasseDeOrigem, b: ClasseDeOrigem): boolean =>
  ORDEM.indexOf(a) > ORDEM.indexOf(b)

const piorClasse = (a: ClasseDeOrigem, b: ClasseDeOrigem): ClasseDeOrigem => (maisEstrita(b, a) ? b : a)

/** Quem a lê para um contato já não responde a ninguém. */
export const fechaAosContatos = (classe: ClasseDeOrigem): boolean => maisEstrita(classe, 'externo')

/** De um arquivo que ninguém registrou se supõe que leva dado da empresa. */
export const classeDaAusencia = (): ClasseDeOrigem => 'arquivo-da-empresa'

const mesmoChat = (a: string, b: string): boolean => a.trim().toLowerCase() === b.trim().toLowerCase()

/** Só os campos do ferrolho contam, nunca as palavras do motivo. */
function classeDoFerrolho(ferrolho: Ferrolho): ClasseDeOrigem {
  if (ferrolho.sistemaAlemDeArquivo === true) return 'sistema-alem-de-arquivo'
  if (ferrolho.sistema === true) return 'arquivo-da-empresa'
  return ferrolho.motivo ? 'externo' : 'limpo'
}

export function origemDoFerrolho(ferrolho: Ferrolho): Origem {
  const classe = classeDoFerrolho(ferrolho)
  const chat = classe === 'externo' ? (ferrolho.respostaAoChat ?? '').trim() : ''
  return { classe, chat, contato: ferrolho.contato }
}

/** O conteúdo de duas conversas não volta para nenhuma delas. */
export function juntarOrigens(a: Origem, b: Origem, mesmaConversa = mesmoChat): Origem {
  const classe = piorClasse(a.classe, b.classe)
  const chat = classe === 'externo' ? juntarConversas(a, b, mesmaConversa) : ''
  return { classe, chat, contato: juntarContatos(a.contato, b.contato) }
}

function juntarConversas(a: Origem, b: Origem, mesmaConversa: typeof mesmoChat): string {
  if (a.classe !== b.classe) return a.classe === 'externo' ? a.chat : b.chat
  return a.chat !== '' && b.chat !== '' && mesmaConversa(a.chat, b.chat) ? a.chat : ''
}

/** O que reler um arquivo desta classe arma no ferrolho; "limpo" não arma nada. */
export function leituraDaClasse(classe: ClasseDeOrigem, contexto: ContextoDaLeitura): Leitura | undefined {
  const { chatDaExecucao, conversaDoProprioGestor, semMarca, chatDaGravacao = '' } = contexto
  const { mesmaConversa = mesmoChat } = contexto
  switch (classe) {
    case 'limpo':
      return undefined
    case 'externo': {
      const voltou =
        chatDaGravacao !== '' && chatDaExecucao !== '' && mesmaConversa(chatDaGravacao, chatDaExecucao)
      return {
        motivo: 'um arquivo que eu fiz com conteúdo que veio de fora',
        liberaChat: voltou ? chatDaExecucao : conversaDoProprioGestor,
      }
    }
    case 'arquivo-da-empresa':
      return {
        motivo: semMarca
          ? 'um arquivo da pasta de entrega sem origem registrada (tratado como dado da empresa)'
          : 'um arquivo que eu fiz com dado da empresa',
        liberaChat: conversaDoProprioGestor,
        deSistema: true,
        soArquivoDaEmpresa: true,
      }
    case 'sistema-alem-de-arquivo':
      return {
        motivo: 'um arquivo que eu fiz com dado dos sistemas da empresa',
        liberaChat: '',
        deSistema: true,
      }
  }
}
