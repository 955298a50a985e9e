import type { CDPSession } from 'playwright-core'

/** Onde roda o que é nosso dentro de uma página: os scripts dela não veem nem trocam nada dali. */
export const MUNDO_A_PARTE = 'talvim'

export async function avaliarNoFio(fio: Pick<CDPSession, 'send'>, expressao: string): Promise<unknown> {
  const { frameTree } = await fio.send('Page.getFrameTree')
  const { executionContextId } = await fio.send('Page.createIsolatedWorld', {
    frameId: frameTree.frame.id,
    worldName: MUNDO_A_PARTE,
  })
  const { result, exceptionDetails } = await fio.send('Runtime.evaluate', {
    expression: expressao,
    contextId: executionContextId,
    returnByValue: true,
    awaitPromise: true,
    userGesture: true,
  })
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
  return result.value
}
