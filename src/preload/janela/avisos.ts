import { lerIcone } from './aparencia'

type Aviso = { notificacao: Notification; dispensado: boolean; fechou: () => void }

const avisos = new Map<string, Aviso>()
let icone: Promise<string> | undefined

/**
 * Lido uma vez: o que a página busca fica na memória do processo principal, e cada aviso o buscaria de novo.
 * Todo passo espera por ele, para que fechar não passe na frente de mostrar.
 */
function iconeLido(): Promise<string> {
  icone ??= lerIcone()
  return icone
}

export async function mostrarAviso(nome: string, titulo: string, corpo: string): Promise<void> {
  const icon = await iconeLido()
  await new Promise<void>((terminar) => {
    const notificacao = new Notification(titulo, { body: corpo, icon })
    const fechou = () => {
      avisos.delete(nome)
      terminar()
    }
    const aviso = { notificacao, dispensado: false, fechou }
    avisos.set(nome, aviso)
    // Fechado antes de aparecer, o sistema ainda o mostraria.
    notificacao.onshow = () => aviso.dispensado && notificacao.close()
    notificacao.onclose = notificacao.onerror = fechou
  })
}

export async function fecharAviso(nome: string): Promise<void> {
  await iconeLido()
  const aviso = avisos.get(nome)
  if (!aviso) return
  aviso.dispensado = true
  aviso.notificacao.close()
}

export async function largarAviso(nome: string): Promise<void> {
  await iconeLido()
  avisos.get(nome)?.fechou()
}
