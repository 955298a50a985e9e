import { destinoConfirmado } from '#main/base/destinatario'
import { caminhoProibido } from '#main/caminhos/pastas-protegidas'
import { guardaOQueEleManda } from '#main/store/conversas/memoria'
import { StoreDasConversas } from '#main/store/conversas/store-conversas'
import { podeResponderWhatsApp } from '#shared/acessos'
import { nomeDoAnexo } from '#shared/anexos'
import {
  type AcessoCliente,
  type Ant,
  type Avisado,
  type Expediente,
  nomeDaObrela,
  type StatusDaObrela,
  temOrdens,
} from '#shared/obrelas'
import { sincronizarEquipe, type TrocaDeId } from './catalogo'
import * as equipe from './equipe'
import {
  adotarEquipe,
  apagarMarcasSemCanal,
  darIdAQuemNaoTem,
  devolverCanaisOrfaos,
  type MudancaDeId,
} from './mudanca-de-id'

type GanchoDaTrocaDeId = (trocas: TrocaDeId[]) => void

/** As Obrelas, como o catálogo as publica, com o que o gestor decidiu de cada uma. */
export class StoreDaEquipe extends StoreDasConversas {
  private levarDeOutrosArquivos: GanchoDaTrocaDeId = () => {}

  listAnts(): Ant[] {
    return this.state.ants
  }

  getAnt(id: string): Ant | undefined {
    return this.state.ants.find((ant) => ant.id === id)
  }

  nomeDe(id: string, deQuemSaiu = id): string {
    const ant = this.getAnt(id)
    return ant ? nomeDaObrela(ant) : deQuemSaiu
  }

  setHired(id: string, hired: boolean): Ant | undefined {
    return this.mudarObrela(id, { hired, deixouClientes: undefined })
  }

  setStatus(id: string, status: StatusDaObrela): Ant | undefined {
    return this.mudarObrela(id, { status })
  }

  setInstrucoes(id: string, instrucoes: string): Ant | undefined {
    return this.mudarObrela(id, { instrucoes })
  }

  /** O mesmo número, escrito de outro jeito, é a mesma pessoa. */
  setAvisado(id: string, avisado: Avisado, ligado: boolean): Ant | undefined {
    const outros = (this.getAnt(id)?.avisados ?? []).filter(
      ({ chatId }) => !destinoConfirmado(chatId, avisado.chatId),
    )
    return this.mudarObrela(id, { avisados: ligado ? [...outros, avisado] : outros })
  }

  lembrarGruposCitados(id: string, gruposCitados: Avisado[]): void {
    this.mudarObrela(id, { gruposCitados })
  }

  /** Os avisos que cada conversa já causou hoje sem o gestor. */
  avisosDeHoje(): readonly string[] {
    const { dia, quais } = this.state.avisosDoDia
    return dia === new Date().toDateString() ? quais : []
  }

  /** Responde o que chamar se não chegou: a vez é de outra pessoa. */
  contarAviso(aviso: string): () => void {
    const novo = !this.avisosDeHoje().includes(aviso)
    if (novo) this.anotarAvisos([...this.avisosDeHoje(), aviso])
    return () => {
      if (novo) this.anotarAvisos(this.avisosDeHoje().filter((um) => um !== aviso))
    }
  }

  private anotarAvisos(quais: string[]): void {
    this.state.avisosDoDia = { dia: new Date().toDateString(), quais }
    this.salvarLogo()
  }

  setSchedule(id: string, schedule: Expediente): Ant | undefined {
    return this.mudarObrela(id, { schedule })
  }

  setApelido(id: string, apelido: string): Ant | null {
    const nome = this.getAnt(id)?.name ?? ''
    return this.mudarObrela(id, { apelido: equipe.apelidoDaObrela(apelido, nome) }) ?? null
  }

  setAcesso(id: string, acesso: AcessoCliente): Ant | null {
    return this.mudarObrela(id, { acessoCliente: equipe.acessoSemRepetidas(acesso) }) ?? null
  }

  /** O que ele escolheu, do que anexou na conversa com ela; o mais novo no fim. */
  anexosParaClientes(id: string): readonly string[] {
    return this.getAnt(id)?.anexosParaClientes ?? []
  }

  /** Ligado, toma o lugar do que tem o mesmo nome. */
  usarComClientes(id: string, anexo: string, ligado: boolean): Ant | undefined {
    const outros = this.anexosParaClientes(id).filter((outro) => nomeDoAnexo(outro) !== nomeDoAnexo(anexo))
    // O nome no disco começa pela hora.
    return this.mudarObrela(id, { anexosParaClientes: ligado ? [...outros, anexo].sort() : outros })
  }

