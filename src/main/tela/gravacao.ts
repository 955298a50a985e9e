import { avisoEspacado } from '#main/base/aviso-espacado'
import { estaSaindo } from '#main/plataforma/ciclo/ciclo'
import { perguntar } from '#main/plataforma/perguntas/perguntas'
import type { Recuperacao } from '#main/store/estado/gravacao'
import { store } from '#main/store/store'
import type { Atendentes, PorQueNaoSalva } from '#shared/canais'
import { TELAS } from '#shared/telas'
import { avisarTela, esperarJanela, win } from './janela-principal'
import { mostrarNoWindows } from './notificacoes'

export const canaisDaGravacao = {
  'gravacao:falhando': porQueNaoSalva,
  'gravacao:tentar': () => store.gravarAgora().gravado,
  'gravacao:noDisco': () => store.noDisco(),
} satisfies Atendentes

const deVezEmQuando = avisoEspacado()

export const contarQueNaoSalva = (): void => avisarTela('talvim:gravacaoFalhando', porQueNaoSalva())

/** Quem troca de conta também trava a gravação, mas o aplicativo já está se reabrindo. */
function porQueNaoSalva(): PorQueNaoSalva {
  if (store.gravacaoTravada()) return 'falta-reiniciar'
  return store.gravacaoFalhando() && 'disco'
}

/** Na página o aviso fica enquanto a falha durar; o do sistema alcança quem está com a janela minimizada. */
export function vigiarGravacao(): void {
  const contar = (falhando: boolean) => {
    contarQueNaoSalva()
    if (!falhando) return
    deVezEmQuando(() =>
      mostrarNoWindows('Não estou conseguindo salvar', 'Veja o aviso na janela do Talvim antes de fechá-la.'),
    )
  }
  store.aoMudarFalhaDeGravacao(contar)
  contar(store.gravacaoFalhando())
}

export async function avisarDaRecuperacao(): Promise<void> {
  const recuperacao = store.recuperacao()
  if (!recuperacao) return
  await esperarJanela()
  await perguntar({
    ...textosDaRecuperacao(recuperacao),
    tipo: 'aviso',
    botoes: ['Entendi'],
    padrao: 0,
    cancelar: 0,
    dona: win,
  })
  if (!estaSaindo()) store.recuperacaoContada()
}

function textosDaRecuperacao({ daCopia, configuracaoEm }: Recuperacao) {
  const oQueHouve = daCopia
    ? `O arquivo em que eu guardo a sua equipe estava danificado ou tinha sumido. As últimas mudanças podem ter ficado de fora: confira as ordens, os acessos e os horários em "${TELAS.equipe}".`
    : 'O arquivo em que eu guardo a sua equipe estava danificado ou tinha sumido, e não havia cópia de segurança que servisse. Você vai precisar contratar e configurar as Obrelas de novo.'
  const oQueSobrou =
    configuracaoEm &&
    `O que deu para ler das ordens e da configuração que você escreveu está neste arquivo, para você conferir e copiar:\n${configuracaoEm}`
  return {
    mensagem: daCopia
      ? 'Recuperei a sua equipe da cópia de segurança'
      : 'Não consegui recuperar a sua equipe',
    detalhe: [oQueHouve, oQueSobrou].filter(Boolean).join('\n\n'),
  }
}
