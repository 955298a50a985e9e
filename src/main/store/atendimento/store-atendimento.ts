import { apara, registroDe } from '#main/base/texto'
import { StoreDaEmpresa } from '#main/store/empresa/store-empresa'
import { type ConfigAtendimento, type Roteiro, roteiroDoNumero } from '#shared/atendimento'
import { SLOT_PADRAO } from '#shared/numeros'
import type { Ant } from '#shared/obrelas'
import * as atendimento from './atendimento'
import { montarMenu, nomesDoMenu } from './ofertas'
import { type AvisoDaPassagem, avisoDaPassagem } from './quem-atende'

/** O atendimento como o gestor o configurou. */
export class StoreDoAtendimento extends StoreDaEmpresa {
  getConfigAtendimento(): ConfigAtendimento {
    return structuredClone(this.configEmVigor())
  }

  setConfigAtendimento(dados: unknown): ConfigAtendimento {
    const corte = { opcoesDescartadas: 0, consultasIncompletas: 0 }
    this.state.atendimento = atendimento.normalizarConfig(dados, new Date().toISOString(), corte)
    for (const linha of atendimento.linhasDoCorte(corte)) console.error(linha)
    this.salvarLogo()
    return this.getConfigAtendimento()
  }

  /** O roteiro vem da tela, ainda sem salvar: passa pela mesma porta da gravação. */
  previaDoMenu(dados: unknown): string {
    const roteiro = atendimento.normalizarRoteiro(registroDe(dados), SLOT_PADRAO)
    return montarMenu(roteiro, nomesDoMenu(this.getAnt(roteiro.obrelaId), this.state.empresa), true)
  }

  prazoDeSilencioMs(): number {
    return this.configEmVigor().minutosAteEncerrar * 60_000
  }

  avisoDaPassagem(agora = Date.now()): AvisoDaPassagem {
    return avisoDaPassagem(this.configEmVigor(), agora)
  }

  atendentePorMenu({ obrelaId }: Pick<Roteiro, 'obrelaId'>): Ant | null {
    return this.state.ants.find((ant) => obrelaId !== '' && ant.id === obrelaId && ant.hired) ?? null
  }

  /** Em nome de quem vai ao relatório o que é da configuração; ninguém lê o relatório do sistema. */
  obrelaDoAtendimento(): Ant | null {
    for (const roteiro of this.configEmVigor().roteiros) {
      const atendente = this.atendentePorMenu(roteiro)
      if (atendente) return atendente
    }
    return this.state.ants.find((ant) => ant.hired && apara(ant.instrucoes)) ?? null
  }

  avisarNoRelatorio(aviso: string): void {
    const obrela = this.obrelaDoAtendimento()
    if (obrela) this.relatar(obrela.id, 'erro', 'ninguem', aviso)
  }

  protected avisarDaAbertura(avisos: atendimento.AvisoDaAbertura[]): void {
    for (const { linha, aviso } of avisos) {
      console.warn(linha)
      this.avisarNoRelatorio(aviso)
    }
  }

  /** O registro vivo, já normalizado na porta: refazer isso a cada mensagem custaria milissegundos. */
  protected configEmVigor(): ConfigAtendimento {
    return this.state.atendimento ?? atendimento.configPadraoDeAtendimento()
  }

  protected sanearConfigAtendimento(): void {
    const guardada = this.state.atendimento
    if (guardada === null) return
    const corte = { opcoesDescartadas: 0, consultasIncompletas: 0 }
    const config = atendimento.normalizarConfig(guardada, apara(guardada.atualizadoEm), corte)
    this.state.atendimento = config
    if (JSON.stringify(config) !== JSON.stringify(guardada)) {
      console.log('[store] configuração do atendimento normalizada na abertura')
      this.save()
    }
    const atendente = this.atendentePorMenu(roteiroDoNumero(config, SLOT_PADRAO))
    for (const { linha, aviso } of atendimento.avisosDaAbertura(corte)) {
      console.error(linha)
      if (atendente) this.relatar(atendente.id, 'erro', 'ninguem', aviso)
    }
    for (const roteiro of config.roteiros) {
      if (!roteiro.ativo || this.atendentePorMenu(roteiro)) continue
      console.error(
        `[store] atendimento por menu está LIGADO no número ${roteiro.slot} mas a Obrela escolhida não está contratada nesta máquina: o menu não vai responder até o gestor escolher outra.`,
      )
    }
  }
}