  setMemoriaDias(id: string, dias: unknown): Ant | undefined {
    const memoriaDias = equipe.diasValidos(dias)
    const ant = this.getAnt(id)
    return ant?.memoriaDias === memoriaDias ? ant : this.mudarObrela(id, { memoriaDias })
  }

  diasDoQueEleMandou(antId: string, agora: number): number {
    return equipe.diasDoQueEleMandou(this.state, antId, agora)
  }

  guardaWhatsAppDoGestor(antId: string): boolean {
    return guardaOQueEleManda(this.getAnt(antId)?.guardarWhatsAppDoGestor)
  }

  setGuardarWhatsAppDoGestor(antId: string, guardar: unknown): Ant | undefined {
    const ant = this.getAnt(antId)
    const guardarWhatsAppDoGestor = guardar === true
    if (ant?.guardarWhatsAppDoGestor === guardarWhatsAppDoGestor) return ant
    return this.mudarObrela(antId, { guardarWhatsAppDoGestor })
  }

  /** Na hora: um fim durante a apresentação não pode fazê-la se apresentar outra vez. */
  marcarApresentada(id: string): void {
    const ant = this.getAnt(id)
    if (!ant || ant.apresentou) return
    ant.apresentou = true
    this.gravarAgora()
  }

  navegacaoWebLigada(): boolean {
    return this.state.navegacaoWeb
  }

  ligarNavegacaoWeb(ligada: unknown): boolean {
    this.state.navegacaoWeb = ligada === true
    this.salvarLogo()
    return this.state.navegacaoWeb
  }

  /** O gancho leva o que outros arquivos guardam pelo id; vem antes do estado e pode se repetir. */
  aoTrocarId(gancho: GanchoDaTrocaDeId): void {
    this.levarDeOutrosArquivos = gancho
  }

  sincronizarCatalogo(catalogo: Ant[]): Ant[] {
    const batizadas = darIdAQuemNaoTem(this.state)
    const nova = sincronizarEquipe(this.state.ants, catalogo)
    try {
      if (nova.trocas.length > 0) this.levarDeOutrosArquivos(nova.trocas)
    } catch (erro) {
      console.error('[store] equipe não sincronizada: o que é de uma Obrela não foi para o id novo:', erro)
      this.gravarMudancasDeId(batizadas)
      return this.state.ants
    }
    const mudancas = adotarEquipe(this.state, nova)
    for (const { name, id } of nova.repetidas)
      console.log(`[store] Obrela repetida descartada: ${name} (${id})`)
    this.gravarMudancasDeId([...batizadas, ...mudancas])
    return this.state.ants
  }

  dispensar(id: string, existeNoCatalogo: boolean): Ant | null {
    const ant = this.getAnt(id)
    if (!ant) return null
    if (existeNoCatalogo) {
      const deixouClientes = (temOrdens(ant) && podeResponderWhatsApp(ant)) || undefined
      return (
        this.mudarObrela(id, { hired: false, jaFoiDaEquipe: true, status: 'pausada', deixouClientes }) ?? null
      )
    }
    equipe.removerDaEquipe(this.state, ant)
    this.save()
    return ant
  }

  contarQueDeixouClientes(id: string): void {
    this.mudarObrela(id, { deixouClientes: undefined })
  }

  protected curarCanaisOrfaos(): void {
    const mudancas = [...darIdAQuemNaoTem(this.state), ...devolverCanaisOrfaos(this.state)]
    const marcas = apagarMarcasSemCanal(this.state)
    if (mudancas.length > 0) this.gravarMudancasDeId(mudancas)
    else if (marcas > 0) this.gravarAgora()
  }

  protected migrarAcessos(): void {
    if (this.state.acessosMigrados) return
    const convertidas = equipe.converterPastasDoCatalogo(this.state.ants, caminhoProibido)
    this.state.acessosMigrados = true
    this.save()
    if (convertidas > 0) {
      console.log(`[store] pastas do catálogo convertidas em liberação local: ${convertidas} Obrela(s)`)
    }
  }

  private mudarObrela(id: string, mudanca: Partial<Ant>): Ant | undefined {
    const ant = this.getAnt(id)
    if (!ant) return undefined
    Object.assign(ant, mudanca)
    this.salvarLogo()
    return ant
  }

  private gravarMudancasDeId(mudancas: MudancaDeId[]): void {
    this.anotarParaOsMeses(...mudancas.map(({ de, para }) => ({ tipo: 'trocar-id', de, para }) as const))
    for (const { de, para, mensagens } of mudancas) {
      console.log(`[store] "${de}" agora é "${para}": ${mensagens} mensagem(ns) foram junto`)
    }
    if (mudancas.length > 0) this.gravarAgora()
    else this.save()
  }
}
