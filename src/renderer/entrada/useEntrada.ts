import { useRef, useState } from 'react'
import type { ChaveNaoConferida, ContaNaTela, DadosDaConta } from '#shared/contas'
import { apagarOGuardadoDaConta } from '../pecas/guardado-da-conta'
import { salvarPendentes } from '../pecas/pendentes'
import { useLeitura } from '../pecas/useLeitura'

export type Pronto = (entrada: { cliente: string }) => void

const SEM_ENTRAR: Record<ChaveNaoConferida['motivo'], string> = {
  recusada:
    'Chave não reconhecida. Veja se você a colou inteira; se colou, confira-a com o suporte do Talvim.',
  offline: 'Não consegui falar com o Talvim para conferir a sua chave. Confira a internet e tente de novo.',
}
const CHAVE_FECHADA =
  'Não consegui abrir a chave desta conta neste computador. Cole a chave de novo para entrar; se você não a tem, peça ao suporte do Talvim.'
const O_QUE_FALTA_PARA_VOLTAR = `Os dados dela continuam neste computador, mas para entrar de novo você vai precisar da chave da conta, e este atalho guarda a única cópia que está aqui. Se não tem a chave, peça antes a ${CONTATO_DO_SUPORTE}.`
const FALHA = 'Não consegui falar com o Talvim agora. Tente de novo.'

/** O texto é a linha de erro; `null` mantém a tela ocupada até o aplicativo reabrir na conta. */
type Desfecho = string | null

export function useEntrada(onPronto: Pronto) {
  const contas = useLeitura({
    ler: talvim.contas.listar,
    rastro: '[entrada] não consegui ler as contas lembradas',
  })
  const podeLembrar = useLeitura({
    ler: talvim.contas.podeLembrar,
    rastro: '[entrada] não consegui saber se a conta será lembrada',
  })
  const [erro, setErro] = useState<string>()
  const [enviando, setEnviando] = useState(false)
  const [chaveEmitida, setChaveEmitida] = useState<string>()
  // O estado só muda na próxima pintura: dois Enter seguidos criariam duas contas.
  const ocupada = useRef(false)

  async function umaDeCadaVez(enviar: () => Promise<Desfecho>): Promise<void> {
    if (ocupada.current) return
    ocupada.current = true
    setEnviando(true)
    setErro(undefined)
    // Entrar em uma conta trava a gravação da anterior.
    await salvarPendentes()
    const desfecho = await enviar().catch((falha): Desfecho => {
      console.error('[entrada] o pedido falhou:', falha)
      return FALHA
    })
    if (desfecho === null) return
    setErro(desfecho)
    setEnviando(false)
    ocupada.current = false
  }

  async function usarChave(chave: string): Promise<Desfecho> {
    const entrada = await talvim.contas.entrarComChave(chave)
    if (!entrada.ok) return SEM_ENTRAR[entrada.motivo]
    onPronto(entrada)
    return null
  }

  async function criarOuRetomar(dados: DadosDaConta): Promise<Desfecho> {
    // A conta já existe no serviço: criar outra vez faria uma segunda.
    if (chaveEmitida !== undefined) return usarChave(chaveEmitida)
    const criada = await talvim.contas.criarConta(dados)
    if (!criada.ok) return criada.erro
    setChaveEmitida(criada.chave)
    return usarChave(criada.chave)
  }

  async function reabrir(id: string): Promise<Desfecho> {
    if (await talvim.contas.entrar(id)) return null
    await contas.reler()
    return CHAVE_FECHADA
  }

  /** Quem criou a conta pelo aplicativo nunca viu a chave dela. */
  async function esquecer({ id, cliente }: ContaNaTela): Promise<void> {
    const titulo = `Esquecer ${cliente ? `a conta "${cliente}"` : 'esta conta'}?`
    if (!(await talvim.ui.confirmar(titulo, O_QUE_FALTA_PARA_VOLTAR))) return
    await talvim.contas.esquecer(id).catch(() => setErro(FALHA))
    await contas.reler()
  }

  async function apagarDados(id: string): Promise<void> {
    const apagada = await talvim.contas.apagarDados(id).catch(() => ({ ok: false, erro: FALHA }) as const)
    if (apagada.ok) apagarOGuardadoDaConta(id)
    else if (apagada.erro !== 'cancelado') setErro(apagada.erro)
    await contas.reler()
  }

  return {
    contas,
    semChaveiro: podeLembrar.valor === false,
    erro,
    tirarErro: () => setErro(undefined),
    enviando,
    contaCriada: chaveEmitida !== undefined,
    entrarComChave: (chave: string) => umaDeCadaVez(() => usarChave(chave)),
    criarConta: (dados: DadosDaConta) => umaDeCadaVez(() => criarOuRetomar(dados)),
    entrarDeNovo: (id: string) => umaDeCadaVez(() => reabrir(id)),
    esquecer,
    apagarDados,
  }
}
