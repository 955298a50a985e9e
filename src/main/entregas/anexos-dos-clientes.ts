import { existsSync } from 'node:fs'
import { enumerar } from '#main/base/texto'
import { store } from '#main/store/store'
import { avisarTela } from '#main/tela/janela-principal'
import { type AnexoDado, ditosPeloNome, lugarDoAnexo, nomeDoAnexo } from '#shared/anexos'
import type { Atendentes } from '#shared/canais'
import { COMO_ELA_LE, formatoFechado } from '#shared/formatos-fechados'
import { nomeProprio } from '#shared/mensagens'
import type { Ant } from '#shared/obrelas'
import { CONTROLES, caminhoDoPainel } from '#shared/telas'
import { abreDaqui, abrirArquivo } from './entregas'

/** Do que o gestor anexa na conversa com uma Obrela, ele escolhe o que serve também aos clientes. */
export const canaisDosAnexos = {
  'ants:anexos': listarAnexos,
  'ants:abrirAnexo': abrirAnexo,
  'ants:usarComClientes': usarComClientes,
} satisfies Atendentes

/** De dois com o mesmo nome, o mais novo, e o que já serve aos clientes. */
function listarAnexos(id: string): AnexoDado[] {
  const paraClientes = store.anexosParaClientes(id)
  const anexos = store.anexosDadosA(id).filter(({ caminho }) => existsSync(caminho))
  const maisNovos = new Map(anexos.map((anexo) => [nomeDoAnexo(anexo.caminho), anexo]))
  return anexos
    .filter(
      (anexo) => maisNovos.get(nomeDoAnexo(anexo.caminho)) === anexo || paraClientes.includes(anexo.caminho),
    )
    .toReversed()
}

async function abrirAnexo(id: string, caminho: string): Promise<boolean> {
  return foiDadoA(id, caminho) && abreDaqui(caminho) && existsSync(caminho) && abrirArquivo(caminho)
}

export function usarComClientes(id: string, caminho: string, ligado: boolean): Ant | undefined {
  if (ligado && !foiDadoA(id, caminho)) return store.getAnt(id)
  const ant = store.usarComClientes(id, caminho, ligado)
  avisarTela('talvim:antsChanged')
  return ant
}

const foiDadoA = (id: string, caminho: string): boolean =>
  store.anexosDadosA(id).some((anexo) => anexo.caminho === caminho)

/** Uma ordem não libera o arquivo que ela cita: quem a lê fica sabendo onde isso se faz. Vazio se não falta nada. */
export function arquivoDaOrdem(id: string, ordem: string): string {
  const dados = store.anexosDadosA(id).map(({ caminho }) => caminho)
  const paraClientes = store.anexosParaClientes(id)
  const faltam = ditosPeloNome(ordem, dados.toReversed()).filter(
    (caminho) => !lugarDoAnexo(caminho, paraClientes),
  )
  if (faltam.length === 0) return ''
  const fechados = faltam.filter(formatoFechado)
  if (fechados.length > 0) return `Ela não consegue ler ${citar(fechados)}: ${COMO_ELA_LE}`
  return `Para ela responder aos clientes com ${citar(faltam)}, marque "${CONTROLES.usarComClientes}" no próprio arquivo, na conversa com ela ou em ${caminhoDoPainel(store.nomeDe(id), 'ordens')}.`
}

const citar = (caminhos: string[]): string => enumerar(caminhos.map((caminho) => `"${nomeProprio(caminho)}"`))
