import { useState } from 'react'
import { type ChaveDoToken, DIGITOS, type EstadoDoToken, SEGUNDOS_DO_CODIGO } from '#shared/token'
import { type Leitura, useLeitura } from '../pecas/useLeitura'

type PassoComCodigo = 'revelar' | 'gerar' | 'desligar'

/** O que está aberto no cartão. A chave e os códigos só existem aqui, enquanto estão na tela. */
type Passo =
  | { tipo: 'nenhum' | PassoComCodigo }
  | { tipo: 'chave-nova' | 'chave-guardada'; chave: ChaveDoToken }
  | { tipo: 'recuperacao'; codigos: string[] }

export type TokenNaTela = {
  leitura: Leitura<EstadoDoToken>
  passo: Passo
  erro: string | undefined
  conferindo: boolean
  abrir: (tipo: PassoComCodigo) => void
  fechar: () => void
  comecar: () => Promise<void>
  /** Manda o código do passo que está aberto. */
  conferir: (codigo: string) => Promise<void>
  mostrarErro: (erro: string) => void
}

const NENHUM: Passo = { tipo: 'nenhum' }

const NAO_CONFERE = {
  'chave-nova': `Esse código não confere. Confira se você cadastrou a chave certa no autenticador e digite o código que ele mostra AGORA — ele muda a cada ${SEGUNDOS_DO_CODIGO} segundos.`,
  revelar: 'Código não confere. Digite o que o autenticador mostra AGORA.',
  gerar: 'Código não confere — os seus códigos de recuperação continuam os mesmos.',
  desligar: `Não confere — a aprovação continua ligada. Vale o código de ${DIGITOS} dígitos do autenticador ou um dos seus códigos de recuperação (XXXXX-XXXXX).`,
}
const NAO_CONFERI = 'Não consegui concluir agora. Tente de novo com o código que o autenticador mostrar.'

/** `aoTrocar` roda antes de cada troca de passo, que tira da tela o botão que tinha o foco. */
export function useToken(aoTrocar: () => void): TokenNaTela {
  const leitura = useLeitura({
    ler: talvim.gestor.token.estado,
    rastro: '[token] não consegui ler o estado da aprovação pelo autenticador',
  })
  const [passo, setPasso] = useState<Passo>(NENHUM)
  const [erro, mostrarErro] = useState<string>()
  const [conferindo, setConferindo] = useState(false)

  function irPara(novo: Passo): void {
    aoTrocar()
    mostrarErro(undefined)
    setPasso(novo)
  }

  async function comecar(): Promise<void> {
    try {
      irPara({ tipo: 'chave-nova', chave: await talvim.gestor.token.novaChave() })
    } catch (falha) {
      console.error('[token] não consegui gerar a chave:', falha)
      mostrarErro('Não consegui gerar a chave agora.')
    }
  }

  async function conferir(codigo: string): Promise<void> {
    setConferindo(true)
    mostrarErro(undefined)
    try {
      const seguinte = await passoDepoisDo(codigo, passo)
      if (typeof seguinte === 'string') return mostrarErro(seguinte)
      // Os códigos de recuperação não esperam por leitura nenhuma: só aparecem esta vez.
      const relido = leitura.reler()
      if (seguinte === NENHUM) await relido
      irPara(seguinte)
    } catch (falha) {
      console.error('[token] não consegui conferir o código:', falha)
      mostrarErro(NAO_CONFERI)
    } finally {
      setConferindo(false)
    }
  }

  const abrir = (tipo: PassoComCodigo) => irPara({ tipo })
  return {
    leitura,
    passo,
    erro,
    conferindo,
    abrir,
    fechar: () => irPara(NENHUM),
    comecar,
    conferir,
    mostrarErro,
  }
}

/** Um texto é a recusa. */
async function passoDepoisDo(codigo: string, passo: Passo): Promise<Passo | string> {
  const { token } = talvim.gestor
  switch (passo.tipo) {
    case 'chave-nova': {
      const codigos = await token.confirmar(passo.chave.segredo, codigo)
      return codigos ? { tipo: 'recuperacao', codigos } : NAO_CONFERE['chave-nova']
    }
    case 'gerar': {
      const codigos = await token.gerarRecuperacao(codigo)
      return codigos ? { tipo: 'recuperacao', codigos } : NAO_CONFERE.gerar
    }
    case 'revelar': {
      const chave = await token.revelar(codigo)
      return chave ? { tipo: 'chave-guardada', chave } : NAO_CONFERE.revelar
    }
    case 'desligar':
      return (await token.desligar(codigo)) ? NENHUM : NAO_CONFERE.desligar
    default:
      return passo
  }
}
