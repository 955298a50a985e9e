import { listaDe, registroDe } from '#main/base/texto'
import { ehTexto } from '#main/store/estado/conserto'
import type { Decisao, DestinoDaDecisao, EstadoDoDestino, OQueEspera } from '#shared/decisoes'

const ESTADOS: Record<EstadoDoDestino, true> = { saindo: true, saiu: true, incerto: true, 'nao-foi': true }
const ehEstado = (valor: unknown): valor is EstadoDoDestino =>
  typeof valor === 'string' && Object.hasOwn(ESTADOS, valor)

/** A que não se lê inteira não vale: ele soltaria o que não leu. */
export function decisaoDoDisco(valor: unknown): Decisao | undefined {
  const { numero, oQue, destinos, noCelular, livre, desfecho } = registroDe(valor)
  const espera = oQueEsperaDoDisco(oQue)
  const inteiros = listaDe(destinos).flatMap(destinoDoDisco)
  if (typeof numero !== 'number' || !espera) return undefined
  if (espera.tipo !== 'ordem' && inteiros.length === 0) return undefined
  return {
    numero,
    oQue: espera,
    destinos: inteiros,
    ...(noCelular === true && { noCelular }),
    ...(livre === true && { livre }),
    ...(ehTexto(desfecho) && { desfecho }),
  }
}

function oQueEsperaDoDisco(valor: unknown): OQueEspera | undefined {
  const oQue = registroDe(valor)
  const { tipo, texto, ordem, caminho, nome, retrato, legenda, comDadoDaEmpresa, deUmCliente } = oQue
  if (tipo === 'texto' && ehTexto(texto)) return { tipo, texto }
  if (tipo === 'ordem' && ehTexto(ordem)) return { tipo, ordem }
  if (tipo !== 'arquivo' || !ehTexto(caminho) || !ehTexto(nome) || !ehTexto(retrato)) return undefined
  return {
    tipo,
    caminho,
    nome,
    retrato,
    ...(ehTexto(legenda) && { legenda }),
    ...(comDadoDaEmpresa === true && { comDadoDaEmpresa }),
    ...(deUmCliente === true && { deUmCliente }),
  }
}

function destinoDoDisco(valor: unknown): DestinoDaDecisao[] {
  const { para, slot, nome, estado, falha } = registroDe(valor)
  if (!ehTexto(para) || !ehTexto(nome) || typeof slot !== 'number') return []
  return [{ para, slot, nome, ...(ehEstado(estado) && { estado }), ...(ehTexto(falha) && { falha }) }]
}

/** Uma versão anterior guardava em outros campos o que esperava por ele. */
export function deAntesDasDecisoes(bruto: Record<string, unknown>): Record<string, unknown> {
  const { ordensPedidas, envioPedido, noCelular: _, ...mensagem } = bruto
  if (!ordensPedidas && !envioPedido) return bruto
  const [ordem] = listaDe(ordensPedidas)
  const envio = registroDe(envioPedido)
  const destinos = listaDe(envio.destinos).map((destino) => {
    const { saindo, ...resto } = registroDe(destino)
    return saindo ? { ...resto, estado: 'saindo' } : resto
  })
  const oQue = ordem ? { tipo: 'ordem', ordem } : { tipo: 'texto', texto: envio.texto }
  return { ...mensagem, decisao: { numero: 0, oQue, destinos: ordem ? [] : destinos, livre: envio.livre } }
}
