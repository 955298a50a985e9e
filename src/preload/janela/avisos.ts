import { lerIcone } from './aparencia'

type Aviso = { notificacao: Notification; dispensado: boolean }

const avisos = new Map<string, Aviso>()
const fechados: string[] = []
let contar = () => {}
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
  const notificacao = new Notification(titulo, { body: corpo, icon: await iconeLido() })
  const aviso = { notificacao, dispensado: false }
  avisos.set(nome, aviso)
  // Fechado antes de aparecer, o sistema ainda o mostraria.
  notificacao.onshow = () => aviso.dispensado && notificacao.close()
  notificacao.onclose = notificacao.onerror = () => {
    if (avisos.delete(nome)) fechados.push(nome)
    contar()
  }
}

export async function esperarFechados(): Promise<string[]> {
  while (fechados.length === 0)
    await new Promise<void>((fechou) => {
      contar = fechou
    })
  return fechados.splice(0)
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
  avisos.delete(nome)
}
