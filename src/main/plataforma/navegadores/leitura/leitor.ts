import { ignorar } from '#main/base/erros'
import type { Lancamento } from '#main/plataforma/navegadores/ocultos/processo-oculto'
import type { Filtro } from './filtro'
import type { Sessao } from './fio'
import { abrirComFio, type NavegadorComFio, type Particao } from './navegador-com-fio'

/** Um navegador aberto para ler páginas de estranhos, que só sai do computador pelo filtro. */
export type Leitor = NavegadorComFio & { comoSeApresenta: string }

const TAMANHO_NO_REGISTRO = 120
const DISPENSADOS = ['Image', 'Font', 'Media', 'CSPViolationReport'] as const
const SEM_IMAGENS = '--blink-settings=imagesEnabled=false'
/** Ao ficar sem aba nenhuma, o navegador esquece os cookies da sessão. */
const ABA_QUE_FICA = 'about:blank'
const PORTA_DO_ESQUEMA: Record<string, number> = { 'http:': 80, 'https:': 443 }

export async function abrirLeitor(lancamento: Lancamento, particao: Particao): Promise<Leitor> {
  const aberto = await abrirComFio(lancamento, particao, { argumentos: [SEM_IMAGENS, ABA_QUE_FICA] })
  const { navegador } = aberto.fio
  const [{ userAgent }] = await Promise.all([
    navegador.send('Browser.getVersion'),
    julgarPedidos(navegador, particao.filtro),
    fecharJanelasNovas(navegador),
  ])
  return { ...aberto, comoSeApresenta: userAgent.replace('HeadlessChrome', 'Chrome') }
}

/** No navegador, e não na aba: os pedidos de um quadro de outro site não passam por ela. */
async function julgarPedidos(navegador: Sessao, filtro: Filtro): Promise<void> {
  navegador.on('Fetch.requestPaused', async ({ requestId, request, resourceType }) => {
    const segue = resourceType === 'Document' && (await podeNavegarPara(request.url, filtro))
    // "Aborted" deixa a página onde estava; a recusa do filtro poria no lugar dela a página de erro.
    const resposta = segue
      ? navegador.send('Fetch.continueRequest', { requestId })
      : navegador.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    resposta.catch(ignorar)
  })
  navegador.on('Fetch.authRequired', ({ requestId }) => {
    const semSenha = { requestId, authChallengeResponse: { response: 'CancelAuth' } } as const
    navegador.send('Fetch.continueWithAuth', semSenha).catch(ignorar)
  })
  await navegador.send('Fetch.enable', {
    patterns: [...DISPENSADOS, 'Document' as const].map((resourceType) => ({ resourceType })),
    handleAuthRequests: true,
  })
}

async function podeNavegarPara(destino: string, filtro: Filtro): Promise<boolean> {
  if (!URL.canParse(destino)) return false
  const { protocol, hostname, port } = new URL(destino)
  const deCostume = PORTA_DO_ESQUEMA[protocol]
  const host = hostname.replace(/^\[|\]$/g, '')
  if (deCostume && (await filtro.destinos(host, port ? Number(port) : deCostume)).length > 0) return true
  console.warn('[navegador] navegação recusada:', destino.slice(0, TAMANHO_NO_REGISTRO))
  return false
}

/** O bloqueio do navegador deixa passar a janela que uma página abre logo depois de um gesto. */
async function fecharJanelasNovas(navegador: Sessao): Promise<void> {
  navegador.on('Target.targetCreated', ({ targetInfo: { targetId, openerId } }) => {
    if (openerId) navegador.send('Target.closeTarget', { targetId }).catch(ignorar)
  })
  await navegador.send('Target.setDiscoverTargets', { discover: true, filter: [{ type: 'page' }] })
}
