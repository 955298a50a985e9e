import { useEffect, useRef, useState } from 'react'
import type { ContatoDoGestor, GestorNaTela, GestorSalvo } from '#shared/gestor'
import { CAMINHOS } from '#shared/telas'
import { mostrarAviso } from '../pecas/avisos'
import { useLeitura } from '../pecas/useLeitura'
import { useMudancas } from '../pecas/useMudancas'

export type Identidade = Partial<Pick<ContatoDoGestor, 'ativo' | 'numero' | 'chatId'>>

/** A mudança que não foi gravada por falta do código do autenticador. */
export type TrocaEmEspera = { mudanca: Identidade; codigoErrado: boolean }

export type CadastroDoGestor = {
  /** Ausente enquanto é lido, e quando não se sabe o que está gravado. */
  lido: GestorNaTela | undefined
  erro: string | undefined
  ocupado: boolean
  /** O que não foi gravado, como ele o escreveu: fica no campo, para ele só completar. */
  recusado: Pick<Identidade, 'numero' | 'chatId'>
  recusadoDaEmpresa: boolean
  emEspera: TrocaEmEspera | undefined
  /** Os dois respondem se o pedido teve resposta; nunca rejeitam. */
  salvarNome: (nome: string) => Promise<boolean>
  salvarIdentidade: (mudanca: Identidade, codigo?: string) => Promise<boolean>
  desistirDaTroca: () => void
}

const NAO_LI = `Não consegui ler o seu cadastro neste computador, então não sei dizer se as Obrelas estão te reconhecendo no WhatsApp. Feche e abra o Talvim; se continuar assim, escreva para ${CONTATO_DO_SUPORTE}.`
const NAO_GRAVEI =
  'Não consegui gravar esta mudança. O que vale é o que estava gravado antes — confira o número antes de contar com o reconhecimento no WhatsApp.'
const SO_PELO_NUMERO = `Agora reconheço você só pelo número que digitou. Se a conversa de antes também é sua, clique em "Sou eu" nela, em ${CAMINHOS.gestor}.`
const SAIU_SEM_O_CODIGO = `Não troquei o seu número nem o seu identificador: faltou o código do autenticador. Refaça a troca em ${CAMINHOS.gestor}.`

const NENHUMA_RECUSA: Pick<CadastroDoGestor, 'recusado' | 'recusadoDaEmpresa'> = {
  recusado: {},
  recusadoDaEmpresa: false,
}

/** Cada gesto manda só o que mudou, sobre o último registro gravado: o clique que vem logo atrás não desfaz nada. */
export function useGestor(): CadastroDoGestor {
  const {
    valor: lido,
    falhou,
    reler,
    trocar,
  } = useLeitura<GestorNaTela | undefined>({
    ler: talvim.gestor.obter,
    rastro: '[configuracoes] não consegui ler o cadastro do gestor',
  })
  const { andamento, mudar } = useMudancas(lido)
  const [recusas, setRecusas] = useState(NENHUMA_RECUSA)
  const { emEspera, ultima, esperar } = useTrocaEmEspera()

  async function gravar(atual: GestorNaTela | undefined, mudanca: Partial<ContatoDoGestor>, codigo?: string) {
    try {
      const { config } = atual ?? (await talvim.gestor.obter())
      const contato = { ...config, ...mudanca, atualizadoEm: new Date().toISOString() }
      const salvo = await talvim.gestor.salvar(contato, codigo)
      trocar(salvo)
      return salvo
    } catch (erro) {
      // Sem a releitura, fica sem registro: a mudança que não foi gravada não pode parecer em vigor.
      trocar(await reler())
      throw erro
    }
  }

  function salvarIdentidade(gesto: Identidade, codigo?: string): Promise<boolean> {
    setRecusas(NENHUMA_RECUSA)
    if (lido) trocar({ ...lido, config: { ...lido.config, ...gesto } })
    return mudar(async (atual) => {
      const mudanca = { ...oQueAindaVale(ultima.current, gesto), ...gesto }
      const salvo = await gravar(atual, mudanca, codigo)
      // Uma conversa assim não diz de quem é: a dele mesmo também saiu.
      if (atual?.config.chatId.endsWith('@lid') && salvo.config.numero && !salvo.config.chatId)
        mostrarAviso(SO_PELO_NUMERO)
      esperar(salvo.precisaToken && { mudanca, codigoErrado: codigo !== undefined })
      const { numero, chatId } = mudanca
      const recusado = {
        ...(salvo.numeroRecusado && { numero }),
        ...(recusouOChat(mudanca, salvo) && { chatId }),
      }
      setRecusas({ recusado, recusadoDaEmpresa: salvo.recusadoDaEmpresa })
      return salvo
    })
  }

  const erroDaLeitura = falhou && !lido ? NAO_LI : undefined
  return {
    lido,
    erro: andamento === 'falhou' ? NAO_GRAVEI : erroDaLeitura,
    ocupado: andamento === 'salvando',
    ...recusas,
    emEspera,
    salvarNome: (nome) => mudar((atual) => gravar(atual, { nome })),
    salvarIdentidade,
    desistirDaTroca: () => esperar(undefined),
  }
}

/** Sair do campo já manda a troca: quem saiu dele clicando em outra tela nem chega a ver o pedido do código. */
function useTrocaEmEspera() {
  const [emEspera, mostrar] = useState<TrocaEmEspera>()
  const ultima = useRef(emEspera)
  const telaAberta = useRef(true)
  useEffect(() => {
    telaAberta.current = true
    return () => {
      telaAberta.current = false
      if (ultima.current) mostrarAviso(SAIU_SEM_O_CODIGO)
    }
  }, [])

  function esperar(troca: TrocaEmEspera | undefined): void {
    ultima.current = troca
    mostrar(troca)
    if (troca && !telaAberta.current) mostrarAviso(SAIU_SEM_O_CODIGO)
  }
  return { emEspera, ultima, esperar }
}

/** Quem ele diz por último é ele, também enquanto falta o código. */
function oQueAindaVale(espera: TrocaEmEspera | undefined, { numero, chatId }: Identidade): Identidade {
  const { ativo, ...pessoa } = espera?.mudanca ?? {}
  const disseQuemE = numero !== undefined || chatId !== undefined
  return { ...(ativo !== undefined && { ativo }), ...(!disseQuemE && pessoa) }
}

function recusouOChat(
  { chatId = '' }: Identidade,
  { config, precisaToken, recusadoDaEmpresa }: GestorSalvo,
): boolean {
  return !precisaToken && !recusadoDaEmpresa && chatId !== '' && chatId.toLowerCase() !== config.chatId
}
