import { arquivoDoCliente } from '#main/conta/conta'
import type { OndeFica } from './estado/gravacao'
import { StoreDaRetencao } from './retencao/store-retencao'

export let store: Store

/** Só depois da conta resolvida: o estado é lido aqui, uma vez por processo. */
export function abrirStore(ondeFica: OndeFica = arquivoDoCliente): Store {
  store = new Store(ondeFica)
  return store
}

/**
 * A memória da equipe. Cada membro entrega o estado à regra do assunto, guarda o que volta e pede a gravação.
 * Os de cada assunto estão em `<assunto>/store-<assunto>.ts`, uma classe sobre a outra desde `store-base.ts`:
 * um assunto só enxerga os de baixo. Aqui fica a abertura.
 */
export class Store extends StoreDaRetencao {
  constructor(ondeFica: OndeFica) {
    super(ondeFica)
    try {
      this.limparNaAbertura()
    } catch (erro) {
      console.error('[store] limpeza da abertura falhou — o app abre de qualquer jeito:', erro)
    }
    this.semearLeitura()
    this.migrarAcessos()
  }

  private limparNaAbertura(): void {
    this.sanearConfigAtendimento()
    this.sanearPontos()
    this.sanearPiloto()
    this.sanearGestor()
    this.curarCanaisOrfaos()
    this.sanearPasses()
    this.expirarNaAbertura()
    this.podarFeedWhatsApp()
    this.limparCopiasDoEstado(true)
  }
}
