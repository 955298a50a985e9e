import { motivoNaoVerificado, type UsoDoCaminho } from './caminho-nao-verificado'
import { caminhoAbsoluto, chaveTexto } from './caminhos'
import {
  marcarSemResposta,
  modoDoDisco,
  type NaoVerificado,
  PRAZO_DISCO_MS,
  procurarDiscosDeRede,
  tentar,
} from './disco'
import { estaMaquina, type Maquina, type Reserva } from './maquina'
import { caminhoProibido, chaveProibida, reservasDe } from './pastas-protegidas'

type CaminhoResolvido =
  { estado: 'resolvido'; chave: string } | { estado: 'nao-verificado'; chave: string; porque: NaoVerificado }

const TETO_DE_VOLTAS = 64

/** Aonde o caminho leva de verdade; o que ainda não existe vale pela pasta mais funda que existe. */
export async function resolverCaminho(
  caminho: string,
  maquina: Maquina = estaMaquina,
): Promise<CaminhoResolvido> {
  const { caminhos } = maquina
  const absoluto = caminhoAbsoluto(caminho, caminhos)
  const naoVerificado = (porque: NaoVerificado): CaminhoResolvido => ({
    estado: 'nao-verificado',
    chave: caminhos.fecharChave(absoluto),
    porque,
  })
  const modo = modoDoDisco(absoluto, maquina)
  if (modo !== 'ir') return naoVerificado(modo)

  const ate = performance.now() + PRAZO_DISCO_MS
  const faltando: string[] = []
  let atual = absoluto
  for (let volta = 0; volta < TETO_DE_VOLTAS; volta++) {
    const resta = ate - performance.now()
    if (resta <= 0) return naoVerificado('orcamento')

    const resposta = await tentar(maquina.aondeLeva(atual), resta)
    if (!resposta.ok && resposta.motivo === 'prazo')
      return naoVerificado(marcarSemResposta(absoluto, resta, maquina))
    // Há algo ali que não se deixa seguir: subir para a pasta de cima aceitaria o que ninguém conferiu.
    if (!resposta.ok) return naoVerificado('sem-raiz')

    if (resposta.valor !== null) {
      const real = caminhos.regras.join(caminhos.semPrefixoLongo(resposta.valor), ...faltando.toReversed())
      // Um atalho do disco local também leva a um disco de rede.
      const modoDoReal = modoDoDisco(real, maquina)
      return modoDoReal === 'ir'
        ? { estado: 'resolvido', chave: caminhos.fecharChave(real) }
        : naoVerificado(modoDoReal)
    }

    const pai = caminhos.regras.dirname(atual)
    if (pai === atual) return naoVerificado('sem-raiz')
    faltando.push(caminhos.regras.basename(atual))
    atual = pai
  }
  return naoVerificado('teto')
}

/** A frase da recusa, ou `null` quando a pasta pode ser liberada (ou usada). */
export async function verificarCaminho(
  caminho: string,
  uso: UsoDoCaminho,
  maquina: Maquina = estaMaquina,
): Promise<string | null> {
  const proibido = caminhoProibido(caminho, maquina)
  if (proibido) return proibido
  const real = await resolverCaminho(caminho, maquina)
  if (real.estado === 'nao-verificado') return motivoNaoVerificado(real.porque, uso)

  const recusa = chaveProibida(real.chave, maquina)
  if (!recusa && uso === 'liberar') lembrarDestino(caminho, real.chave, maquina)
  return recusa
}

export function lembrarDestino(pasta: string, destino: string, maquina: Maquina = estaMaquina): void {
  maquina.destinos.set(chaveTexto(pasta, maquina.caminhos), destino)
}

/** Aonde a pasta levava quando foi confirmada; vazio se nunca foi. */
export function destinoDaPasta(pasta: string, maquina: Maquina = estaMaquina): string {
  return maquina.destinos.get(chaveTexto(pasta, maquina.caminhos)) ?? ''
}

export function pastaDeRede(caminho: string, maquina: Maquina = estaMaquina): boolean {
  const modo = modoDoDisco(chaveTexto(caminho, maquina.caminhos), maquina)
  return modo === 'unc' || modo === 'rede'
}

/** Descobre os discos de rede e aonde levam as pastas protegidas, para a recusa valer também por lá. */
export async function aquecerAcessos(maquina: Maquina = estaMaquina): Promise<void> {
  await procurarDiscosDeRede(maquina)
  const { protegidas, exatas } = reservasDe(maquina)
  maquina.reservas = {
    protegidas: await comAsReais(protegidas, maquina),
    exatas: await comAsReais(exatas, maquina),
  }
}

async function comAsReais(reservas: Reserva[], maquina: Maquina): Promise<Reserva[]> {
  const todas: Reserva[] = []
  for (const reserva of reservas) {
    const chave = (await resolverCaminho(reserva.caminho, maquina)).chave.toLowerCase()
    todas.push(reserva)
    if (chave !== reserva.chave) todas.push({ ...reserva, chave })
  }
  return todas
}
